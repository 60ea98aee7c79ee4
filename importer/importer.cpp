/*
 * Carries the importer from the raw arguments of the command line to an exit code. ImporterMain
 * lends Run a CCommandResult, which gathers text and failure. Run converts the arguments, checks
 * the current folder, starts the engines, sets up the file system and the user folders, and then
 * runs the command. If a check fails, the run ends before any engine exists.
 */
#include "importer/importer.h"

#include "core/foundations_engine.h"
#include "game/engine.h"
#include "game/user_folders.h"
#include "hms/engine.h"
#include "importer/command.h"
#include "importer/warnings.h"
#include "motion/engine.h"
#include "platform/text.h"
#include "plug/engine.h"
#include "scene/engine.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/machine/known_folders.h"

std::unique_ptr<CMwEngineMain> StartEngines()
{
    auto engines = std::make_unique<CMwEngineMain>();
    engines->RegisterEngine(std::make_unique<CMwFoundationsEngine>());
    engines->RegisterEngine(std::make_unique<CPlugEngine>());
    engines->RegisterEngine(std::make_unique<CSystemEngine>());
    engines->RegisterEngine(std::make_unique<CMwEngine>(0x05)); // for the classes of the folder "function"
    engines->RegisterEngine(std::make_unique<CMotionEngine>());
    engines->RegisterEngine(std::make_unique<CHmsEngine>());
    engines->RegisterEngine(std::make_unique<CSceneEngine>());
    engines->RegisterEngine(std::make_unique<CGameEngine>());
    return engines;
}

static void Run(std::span<const char* const> arguments, CCommandResult& result)
{
    std::vector<CFastStringInt> texts;
    for (const char* argument : arguments) {
        const std::optional<std::u16string> text = FromHostText(argument);
        if (!text) return result.Fail(u"Error : an argument is not UTF-8.");
        texts.push_back(FilterText(*text));
        // This does not stop the run: the command still gets the text as it is.
        if (texts.back().find_first_of(u":<>|\"") != text->npos)
            Warn("rename the file or folder, because its name has one of : < > | \" in it: " + ToUtf8(texts.back()));
    }
    // The current folder may have been removed, or its path may have a character that no path of the engine can hold.
    if (!IsDirectory(GetCurrentDirectoryFolder())) return result.Fail(u"Error : cannot work in the current folder.");
    // A local holds the engines, so they live until the command has ended, and are gone before
    // ImporterMain writes the result.
    const auto engines = StartEngines();
    CSystemEngine::s_Instance->SetupFileSystem("DrovaSphere");
    CreateUserFolders();
    ImporterRunCommand(texts, result);
}

int ImporterMain(std::span<const char* const> arguments, std::FILE* output)
{
    CCommandResult result(output);
    // An exception from Run becomes a failure in the result, so the calls below still run and tell
    // of it.
    result.Try([&] { Run(arguments, result); });
    result.WriteText();
    result.TellOutcomes();
    return result.HasFailed();
}
