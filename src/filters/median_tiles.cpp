#include "filters/median_tiles.h"

namespace zep::ZEP_VARIANT {
template class Tiles<u8>;
template class Tiles<s16>;
template class Tiles<TileKey<float>>;
}  // namespace zep::ZEP_VARIANT
