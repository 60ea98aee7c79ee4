#include "game/application/content/script_settings.h"

#include "core/commands/clock.h"
#include "game/menus/dialog_answers.h"
#include "script/setting.h"

constexpr u32 kPatienceMs = 60000; // the game goes on meanwhile

CMwRoutineOf<std::optional<CGameCtnApp::CSettings>> EditScriptSettings(CMwNodRef<CGameCtnApp> app)
{
    const CGameCtnApp::SServerScriptSettings received = co_await app->GetServerScriptSettings();
    if (!received.IsThere) co_return {};
    if (!received.IsReceived) {
        const CMwNodRef<CGameDialogs> dialogs = app->BasicDialogs;
        co_await WaitForAnswer(dialogs, dialogs->DoMessage(u"Error when retrieving script settings.", u"OK"),
                               kPatienceMs);
        co_return {};
    }
    CGameCtnApp::CSettings edited;
    for (const auto& setting : received.Settings) edited.push_back(setting->Copy());
    CMwRoutineOf<bool> dialog = app->DialogScriptSettings(edited);
    for (const u32 start = MwGetTime(EMwClock::Computer); dialog.Resume(); co_await NextFrame())
        if (MwGetTime(EMwClock::Computer) - start >= kPatienceMs) co_return {};
    if (!co_await std::move(dialog)) co_return {};
    co_return CollectChangedScriptSettings(received.Settings, edited);
}
