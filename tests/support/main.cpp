// Runs the tests of a program at the variant that ZEP_VARIANT names, or at the best one here.
#include <gtest/gtest.h>

#include <cstdio>

#ifdef _WIN32
#include <windows.h>
#endif

#include "support/wanted_variant.h"

// Before any static object of a test that is compiled for a higher variant comes to life.
[[gnu::constructor(101)]] static void chooseVariant() { useWantedVariant(); }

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
