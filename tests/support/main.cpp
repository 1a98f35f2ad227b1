// Runs the tests of a program at one processor variant: the one that ZEP_VARIANT names, or the best here.
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#ifdef _WIN32
#include <windows.h>
#endif

#include "core/dispatch.h"
#include "zep.h"

static constexpr int kSkipped = 77;  // as tests/CMakeLists.txt says

// Before any static object of a test that is compiled for a higher variant comes to life.
[[gnu::constructor(101)]] static void chooseVariant() {
  zepInit();
  const char* wanted = std::getenv("ZEP_VARIANT");
  if (!wanted) return;
  if (std::atoi(wanted) > zep::variant) std::_Exit(kSkipped);
  zep::variant = std::atoi(wanted);
}

int main(int argc, char** argv) {
#ifdef _WIN32  // wine ends a program that faults with exit code 0 now and then
  SetUnhandledExceptionFilter([](EXCEPTION_POINTERS* fault) -> LONG {
    std::printf("exception %lx at %p\n", fault->ExceptionRecord->ExceptionCode,
                fault->ExceptionRecord->ExceptionAddress);
    std::fflush(stdout);
    TerminateProcess(GetCurrentProcess(), 3);
    return EXCEPTION_EXECUTE_HANDLER;
  });
#endif
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
