// Descriptors of transforms, in memory of exactly the sizes that they tell.
#include "unexported/transforms/descriptor.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "support/numbers.h"
#include "support/spectrum.h"

namespace zep::ZEP_VARIANT::dft {
namespace {

// Memory from a multiple of 16 on, no better; what stands behind it must not change.
class Block {
 public:
  // The data starts 16 bytes into the first line and 64 watched bytes follow it. For 960 bytes
  // that takes 16 + 960 + 64 = 1040 of the 17 * 64 = 1088 there are.
  explicit Block(s64 size) : size(size), lines(size / 64 + 2) { std::memset(data() + size, 0x55, 64); }
  // The check runs when the block dies, and so covers all that was written during its life.
  ~Block() {
    EXPECT_EQ(std::count(data() + size, data() + size + 64, 0x55), 64) << "behind " << size << " bytes";
  }
  // A line begins at a multiple of 64, so this address is 16 beyond one. Code that wants 32 or 64
  // must round up by itself, within the size that it told.
  u8* data() { return lines[0].bytes + 16; }

 private:
  struct Line {
    alignas(64) u8 bytes[64] = {};
  };
  const s64 size;
  std::vector<Line> lines;
};

constexpr s64 kOfOneLength = 832 + 64 + 64;  // bytes of a descriptor

// A committed one, whose sizes came from another one
template <class T, bool kComplex>
struct Committed {
  using D = Descriptor<T, kComplex>;
  // Asks another descriptor for the sizes, makes the blocks from them, then creates and commits in
  // those blocks. The second check wants memory.next to end exactly behind the block, so a size
  // that is too large fails as well as one that is too small.
  explicit Committed(s64 n, double forward = 1, double backward = 1)
      : sizes(sizesOf(n, forward, backward)),
        spec(kOfOneLength + sizes.spec),
        init(sizes.init),
        work(sizes.work),
        memory{spec.data(), init.data()},
        d(make(n, forward, backward, memory)) {
    EXPECT_EQ(d->commit(), kDone) << n;
    EXPECT_EQ(memory.next, spec.data() + kOfOneLength + sizes.spec);
  }
  // The scales are set before anyone commits or asks for sizes, because changing one later undoes
  // a commit. The address of n is good until make returns, so the descriptor must not hold on to
  // it.
  static D* make(s64 n, double forward, double backward, Memory& memory) {
    D* d = nullptr;
    EXPECT_EQ(D::create(&d, 1, &n, memory), kDone);
    d->setScale(forward, D::kForwardScale), d->setScale(backward, D::kBackwardScale);
    return d;
  }
  // This descriptor is never committed and dies with its block; just the sizes leave the function.
  // Telling them takes no memory beyond that of the descriptor itself.
  static Sizes sizesOf(s64 n, double forward, double backward) {
    Block own(kOfOneLength);
    Memory memory{own.data(), nullptr};
    Sizes sizes{};
    EXPECT_EQ(make(n, forward, backward, memory)->getPlanSizes(sizes), kDone) << n;
    return sizes;
  }
  template <bool kInverse>
  Answer run(const T* src, T* dst, int packing = 0) {
    // A plan that asked for no working memory gets a null pointer, so it fails if it uses some
    // after all.
    return d->template run<kInverse>(src, dst, packing, sizes.work ? work.data() : nullptr);
  }

  // Members are initialised in this order, and each needs those before it: the blocks need the
  // sizes, memory needs the blocks, and d is created in memory.
  const Sizes sizes;
  Block spec, init, work;
  Memory memory;
  D* const d;
};

template <class T>
std::vector<T> someNumbers(int n) {
  Numbers numbers;
  std::vector<T> x(n);
  // Whole numbers from -1000 to 1000 over 1024 are exact in float and double and stay below 1 in
  // size.
  for (T& y : x) y = T(numbers.below(2001) - 1000) / 1024;
  return x;
}

template <class T>
void expectComplex(int n) {
  const std::vector<T> x = someNumbers<T>(2 * n);
  std::vector<std::complex<T>> points(n);
  for (int i = 0; i < n; ++i) points[i] = {x[2 * i], x[2 * i + 1]};
  const std::vector<::Point> expected = spectrumOf(points);
  // These two scales are expected to leave the forward transform as it is and to make the way back
  // return x itself, not n times x.
  Committed<T, true> transform(n, 1, 0.5);
  std::vector<T> y = x;
  // Source and destination are the same here and on the way back. The error allowed to the
  // spectrum grows with the root of n, as the spectrum does.
  EXPECT_EQ(transform.template run<false>(y.data(), y.data()), kDone);
  for (int k = 0; k < n; ++k)
    ASSERT_LT(std::abs(::Point(y[2 * k], y[2 * k + 1]) - expected[k]),
              (kSingle<T> ? 2e-6 : 4e-15) * std::sqrt(n))
        << n << ' ' << k;
  EXPECT_EQ(transform.template run<true>(y.data(), y.data()), kDone);
  for (int i = 0; i < 2 * n; ++i) ASSERT_NEAR(y[i], x[i], kSingle<T> ? 3e-6 : 6e-15) << n;
}

template <class T>
void expectReal(int n) {
  const std::vector<T> x = someNumbers<T>(n);
  const std::vector<::Point> expected = spectrumOf(x);
  // With 0.5 for both, each direction is expected to divide by the root of n, hence the division
  // of the expected values below.
  Committed<T, false> transform(n, 0.5, 0.5);
  for (const Packing packing : {Packing::ccs, Packing::nyqLast, Packing::dcNyq}) {
    std::vector<T> y = x;
    // This packing also stores the imaginary parts that are always zero, so it needs more room
    // than the n numbers going in: 10 for n = 8 and 6 for n = 5.
    if (packing == Packing::ccs) y.resize(n / 2 * 2 + 2);
    EXPECT_EQ(transform.template run<false>(y.data(), y.data(), int(packing)), kDone);
    // Points beyond n / 2 are conjugates of these and aren't stored. Real parts alone are
    // compared; the way back has to account for the rest.
    for (int k = 0; 2 * k <= n; ++k)
      ASSERT_NEAR(y[placeOf(k, n, packing)], double(expected[k].real()) / std::sqrt(n),
                  kSingle<T> ? 2e-6 : 4e-15)
          << n << ' ' << k;
    // The first point of a real signal's spectrum has no imaginary part, and neither has the
    // middle one, which exists for even n. For n = 8 that one is at y[9].
    ASSERT_TRUE(packing != Packing::ccs || (y[1] == 0 && (n % 2 || y[n + 1] == 0))) << n;
    EXPECT_EQ(transform.template run<true>(y.data(), y.data(), int(packing)), kDone);
    for (int i = 0; i < n; ++i) ASSERT_NEAR(y[i], x[i], kSingle<T> ? 3e-6 : 6e-15) << n << ' ' << i;
  }
}

TEST(Descriptor, TransformsAndBack) {
  std::vector<int> lengths = {151, 189, 256, 300, 360, 509, 510, 511, 512, 1000, 1681, 2048, 4096};
  for (int n = 1; n <= 130; ++n) lengths.push_back(n);
  for (const int n : lengths) {
    expectComplex<float>(n), expectComplex<double>(n);
    expectReal<float>(n), expectReal<double>(n);
  }
}

template <class T>
void expectSizes(s64 n, Sizes expected) {
  // Making a committed descriptor also checks that the plan fills exactly the memory that was
  // told.
  const Sizes sizes = Committed<T, false>(n).sizes;
  // The expected numbers leave out 128 bytes that are part of the size in each case.
  EXPECT_TRUE(sizes.spec == 128 + expected.spec && sizes.init == expected.init && sizes.work == expected.work)
      << n << ": " << sizes.spec << ", " << sizes.init << ", " << sizes.work;
}
TEST(Descriptor, TellsSizesOfPowersOfTwo) {
  if (kVariant < 4) return;  // whose transforms have no descriptors
  expectSizes<float>(256, kVariant == 4 ? Sizes{2560, 0, 1088} : Sizes{1280, 0, 0});
  expectSizes<float>(2048, {17792, 2176, 8256}), expectSizes<double>(2048, {34176, 4224, 16448});
  expectSizes<double>(16, {256, 0, 0}), expectSizes<double>(256, {4608, 0, 2112});
}

TEST(Descriptor, Refuses) {
  using D = Descriptor<float, false>;
  Committed<float, false> real(1000);
  std::vector<float> x(1002);
  EXPECT_EQ(real.run<false>(x.data(), x.data(), 57), kFailed) << "an unknown packing";
  // The packing is known this time, but this length needs working memory and gets none.
  EXPECT_EQ(real.d->run<false>(x.data(), x.data(), 54, nullptr), kBadArgument);
  real.d->setScale(0.5, D::kForwardScale);
  EXPECT_EQ(real.run<false>(x.data(), x.data(), 54), kFailed) << "no longer committed";
  real.d->setScale(0.25, D::kBackwardScale);
  EXPECT_EQ(real.d->commit(), kFailed) << "scales that no plan has";

  Memory none{};
  D* d = nullptr;
  const s64 length = 8;
  EXPECT_EQ(D::create(&d, 1, &length, none), kNoMemory);
  EXPECT_EQ(D::create(&d, 0, &length, real.memory), kBadArgument);
}

TEST(Descriptor, SpecialLengthsTakeManyTransforms) {
  if (kVariant != 4) return;  // others have none
  for (const int n : {128, 256, 512, 1024, 2048}) {
    Committed<float, true> transform(n);
    EXPECT_EQ(transform.sizes.work, 0);
    // The source begins at point 5 and goes on in steps of 1. Setting this undoes the commit, so a
    // new plan is needed, and more gives it room because the first plan has used up spec.
    const s64 offset[] = {5, 1};
    transform.d->setSteps(kSource, offset);
    EXPECT_FALSE(transform.d->isCommitted());
    Block more(transform.sizes.spec);
    transform.memory.next = more.data();
    ASSERT_EQ(transform.d->commit(), kDone);
    // Three transforms whose sources begin one point apart and whose results lie n points apart.
    // The last one starts at point 7 and ends at n + 6, hence the n + 7 points of x.
    transform.d->transforms.all[0] = {3, {1, n}};
    std::vector<float> x(2 * (n + 7)), y(2 * 3 * n);
    x[2 * 7] = 1;  // the third point of the first transform, and the first one of the last
    transform.run<false>(x.data(), y.data());
    for (int k = 0; k < n; ++k) {
      // A single 1 at point 2 has the spectrum exp(-2 pi i * 2 k / n). At point 0, as the last
      // transform sees it, the spectrum is 1 throughout.
      const auto z = std::polar(1., -4 * std::acos(-1.) * k / n);
      ASSERT_TRUE(std::abs(y[2 * k] - z.real()) < 1e-6 && std::abs(y[2 * k + 1] - z.imag()) < 1e-6);
      ASSERT_TRUE(y[2 * (2 * n + k)] == 1 && y[2 * (2 * n + k) + 1] == 0);
    }

    std::vector<float> shares(y.size());
    // Four workers share three transforms and come in a mixed order. Together they must give the
    // very same numbers as one run.
    for (const int worker : {3, 1, 0, 2}) transform.d->runShare<false>(x.data(), shares.data(), worker, 4);
    ASSERT_EQ(shares, y);

    transform.d->transforms.all[0] = {3, {n, n}};
    const s64 none[] = {0, 0};
    transform.d->setSteps(kSource, none), transform.d->setSteps(kDestination, none);
    transform.memory.next = more.data();
    ASSERT_EQ(transform.d->commit(), kDone);
    transform.run<true>(y.data(), y.data());
    // The three spectra go back in place. Each becomes n at the point where its transform saw the
    // 1, which is 2, 1 and 0, and zero elsewhere.
    for (int i = 0; i < 3 * n; ++i)
      ASSERT_TRUE(std::abs(y[2 * i] - (i % n == 2 - i / n ? n : 0)) < 1e-6 * n &&
                  std::abs(y[2 * i + 1]) < 1e-6 * n)
          << i << " of " << n;
  }
}

TEST(Descriptor, SharesTransforms) {
  const struct {
    s64 worker, workers, all, first, count;
  } cases[] = {{0, 1, 7, 0, 7}, {1, 3, 7, 3, 3}, {2, 3, 7, 6, 1},
               {1, 3, 4, 2, 2}, {2, 3, 4, 4, 0}, {3, 5, 2, 2, 0}};
  // Shares are all / workers rounded up, until nothing is left: 7 for three workers makes 3, 3 and
  // 1. Whoever comes too late gets none and begins at the end, as worker 3 of 5 does with two
  // transforms: first is 2, not 3.
  for (const auto& c : cases) {
    const Share share = shareOf(c.worker, c.workers, c.all);
    EXPECT_TRUE(share.first == c.first && share.count == c.count) << c.worker << " of " << c.workers;
  }
}

TEST(Descriptor, KeepsItsConfiguration) {
  using D = Descriptor<double, true>;
  std::vector<double> room(10000);
  Memory memory{reinterpret_cast<u8*>(room.data()), nullptr};
  D* d = nullptr;
  const s64 lengths[] = {4, 5, 6};
  ASSERT_EQ(D::create(&d, 3, lengths, memory), kDone);
  EXPECT_EQ(memory.next, reinterpret_cast<u8*>(room.data()) + 832 + 128 + 64);
  // Without steps of its own, each length follows closely on those before it, so the third steps
  // over 4 * 5 points.
  EXPECT_EQ(d->lengths.all[2].steps[kSource], 20);

  char text[16] = "";
  d->setText("ab", 2, ' '), d->getText(text, 16);
  EXPECT_STREQ(text, "ab        ");
  EXPECT_TRUE(d->setWorkers(-1) == kBadArgument && d->setWorkers(3) == kDone);
  EXPECT_EQ(d->setScale(1, 6), kBadArgument);
  ASSERT_EQ(d->commit(), kDone);
  d->setScale(1, D::kForwardScale);
  EXPECT_TRUE(d->isCommitted()) << "the same scale as before";
  // Once committed, it tells one worker although three were set. The copy below isn't committed
  // and tells three.
  EXPECT_EQ(d->getWorkers(), 1);

  Dimension of[] = {{8, {1, 2}}, {9, {3, 4}}}, transforms;
  EXPECT_TRUE(d->getRank() == 0 && d->getTransforms(&transforms) == kBadArgument);
  d->ownLengths = {2, of}, d->ownTransforms = {1, of};
  const s64 steps[] = {5, 6, 7};
  d->setSteps(kDestination, steps);
  EXPECT_FALSE(d->isCommitted());
  EXPECT_EQ(d->setTransforms({0, {}}), kBadArgument);

  D* copy = nullptr;
  ASSERT_EQ(d->copy(&copy), kDone);
  s64 copied[3];
  copy->getSteps(kDestination, copied);
  // The steps are taken over, but the copy must have its own array of lengths, not the one on this
  // stack.
  EXPECT_TRUE(std::equal(copied, copied + 3, steps) && copy->ownLengths.all != of);
  EXPECT_TRUE(copy->getWorkers() == 3 && copy->lengths.all[1].count == 5 && !copy->isCommitted());
  EXPECT_EQ(D::defaultLimit(1), 32768);

  Dimensions sources;
  Memory none{};
  EXPECT_FALSE(sources.copyFrom(d->ownLengths, none, kSource));
  // A copy that finds no room must leave the destination as it was.
  EXPECT_EQ(sources.count, 0);
  ASSERT_TRUE(sources.copyFrom(d->ownLengths, memory, kSource));
  // With kSource the source's step goes into both places, so the destination's step is 3 and not
  // 4. The copy without that argument, further down, keeps the two steps apart.
  EXPECT_TRUE(sources.all[1].count == 9 && sources.all[1].steps[kDestination] == 3);
  // The array made for two dimensions is used again for one, so no memory is needed.
  EXPECT_TRUE(sources.copyFrom(d->ownTransforms, none)) << "there is room already";
  EXPECT_TRUE(sources.count == 1 && sources.all[0].steps[kDestination] == of[0].steps[kDestination]);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT::dft
