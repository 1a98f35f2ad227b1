// Measures the routines at the variant that ZEP_VARIANT names, or at the best one here.
#include <benchmark/benchmark.h>

#include "support/wanted_variant.h"

int main(int argc, char** argv) {
  useWantedVariant();
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
