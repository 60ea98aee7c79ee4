/*
 * Deletes files together with what the program remembers of them, and asks the player before a
 * file is overwritten. ConfirmOverwrite runs the checks and then leaves the question to
 * AskToOverwrite. The routines take their arguments by value, because these must outlive the wait
 * for an answer.
 */
#include "game/application/files.h"

#include "core/text/format.h"
#include "game/application/translated.h"
#include "game/menus/dialog_answers.h"
#include "system/engine.h"
#include "system/fids.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"

bool DeleteFileAndForget(CSystemFid& file)
{
    if (!file.DeleteOnDisk(true)) return false;
    // Done after the deletion, so that a failure leaves the pack manager's entries alone.
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->RemovePackDescsOfFid(file);
    return true;
}

bool DeleteFileAndRemoveFid(CSystemFid& file)
{
    // The folder or the pack manager may hold the last other reference, and the file is still
    // needed after both calls.
    const CMwNodRef<CSystemFid> held = &file;
    if (!DeleteFileAndForget(file)) return false;
    if (file.Folder) file.Folder->RemoveFid(file);
    return true;
}

bool IsWriteProtected(const CSystemFid& file)
{
    // The attribute on disk is read last, and just for files that pass the first two tests.
    return file.HasBytesElsewhere() || !CSystemEngine::s_Instance->IsInUserFolders(file) ||
           GetReadOnlyAttribute(file.GetFullFileName());
}

CMwRoutineOf<bool> ConfirmOverwrite(CMwNodRef<CGameDialogs> dialogs, CMwNodRef<CSystemFid> file,
                                    CFastStringInt shownName, bool isOpenedFile)
{
    if (!file->Exists()) co_return true;
    if (IsWriteProtected(*file)) {
        co_await ShowMessage(dialogs, FormatArgs(Translated(u"\"$<%1$>\"\n is read-only."), { shownName }));
        co_return false;
    }
    co_return co_await AskToOverwrite(dialogs, shownName, isOpenedFile);
}

CMwRoutineOf<bool> AskToOverwrite(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName, bool isOpenedFile)
{
    const CFastStringInt question =
        FormatArgs(Translated(u"The file \"$<%1$>\" already exists.\nOverwrite it?"), { shownName });
    // AskYesNo lets Enter confirm, which suits saving an opened file again. Replacing some other
    // file takes AskConsent.
    const auto ask = isOpenedFile ? AskYesNo : AskConsent;
    co_return co_await ask(dialogs, { .Message = question, .Yes = u"Overwrite", .No = u"Cancel" });
}

CMwRoutineOf<bool> AskToOverwriteExternalChanges(CMwNodRef<CGameDialogs> dialogs, CFastStringInt shownName)
{
    const CFastStringInt question = FormatArgs(
        Translated(u"Another program has changed the file \"$<%1$>\" meanwhile.\nOverwrite it?"), { shownName });
    // Uses AskConsent although the file is the one being edited, because overwriting would lose
    // the other program's changes.
    co_return co_await AskConsent(dialogs, { .Message = question, .Yes = u"Overwrite", .No = u"Cancel" });
}
