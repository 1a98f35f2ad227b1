// Every dispatched export, once. The public header spells the signatures.
#pragma once

#include "zep.h"

#define ZEP_EXPORTS(X) \
  X(zepiGetLibVersion) \
  X(zepsGetLibVersion)

#define ZEP_DECLARE(name) decltype(::name) name;
