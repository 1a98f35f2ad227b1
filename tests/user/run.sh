#!/bin/sh
# run.sh <cmake> <build folder> <toolchain file or ""> [<emulator>...]: installs the library, builds a program
# against it and runs the program.
set -e
cmake=$1 build=$2 toolchain=$3
shift 3
place=$build/user
rm -rf "$place"
"$cmake" --install "$build" --prefix "$place/installed" >/dev/null
"$cmake" -G Ninja -S "$(dirname "$0")" -B "$place/program" -DCMAKE_PREFIX_PATH="$place/installed" \
  ${toolchain:+-DCMAKE_TOOLCHAIN_FILE="$toolchain" -DCMAKE_FIND_ROOT_PATH="$place/installed"} >/dev/null
"$cmake" --build "$place/program" >/dev/null
if [ -f "$place/installed/bin/zep.dll" ]; then
  cp "$place/installed/bin/zep.dll" "$place/program"  # where Windows looks for it
fi
"$@" "$place"/program/user*
