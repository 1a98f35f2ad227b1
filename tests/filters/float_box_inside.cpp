// The order in which floats are added shows in the last bits: a checksum for each width guards it.
#include "filters/float_box.h"

#include <gtest/gtest.h>

#include <vector>

#include "variant.h"

namespace zep::ZEP_VARIANT {
namespace {

constexpr int kFirstWidth = 2, kWidths = 22;
constexpr u32 kChecksums[][kWidths] = {
    // variants 1 and 2
    {0xa977b88b, 0x35142fe2, 0xea2e2dae, 0x84bac575, 0xcde906e1, 0xe1f280ca, 0xe423b5b3, 0x0836887a,
     0x725588ae, 0x9e1fac07, 0xa897dea5, 0x81483046, 0xad4cf51c, 0x6b659321, 0x71702491, 0x08b95136,
     0x6ee4476f, 0x997a5f30, 0x7cffb106, 0x626cf877, 0xbedf0bbe, 0x32bf4350},
    // variant 3
    {0xa977b88b, 0x35142fe2, 0xea2e2dae, 0x3da5ec13, 0xcde906e1, 0x165b4a55, 0x653cafbf, 0x75df709f,
     0xf02e5680, 0x35cec857, 0xb767949d, 0x51e25041, 0x6a816774, 0xde7f8dbb, 0x85a0da97, 0xd3b1ba12,
     0xccf221bd, 0xa76cac9e, 0xc0c3630f, 0x7d8f9dd8, 0xf712f107, 0x6f0a415b},
    // variant 4; 0: any order
    {0x9fbb3f91, 0x6d08c988, 0,          0x223b0927, 0x070ab6fa, 0xacefe194, 0xa237a9ed, 0x0d42c81e,
     0x06834c50, 0xf7a6d76e, 0xf389912e, 0x89b5af2f, 0xf419784a, 0xb81222c9, 0xa274b74c, 0x9df126cd,
     0xee28285b, 0x0cda1cf5, 0x0f32ea62, 0x7dfa9d3e, 0xf3000904, 0x36529d08}};

// filter(src, dst, mask) makes dst from all windows of src. Together, the images have every place in a row
// and every role of a row.
template <class Filter>
u32 checksumOf(int width, Filter filter) {
  u32 checksum = 0;
  for (const int columns : {23, 18})
    for (const int height : {3, 5}) {
      const Size size{columns, 8 - height}, whole{columns + width - 1, 7};
      std::vector<float> src(whole.width * whole.height), dst(size.width * size.height);
      for (u32 i = 0; i < src.size(); ++i) {
        const u32 number = i * 2654435761u;
        src[i] = float(int(number >> 8) - 8000000) / float(1 << (number & 7));
      }
      filter(Piece<float, float>{{src.data(), whole.width * 4},
                                 {dst.data(), columns * 4},
                                 size,
                                 false,
                                 Workspace(nullptr),
                                 false},
             Size{width, height});
      for (const float result : dst) checksum = checksum * 31 + __builtin_bit_cast(u32, result);
    }
  return checksum;
}

TEST(BoxOfFloats, KeepsTheOrderOfItsAdditions) {
  if (kVariant == 0 || kVariant == 5) return;  // one sum runs along each row; and the order is free
  const u32* const expected = kChecksums[kVariant < 3 ? 0 : kVariant - 2];
  for (int i = 0; i < kWidths; ++i) {
    const u32 checksum = checksumOf(kFirstWidth + i, [](const Piece<float, float>& piece, Size mask) {
      const Image<const float> middles = piece.src.from(reachOf(mask).left, reachOf(mask).top);
      u8 buffer;  // not needed
      ZEP_VARIANT::zepiFilterBoxBorder_32f_C1R(
          middles.first, int(middles.step), piece.dst.first, int(piece.dst.step),
          {int(piece.size.width), int(piece.size.height)}, {int(mask.width), int(mask.height)}, zepMoreAround,
          nullptr, &buffer);
    });
    EXPECT_EQ(checksum, expected[i] ? expected[i] : checksum) << "width " << kFirstWidth + i;
  }
}

// Filters a copy of the piece in its place.
template <class Filter>
void filterInPlace(const Piece<float, float>& piece, Size mask, Filter filter) {
  const Size whole{piece.size.width + mask.width - 1, piece.size.height + mask.height - 1};
  std::vector<float> pixels(whole.width * whole.height), buffer(piece.size.width * mask.height);
  const Image<float> copy{pixels.data(), whole.width * 4};
  copyImage<float>(whole, piece.src, copy);
  const Reach reach = reachOf(mask);
  const Image<float> middles = copy.from(reach.left, reach.top);
  filter(Piece<float, float>{copy, middles, piece.size, true, Workspace(buffer.data()), false});
  copyImage<float>(piece.size, middles, piece.dst);
}

// Variants 3 and 4 could add these widths by fours as well, in the order of variant 1.
TEST(BoxOfFloats, AddsByFoursInEveryVariant) {
  if constexpr (kVariant >= 1 && kVariant <= 4) {
    for (const int width : {9, 13, 17, 21})
      for (const bool inPlace : {false, true}) {
        const u32 checksum = checksumOf(width, [=](const Piece<float, float>& piece, Size mask) {
          const auto filter = [=](const Piece<float, float>& p) {
            sumPiece<WindowMethod{4, 1}>(p, mask, inPlace);
          };
          inPlace ? filterInPlace(piece, mask, filter) : filter(piece);
        });
        EXPECT_EQ(checksum, kChecksums[0][width - kFirstWidth]) << "width " << width;
      }
  }
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
