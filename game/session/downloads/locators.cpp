/*
 * Keeps two things current over the web: the stored list of locators and the content to which
 * locators point. Date checks spare the download of what is up to date. A fetched list is checked,
 * saved as a config file and then handed to the pack manager. For content, the candidates of the
 * pack manager pass through a date check under a wait message, then through the player's choice,
 * and are then downloaded one by one.
 */
#include "game/session/downloads/locators.h"

#include "core/text/xml_tree.h"
#include "game/application/ctn_app.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/session/downloads/web_requests.h"
#include "system/config/config.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/packs/pack_manager.h"

static constexpr char16_t kLocatorsName[] = u"locators.txt";

// Stores a new list of locators, the web addresses of files. Keeps the old list if `content` is something else, such as
// the log-in page of a hotel.
static void InstallLocatorDatabase(const CFastString& content, u64 time)
{
    CXmlTree document;
    if (!document.LoadFromMemory(content) || !document.RootElement()) return;
    if (document.RootElement()->ValueStr() != "locatorlist") return;
    // The file is written first. If this fails, the running pack manager is not given the new list
    // either, so the two do not drift apart.
    if (!CSystemEngine::s_Instance->CreateConfigFile(kLocatorsName)->WriteContent(content)) return;
    CClassicBufferMemory bytes(std::vector<u8>(content.begin(), content.end()));
    if (CSystemPackManager* const packs = CSystemPackManager::s_Instance) packs->ReadLocatorList(bytes, time);
}

CMwRoutine CheckLocatorDatabase(CMwNodRef<CGameDownloads> downloads, CGameDialogs::CAnswer wait)
{
    const CSystemConfig* const config = downloads->App.Config.Get();
    if (!config || config->AutoUpdateLocatorDBUrl.empty()) co_return;
    SGameWebRequest request = { config->AutoUpdateLocatorDBUrl };
    request.IsCancelled = [wait] { return CShownDialog::IsWaitCancelled(wait); };
    const CSystemFid* const old = CSystemEngine::s_Instance->FindConfigFile(kLocatorsName);
    u64 time = 0;
    // Without an old list, or if its time can't be read, there is nothing to compare, so the list
    // is fetched at once.
    if (old && GetFileLastWriteTime(old->GetFullFileName(), &time)) {
        const SGameWebDate date = co_await CheckDate(&downloads->Server, request, time);
        if (date.Error != 0 || date.IsUpToDateOrUnknown) co_return;
    }
    const SGameWebDocument document = co_await FetchDocument(&downloads->Server, request);
    if (document.Error == 0) InstallLocatorDatabase(document.Content, document.Time);
}

namespace {

struct SOutdated {
    FPackDescs PackDescs;
    bool IsCancelled = false;
};

CMwRoutineOf<SOutdated> VerifyPackDescToUpdateList(CMwNodRef<CGameDownloads> downloads, FPackDescs packDescs)
{
    CGameDialogs& dialogs = *downloads->App.BasicDialogs;
    const CShownDialog wait(
        dialogs, dialogs.DoMessage(TranslateMessage(u"Verifying data to update..."), TranslateMessage(u"Cancel")));
    SOutdated outdated;
    for (const CMwNodRef<CSystemPackDesc>& desc : packDescs) {
        u64 time = 0;
        // A desc that has no file yet is checked with time 0.
        if (desc->GetFid()) GetFileLastWriteTime(desc->GetFid()->GetFullFileName(), &time);
        SGameWebRequest request = { .Url = desc->Url,
                                    .Restrictions = GetUntrustedUrlRestrictions(desc->MayUrlBeInPrivateNetwork) };
        request.IsCancelled = [&] { return wait.IsWaitCancelled(); };
        const SGameWebDate date = co_await CheckDate(&downloads->Server, request, time);
        // Asked again after the check, because a cancel during it must not let its result into the
        // list.
        outdated.IsCancelled = request.IsCancelled();
        if (outdated.IsCancelled) break;
        if (!date.IsUpToDateOrUnknown) outdated.PackDescs.push_back(desc);
    }
    co_return outdated;
}

CMwRoutine UpdatePackDescList(CMwNodRef<CGameDownloads> downloads, FPackDescs packDescs)
{
    const CMwNodRef<CGameDialogs> dialogs = downloads->App.BasicDialogs;
    for (const CMwNodRef<CSystemPackDesc>& desc : packDescs) {
        const SGameDownloadResult end = co_await downloads->DownloadOrUpdatePackDesc(desc, {}, 0, { .IsUpdate = true });
        // Removal is offered only after a failure that is put down to the source; a cancelled
        // download does not lead to it.
        if (!end.IsOk && !end.IsCancelled && end.IsSourceUnusable &&
            co_await AskYesNo(dialogs, { TranslateMessage(u"Do you want to remove the locator of this data?") }))
            desc->ClearLocator();
        // Cancelling ends one download only. With No here, the loop goes on with the next desc.
        if (end.IsCancelled && co_await AskYesNo(dialogs, { TranslateMessage(u"Do you want to cancel all updates?") }))
            co_return;
    }
}

} // namespace

// Dedicated servers do nothing here, because nobody is there to choose: they would agree to everything, also to the
// removal of locators.
CMwRoutine AutoUpdatePackDescFromLocator(CMwNodRef<CGameDownloads> downloads)
{
    const CSystemPackManager* const packs = CSystemPackManager::s_Instance;
    if (CurrentGame().IsDedicatedServer || !downloads->App.BasicDialogs || !packs) co_return;
    const std::vector<CSystemPackDesc*> candidates = packs->CollectAutoUpdate();
    const SOutdated outdated =
        co_await VerifyPackDescToUpdateList(downloads, FPackDescs(candidates.begin(), candidates.end()));
    // A cancel drops even the outdated descs found so far, and without the menus' dialog nothing
    // can be chosen.
    if (outdated.IsCancelled || !g_DialogPackDescSelect) co_return;
    co_await UpdatePackDescList(downloads, co_await g_DialogPackDescSelect(outdated.PackDescs));
}
