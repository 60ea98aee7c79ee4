#pragma once

#include "core/members/member_tags.h"
#include "core/text/typed.h"

// A member that names a script and its folder, as in "Skarnvelde\Race": other scripts compare it.
#define SCRIPT_NAME(name, value)                                                                                       \
    VALUE(CFastStringInt, name, .Access = kRead, .Tags = kReadByScripts,                                               \
          .Get = { [](CMwNod& nod, SMwParamValue& out) {                                                               \
                      const auto& it = static_cast<const Self&>(nod);                                                  \
                      out.Store(FitPathIntoPages(it.value));                                                           \
                  },                                                                                                   \
                   ParamKind<CFastStringInt> })
