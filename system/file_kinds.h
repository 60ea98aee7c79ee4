#pragma once

#include "core/text/text.h"

// Files that are neither resource files nor text forms are recognised by the end of their names. A static
// CSystemFileKindRegistration registers such an ending with the class that reads the file. If several endings fit, the
// longest one counts.
struct CSystemFileKindRegistration {
    CSystemFileKindRegistration(std::string_view ending, u32 classId);
};

u32 ClassIdFromFileName(std::u16string_view name); // 0xFFFFFFFF when no class knows it
std::string_view GetExtensionOfClass(u32 classId); // the first ending that was registered for the class, or ".unknown"
