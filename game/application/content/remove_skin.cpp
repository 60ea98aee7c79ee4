#include "game/application/content/remove_skin.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/application/translated.h"
#include "game/map/catalog/article.h"
#include "game/menus/dialog_answers.h"

CMwRoutine RemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent)
{
    const CFastStringInt name = article->GetSkinName(index);
    const CMwNodRef<CSystemPackDesc> skin =
        index < article->SkinPackDescs.size() ? article->SkinPackDescs[index].Get() : nullptr;
    const CMwNodRef<CSystemFid> file = skin ? skin->GetFid() : nullptr;
    // The skin's own file, or else the ".loc" file that holds its web address.
    const CMwNodRef<CSystemFid> listed = file || !skin ? file : skin->LocatorFid.Get();
    CFastStringInt reason;
    if (!skin || index == article->FindDefaultSkinIndex())
        reason = Translated(u"The default skin cannot be deleted.");
    else if (listed && IsWriteProtected(*listed))
        reason = FormatArgs(Translated(u"\"$<%1$>\"\n is read-only."), { name });
    if (!reason.empty() && !isSilent) co_await ShowMessage(app.BasicDialogs, reason);
    if (!reason.empty() || !listed) co_return;
    const CFastStringInt question = FormatArgs(Translated(u"Do you really want to delete\n\"$<%1$>\"?"), { name });
    if (!isSilent && !co_await AskConsent(app.BasicDialogs, { question })) co_return;
    article->RemoveSkin(*skin);
    for (int frame = 0; frame < 2; ++frame) co_await NextFrame(); // gives menus that show the skin time to release it
    app.UpdatePacksAvailabilityAndUse(true);
    if (file && !DeleteFileAndForget(*file)) {
        article->AddSkin(*skin);
        if (!isSilent) co_await ShowMessage(app.BasicDialogs, Translated(u"Could not delete the file."));
        co_return;
    }
    // Also removes the ".loc" file with the skin's web address. Otherwise the next search for skins would list the skin
    // again.
    if (!skin->LocatorFid && file && file->Folder)
        skin->LocatorFid = file->Folder->GetFidByPath(file->FileName + u".loc");
    skin->ClearLocator();
}

void LaunchRemoveSkin(CGameCtnApp& app, CMwNodRef<CGameCtnArticle> article, u32 index, bool isSilent)
{
    if (app.RemoveSkinTask.IsIdle()) app.RemoveSkinTask.Start(RemoveSkin(app, std::move(article), index, isSilent));
}
