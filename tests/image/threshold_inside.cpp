// Thresholds of every type and layout, which no export offers, against their rules for single numbers.
#include "image/threshold.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/pictures.h"

namespace zep::ZEP_VARIANT {
namespace {

// The bits of both.
template <class T>
T united(T a, T b) {
  // Floats have no | operator, so the bits are joined byte by byte in copies.
  char bits[sizeof(T)], more[sizeof(T)];
  std::memcpy(bits, &a, sizeof(T));
  std::memcpy(more, &b, sizeof(T));
  for (std::size_t i = 0; i < sizeof(T); ++i) bits[i] |= more[i];
  std::memcpy(&a, bits, sizeof(T));
  return a;
}

// Pixels of K channels, or of four of which the last one is kept; up to four constants for each.
template <class T, int K, bool kKeepsFourth, class Rule, class Model>
void testLayout(const char* name, Rule rule, Model model) {
  Numbers numbers;
  for (int width = 1; width <= 40; ++width) {
    // Each channel has its own constants, so a rule that used a neighbouring channel's would give
    // wrong pixels. Being random, the lower bound may exceed the upper one, which is how a pixel
    // gets beyond both.
    T constants[4][K];
    for (auto& constant : constants)
      for (T& channel : constant) channel = numbers.any<T>();
    const Cycle<T, K> a(constants[0]), b(constants[1]), c(constants[2]), d(constants[3]);

    const int offset = width % 7;
    Picture<T> source(width * K, 2), result(width * K, 2, offset), expected(width * K, 2, offset);
    // Every fifth number from the fourth on is NaN for floats; as 5 shares no factor with 3 or 4,
    // wider rows have one in each channel.
    source.draw(
        [&](int x, int) { return std::is_floating_point_v<T> && x % 5 == 3 ? T(NAN) : numbers.any<T>(); });
    result.draw(numbers);
    // This has to run before the mapping, since a kept fourth channel is expected to hold what the
    // result holds now.
    expected.draw([&](int x, int y) {
      const int i = x % K;
      return kKeepsFourth && i == 3 ? result.get(x, y)
                                    : model(source.get(x, y), constants[0][i], constants[1][i],
                                            constants[2][i], constants[3][i]);
    });
    const Image<const T> from{source.data(), source.step};
    const Image<T> to{result.data(), result.step};
    // The choice is made at compile time, so mapThreeOfFour is instantiated for four channels
    // alone.
    if constexpr (kKeepsFourth)
      mapThreeOfFour({width, 2}, rule, to, from, a, b, c, d);
    else
      mapChannels({width, 2}, rule, to, from, a, b, c, d);
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < width * K; ++x)
        ASSERT_TRUE(same(result.get(x, y), expected.get(x, y)))
            << name << " of " << K << " numbers of " << sizeof(T) << " bytes, " << x << " of " << width * K;
  }
}

template <class T, int K, bool kKeepsFourth = false>
void testRules() {
  // Fixes the layout so that each rule is written once, for vectors or single numbers, beside its
  // model.
  const auto test = [](const char* name, auto rule, auto model) {
    testLayout<T, K, kKeepsFourth>(name, rule, model);
  };
  // The pack swallows the constants a rule has no use for, as all four are always passed. A NaN
  // pixel makes the model's comparison false and yields the bound.
  test(
      "at most", [](auto x, auto t, auto...) { return limit<Beyond::above>(x, t); },
      [](T x, T t, T, T, T) { return x < t ? x : t; });
  test(
      "at least", [](auto x, auto t, auto...) { return limit<Beyond::below>(x, t); },
      [](T x, T t, T, T, T) { return x > t ? x : t; });
  // NaN is not above the bound and stays, whereas the next rule replaces it, because t <= x is
  // false.
  test(
      "a value above", [](auto x, auto t, auto v, auto...) { return replace<Beyond::above>(x, t, v); },
      [](T x, T t, T v, T, T) { return x > t ? v : x; });
  test(
      "a value below", [](auto x, auto t, auto v, auto...) { return replace<Beyond::below>(x, t, v); },
      [](T x, T t, T v, T, T) { return t <= x ? x : v; });
  test(
      "a value for each side",
      [](auto x, auto low, auto lowValue, auto high, auto highValue) {
        return replaceOutside(x, low, lowValue, high, highValue);
      },
      [](T x, T low, T lowValue, T high, T highValue) {
        // The negated comparison counts NaN as below, be it the pixel or the bound. With low 9 and
        // high 2, a pixel of 5 is both below and above and gets the united bits.
        const bool below = !(low <= x), above = high < x;
        return below && above ? united(lowValue, highValue) : below ? lowValue : above ? highValue : x;
      });
}

template <class T>
void testLayouts() {
  testRules<T, 1>();
  testRules<T, 3>();
  testRules<T, 4>();
  // Four channels run a second time with the last one kept.
  testRules<T, 4, true>();
}

TEST(Threshold, ServesBytes) { testLayouts<u8>(); }
TEST(Threshold, ServesUnsignedNumbers) { testLayouts<u16>(); }
TEST(Threshold, ServesSignedNumbers) { testLayouts<s16>(); }
TEST(Threshold, ServesFloats) { testLayouts<float>(); }

}  // namespace
}  // namespace zep::ZEP_VARIANT
