#!/bin/bash
# Runs a Windows program. Now and then wine does not start one, and says nothing: then it is asked again. What
# has run says something, and its result counts.
output=$(wine "$@" 2>&1)
status=$?
if [ $status -ne 0 ] && [ -z "$output" ]; then
  output=$(wine "$@" 2>&1)
  status=$?
fi
printf '%s\n' "$output"
exit $status
