#include "importer/command.h"

#include "core/log.h"
#include "core/text/format.h"
#include "importer/warnings.h"
#include "platform/text.h"
#include "system/file_name_advice.h"
#include "system/paths.h"

#include <filesystem>

struct SCommand {
    std::string_view Word;
    u32 ArgumentCount;
    void (*Run)(std::span<const CFastStringInt> arguments, CCommandResult& result);
};
constexpr SCommand kCommands[] = { { "CarSkin", 2, RunCarSkinCommand },
                                   { "Solid", 1, RunSolidCommand },
                                   { "Object", 1, RunObjectCommand } };

constexpr const char16_t* kUsage = u"Syntax : TavokImporter CarSkin <SourceFolderName> <CarSkinName>\n"
                                   u"Syntax : TavokImporter Solid <SourceFileName>\n"
                                   u"Syntax : TavokImporter Object <SourceFileName> [/MaxSize=xxx] [/HqDds]\n"
                                   u"Syntax : TavokImporter Object /MaterialList\n";

void CCommandResult::LogOldFailureAndReplaceText(CFastStringInt message, bool isFailure)
{
    if (m_IsTextFailure) Log(ToUtf8(m_Text));
    m_Text = std::move(message);
    m_IsTextFailure = isFailure;
    m_HasFailed |= isFailure;
}

void CCommandResult::Append(std::u16string_view text, bool isFailure)
{
    if (!m_Text.empty() && !m_Text.ends_with(u'\n')) m_Text += u"\r\n";
    m_Text += text;
    m_IsTextFailure |= isFailure;
    m_HasFailed |= isFailure;
}

void CCommandResult::WarnAndMarkAsFailed(std::u16string_view text)
{
    Warn(text);
    m_HasFailed = true;
}

// Warns if the name of `source` has several dots, and another file of the same type makes an item or solid of the same
// name: names end at the first dot. Within one run the second source is refused; in a later run it takes the place of
// the first.
static void NoteNamesake(std::u16string_view folder, const CFastStringInt& source)
{
    const CFastStringInt stem = PathStripAllExtensions(source), ending = PathGetLastExtension(source);
    if (stem + ending == source) return;
    const auto files = ListFiles(folder, stem + u".*").value_or(std::vector<CFastStringInt>());
    for (const CFastStringInt& file : files)
        if (file != source && PathGetLastExtension(file) == ending)
            return Warn(source + u" and " + file +
                        u" make the same file, because names end at the first dot: rename one of them.");
}

std::optional<std::vector<CFastStringInt>> ListSourceFiles(std::u16string_view folder, std::u16string_view pattern,
                                                           CCommandResult& result)
{
    const std::optional<SFolderListing> listing = ListFolder(folder, pattern);
    if (!listing) return {};
    const bool isPattern = pattern.find_first_of(u"*?") != pattern.npos;
    const SFileNameAdvice advice = GetFileNameAdvice(folder, *listing, pattern);
    for (const auto* lines : { &advice.CaseDuplicateLines, &advice.UnnameableFileLines })
        for (const CFastStringInt& line : *lines) isPattern ? result.WarnAndMarkAsFailed(line) : Warn(line);
    std::vector<CFastStringInt> names;
    for (const SFileEntry& file : listing->Files)
        if (HasOnlyLegalChars(file.Name)) names.push_back(file.Name);
    if (names.size() == 1) NoteNamesake(folder, names[0]);
    return names;
}

void ImporterRunCommand(std::span<const CFastStringInt> commandsAndArguments, CCommandResult& result)
{
    size_t used = 0; // the index behind the last argument that a command has used
    CFastString ignored;
    for (size_t i = 0; i < commandsAndArguments.size(); ++i) {
        const CFastString word = ToUtf8(commandsAndArguments[i]);
        for (const SCommand& command : kCommands) {
            if (!EqualsNoCase(word, command.Word) || commandsAndArguments.size() - i <= command.ArgumentCount) continue;
            used = std::max(used, i + 1 + command.ArgumentCount);
            result.Try([&] { command.Run(commandsAndArguments.subspan(i + 1, command.ArgumentCount), result); });
        }
        if (i >= used) ignored += " " + word;
    }
    if (!used) return result.Fail(kUsage);
    if (!ignored.empty()) Warn("ignored:" + ignored);
}
