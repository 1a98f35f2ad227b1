// Prints the speeds that README.md shows: zep beside plain loops, and beside FFTW.
#include <fftw3.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <vector>

#include "plain_loops.h"
#include "zep.h"

using std::uint16_t, std::uint8_t;

constexpr int kWidth = 1280, kHeight = 960, kPixels = kWidth * kHeight;
constexpr ZepRoiSize kSize{kWidth, kHeight};

// The fastest of the runs in half a second.
static double milliseconds(auto work) {
  using Clock = std::chrono::steady_clock;
  const auto start = Clock::now();
  std::chrono::duration<double, std::milli> best{1e9};
  // Runs at least once, and starts no run after half a second has passed.
  for (auto last = start; last < start + std::chrono::milliseconds(500);) {
    // The end of one run is the start of the next, so the clock is read once for each run.
    const auto before = last;
    work();
    last = Clock::now();
    // The type is spelled out because the clock's difference is another duration type than best.
    best = std::min<decltype(best)>(best, last - before);
  }
  return best.count();
}

[[noreturn]] static void fail(const char* what) {
  std::fprintf(stderr, "%s\n", what);
  std::exit(1);
}

// Two digits below 10, whole numbers above: 3.14 prints as 3.1 and 123.4 as 123, where %.2g would
// give 1.2e+02. The flush shows each number at once, as the next takes at least half a second.
static void print(double time) {
  std::printf(time < 10 ? " %.2g |" : " %.0f |", time);
  std::fflush(stdout);
}

// work(loops) fills `results`: by zep where there are no loops.
template <class T>
static void compareWithLoops(const char* what, std::vector<T>& results, auto work) {
  const PlainLoops* const kZep = nullptr;
  std::printf("| %s |", what);
  std::vector<T> first;
  // zep has to come first, because its results are what the loops are compared with.
  for (const PlainLoops* loops : {kZep, &kNativeLoops, &kUsualLoops}) {
    print(milliseconds([&] { work(loops); }));
    if (loops == kZep) first = results;
    if (results != first) fail("The results differ.");
  }
  // Closes the FFTW column, which stays empty in this row.
  std::puts(" |");
}

static void comparePixels(std::mt19937& random) {
  // In bytes, as zep wants it; the plain loops count pixels.
  const int step = 2 * kWidth;
  std::vector<uint16_t> dark(kPixels), frame(kPixels), light(kPixels);
  for (uint16_t& pixel : dark) pixel = random() % 200;
  // Some pixels are darker than their dark frame, so the limit at zero is tested, too.
  for (uint16_t& pixel : frame) pixel = random() % 4096;
  compareWithLoops("subtract a dark frame, 16 bits", light, [&](const PlainLoops* loops) {
    if (loops) return loops->subtract(dark.data(), frame.data(), light.data(), kPixels);
    zepiSub_16u_C1RSfs(dark.data(), step, frame.data(), step, light.data(), step, kSize, 0);
  });

  std::vector<float> floats(kPixels);
  std::vector<uint8_t> bytes(kPixels);
  // From 0 to 254.9 in tenths. Halves occur, and the plain loop makes 3 of 2.5, so zep has to
  // round them up as well.
  for (float& pixel : floats) pixel = float(random() % 2550) / 10;
  compareWithLoops("floats to bytes", bytes, [&](const PlainLoops* loops) {
    if (loops) return loops->toBytes(floats.data(), bytes.data(), kPixels);
    zepiConvert_32f8u_C1R(floats.data(), 4 * kWidth, bytes.data(), kWidth, kSize, zepToNearest);
  });
}

// Compares the 5 x 5 filters on an image that lies inside a larger one. The plain loops read two
// pixels beyond each edge, so zep is told zepMoreAround to use the same pixels.
static void compareWindows(std::mt19937& random) {
  constexpr int kStep = kWidth + 64, kFirst = 2 * kStep + 32;  // pixels around the image, to read them, too
  constexpr ZepRoiSize kWindow{5, 5};
  // Two more rows above and two below; with kFirst = 2 * 1344 + 32 the image starts at row 2,
  // column 32. Both vectors have the same layout, so one offset serves for both.
  std::vector<uint8_t> pixels(kStep * (kHeight + 4)), results(pixels.size());
  for (uint8_t& pixel : pixels) pixel = uint8_t(random());
  const uint8_t* const in = &pixels[kFirst];
  uint8_t* const out = &results[kFirst];

  int size;
  zepiFilterBoxBorderGetBufferSize(kSize, kWindow, zepType8u, 1, &size);
  std::vector<uint8_t> buffer(size);
  compareWithLoops("mean of 5 x 5 pixels, bytes", results, [&](const PlainLoops* loops) {
    if (loops) return loops->means(in, out, kStep, kWidth, kHeight);
    zepiFilterBoxBorder_8u_C1R(in, kStep, out, kStep, kSize, kWindow, zepMoreAround, nullptr, buffer.data());
  });
  zepiFilterMedianBorderGetBufferSize(kSize, kWindow, zepType8u, 1, &size);
  // The median has its own size of buffer, so the one for means is resized first.
  buffer.resize(size);
  compareWithLoops("median of 5 x 5 pixels, bytes", results, [&](const PlainLoops* loops) {
    if (loops) return loops->medians(in, out, kStep, kWidth, kHeight);
    zepiFilterMedianBorder_8u_C1R(in, kStep, out, kStep, kSize, kWindow, zepMoreAround, 0, buffer.data());
  });
}

// As many samples as the images have pixels, in pieces of 2^order.
static void compareFfts(std::mt19937& random, int order) {
  // The 16 floats are 64 bytes, so every spectrum starts at the same alignment as the first. FFTW
  // needs that when a plan is used on other arrays than its own.
  const int length = 1 << order, spectrumLength = length + 16;  // it has length + 2 numbers
  // Nothing is left over for the orders used: 1200 pieces of 1024 or 75 of 16384.
  const int pieces = kPixels / length;
  float *const samples = zepsMalloc_32f(kPixels), *const spectra = zepsMalloc_32f(pieces * spectrumLength),
               *const others = zepsMalloc_32f(pieces * spectrumLength);
  const auto complex = [](float* spectrum) { return reinterpret_cast<fftwf_complex*>(spectrum); };
  // Planning with FFTW_PATIENT overwrites the arrays, so the samples are filled in afterwards.
  const fftwf_plan plan = fftwf_plan_dft_r2c_1d(length, samples, complex(others), FFTW_PATIENT);
  std::generate_n(samples, kPixels, [&] { return float(random() % 2000) / 1000 - 1; });

  int specSize, initSize, workSize;
  zepsFFTGetSize_R_32f(order, zepDivideNothing, 0, &specSize, &initSize, &workSize);
  std::vector<uint8_t> memory(specSize), init(initSize), work(workSize);
  ZepsFFTSpec_R_32f* spec;
  zepsFFTInit_R_32f(&spec, order, zepDivideNothing, 0, memory.data(), init.data());

  const double ours = milliseconds([&] {
    for (int i = 0; i < pieces; ++i)
      zepsFFTFwd_RToCCS_32f(samples + i * length, spectra + i * spectrumLength, spec, work.data());
  });
  const double theirs = milliseconds([&] {
    for (int i = 0; i < pieces; ++i)
      fftwf_execute_dft_r2c(plan, samples + i * length, complex(others + i * spectrumLength));
  });
  // Only the length + 2 numbers of each spectrum are compared, not the padding after them. The
  // negated test also fails for NaN.
  for (int i = 0; i < pieces; ++i)
    for (int k = i * spectrumLength; k < i * spectrumLength + length + 2; ++k)
      if (!(std::abs(spectra[k] - others[k]) < 1e-3)) fail("The spectra differ.");
  std::printf("| FFT of as many floats, %d at a time |", length);
  print(ours);
  // Leaves the two columns of the plain loops empty.
  std::printf(" | |");
  print(theirs);
  std::puts("");
  fftwf_destroy_plan(plan);
  for (float* memory : {samples, spectra, others}) zepsFree(memory);
}

int main() {
  std::printf("Milliseconds for %d x %d pixels, one thread; g++ %s, %s, %s\n\n", kWidth, kHeight, __VERSION__,
              zepiGetLibVersion()->name, fftwf_version);
  std::puts("| | zep | `-O3 -march=native` | `-O2` | FFTW |\n|---|---|---|---|---|");
  // Seeded by default, so each run of the program gets the same numbers.
  std::mt19937 random;
  comparePixels(random);
  compareWindows(random);
  compareFfts(random, 10);
  compareFfts(random, 14);
}
