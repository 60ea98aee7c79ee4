#include "importer/command.h"

#include "core/log.h"
#include "core/text/format.h"
#include "importer/warnings.h"
#include "platform/text.h"
#include "system/engine.h"
#include "system/file_name_advice.h"
#include "system/machine/known_folders.h"
#include "system/paths.h"

#include <algorithm>
#include <filesystem>
#include <unistd.h>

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

constexpr const char* kHelp = "CarSkin  packs the files of a folder as a skin for cars\n"
                              "Solid    converts the shape of meshes, without materials and textures\n"
                              "Object   makes items, with materials and textures\n"
                              "For many files, put a pattern in quotes: TavokImporter Solid 'Cars/*.fbx'\n"
                              "The guide for artists is doc/artists.md, in the folder of the program's source.";

CCommandResult::CCommandResult(std::FILE* output) : m_Output(output), m_IsTerminal(output && isatty(fileno(output)))
{
    ForgetWarnings();
}

// Returns the message as it is written to the standard streams, and clears it.
CFastString CCommandResult::TakeText()
{
    CFastString text = ToUtf8(std::exchange(m_Text, {}));
    std::erase(text, '\r');
    return text;
}

void CCommandResult::TellText()
{
    CFastString text = TakeText();
    if (text.ends_with('\n')) text.pop_back();
    if (!text.empty()) Log(text);
}

void CCommandResult::SetText(CFastStringInt message)
{
    TellText();
    m_Text = std::move(message);
}

void CCommandResult::Fail(CFastStringInt message)
{
    SetText(std::move(message));
    m_HasFailed = true;
}

void CCommandResult::Append(std::u16string_view text)
{
    if (!m_Text.empty() && !m_Text.ends_with(u'\n')) m_Text += u"\r\n";
    m_Text += text;
    // A person sees each line at once. Other programs get everything at the end, so that a command whose output nobody
    // reads any more still does its work.
    if (m_IsTerminal) WriteText();
}

void CCommandResult::WriteText()
{
    CFastString text = TakeText();
    // In a terminal, the prompt would otherwise follow on the same line.
    if (m_IsTerminal && !text.empty() && !text.ends_with('\n')) text += '\n';
    m_HasFailed |= std::fwrite(text.data(), 1, text.size(), m_Output) != text.size() || std::fflush(m_Output) != 0;
}

void CCommandResult::AddOutcome(const CFastStringInt& file, std::u16string_view failure)
{
    ++m_FileCount;
    m_HasFailed |= !failure.empty();
    NoteFault(ToUtf8(failure));
    const CFastString what = TakeFaultOrFlaw(!failure.empty());
    if (what.empty()) return;
    const auto isSame = [&](const SFault& known) { return known.What == what && known.HasFailed == !failure.empty(); };
    auto fault = std::ranges::find_if(m_Faults, isSame);
    if (fault == m_Faults.end()) fault = m_Faults.insert(fault, { what, {}, !failure.empty() });
    if (!file.empty()) fault->Files += (fault->Files.empty() ? "" : ", ") + ToUtf8(file);
    ++fault->FileCount;
}

void CCommandResult::TellOutcomes() const
{
    if (m_FileCount < 2) return;
    const auto tell = [&](bool hasFailed, const char* outcome) {
        u32 count = 0;
        CFastString lines;
        for (const SFault& fault : m_Faults) {
            if (fault.HasFailed != hasFailed) continue;
            count += fault.FileCount;
            lines += "\n  " + fault.Files + (fault.Files.empty() ? "" : " : ") + fault.What;
        }
        if (hasFailed || count) Log(Format("%u of %u %s", count, m_FileCount, outcome) + (count ? ":" + lines : "."));
    };
    if (!m_IsTerminal) Log(""); // what stands on standard output may end within a line
    tell(false, "may look wrong");
    tell(true, "failed");
}

CFastStringInt ReadPath(CFastStringInt path, std::initializer_list<CFastStringInt> places)
{
    std::ranges::replace(path, u'/', u'\\');
    if (path.starts_with(u"~\\")) path.replace(0, 2, GetUserProfileFolder()); // the shell leaves "~" alone in quotes
    const CFastStringInt& base = *places.begin();
    const CFastStringInt folder = PathGetFolder(path), name = PathGetFileName(path);
    const bool isFromHere = folder.empty() || folder[0] == u'.'; // "Rock.fbx" means the one in the current folder
    if (!isFromHere && CSystemEngine::s_Instance->GetFolderByPath(base + folder)) return path;
    const CFastStringInt whole = folder.starts_with(u'\\') ? folder : GetCurrentDirectoryFolder() + folder;
    // Keeps the names of links below `base`: they may lead out of it, and items are named after them.
    if (whole.starts_with(base) && whole.find(u"..") == whole.npos) return whole.substr(base.size()) + name;
    for (const CFastStringInt& place : places) {
        if (!LeadsIntoFolder(whole, place)) continue;
        CFastStringInt rest = FromUtf8(std::filesystem::relative(HostPath(whole), HostPath(place)).string());
        std::ranges::replace(rest, u'/', u'\\');
        return (place == base ? u"" : place) + rest + u'\\' + name;
    }
    return path;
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

std::optional<std::vector<CFastStringInt>> ListSourceFiles(std::u16string_view folder, const CFastStringInt& path,
                                                           CCommandResult& result)
{
    const CFastStringInt pattern = PathGetFileName(path);
    const bool isPattern = pattern.find_first_of(u"*?") != pattern.npos;
    const std::optional<SFolderListing> listing = ListFolder(folder, pattern);
    std::vector<CFastStringInt> names;
    if (listing) {
        const SFileNameAdvice advice = GetFileNameAdvice(folder, *listing, pattern);
        for (const auto* lines : { &advice.CaseDuplicateLines, &advice.UnnameableFileLines })
            for (const CFastStringInt& line : *lines) {
                Warn(line);
                if (isPattern) result.AddOutcome({}, line);
            }
        for (const SFileEntry& file : listing->Files)
            if (HasOnlyLegalChars(file.Name)) names.push_back(file.Name);
    }
    if (names.size() == 1) NoteNamesake(folder, names[0]);
    if (listing && names.empty() && !isPattern && (pattern.empty() || !listing->Folders.empty())) {
        CFastString given = ToUtf8(path);
        std::ranges::replace(given, '\\', '/');
        if (!pattern.empty()) given += '/';
        Warn(given + " is a folder: write '" + given + "*.fbx'");
    } else if (names.empty())
        Warn("Looked for " + ToUtf8(pattern) + " in " + HostPath(folder));
    return listing ? std::optional(names) : std::nullopt;
}

// Tells which words of the command line no command has used. These are many if the shell has replaced a pattern by the
// files that match it.
static void WarnOfUnused(std::span<const CFastString> words)
{
    constexpr size_t kMostNamed = 3;
    CFastString list;
    for (const CFastString& word : words.first(std::min(words.size(), kMostNamed))) list += " " + word;
    if (words.size() > kMostNamed) list += Format(" and %zu more", words.size() - kMostNamed);
    Warn("ignored:" + list);
    const CFastString& first = words[0];
    if (first.starts_with('/') || first.starts_with('-')) return;
    CFastString advice = "Put a name with blanks in quotes";
    if (const size_t ending = first.rfind('.'); ending != first.npos)
        advice += ", and also a pattern for several files: '" + first.substr(0, first.rfind('/') + 1) + "*" +
                  first.substr(ending) + "'";
    Warn(advice);
}

void ImporterRunCommand(std::span<const CFastStringInt> commandsAndArguments, CCommandResult& result)
{
    size_t used = 0; // the index behind the last argument that a command has used
    std::vector<CFastString> unused;
    bool asksForHelp = false;
    for (size_t i = 0; i < commandsAndArguments.size(); ++i) {
        const CFastString word = ToUtf8(commandsAndArguments[i]);
        asksForHelp |= word == "--help" || word == "-h" || word == "/?";
        for (const SCommand& command : kCommands) {
            if (!EqualsNoCase(word, command.Word) || commandsAndArguments.size() - i <= command.ArgumentCount) continue;
            used = std::max(used, i + 1 + command.ArgumentCount);
            result.Try([&] { command.Run(commandsAndArguments.subspan(i + 1, command.ArgumentCount), result); });
        }
        if (i >= used) unused.push_back(word);
    }
    if (!used) result.Fail(kUsage);
    if (!used || asksForHelp)
        Log(kHelp);
    else if (!unused.empty())
        WarnOfUnused(unused);
}
