#include "filters/median_ranks.h"

namespace zep::ZEP_VARIANT {
template void mediansOfBlock(Image<const u8> src, Image<u8> dst, Size window, Size size, char* memory);
template u8 findMedian(const BorderedImage<u8>& src, std::ptrdiff_t x, std::ptrdiff_t y);
template void mediansOfBlock(Image<const u16> src, Image<u16> dst, Size window, Size size, char* memory);
template u16 findMedian(const BorderedImage<u16>& src, std::ptrdiff_t x, std::ptrdiff_t y);
template void mediansOfBlock(Image<const s16> src, Image<s16> dst, Size window, Size size, char* memory);
template s16 findMedian(const BorderedImage<s16>& src, std::ptrdiff_t x, std::ptrdiff_t y);
template void mediansOfBlock(Image<const float> src, Image<float> dst, Size window, Size size, char* memory);
template float findMedian(const BorderedImage<float>& src, std::ptrdiff_t x, std::ptrdiff_t y);
template void mediansOfBlock(Image<const double> src, Image<double> dst, Size window, Size size,
                             char* memory);
template double findMedian(const BorderedImage<double>& src, std::ptrdiff_t x, std::ptrdiff_t y);
}  // namespace zep::ZEP_VARIANT
