/*
 * Lets the player change a server's mode settings through a dialog. The coroutine waits for the
 * settings, then for the dialog, and hands back only what differs between them.
 */
#include "game/application/content/script_settings.h"

#include "game/menus/dialog_answers.h"
#include "script/setting.h"

CMwRoutineOf<std::optional<CGameCtnApp::FModeSettings>> EditServerScriptSettings(CMwNodRef<CGameCtnApp> app)
{
    const CGameCtnApp::SServerScriptSettings received = co_await app->GetServerScriptSettings();
    if (!received.IsInNetworkGame) co_return {};
    if (!received.IsReceived) {
        // After this time, the error message closes by itself, because the game goes on behind it.
        constexpr u32 kPatienceMs = 60000;
        const CMwNodRef<CGameDialogs> dialogs = app->BasicDialogs;
        co_await WaitForAnswer(dialogs, dialogs->DoMessage(u"Error when retrieving script settings.", u"OK"),
                               kPatienceMs);
        co_return {};
    }
    CGameCtnApp::FModeSettings edited;
    // The dialog works on copies, so that the received settings stay as they came and
    // CollectChangedScriptSettings can compare the two lists.
    for (const auto& setting : received.Settings) edited.push_back(setting->Copy());
    if (!co_await app->DialogScriptSettings(edited)) co_return {};
    co_return CollectChangedScriptSettings(received.Settings, edited);
}
