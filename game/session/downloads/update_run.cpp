/*
 * Runs one update from the list of files to the restart. It collects the files to install, asks
 * the player whether to update and which textures to load, drops the files that are not wanted,
 * checks the disk space and hands the rest to DownloadOrUpdateTitlePackages(). A refusal is kept
 * in g_UpdateRefusalByPlayer, which later runs read, so that a declined optional update is not
 * offered again. If a restart is needed to complete the update, the game is ended as the last
 * step.
 */
#include "game/session/downloads/update_run.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "platform/machine.h"
#include "platform/text.h"
#include "system/config/config.h"
#include "system/engine.h"

#include <algorithm>

namespace {

constexpr u32 kLow = SUpdaterFileStatus::LowDefinition, kHigh = SUpdaterFileStatus::HighDefinition;

// How much has to be downloaded, for either quality of the textures.
struct SUpdateSizes {
    explicit SUpdateSizes(std::span<const SUpdaterFileStatus> files)
    {
        for (const SUpdaterFileStatus& file : files) {
            if (file.UpToDate) continue;
            Of[file.Quality] += file.Size;
            // One needed file makes this false. Files that are up to date do not count, as they
            // are skipped above.
            AreAllOptional &= file.Optional;
        }
    }
    u64 GetTotal(u32 quality) const // `quality` 0: none is chosen yet, so the smaller download counts
    {
        const u64 common = Of[SUpdaterFileStatus::OnlyOne];
        // With 100 bytes common, 20 low and 50 high, the total is 120 for `quality` 0 or kLow, and
        // 150 for kHigh.
        return common + (quality == 0 ? std::min(Of[kLow], Of[kHigh]) : Of[quality]);
    }
    bool IsEmpty() const
    {
        return std::ranges::all_of(Of, [](u64 size) { return size == 0; });
    }

    u64 Of[4] = {}; // how many bytes to download, by EQuality
    bool AreAllOptional = true;
};

// Returns whether the program may go on without the update. Versions are compared as text, but only as many characters
// as `oldestAllowed` has.
bool IsVersionAllowed(const CFastString& version, const CFastString& oldestAllowed)
{
    return !oldestAllowed.empty() && version.size() >= oldestAllowed.size() &&
           CompareNoCase(Widen(version.substr(0, oldestAllowed.size())), Widen(oldestAllowed)) >= 0;
}

CFastStringInt ShowSizes(std::u16string_view message, u64 first, u64 second = 0)
{
    const SDataSize a = FormatDataSize(first), b = FormatDataSize(second);
    return TranslateMessage(message, { a.Number, a.Unit, b.Number, b.Unit });
}

CMwRoutineOf<bool> AskForUpdate(CMwNodRef<CGameDialogs> dialogs, u64 size, bool isCompulsory,
                                CFastStringInt description)
{
    CFastStringInt question = ShowSizes(isCompulsory ? u"A compulsory update of the game is available (%1%2)."
                                                     : u"An optional update of the game is available (%1%2).",
                                        size) +
                              u'\n';
    if (!description.empty()) question += description + u'\n';
    question += TranslateMessage(u"Do you want to download the update and upgrade the game ?");
    co_return co_await AskYesNo(dialogs, { question, TranslateMessage(u"Update Now"),
                                           TranslateMessage(isCompulsory ? u"Quit the game" : u"Update Later") });
}

CMwRoutineOf<u32> AskForQuality(CMwNodRef<CGameDialogs> dialogs, SUpdateSizes sizes)
{
    const CFastStringInt question = ShowSizes(
        u"Updating game files...\nYou can now choose between:\n  High Def. textures (download remaining: %3%4) or\n"
        "  Low Def. textures (download remaining: %1%2).\n"
        "(note: You can switch this setting at any time in the Launcher.)",
        sizes.GetTotal(kLow), sizes.GetTotal(kHigh));
    const bool isHigh = co_await AskYesNo(
        dialogs, { question, TranslateMessage(u"High definition"), TranslateMessage(u"Low definition") });
    co_return isHigh ? kHigh : kLow;
}

} // namespace

CMwRoutineOf<SGameUpdateResult> DownloadOrUpdateFileGroup(CMwNodRef<CGameDownloads> downloads, SGameUpdate update)
{
    // The first value is false after a failure or a refused compulsory update; the second is false
    // when the player has turned the update down.
    constexpr SGameUpdateResult kDone = { true, true }, kFailed = { false, true }, kRefused = { false, false };
    CGameCtnApp& app = downloads->App;
    const CMwNodRef<CGameDialogs> dialogs = app.BasicDialogs;
    // Where this is false there are dialogs, so the questions below need no check for null.
    const bool isSilent = update.Mode == SGameUpdate::Silent || !dialogs || CurrentGame().IsDedicatedServer;
    if (g_UpdateRefusalByPlayer == EUpdateRefusal::Quits) co_return kRefused;

    CGameUpdaterList::SWanted wanted =
        update.List->CollectFilesToUpdate(update.Groups, app.CommandLine.GetOptionBool("/checkdataintegrity", false));
    const SUpdateSizes sizes(wanted.FilesToInstall);
    const CMwNodRef<CSystemConfig> config = app.Config;
    u32 quality = config ? config->SkinTextureDefinitionMode : 0;
    // A config value out of range counts as no choice, and can't become an index past the end of
    // `Of`.
    if (quality > kHigh) quality = 0;

    if (!isSilent && sizes.GetTotal(quality) != 0) {
        const auto [version, oldestAllowed, description] = update.List->GetVersions();
        // In Local mode the version does not matter: one outdated file that is not optional is
        // enough to make the update compulsory.
        const bool isCompulsory = !sizes.AreAllOptional && (update.Mode == SGameUpdate::Local ||
                                                            !IsVersionAllowed(update.RunningVersion, oldestAllowed));
        // After Later, optional updates are skipped without a question, but a compulsory one is
        // still offered.
        if (!isCompulsory && g_UpdateRefusalByPlayer == EUpdateRefusal::Later)
            co_return SGameUpdateResult{ true, false };
        if (!co_await AskForUpdate(dialogs, sizes.GetTotal(quality), isCompulsory, description)) {
            g_UpdateRefusalByPlayer = isCompulsory ? EUpdateRefusal::Quits : EUpdateRefusal::Later;
            if (isCompulsory) app.TerminateGame();
            co_return SGameUpdateResult{ !isCompulsory, false };
        }
    }

    // Asks the player for the quality if none was chosen, or if the chosen textures are the larger download. With
    // `isSilent`, the player is not asked, and gets the low quality if none was chosen.
    const bool isChosen = (quality == kHigh && sizes.Of[kHigh] <= sizes.Of[kLow]) ||
                          (quality == kLow && sizes.Of[kLow] <= sizes.Of[kHigh]);
    // If high was chosen and 300 bytes of high but 100 of low are left, isChosen is false and the
    // player is asked again. If low was chosen, the same sizes need no question.
    if (sizes.Of[kLow] + sizes.Of[kHigh] != 0 && !isChosen) {
        if (!isSilent) {
            quality = co_await AskForQuality(dialogs, sizes);
            if (config) {
                config->Change(&CSystemConfig::SkinTextureDefinitionMode, quality);
                config->Flush();
            }
        } else if (quality == 0)
            quality = kLow;
    }
    // `quality` is still 0 here only if neither texture set has bytes to load; the files of both
    // then pass the first test.
    std::erase_if(wanted.FilesToInstall, [&](const SUpdaterFileStatus& file) {
        const bool isOther = quality != 0 && file.Quality != SUpdaterFileStatus::OnlyOne && file.Quality != quality;
        return isOther || (update.Mode == SGameUpdate::Local && (file.Optional || file.DontInstall || file.UserData));
    });

    if (!wanted.FilesToInstall.empty()) {
        CSystemFids& folder = *wanted.FilesToInstall.back().Folder;
        folder.CreateOnDisk();
        // Measured anew after each Retry, so that space freed meanwhile counts. A silent update
        // fails at the first shortage, because ReportUpdaterError() then returns false without
        // asking.
        while (GetFreeBytes(folder.GetFullDirName()) < sizes.GetTotal(quality)) {
            const CFastStringInt message =
                TranslateMessage(u"Insufficient disk space to perform the update. "
                                 "Please free some disk space, or reinstall the game on another drive.");
            if (!co_await ReportUpdaterError(dialogs, message, isSilent)) co_return kFailed;
        }
        const SGamePackagesResult end =
            co_await DownloadOrUpdateTitlePackages(downloads, { .Files = std::move(wanted.FilesToInstall),
                                                                .IsSilent = isSilent,
                                                                .DrovalinkUrl = update.List->GetDrovalinkUrl() });
        if (!end.IsOk) co_return kFailed;
        // The list may have asked for a restart already, which must not be lost.
        wanted.NeedsRestart |= end.NeedsRestart;
    }
    // Failures have returned before this point, so KeepReceived() never follows a failed download.
    if (update.IsOfProgram && g_UpdateRefusalByPlayer == EUpdateRefusal::None) update.List->KeepReceived();
    if (!wanted.NeedsRestart) co_return kDone;

    const CFastStringInt message = TranslateMessage(u"DrovaSphere needs to be restarted to complete the update.");
    if (isSilent)
        Log(ToUtf8(message));
    else
        co_await ShowMessage(dialogs, message, TranslateMessage(u"Quit"));
    app.TerminateGame();
    co_return kDone;
}
