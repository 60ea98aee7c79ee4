/*
 * Sends a file to the master server in pieces, one request after the other, behind a wait message
 * with a cancel button. Each piece is read, added to a running checksum and sent; the next one
 * follows only when the answer has come. The loop ends after the last piece, at the first failure,
 * on a cancel, or when the server already has the package.
 */
#include "game/session/downloads/package_upload.h"

#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "game/menus/dialog_answers.h"
#include "game/online/master_server.h"
#include "game/session/downloads/updater_list.h"
#include "system/crypto/sha256.h"

#include <algorithm>

static constexpr u32 kPieceSize = 512000;
static constexpr s32 kIsComplete = 215; // the master server's error code for a package that it has already

CMwRoutineOf<bool> UploadTitlePackage(CMwNodRef<CGameDownloads> downloads, CMwNodRef<CSystemFid> package,
                                      SSha256 titleChecksum)
{
    const std::unique_ptr<CClassicBuffer> file = package->OpenForReading();
    const CMwNodRef<CGameDialogs> dialogs = downloads->App.BasicDialogs;
    if (!file || !dialogs) co_return false;
    std::optional<CShownDialog> wait(std::in_place, *dialogs,
                                     dialogs->DoWaitMessage({ u"...", true, TranslateMessage(u"Cancel") }));
    const u32 total = file->GetSize();
    CSha256 digest;
    CFastStringInt failure;
    for (u32 sent = 0; sent < total && failure.empty();) {
        ShowDownloadProgress(*wait, sent, total, TranslateMessage(u"Uploading data..."), package->FileName);
        CFastString piece(std::min(kPieceSize, total - sent), '\0');
        if (!file->ReadAll(piece.data(), u32(piece.size()))) {
            failure = TranslateMessage(u"Unable to read title package");
            break;
        }
        digest.Add(piece);
        // With a file of 1200000 bytes the pieces have 512000, 512000 and 176000 bytes. At the
        // third, 1200000 - 1024000 equals its size, so this request carries the checksum of the
        // whole file.
        const bool isLast = total - sent == piece.size();
        CMwNodRef<CGameMasterServerRequest> request = new CGameMasterServerRequest(
            "UploadCreditedPackage", { { "checksum", ChecksumToHex(titleChecksum) },
                                       { "hash", isLast ? ChecksumToHex(digest.Finish()) : "" },
                                       { "first", sent == 0 } });
        // Must come before the move below, which may leave `piece` empty.
        sent += u32(piece.size());
        request->Attach(std::move(piece));
        CMwRoutineOf<SGameMasterResult> answer = AskMasterServer(request);
        // Resumed by hand, once a frame, so that a cancel is noticed while the answer is pending.
        while (answer.Resume()) {
            co_await NextFrame();
            if (wait->IsWaitCancelled()) co_return false;
        }
        const SGameMasterResult end = co_await std::move(answer);
        // `failure` stays empty here, so the upload counts as a success.
        if (end.Error == kIsComplete) break;
        if (!end) failure = TranslateMessage(u"Unable to upload title package:\n%1", { end.Text });
    }
    wait.reset();
    if (!failure.empty()) co_await ShowMessage(dialogs, failure);
    co_return failure.empty();
}
