#!/bin/sh
# exports_match_header.sh <header> <command that lists symbols>: the library exports what the header
# declares, and nothing else.
header=$1
shift
declared=$(grep -oE '\bzep[is]?[A-Z][A-Za-z0-9_]*\(' "$header" | tr -d '(' | sort -u)
exported=$("$@" | awk '$2 == "T" {print $3}' | sort)
[ "$declared" = "$exported" ] && exit
echo "in only one of them:"
printf '%s\n' "$declared" "$exported" | sort | uniq -u
exit 1
