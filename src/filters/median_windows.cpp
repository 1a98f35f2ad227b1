#include "filters/median_windows.h"

namespace zep::ZEP_VARIANT {
template WindowMedians<u8> mediansOf(Size window);
template void medians5x5(const BorderedImage<u8>&, std::ptrdiff_t, std::ptrdiff_t, Image<u8>);
template WindowMedians<u16> mediansOf(Size window);
template void medians5x5(const BorderedImage<u16>&, std::ptrdiff_t, std::ptrdiff_t, Image<u16>);
template WindowMedians<s16> mediansOf(Size window);
template void medians5x5(const BorderedImage<s16>&, std::ptrdiff_t, std::ptrdiff_t, Image<s16>);
template WindowMedians<float> mediansOf(Size window);
template void medians5x5(const BorderedImage<float>&, std::ptrdiff_t, std::ptrdiff_t, Image<float>);
template WindowMedians<double> mediansOf(Size window);
template void medians5x5(const BorderedImage<double>&, std::ptrdiff_t, std::ptrdiff_t, Image<double>);
}  // namespace zep::ZEP_VARIANT
