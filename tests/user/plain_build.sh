#!/bin/sh
# plain_build.sh <cmake> <source> <folder to work in> <C++ compiler> <toolchain file or "">: a project takes the
# library in as a subdirectory. It gets the library optimised, even for a debug build, and no tests, which would
# need more packages. Its own options, names, headers and tools change neither the library's results nor the
# processors that it runs on.
set -e
rm -rf "$3"
mkdir -p "$3/core"
echo '#error "This header belongs to the project."' >"$3/core/dispatch.h"
cat >"$3/CMakeLists.txt" <<END
cmake_minimum_required(VERSION 3.25)
project(app C CXX)
option(CCACHE "For the project's own code" ON)
set(CMAKE_UNITY_BUILD ON)
string(APPEND CMAKE_CXX_FLAGS " -mllvm -option -ffp-model=fast -fno-honor-nans")  # clang's
set(CMAKE_CXX_CLANG_TIDY false)  # a command that fails
include_directories(.)
add_compile_definitions(size=length)
add_compile_options(-mavx2 -ffast-math)
add_library(settings INTERFACE)
target_compile_options(settings INTERFACE -DZepStatus=bool)
link_libraries(settings)
add_subdirectory("$2" zep)
add_executable(app "$2/tests/user/user.c")
target_link_libraries(app PRIVATE zep::zep)
END
"$1" -G "Unix Makefiles" -S "$3" -B "$3/build" -DCMAKE_BUILD_TYPE=Debug \
  -DCMAKE_CXX_COMPILER="$4" ${5:+-DCMAKE_TOOLCHAIN_FILE="$5"} \
  -DCMAKE_CXX_FLAGS="-Ofast -march=native -flto -Wpedantic -Werror -fstack-protector-all" >/dev/null
test ! -e "$3/build/zep/tests"
"$1" --build "$3/build" --target zep_core zep_dispatch >/dev/null

cd "$3/build/zep/CMakeFiles"
flags=$(sed -n 's/^CXX_FLAGS = //p' zep_v0.dir/flags.make)
macros=$("$4" $flags -dM -E -x c++ /dev/null | grep -oE '__(OPTIMIZE|FAST_MATH|SSE3|BMI)__')
test "$macros" = __OPTIMIZE__
if grep -E -- '-Ofast|-ffast-math' zep.dir/link.txt; then
  exit 1  # they link code that changes how the whole process calculates
fi
# An export begins by loading the variant, perhaps behind an endbr64: more would destroy arguments.
objdump -d zep_dispatch.dir/src/core/dispatch.cpp.*[jo] | grep -A2 '<zepiAdd_8u_C1RSfs>:' | grep movslq
