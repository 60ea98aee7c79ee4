#pragma once

#include "core/members/member_tags.h"
#include "core/text/user_text.h"

// Declares a member that gives scripts the path of another script, such as "Skarnvelde\Race". The backslashes between
// the parts of the path stay, because scripts compare the path with other paths.
#define SCRIPT_NAME(name, value)                                                                                       \
    VALUE(CFastStringInt, name, .Access = kRead, .Tags = kReadOnlyForScripts,                                          \
          .Get = { [](CMwNod& nod, SMwParamValue& out) {                                                               \
                      const auto& it = static_cast<const Self&>(nod);                                                  \
                      out.Store(MakePathSafeForPages(it.value));                                                       \
                  },                                                                                                   \
                   ParamKind<CFastStringInt> })
