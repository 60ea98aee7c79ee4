/*
 * Carries out the map editor's wish to save a macroblock: it asks for a name and folder, gives the
 * block its new identity and writes it to a file. A refused overwrite or a failed write leads back
 * to the dialog, with the last name and folder filled in. However the task ends, the answer is
 * GoOn, so the map editor continues.
 */
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/maps/load.h"
#include "game/application/translated.h"
#include "game/flow/editing/tasks.h"
#include "game/flow/main_loop.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/tools/saved_macroblocks.h"
#include "game/menus/dialog_answers.h"
#include "game/user_folders.h"
#include "system/archive_nod.h"
#include "system/paths.h"

#include <algorithm>
#include <tuple>

// Asks for a name until the macroblock is in a file, or the player has given up.
FEditorTask SaveMacroblock(CGameCtnApp& app)
{
    constexpr std::string_view kEnding = ".Macroblock.Kvz";
    const CMwNodRef<CGameCtnEditorCommon> editor = dynamic_cast<CGameCtnEditorCommon*>(app.Editor.Nod());
    const CMwNodRef<CGameCtnMacroBlockInfo> block = editor ? editor->MacroBlockInfoToSave.Get() : nullptr;
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // A block implies an editor, so the code below can use the editor without a check.
    if (!block) co_return EAfterTask::GoOn;
    CFastStringInt name = block->Name, folder = Widen(GetCollectionName(block->Ident.Collection)) + u"\\";
    for (;; co_await NextFrame()) {
        const auto answer =
            dialogs->DoDialogSave({ .Kind = kBlocksFolder, .ClassId = ClassIdOf<CGameCtnMacroBlockInfo> },
                                  { .Message = Translated(u"Save macroblock"), .Name = name, .Path = folder });
        if (co_await WaitForAnswer(dialogs, answer) != EDialogAnswer::Yes) break;
        name = PathSanitize(dialogs->GetChosenName(), 0);
        folder = PathCanonical(dialogs->GetChosenFolder(), true);
        // A typed ending is cut off, as the path adds it again. A name that is nothing but the
        // ending becomes empty and is refused below.
        if (StringIntEndsWithNoCase(name, kEnding)) name.resize(name.size() - kEnding.size());
        if (name.empty()) {
            co_await Tell(app, u"You must choose a name for your macroblock.");
            continue;
        }
        const CFastStringInt path = folder + name + Widen(kEnding);
        const CMwNodRef<CSystemFid> file = UserFolders().FindFid(kBlocksFolder, path, true);
        if (!file || !co_await ConfirmOverwrite(dialogs, file, name)) continue;
        // The new identity must be in the block before it is written, so the old values are kept
        // for a failed write.
        const auto former = std::tuple(block->Ident, block->Name, block->PageName);
        block->Ident = { {}, block->Ident.Collection, CMwId(GetAuthorIdentity(app).Login) };
        block->Name = name;
        block->PageName = ToStoredText(folder);
        std::ranges::replace(block->PageName, '\\', '/');
        if (const SResult saved = CSystemArchiveNod::SaveNodToFid(*file, *block); !saved) {
            std::tie(block->Ident, block->Name, block->PageName) = former;
            co_await ShowMessage(dialogs, Translated(u"Could not save the macroblock!", saved.Why));
            continue;
        }
        block->Ident.Id = CMwId(ToUtf8(path)); // the macroblock's id is the path of its file
        AddMacroblockToCatalog(app, *file);
        break;
    }
    // Reached after both success and cancelling, so the request does not linger in the editor.
    editor->MacroBlockInfoToSave = {};
    co_return EAfterTask::GoOn;
}
