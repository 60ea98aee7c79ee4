#pragma once

#include "core/members/member_tags.h"
#include "core/text/typed.h"

// Declares a member that tells scripts the name of another script with its folder, as in "Skarnvelde\Race". They
// compare it.
#define SCRIPT_NAME(name, value)                                                                                       \
    VALUE(CFastStringInt, name, .Access = kRead, .Tags = kReadByScripts,                                               \
          .Get = { [](CMwNod& nod, SMwParamValue& out) {                                                               \
                      const auto& it = static_cast<const Self&>(nod);                                                  \
                      out.Store(FitPathIntoPages(it.value));                                                           \
                  },                                                                                                   \
                   ParamKind<CFastStringInt> })
