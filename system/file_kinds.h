#pragma once

#include "core/text/text.h"

// Files that are no resource files are told apart by the ends of their names. The class of such files registers
// its own beside its table; of several that fit, the longest counts.
struct CSystemFileKind {
    CSystemFileKind(std::string_view ending, u32 classId);
};

u32 ClassIdFromFileName(std::u16string_view name); // 0xFFFFFFFF when no class knows it
std::string_view GetExtensionOfClass(u32 classId); // the first that was registered, or ".unknown"
