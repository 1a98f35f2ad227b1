// Thresholds of every type and layout, which no export offers, against their rules for single numbers.
#include "unexported/image/channels.h"

#include <gtest/gtest.h>

#include <cmath>

#include "support/pictures.h"

namespace zep::ZEP_VARIANT {
namespace {

// The bits of both.
template <class T>
T united(T a, T b) {
  // The numbers go through bytes, as a float has no bitwise operators.
  char bits[sizeof(T)], more[sizeof(T)];
  std::memcpy(bits, &a, sizeof(T));
  std::memcpy(more, &b, sizeof(T));
  for (std::size_t i = 0; i < sizeof(T); ++i) bits[i] |= more[i];
  std::memcpy(&a, bits, sizeof(T));
  return a;
}

// A threshold for pixels of K channels; up to four constants for each channel.
template <class T, int K>
using Routine = void (*)(Size, Image<T>, Image<const T>, const Cycle<T, K>*);
// What it makes of a number.
template <class T>
using Model = T (*)(T, const T*);

template <class T, int K>
void testRoutine(const char* name, Routine<T, K> run, Model<T> model, bool keepsFourth) {
  Numbers numbers;
  for (int width = 1; width <= 40; ++width) {
    T constants[K][4], channels[4][K];
    // The same numbers are kept twice: by channel for the model, by constant for the cycles. For K
    // = 3 and i = 7, constants[1][2] and channels[2][1] are one number.
    for (int i = 0; i < 4 * K; ++i) channels[i / K][i % K] = constants[i % K][i / K] = numbers.any<T>();
    const Cycle<T, K> cycles[] = {Cycle<T, K>(channels[0]), Cycle<T, K>(channels[1]),
                                  Cycle<T, K>(channels[2]), Cycle<T, K>(channels[3])};

    const int offset = width % 7;
    Picture<T> source(width * K, 2), result(width * K, 2, offset), expected(width * K, 2, offset);
    // Floating-point rows get a NaN at every fifth place from 3 on.
    source.draw(
        [&](int x, int) { return std::is_floating_point_v<T> && x % 5 == 3 ? T(NAN) : numbers.any<T>(); });
    // result is filled before expected is drawn, which reads the fourth channel from it: the run
    // must leave those numbers as they were.
    result.draw(numbers);
    expected.draw([&](int x, int y) {
      return keepsFourth && x % K == 3 ? result.get(x, y) : model(source.get(x, y), constants[x % K]);
    });
    run({width, 2}, {result.data(), result.step}, {source.data(), source.step}, cycles);
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < width * K; ++x)
        ASSERT_TRUE(same(result.get(x, y), expected.get(x, y)))
            << name << " of " << K << " numbers of " << sizeof(T) << " bytes, " << x << " of " << width * K;
  }
}

template <class T, int K, bool kKeepsFourth = false>
void testRules() {
  const auto test = [](const char* name, auto rule, Model<T> model) {
    // A routine is a plain function pointer, so this lambda may capture nothing; it makes the rule
    // anew from its type, which works only for rules without captures.
    const Routine<T, K> run = [](Size size, Image<T> to, Image<const T> from, const Cycle<T, K>* c) {
      if constexpr (kKeepsFourth)
        mapThreeOfFour(size, decltype(rule){}, to, from, c[0], c[1], c[2], c[3]);
      else
        mapChannels(size, decltype(rule){}, to, from, c[0], c[1], c[2], c[3]);
    };
    testRoutine(name, run, model, kKeepsFourth);
  };
  // The form of each comparison in the models decides about NaN: here it is false, and a NaN
  // becomes t[0].
  test(
      "at most", [](auto x, auto t, auto...) { return limit<Beyond::above>(x, t); },
      [](T x, const T* t) { return x < t[0] ? x : t[0]; });
  test(
      "at least", [](auto x, auto t, auto...) { return limit<Beyond::below>(x, t); },
      [](T x, const T* t) { return x > t[0] ? x : t[0]; });
  // A NaN is not above t[0] and stays.
  test(
      "a value above", [](auto x, auto t, auto v, auto...) { return replace<Beyond::above>(x, t, v); },
      [](T x, const T* t) { return x > t[0] ? t[1] : x; });
  // Written the other way round, so that a NaN counts as below and is replaced.
  test(
      "a value below", [](auto x, auto t, auto v, auto...) { return replace<Beyond::below>(x, t, v); },
      [](T x, const T* t) { return t[0] <= x ? x : t[1]; });
  test(
      "a value for each side",
      [](auto x, auto low, auto lowValue, auto high, auto highValue) {
        return replaceOutside(x, low, lowValue, high, highValue);
      },
      [](T x, const T* t) {
        // Here too a NaN is below and not above. The bounds are drawn at random, so low may exceed
        // high: with low 10 and high 3, a 5 is on both sides, and the bits of both values are
        // united.
        const bool below = !(t[0] <= x), above = t[2] < x;
        return below && above ? united(t[1], t[3]) : below ? t[1] : above ? t[3] : x;
      });
}

template <class T>
void testLayouts() {
  testRules<T, 1>();
  testRules<T, 3>();
  testRules<T, 4>();
  testRules<T, 4, true>();
}

TEST(Threshold, ServesBytes) { testLayouts<u8>(); }
TEST(Threshold, ServesUnsignedNumbers) { testLayouts<u16>(); }
TEST(Threshold, ServesSignedNumbers) { testLayouts<s16>(); }
TEST(Threshold, ServesFloats) { testLayouts<float>(); }
TEST(Threshold, ServesSignalsOfLongNumbers) {
  testRules<s32, 1>();
  testRules<double, 1>();
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
