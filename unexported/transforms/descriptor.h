// A descriptor says what to transform: lengths, steps, scales. Committed, it has a plan and can run. All of
// it stands in memory of the caller, who may ask for the sizes with a descriptor in memory of his own. No
// export reaches it.
#pragma once

#include "unexported/transforms/descriptor_plans.h"

namespace zep::ZEP_VARIANT::dft {

// What descriptors and their plans are put into, one behind the other
struct Memory {
  u8* next;     // at a multiple of 16
  u8* scratch;  // used only while a plan is made

  void* take(s64 bytes) {
    u8* const block = next;
    if (next) next += up64(bytes);
    return block;
  }
};

enum Side { kSource, kDestination };

struct Dimension {
  s64 count;     // of points, or of transforms
  s64 steps[2];  // on each side, from one to the next
};
struct Dimensions {
  int count = 0;
  Dimension* all = nullptr;

  // If there is no memory, all stays as it is.
  bool allocate(int wanted, Memory& memory) {
    auto* const block = static_cast<Dimension*>(memory.take(wanted * s64(sizeof(Dimension))));
    if (block) all = block, count = wanted;
    return block;
  }
  // The steps of one side of `other` become those of the destination.
  bool copyFrom(const Dimensions& other, Memory& memory, Side destination = kDestination) {
    if (other.count > count && !allocate(other.count, memory)) return false;
    count = other.count;
    for (int i = 0; i < count; ++i) {
      const auto& [n, steps] = other.all[i];
      all[i] = {n, {steps[kSource], steps[destination]}};
    }
    return true;
  }
};

// Which of all transforms worker i of some does: each as many as the others, until none are left
struct Share {
  s64 first, count;
};
constexpr Share shareOf(s64 worker, s64 workers, s64 all) {
  if (workers <= 1) return {0, all};
  const s64 each = (all + workers - 1) / workers, first = smallest(worker * each, all);
  return {first, smallest(each, all - first)};
}

// T is what the numbers consist of.
template <class T, bool kComplex>
class Descriptor {
 public:
  static constexpr int kForwardScale = 4, kBackwardScale = 5;

  static Answer create(Descriptor** created, int rank, const s64* lengths, Memory& memory) {
    if (rank < 1) return kBadArgument;
    Descriptor* const d = allocate(memory);
    if (!d || !d->lengths.allocate(rank, memory) || !d->transforms.allocate(1, memory)) return kNoMemory;
    s64 step = 1;
    for (int i = 0; i < rank; step *= lengths[i++]) d->lengths.all[i] = {lengths[i], {step, step}};
    d->transforms.all[0] = {1, {0, 0}};
    *created = d;
    return kDone;
  }

  // The same configuration, not committed; without the text
  Answer copy(Descriptor** copied) const {
    Descriptor* const d = allocate(*memory);
    if (!d) return kNoMemory;
    for (const auto part :
         {&Descriptor::ownLengths, &Descriptor::ownTransforms, &Descriptor::lengths, &Descriptor::transforms})
      if (!(d->*part).copyFrom(this->*part, *memory)) return kNoMemory;
    d->workers = workers;
    for (const int i : {0, 1}) d->scales[i] = scales[i], d->offsets[i] = offsets[i];
    *copied = d;
    return kDone;
  }

  // ---- Commitment

  // What commit() takes: memory for good and scratch memory; and the work buffer of every run.
  Answer getPlanSizes(Sizes& sizes) const {
    const s64 n = lengths.all[0].count;
    if (isForMany()) {
      sizes = {128 + 16 * (n - n / (n < 1024 ? 16 : 32)), 0, 0};
      return kDone;
    }
    if (n < 1 || !flag() || Plan::findSizes(n, sizes)) return kFailed;
    sizes = Plan::kOwnSize + sizes;
    return kDone;
  }

  // Takes new memory every time. If it fails, an earlier commitment stays.
  Answer commit() {
    Sizes sizes;
    if (const Answer answer = getPlanSizes(sizes)) return answer;
    if (sizes.init && !memory->scratch) return kBadArgument;
    void* const block = memory->take(sizes.spec);
    if (!block) return kNoMemory;
    release();
    const int n = int(lengths.all[0].count);
    const DefaultFloatingPoint environment;  // the tables outlast what the caller's thread has set now
    if (isForMany()) {
      putComplexRecord(many = up64(static_cast<FftRecord<T>*>(block)), orderOf(n), flag());
    } else {
      plan = static_cast<Plan*>(block);
      *plan = {ScalesOfFlag<T>(flag(), n), sizes.work != 0};
      plan->makeTables(n, flag(), memory->scratch);
    }
    return kDone;
  }
  void release() { plan = nullptr, many = nullptr; }
  bool isCommitted() const { return plan || many; }

  // The packing counts for real numbers only.
  template <bool kInverse>
  Answer run(const T* src, T* dst, int packing, void* work) const {
    if (many) return runShare<kInverse>(src, dst, 0, 1);
    return plan ? plan->template run<kInverse>(src, dst, packing, work) : kFailed;
  }

  // What worker i of some does of many transforms, which begin `steps` apart. There is no work buffer.
  template <bool kInverse>
  Answer runShare(const T* src, T* dst, int worker, int workers) const {
    if (!many) return kFailed;
    alignas(64) T buffer[2 * kMostOfMany];
    const auto& [all, steps] = transforms.all[0];
    const bool isInPlace = !dst || dst == src;
    src += 2 * offsets[kSource];
    dst = isInPlace ? const_cast<T*>(src) : dst + 2 * offsets[kDestination];
    const auto [first, count] = shareOf(worker, workers, all);
    for (s64 i = first; i < first + count; ++i)
      transformPoints<kInverse>(many, src + 2 * i * steps[kSource], dst + 2 * i * steps[kDestination], buffer,
                                T(1));
    return kDone;
  }

  // ---- Configuration. What changes the scales or steps ends the commitment.

  void getSteps(Side side, s64* out) const {  // the offset of the first number comes first
    *out = offsets[side];
    for (int i = 0; i < ownLengths.count; ++i) out[1 + i] = ownLengths.all[i].steps[side];
  }
  void setSteps(Side side, const s64* in) {
    release();
    offsets[side] = *in;
    for (int i = 0; i < ownLengths.count; ++i) ownLengths.all[i].steps[side] = in[1 + i];
  }
  void getLengths(s64* out) const {
    for (int i = 0; i < ownLengths.count; ++i) out[i] = ownLengths.all[i].count;
  }
  s64 getRank() const { return ownLengths.count; }

  Answer getTransforms(Dimension* out) const {
    if (!ownTransforms.count) return kBadArgument;
    *out = ownTransforms.all[0];
    return kDone;
  }
  Answer setTransforms(const Dimension& in) {
    if (!ownTransforms.count || !in.count) return kBadArgument;
    ownTransforms.all[0] = in;
    return kDone;
  }

  Answer getScale(double* out, int which) const {
    if (which != kForwardScale && which != kBackwardScale) return kBadArgument;
    *out = scales[which - kForwardScale];
    return kDone;
  }
  Answer setScale(double value, int which) {
    if (which != kForwardScale && which != kBackwardScale) return kBadArgument;
    double& scale = scales[which - kForwardScale];
    if (!(scale == value)) release();
    scale = value;
    return kDone;
  }

  void getText(char* out, u64 length) const { __builtin_memcpy(out, text, textLength(length)); }
  void setText(const char* in, u64 length, char pad) {
    __builtin_memset(text, pad, sizeof(text));
    __builtin_memcpy(text, in, textLength(length));
  }

  // All transforms run on the thread of the caller, however many workers are asked for.
  static constexpr int defaultLimit(int workers) { return workers == 1 ? 32768 : 1; }
  s64 getWorkers() const { return isCommitted() ? 1 : workers; }
  Answer setWorkers(s64 wanted) {
    if (wanted < 0) return kBadArgument;
    workers = int(wanted);
    return kDone;
  }

  Dimensions lengths, transforms;        // what is committed
  Dimensions ownLengths, ownTransforms;  // what the functions above see; empty at first

 private:
  using Plan = std::conditional_t<kComplex, ComplexPlan<T>, RealPlan<T>>;

  static Descriptor* allocate(Memory& memory) {
    constexpr int kSize = 832;
    static_assert(sizeof(Descriptor) <= kSize);
    auto* const d = static_cast<Descriptor*>(memory.take(kSize));
    if (d) *d = {}, d->memory = &memory;
    return d;
  }

  static u64 textLength(u64 length) { return length < sizeof(text) ? length : sizeof(text); }

  // Plans scale by 1 / n or its root, whatever the scales are: only which of them are not 1 counts.
  int flag() const {
    const bool isForward = !(scales[0] == 1), isBackward = !(scales[1] == 1);
    if (isForward && isBackward) return scales[0] == scales[1] ? 4 : 0;
    return isForward ? 1 : isBackward ? 2 : 8;
  }

  // Variant 4 has five lengths that take any number of transforms from and to any place, and no work buffer.
  static constexpr bool kHasMany = kVariant == 4 && kComplex && kSingle<T>;
  static constexpr int kMostOfMany = 2048;
  bool isForMany() const {
    const auto& [n, steps] = lengths.all[0];
    return kHasMany && lengths.count == 1 && flag() == zepDivideNothing && steps[kSource] == 1 &&
           steps[kDestination] == 1 && n >= 128 && n <= kMostOfMany && isPowerOfTwo(n);
  }

  Memory* memory = nullptr;  // lasts as long as the descriptor
  Plan* plan = nullptr;
  FftRecord<T>* many = nullptr;
  double scales[2] = {1, 1};
  s64 offsets[2] = {};
  int workers = 0;
  char text[10] = {};
};

}  // namespace zep::ZEP_VARIANT::dft
