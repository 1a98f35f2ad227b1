#!/bin/sh
# machine_code.sh <variant> <object>...: looks for what a compiler may do to a variant without a word.
variant=$1
shift

# A function that the linker may merge with others of its name belongs to the variant. Otherwise all variants
# could end up with the copy of the highest one, which an old processor cannot run.
symbols=$(nm "$@") || exit
! echo "$symbols" | grep -E '^[0-9a-f]+ [uVvWw] ' | grep -v "3zep2$variant" || exit

# Nothing fuses products with alternating sums and differences, as g++ 12 does whatever -ffp-contract says.
code=$(objdump -d "$@") || exit
! echo "$code" | grep -E 'vfm(addsub|subadd)'
