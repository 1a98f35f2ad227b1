#!/bin/sh
# plain_build.sh <cmake> <source> <folder to work in>: a project takes the library in as a subdirectory and says
# nothing else. It gets the library optimised, even for a debug build, and no tests, which would need more
# packages.
set -e
rm -rf "$3"
mkdir -p "$3"
cat >"$3/CMakeLists.txt" <<END
cmake_minimum_required(VERSION 3.25)
project(app C CXX)
add_subdirectory("$2" zep)
add_executable(app "$2/tests/user/user.c")
target_link_libraries(app PRIVATE zep::zep)
END
"$1" -G "Unix Makefiles" -S "$3" -B "$3/build" -DCMAKE_BUILD_TYPE=Debug >/dev/null
grep -q -- -O3 "$3/build/zep/CMakeFiles/zep_v0.dir/flags.make"
test ! -e "$3/build/zep/tests"
"$1" --build "$3/build" --target zep_core >/dev/null
