#include "importer/command.h"

#include "core/log.h"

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

void CCommandResult::Replace(CFastStringInt message, bool isFailure)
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

void ImporterRunCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    bool hasRun = false;
    for (; !arguments.empty(); arguments = arguments.subspan(1)) {
        for (const SCommand& command : kCommands) {
            if (!EqualsNoCase(ToUtf8(arguments[0]), command.Word) || arguments.size() <= command.ArgumentCount)
                continue;
            hasRun = true;
            result.Try([&] { command.Run(arguments.subspan(1, command.ArgumentCount), result); });
        }
    }
    if (!hasRun) result.Fail(kUsage);
}
