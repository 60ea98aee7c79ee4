#include "game/map_editor/script/script_saves.h"

#include "core/log.h"
#include "core/text/user_text.h"
#include "game/application/ctn_app.h"
#include "game/application/translated.h"
#include "game/map/document/challenge.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "plug/font/text_state.h"
#include "system/archive_nod.h"
#include "system/paths.h"

// Leaves out the codes for styles, because the name that the script has chosen could hide the warning with them.
static CGameDialogs::SQuestion AskWhetherTrusted(const CFastStringInt& what)
{
    return { .Message = EscapeStyleCodes(StripStyleCodes(what)) + u"\nYou should save only if you trust this script",
             .Yes = u"Save",
             .No = u"Cancel" };
}

static bool IsNameOfFile(std::u16string_view path)
{
    const bool isGood = !path.empty() && !path.ends_with(u'\\') && LeadsDown(path);
    if (!isGood) Log("A script may not save to \"" + ToUtf8(CFastStringInt(path)) + "\"");
    return isGood;
}

static CFastStringInt ToPath(CFastStringInt path)
{
    std::ranges::replace(path, u'/', u'\\');
    return path;
}

// If a file name from a script ends with the map's name as scripts read it, puts the real name there. Scripts read the
// name with some characters replaced, such as quotation marks: see MakeSafeForPages.
static CFastStringInt TakeBackName(const CGameCtnChallenge& map, CFastStringInt file)
{
    CFastStringInt read = map.MapName;
    MakeSafeForPages(read);
    if (file.ends_with(read)) file.replace(file.size() - read.size(), read.size(), map.MapName);
    return file;
}

// A script may divide the path of the file between `path` and `fileName` in any way. Both are joined first, so that the
// question names the place where the map is then saved.
void AskSaveMapFromScript(CGameCtnEditorCommon& editor, const CFastStringInt& fileName, const CFastStringInt& path)
{
    const auto save = [](CMwNodRef<CGameCtnEditorCommon> asked, CFastStringInt file) -> CMwRoutine {
        const CFastStringInt question = u"A script is trying to save the map\ndestination: " + file;
        if (!co_await AskConsent(asked->App->BasicDialogs, AskWhetherTrusted(question))) co_return;
        const CFastStringInt folder = PathGetFolder(file);
        asked->ScriptSave = { file.substr(folder.size()), folder };
        asked->PluginManager->MayScriptSaveMap = true;
    };
    if (!editor.App || !editor.Challenge) return;
    const CFastStringInt file = ToPath(path + TakeBackName(*editor.Challenge, fileName));
    if (IsNameOfFile(file)) editor.PluginManager->AskSaveFromScriptTask.Start(save(&editor, file));
}

static SResult SaveMacroblock(CGameCtnApp& app, CGameCtnMacroBlockInfo& macroblock, const CFastStringInt& path)
{
    const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kBlocksFolder, path, true);
    // The id is not saved, because a file gets its id from its path.
    const CMwId name = std::exchange(macroblock.Ident.Id, {});
    SResult saved =
        file ? CSystemArchiveNod::SaveNodToFid(*file, macroblock) : SResult{ u"No file can have this name" };
    macroblock.Ident.Id = name;
    const SGameCtnIdentifier ident{ CMwId(ToUtf8(path)), macroblock.Ident.Collection, macroblock.Ident.Author };
    if (saved && !AddMacroblockToCatalog(app, *file, &ident)) return { u"It is not in the catalog" };
    return saved;
}

void AskSaveMacroblockFromScript(CGameCtnEditorCommon& editor, CGameCtnMacroBlockInfo& macroblock)
{
    constexpr std::string_view kEnding = ".Macroblock.Kvz";
    const auto save = [](CGameCtnApp& app, CMwNodRef<CGameCtnMacroBlockInfo> saved, CFastStringInt path) -> CMwRoutine {
        const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
        const CFastStringInt question = u"A script is trying to save the macroblock " + saved->Name;
        if (!co_await AskConsent(dialogs, AskWhetherTrusted(question))) co_return;
        if (const SResult result = SaveMacroblock(app, *saved, path); !result)
            co_await ShowMessage(dialogs, Translated(u"Could not save the macroblock!", result.Why));
    };
    CFastStringInt path = ToPath(FromUtf8(macroblock.Ident.Id.GetText()));
    PathEnsureExtension(path, kEnding);
    if (editor.App && IsNameOfFile(path))
        editor.PluginManager->AskSaveFromScriptTask.Start(save(*editor.App, &macroblock, path));
}
