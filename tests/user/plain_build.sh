#!/bin/sh
# plain_build.sh <cmake> <source> <folder to work in>: a project takes the library in as a subdirectory. It gets
# the library optimised, even for a debug build, and no tests, which would need more packages. What it compiles its
# own code with changes neither the library's results nor the processors that it runs on.
set -e
rm -rf "$3"
mkdir -p "$3"
cat >"$3/CMakeLists.txt" <<END
cmake_minimum_required(VERSION 3.25)
project(app C CXX)
add_compile_options(-mavx2 -ffast-math)
add_subdirectory("$2" zep)
add_executable(app "$2/tests/user/user.c")
target_link_libraries(app PRIVATE zep::zep)
END
"$1" -G "Unix Makefiles" -S "$3" -B "$3/build" -DCMAKE_BUILD_TYPE=Debug \
  -DCMAKE_CXX_FLAGS="-Ofast -march=native" >/dev/null
test ! -e "$3/build/zep/tests"
"$1" --build "$3/build" --target zep_core >/dev/null

cd "$3/build/zep/CMakeFiles"
flags=$(sed -n 's/^CXX_FLAGS = //p' zep_v0.dir/flags.make)
macros=$(c++ $flags -dM -E -x c++ /dev/null | grep -oE '__(OPTIMIZE|FAST_MATH|SSE3|BMI)__')
test "$macros" = __OPTIMIZE__
! grep -E -- '-Ofast|-ffast-math' zep.dir/link.txt  # they link code that changes how the whole process calculates
