#include "system/file_kinds.h"

#include "system/paths.h"

static std::vector<std::pair<std::string_view, u32>>& Kinds()
{
    // the list is made when it is first used, because static objects of other sources add their kinds before `main`
    static std::vector<std::pair<std::string_view, u32>> s_Kinds;
    return s_Kinds;
}

CSystemFileKindRegistration::CSystemFileKindRegistration(std::string_view ending, u32 classId)
{
    Kinds().emplace_back(ending, classId);
}

u32 ClassIdFromFileName(std::u16string_view name)
{
    std::string_view longest;
    u32 found = 0xFFFFFFFF;
    for (const auto& [ending, classId] : Kinds()) {
        if (ending.size() <= longest.size() || !StringIntEndsWithNoCase(name, ending)) continue;
        longest = ending;
        found = classId;
    }
    return found;
}

std::string_view GetExtensionOfClass(u32 classId)
{
    for (const auto& [ending, ownId] : Kinds())
        if (ownId == classId) return ending;
    return ".unknown";
}
