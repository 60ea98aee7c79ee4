/*
 * Turns the listing of a folder into lines of advice about names that the engine confuses or
 * cannot use. GetFileNameAdvice sorts the lines into three groups, and LogFileNameAdvice logs
 * those that it has not logged before. File paths are made by appending a name to `folder`, which
 * must therefore end with a separator.
 */
#include "system/file_name_advice.h"

#include "core/log.h"
#include "core/text/foreign_text.h"
#include "core/text/format.h"
#include "platform/text.h"
#include "system/paths.h"

#include <filesystem>
#include <unordered_set>

SFileNameAdvice GetFileNameAdvice(std::u16string_view folder, const SFolderListing& listing,
                                  std::u16string_view pattern)
{
    SFileNameAdvice result;
    std::error_code error;
    const auto pathOf = [&](const CFastStringInt& name) { return HostPath(CFastStringInt(folder) + name); };
    const auto describeTwins = [&](const std::vector<SFileEntry>& entries, const char* advice) {
        std::vector<CFastStringInt> lines;
        // Two names may lead to one and the same file, for example through a link, and then there
        // is nothing to rename. If the comparison fails, `equivalent` returns false and the pair
        // is reported.
        for (const SFileEntry& entry : entries)
            if (!entry.CaseDuplicate.empty() &&
                !std::filesystem::equivalent(pathOf(entry.Name), pathOf(entry.CaseDuplicate), error))
                lines.push_back(FormatArgs(advice, { entry.Name, entry.CaseDuplicate }));
        return lines;
    };
    result.CaseDuplicateLines =
        describeTwins(listing.Files, "To the game, %1 and %2 have the same name: rename one of them.");
    result.CaseDuplicateFolderLines = describeTwins(
        listing.Folders, "To the game, the folders %1 and %2 have the same name: put all files into the first one.");
    constexpr const char* kForeign = "Rename %1: the game does not know all characters of this name.";
    for (const SFileEntry& file : listing.Files)
        if (!HasOnlyLegalChars(file.Name)) result.UnnameableFileLines.push_back(FormatArgs(kForeign, { file.Name }));
    const auto isSame = [](char16_t a, char16_t b) { return FoldCase(a) == FoldCase(b); };
    for (const std::string& hostName : listing.Unnameable) {
        // Copies from Windows may have a file with this ending beside each file that came from the web.
        const bool isOfWindows = hostName.ends_with(":Zone.Identifier");
        // Uses the bytes of the host's name, because the engine's form of the name may not lead
        // back to the file. Folders, and entries whose status cannot be read, get no advice.
        if (isOfWindows || !std::filesystem::is_regular_file(HostPath(folder) + hostName, error)) continue;
        const CFastStringInt name = FromUtf8OrLatin1(hostName);
        const char* const advice = folder.size() + name.size() > kMaxPath
                                       ? "Give %1 or its folders a shorter name: the path is too long for the game."
                                       : kForeign;
        // `pattern` narrows only these names. The lines above are made for the whole listing.
        if (MatchPattern(std::u16string_view(name), pattern, isSame))
            result.UnnameableFileLines.push_back(FormatArgs(advice, { name }));
    }
    return result;
}

void LogFileNameAdvice(std::u16string_view folder, const SFolderListing& listing)
{
    static std::unordered_set<std::u16string> s_Told;
    const SFileNameAdvice advice = GetFileNameAdvice(folder, listing);
    for (const auto* lines :
         { &advice.CaseDuplicateLines, &advice.CaseDuplicateFolderLines, &advice.UnnameableFileLines })
        for (const CFastStringInt& line : *lines)
            if (s_Told.insert(CFastStringInt(folder) + line).second) Log(ToUtf8(CFastStringInt(folder) + u": " + line));
}
