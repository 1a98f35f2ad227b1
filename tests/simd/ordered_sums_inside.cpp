// The orders of sums, as formulas.
#include "simd/ordered_sums.h"

#include <gtest/gtest.h>

#include <string>

namespace zep::ZEP_VARIANT {
namespace {

// A number that knows how it was made.
struct Formula {
  std::string text;
  // Turns the zeros with which empty sums start into the text "0", so that they show up in the
  // results below.
  Formula(int number = 0) : text(std::to_string(number)) {}
  Formula(std::string text) : text(text) {}
  friend Formula operator+(const Formula& a, const Formula& b) { return "(" + a.text + "+" + b.text + ")"; }
  friend Formula operator-(const Formula& a, const Formula& b) { return "(" + a.text + "-" + b.text + ")"; }
};
Formula letter(std::ptrdiff_t i) { return std::string(1, char('a' + i)); }

// Terms that can join a sum in one step: addTo writes & where a separate addition writes + and
// brackets. Rounded, used below, brings back the plain +.
struct Products {
  Formula operator()(std::ptrdiff_t i) const { return letter(i); }
  Formula addTo(const Formula& sum, std::ptrdiff_t i) const { return sum.text + "&" + letter(i).text; }
};

TEST(OrderedSums, FollowTheirText) {
  // A capital letter starts a new sum, a small one adds to the latest, and + joins the latest two
  // with the older on the left.
  EXPECT_EQ(sumInOrder<"AbCd+e">(letter).text, "(((a+b)+(c+d))+e)");
  EXPECT_EQ(sumInOrder<"CabJ+De+">(Products()).text, "((c&a&b+j)+d&e)");
  EXPECT_EQ(sumInOrder<"aCb+">(letter, Formula("s")).text, "((s+a)+(c+b))");
  // The start s would stand on the left, as in the line above; with the dot it comes last.
  EXPECT_EQ(sumInOrder<"AbC-.+">(letter, Formula("s")).text, "(((a+b)-c)+s)");
}

TEST(OrderedSums, GoOnGroupByGroup) {
  std::ptrdiff_t next = 1;
  // From 1 to 6 there is room for the pairs b, c and d, e. That leaves next at 5, where addSingly
  // goes on with f and g.
  const Formula groups = addGroups<"Ab+">(Formula("s"), Products(), next, 6);
  EXPECT_EQ(groups.text, "((s+b&c)+d&e)");
  EXPECT_EQ(addSingly(groups, Rounded{Products()}, next, 7).text, "((((s+b&c)+d&e)+f)+g)");
  EXPECT_EQ(next, 7);
  EXPECT_EQ(addBackward(Formula("s"), letter, 1, 4).text, "(((s+d)+c)+b)");
}

TEST(OrderedSums, FillWholeBlocks) {
  std::ptrdiff_t next = 1;
  // Three elements do not fill a block of four, so sum and next stay as they are.
  EXPECT_EQ((addInBlocks<1, 4>(Formula("s"), letter, next, 4).text), "s");
  EXPECT_EQ(next, 1);
  // Four lanes start as s, 0, 0, 0 and take b to e; then lanes 0 and 2 are joined, and 1 and 3.
  EXPECT_EQ((addInBlocks<1, 4>(Formula("s"), letter, next, 6).text), "(((s+b)+(0+d))+((0+c)+(0+e)))");
  EXPECT_EQ(next, 5);
  next = 0;
  EXPECT_EQ((addInBlocks<4, 1>(Formula("s"), letter, next, 9).text),
            "((((s+a)+e)+((0+b)+f))+(((0+c)+g)+((0+d)+h)))");
  next = 0;
  EXPECT_EQ((addInBlocks<2, 2>(Formula("s"), letter, next, 4).text), "(((s+a)+(0+c))+((0+b)+(0+d)))");
  next = 0;
  // The last argument 1 has a added singly before the block of b and c; d is left over.
  EXPECT_EQ((addInBlocks<1, 2>(Formula("s"), Products(), next, 4, 1).text), "((s+a)&b+0&c)");
  EXPECT_EQ(next, 3);
}

}  // namespace
}  // namespace zep::ZEP_VARIANT
