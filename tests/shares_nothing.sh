#!/bin/sh
# shares_nothing.sh <variant> <object>...: every function that the linker may merge with others of its name
# belongs to the variant. Otherwise all variants could end up with the copy of the highest one, which an old
# processor cannot run.
variant=$1
shift
symbols=$(nm "$@") || exit
! echo "$symbols" | grep -E '^[0-9a-f]+ [uVvWw] ' | grep -v "3zep2$variant" | c++filt | grep .
