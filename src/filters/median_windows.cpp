#include "filters/median_windows.h"

namespace zep::ZEP_VARIANT {
template WindowMedians<u8> mediansOf(Size window);
template class Filter5x5<u8>;
template WindowMedians<u16> mediansOf(Size window);
template class Filter5x5<u16>;
template WindowMedians<s16> mediansOf(Size window);
template class Filter5x5<s16>;
template WindowMedians<float> mediansOf(Size window);
template class Filter5x5<float>;
template WindowMedians<double> mediansOf(Size window);
template class Filter5x5<double>;
}  // namespace zep::ZEP_VARIANT
