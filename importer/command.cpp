#include "importer/command.h"

#include "core/log.h"
#include "core/stream.h"
#include "core/text/format.h"

struct SCommand {
    std::string_view Word;
    u32 ArgumentCount;
    CImporterRun Run = nullptr;
};
static constinit SCommand s_Commands[] = { { "CarSkin", 2 }, { "Solid", 1 }, { "Object", 1 } };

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
    m_Text += text;
    m_IsTextFailure |= isFailure;
    m_HasFailed |= isFailure;
}

void CCommandResult::FailByException()
{
    try {
        throw;
    } catch (const CClassicBufferException& exception) {
        Fail(FormatArgs(exception.Code == 1 ? "Error : cannot read %1" : "Error : damaged data in %1",
                        { exception.Text }));
    } catch (const std::exception& exception) {
        Fail(FormatArgs("Error : %1", { FromUtf8(exception.what()) }));
    }
}

CImporterCommand::CImporterCommand(std::string_view word, CImporterRun run)
{
    for (SCommand& command : s_Commands)
        if (command.Word == word) command.Run = run;
}

void ImporterRunCommand(std::span<const CFastStringInt> arguments, CCommandResult& result)
{
    bool hasRun = false;
    for (; !arguments.empty(); arguments = arguments.subspan(1)) {
        for (const SCommand& command : s_Commands) {
            if (!EqualsNoCase(ToUtf8(arguments[0]), command.Word) || arguments.size() <= command.ArgumentCount)
                continue;
            hasRun = true;
            if (command.Run)
                result.Try([&] { command.Run(arguments.subspan(1, command.ArgumentCount), result); });
            else
                result.Fail(FormatArgs("This version has no command %1.", { Widen(command.Word) }));
        }
    }
    if (!hasRun) result.Fail(kUsage);
}
