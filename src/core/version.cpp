/*
 * Gives each variant a constant version record, whose address both getters return.
 */
#include "variant.h"
namespace zep::ZEP_VARIANT {
static constexpr ZepLibVersion record{1, 0, 0, 1, {'v', '0' + ZEP_LEVEL}, "zepIP", "1.0 (r0x00000001)", __DATE__};
const ZepLibVersion* zepiGetLibVersion() { return &record; }
const ZepLibVersion* zepsGetLibVersion() { return &record; }
}
