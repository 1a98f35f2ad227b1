// The order in which variants 1 to 4 add the floats of a window: each of its rows as a line below says, then
// the rows from the top down (box_rows.h). Variants 0 and 5 need no table: see float_box.cpp.
//
// The first line that fits counts. An example: variant 4, windows of 5 columns, in the middle of a row (B) in
// the middle of an image (D). {0, 5, "4", "BQ", "ABDEF", "BdCe+a"} fits: ((b + d) + (c + e)) + a.
//
//   step      0: each window is added up by itself
//             4, 8: from a running sum, which moves on by so many columns
//   width     of the window; with a running sum, what is left of it after whole steps
//   variants  that have this order. Here and in the next two columns, an empty text fits all
//   places    in the row, whose sums are made in blocks of a register:
//             F first block, B block, L last block
//             Q, P, S: four sums, a pair and a single one behind the blocks
//             p, s: the same as P and S, where no Q comes before and the image is not filtered in place
//   roles     of the row: A first, B early, C passing, D middle, E late, F last (see Role)
//   order     a capital letter begins a sum, a small one adds to it, + adds the last two (see SumOrder)
//             a, b, c ...: the pixels of the window, or those behind the running sum
//             r: the running sum; s: the sum of the rows above
#pragma once

namespace zep {

inline constexpr int kAnyWidth = -1;
struct WindowOrder {
  int step, width;
  const char *variants, *places, *roles, *order;
};

// clang-format off
inline constexpr WindowOrder kWindowOrders[] = {
    {0,  1, "",   "",      "",      "A"},
    {0,  3, "4",  "B",     "EF",    "Bcsa"},
    {0,  3, "4",  "B",     "ABDEF", "Bca"},
    {0,  3, "34", "",      "",      "Abc"},
    {0,  3, "12", "SP",    "F",     "Bca"},
    {0,  3, "12", "",      "",      "Abc"},
    {0,  5, "4",  "Q",     "EF",    "SbCe+da"},
    {0,  5, "4",  "BQ",    "EF",    "BdCe+sa"},
    {0,  5, "4",  "Q",     "ABDEF", "BeCd+a"},
    {0,  5, "4",  "BQ",    "ABDEF", "BdCe+a"},
    {0,  5, "34", "S",     "",      "AbCd+e"},
    {0,  5, "34", "SPQ",   "",      "CdeAb+"},
    {0,  5, "34", "",      "",      "CedAb+"},
    {0,  5, "12", "S",     "",      "AbCd+e"},
    {0,  5, "12", "",      "",      "AbCde+"},
    {0,  7, "4",  "Q",     "F",     "ScBe+Dfg+a"},
    {0,  7, "4",  "BQ",    "F",     "SbFg+Dec+a"},
    {0,  7, "4",  "p",     "CE",    "AbCd+eSgf+"},
    {0,  7, "4",  "Pp",    "CE",    "BcadeSgf+"},
    {0,  7, "4",  "Pp",    "CEF",   "ScBe+Dgf+a"},
    {0,  7, "4",  "PQp",   "CEF",   "FgesAbCd++"},
    {0,  7, "4",  "BLPQp", "C",     "AbsFg+Dec+"},
    {0,  7, "4",  "p",     "",      "AbCd+eFg+"},
    {0,  7, "4",  "Pp",    "",      "BcadeFg+"},
    {0,  7, "4",  "PQp",   "",      "AbCd+Fge+"},
    {0,  7, "4",  "BLPQp", "CEF",   "SbAf+CeDg++"},
    {0,  7, "4",  "SPQp",  "ABCDE", "BcadEfg+"},
    {0,  7, "4",  "BLPQp", "",      "AbFg+Dec+"},
    {0,  7, "34", "SPQsp", "F",     "DeFg+Abc+"},
    {0,  7, "34", "SP",    "",      "AbcdEfg+"},
    {0,  7, "34", "BLSP",  "",      "AbFg+Ced+"},
    {0,  7, "34", "",      "",      "AbCd+Efg+"},
    {0,  7, "12", "F",     "",      "AbCd+Efg+"},
    {0,  7, "12", "S",     "F",     "AbcdFge+"},
    {0,  7, "12", "",      "",      "AbcdEfg+"},
    {0,  9, "4",  "BL",    "C",     "AbfGh+CeDi++"},
    {0,  9, "4",  "P",     "CEF",   "EihSf+AbgCd++"},
    {0,  9, "4",  "P",     "",      "FiGh+Bcd+Ae+"},
    {0,  9, "4",  "BLP",   "CEF",   "SbFg+DeHi++ca"},
    {0,  9, "4",  "PQ",    "",      "BfGi+CeDh++a"},
    {0,  9, "4",  "BLPQ",  "",      "BfGh+CeDi++a"},
    {0,  9, "34", "SP",    "",      "AbCd+ghEif+"},
    {0,  9, "34", "",      "",      "CedHi+AbFg++"},
    {0, 11, "4",  "P",     "F",     "AbcefKi+SdGh++j"},
    {0, 11, "4",  "PQ",    "F",     "DehFg+Ijk+sAbc+"},
    {0, 11, "4",  "P",     "CEF",   "AbcefIjk+SdGh++"},
    {0, 11, "4",  "PQ",    "CEF",   "DehFg+Kji+sAbc+"},
    {0, 11, "4",  "P",     "",      "AbcekjDgFh++i"},
    {0, 11, "4",  "PQ",    "",      "DehFg+Kji+Abc+"},
    {0, 11, "34", "P",     "",      "AbcefGhd+Ijk+"},
    {0, 11, "34", "PQ",    "",      "DehFg+Ijk+Abc+"},
    {0, 11, "34", "SPQ",   "",      "AbcefGhd+Kji+"},
    {0, 11, "34", "",      "",      "AbcedhFg+Ijk+"},
    {0, 13, "4",  "Q",     "F",     "MijKl+Fgh+sAebCd++"},
    {0, 13, "4",  "Q",     "CEF",   "KlMj+iFgh+sAebCd++"},
    {0, 13, "4",  "PQ",    "CEF",   "AebCd+ijKm+SfGh++l"},
    {0, 13, "4",  "P",     "",      "AebCd+imKl+FgHj++"},
    {0, 13, "4",  "PQ",    "",      "KlMj+iFgh+AebCd++"},
    {0, 13, "34", "Q",     "",      "MijKl+Fgh+AebCd++"},
    {0, 13, "34", "SPQ",   "",      "AebCd+ijGhf+Klm+"},
    {0, 13, "34", "",      "",      "AebCd+hFg+MijKl++"},
    {0, 15, "4",  "P",     "F",     "AeBf+Cdg+ijSh+KlMn++o"},
    {0, 15, "4",  "PQ",    "F",     "MiNj+Klo+hsAeBf+Cdg++"},
    {0, 15, "4",  "P",     "CEF",   "AeBf+Cdg+ijSh+MonKl++"},
    {0, 15, "4",  "P",     "",      "AeBf+Cdg+ikHj+Lno+m"},
    {0, 15, "4",  "PQ",    "",      "MiNj+Klo+hAeBf+Cdg++"},
    {0, 15, "4",  "SPQ",   "",      "AeBf+Cdg+ijhMonKl++"},
    {0, 15, "34", "Q",     "",      "MinjKol+hAefbCgd++"},
    {0, 15, "4",  "",      "",      "AeBf+Cdg+hMiNj+Klo++"},
    {0, 15, "34", "SPQ",   "",      "AefbCgd+ijhMonKl++"},
    {0, 15, "34", "",      "",      "AefbCgd+hMinjKol++"},
    {4,  0, "",   "",      "",      "R"},
    {4,  1, "",   "",      "F",     "AdBc+r"},
    {4,  1, "",   "",      "",      "Ra"},
    {4,  2, "",   "",      "",      "Abr"},
    {4,  3, "",   "P",     "",      "Abcr"},
    {4,  3, "",   "S",     "ABCDE", "Abcr"},
    {4,  3, "",   "",      "",      "RcAb+"},
    {8,  0, "4",  "Q",     "F",     "AbcSd+EfGh++r"},
    {8,  0, "4",  "P",     "A",     "EfGh+Bdc+Ra+"},
    {8,  0, "4",  "Q",     "CEF",   "AbgEfh+Cds+r"},
    {8,  0, "4",  "Q",     "",      "BgFh+Cd+Rae+"},
    {8,  0, "4",  "PQ",    "",      "EfGh+Bcd+Ra+"},
    {8,  0, "34", "S",     "AB",    "RcdAb+ghEf+"},
    {8,  0, "34", "SPQ",   "A",     "RcdAb+ghEf+"},
    {8,  0, "4",  "BLPQ",  "",      "BfGh+Dec+Ra+"},
    {8,  0, "34", "BL",    "",      "CedRh+AbFg++"},
    {8,  0, "34", "",      "",      "AbCd+rghEf+"},
    {8,  1, "4",  "PQ",    "A",     "EhFg+Acb+Rd+"},
    {8,  1, "4",  "Q",     "ACEF",  "AdbSc+EhFg++r"},
    {8,  1, "34", "S",     "AB",    "RbcAd+fgEh+"},
    {8,  1, "34", "SPQ",   "A",     "RbcAd+fgEh+"},
    {8,  1, "4",  "PQ",    "",      "EhFg+Abc+Rd+"},
    {8,  1, "4",  "BLPQ",  "",      "AhEf+BdCg++r"},
    {8,  1, "34", "BL",    "",      "BdcRg+AhEf++"},
    {8,  1, "34", "",      "",      "AdBc+rfgEh+"},
    {8,  2, "4",  "P",     "A",     "AbCe+DfGh++r"},
    {8,  2, "4",  "PQ",    "A",     "RbCe+DhFg++a"},
    {8,  2, "4",  "Q",     "ABD",   "DhFg+Aeb+Rc+"},
    {8,  2, "4",  "Q",     "",      "AbcesDhFg++r"},
    {8,  2, "4",  "PQ",    "",      "DfGh+Aeb+Rc+"},
    {8,  2, "4",  "LPQ",   "ABCDE", "RfAb+DeGh++c"},
    {8,  2, "4",  "BLPQ",  "",      "DeghBf+Ac+r"},
    {8,  2, "34", "SPQ",   "A",     "RabcefDg+h"},
    {8,  2, "34", "S",     "ABC",   "RabcefDg+h"},
    {8,  2, "34", "BL",    "",      "AcbRf+Deg+h"},
    {8,  2, "34", "",      "",      "AbcrefDg+h"},
    {8,  3, "4",  "Q",     "C",     "RabsDe+CfGh++"},
    {8,  3, "4",  "Q",     "CEF",   "AbsDe+CfGh++r"},
    {8,  3, "4",  "PQ",    "",      "CfGh+Dea+Rb+"},
    {8,  3, "4",  "BLPQ",  "",      "CdfeAbh+gr"},
    {8,  3, "34", "SPQ",   "DEF",   "AbrdeCf+hg"},
    {8,  3, "34", "SPQ",   "",      "RabdeCf+hg"},
    {8,  3, "34", "",      "",      "ReAb+Cdf+Gh+"},
    {8,  4, "4",  "Q",     "CEF",   "AedBg+ShCf++r"},
    {8,  4, "4",  "Q",     "",      "AedBg+Cfh+r"},
    {8,  4, "4",  "PQ",    "",      "BgDe+Cfh+Ra+"},
    {8,  4, "4",  "BLPQ",  "",      "AehBc+Dgf+r"},
    {8,  4, "34", "BL",    "",      "AeBc+Rd+hFg+"},
    {8,  4, "34", "",      "",      "AebRcd+gFh+"},
    {8,  5, "4",  "Q",     "CEF",   "RbcAd+sEgFh++"},
    {8,  5, "4",  "Q",     "",      "RbcAd+EgFh++"},
    {8,  5, "4",  "PQ",    "",      "AcBh+Efg+Rd+"},
    {8,  5, "4",  "BLPQ",  "",      "AbdcGh+Ef+r"},
    {8,  5, "34", "BL",    "",      "AbdRc+hgEf+"},
    {8,  5, "34", "",      "",      "RbcAd+Fh+Eg+"},
    {8,  6, "4",  "Q",     "CEF",   "RabchSd+Fge+"},
    {8,  6, "4",  "Q",     "",      "RabchdFge+"},
    {8,  6, "4",  "PQ",    "",      "AgBh+Def+Rc+"},
    {8,  6, "4",  "BLPQ",  "",      "AcgFh+Bed+r"},
    {8,  6, "34", "BL",    "",      "RbAc+ghfDe+"},
    {8,  6, "34", "",      "",      "RabchEg+Df+"},
    {8,  7, "4",  "Q",     "CEF",   "RbadGh+Sc+Ef+"},
    {8,  7, "4",  "Q",     "",      "RbadGh+cEf+"},
    {8,  7, "4",  "PQ",    "",      "AdGh+Cfe+Rb+"},
    {8,  7, "4",  "BLPQ",  "",      "RbcDh+AfEg++"},
    {8,  7, "34", "BL",    "",      "RbafgeDhc+"},
    {8,  7, "34", "",      "",      "RbaDf+Ce+hg"},
};

// The next running sum, from the sums of the windows one step before. In steps of four, a, b, c, d leave and
// e, f, g, h enter; in steps of eight, a to h leave and nothing enters yet.
inline constexpr WindowOrder kMoves[] = {
    {8, kAnyWidth, "3",  "",      "",      "CedhAbFg++-"},
    {8,         2, "4",  "SPQsp", "",      "B-Af-DeGh+-C-"},
    {8,         3, "4",  "SPQsp", "F",     "B-Af-DeGh+-C-"},
    {8,         4, "4",  "SPQsp", "F",     "B-Af-DeGh+-C-"},
    {8, kAnyWidth, "4",  "",      "",      "B-Fg-CeDh+-A-"},
    {4,         0, "4",  "",      "",      "EfD-Abc-Gh+.+"},
    {4,         0, "",   "",      "",      "AbCd+-EfGh++"},
    {4,         1, "",   "",      "F",     "AbCd+-"},
    {4,         1, "",   "",      "",      "AbCd+-Ghf+"},
    {4,         2, "4",  "FBL",   "",      "gHB-+Cd-A-"},
    {4,         2, "4",  "",      "ABCDE", "gHB-+Cd-A-"},
    {4,         2, "",   "",      "",      "Gh+AbCd+-"},
    {4,         3, "",   "",      "",      "hAbCd+-"},
};

// The running sum that a row begins with, in steps of eight. Places: F the first eight pixels, B the next ones,
// L what is left of the window.
inline constexpr WindowOrder kBeginnings[] = {
    {8, kAnyWidth, "3",  "F", "", "CedhAbFg++"},
    {8, kAnyWidth, "4",  "F", "", "AbFg+Deh+c"},
    {8, kAnyWidth, "3",  "B", "", "Ced.h+AbFg++"},
    {8, kAnyWidth, "4",  "B", "", "AbFg+CeDh++.+"},
    {8,         0, "",   "L", "", "."},
    {8,         1, "",   "L", "", "a"},
    {8,         2, "",   "L", "", "Ab+"},
    {8,         3, "",   "L", "", "cAb+"},
    {8,         4, "",   "L", "", "dcAb+"},
    {8,         5, "",   "L", "", "dcAeb+"},
    {8,         6, "3",  "L", "", "dcAfBe++"},
    {8,         6, "4",  "L", "", "fCd+Aeb+"},
    {8,         7, "",   "L", "", "dCg+AfBe++"},
};
// clang-format on

}  // namespace zep
