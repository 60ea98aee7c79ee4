#include "importer/command.h"

#include "core/log.h"
#include "core/stream.h"
#include "core/text/format.h"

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
