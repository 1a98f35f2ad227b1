// The spectrum by its definition, to compare transforms with.
#pragma once

#include <cmath>
#include <complex>
#include <vector>

using Point = std::complex<long double>;

// That of every step-th point: of every step * p-th one, p times, joined by the definition.
inline std::vector<Point> spectrumOf(const std::vector<Point>& points, const std::vector<Point>& roots,
                                     std::size_t first = 0, std::size_t step = 1) {
  const std::size_t all = points.size(), n = all / step;
  if (n == 1) return {points[first]};
  std::size_t p = 2;
  while (n % p) ++p;
  std::vector<Point> spectrum(n);
  for (std::size_t i = 0; i < p; ++i) {
    const std::vector<Point> part = spectrumOf(points, roots, first + i * step, step * p);
    for (std::size_t k = 0; k < n; ++k) spectrum[k] += part[k % (n / p)] * roots[i * k * step % all];
  }
  return spectrum;
}

template <class T>
std::vector<Point> spectrumOf(const std::vector<T>& points) {
  std::vector<Point> roots;
  for (std::size_t i = 0; i < points.size(); ++i)
    roots.push_back(std::polar(1.0L, -2 * std::acos(-1.0L) * i / points.size()));
  return spectrumOf(std::vector<Point>(points.begin(), points.end()), roots);
}
