#!/bin/sh
# run.sh <cmake> <build folder> <C compiler> <toolchain file or ""> [<emulator>...]: installs the library, builds a
# program against it, once with pkg-config and once with CMake, and runs both.
set -e
cmake=$1 build=$2 compiler=$3 toolchain=$4
shift 4
source=$(dirname "$0") place=$build/user
rm -rf "$place"
"$cmake" --install "$build" --prefix "$place/installed" >/dev/null

PKG_CONFIG_LIBDIR=$(dirname "$(find "$place/installed" -name zep.pc)")
export PKG_CONFIG_LIBDIR
mkdir "$place/program"
# Not quoted: these are several words.
"$compiler" "$source/user.c" $(pkg-config --cflags --libs zep) -o "$place/program/plain.exe"

"$cmake" -G Ninja -S "$source" -B "$place/program" -DCMAKE_PREFIX_PATH="$place/installed" \
  ${toolchain:+-DCMAKE_TOOLCHAIN_FILE="$toolchain" -DCMAKE_FIND_ROOT_PATH="$place/installed"} >/dev/null
"$cmake" --build "$place/program" >/dev/null
if [ -f "$place/installed/bin/zep.dll" ]; then
  cp "$place/installed/bin/zep.dll" "$place/program"  # where Windows looks for it
fi
LD_LIBRARY_PATH=$(pkg-config --variable=libdir zep) "$@" "$place/program/plain.exe" >/dev/null
"$@" "$place"/program/user*
