#include "game/session/drova_sphere_network.h"

#include "game/application/content/scripts.h"
#include "game/application/ctn_app.h"
#include "game/application/flow.h"
#include "game/application/maps/map_start.h"
#include "game/application/menu_sounds.h"
#include "game/application/switcher.h"
#include "game/application/translated.h"
#include "game/session/mode_script/mode_round.h"
#include "game/session/mode_script/mode_rules.h"
#include "game/session/play/input_relay.h"
#include "game/session/rounds/map_file.h"
#include "game/session/title_module.h"

MW_CLASS_TABLE(CGameDrovaSphereNetwork) = {
    .ClassId = 0x03011000,
};

// Relays the inputs of the players. If the title module has HasOwnInputRelay set, the module does this instead.
class CGameDrovaSphereNetwork::CRelay final : public CGameInputRelay {
public:
    explicit CRelay(CGameDrovaSphereNetwork& session) : CGameInputRelay(session), m_Session(session) {}

private:
    SGameTitleModule* GetRelaying() const
    {
        return m_Session.TitleModule && m_Session.TitleModule->HasOwnInputRelay ? m_Session.TitleModule : nullptr;
    }
    u32 GetRecordSize() const override { return m_Session.TitleModule ? m_Session.TitleModule->GetRecordSize() : 0; }
    u32 GetCaptureSize() const override { return m_Session.TitleModule ? m_Session.TitleModule->GetCaptureSize() : 0; }
    void SendLocalRecord(u32 now) override
    {
        GetRelaying() ? GetRelaying()->SendLocalRecord(now) : CGameInputRelay::SendLocalRecord(now);
    }
    void RelayRecords(u32 now) override
    {
        GetRelaying() ? GetRelaying()->RelayRecords(now) : CGameInputRelay::RelayRecords(now);
    }
    void OnRecordArrived(CGameInputSource& source, u32 time, std::span<const u8> record) override
    {
        if (!GetRelaying()) CGameInputRelay::OnRecordArrived(source, time, record);
    }
    void ReplayRecord(CGameInputSource& source, u32 time, std::span<const u8> record) override
    {
        if (!GetRelaying()) CGameInputRelay::ReplayRecord(source, time, record);
    }

    CGameDrovaSphereNetwork& m_Session;
};

CGameDrovaSphereNetwork::CGameDrovaSphereNetwork(CGameMasterServer* masterServer, CGameCtnApp* app)
    : CGameCtnNetwork(masterServer, app)
{
    InputRelay.reset(new CRelay(*this));
}

CGameDrovaSphereNetwork::~CGameDrovaSphereNetwork() = default;

void CGameDrovaSphereNetwork::Initialize()
{
    GameVersion = "392";
    CGameCtnNetwork::Initialize();
}

CMwRoutineOf<CGameNetwork::SSetUp> CGameDrovaSphereNetwork::MainLoop_SetUp()
{
    SSetUp setUp = co_await CGameCtnNetwork::MainLoop_SetUp();
    if (setUp.HasFailed) co_return setUp;
    if (TitleModule)
        setUp.HasFailed = co_await TitleModule->SetUp();
    else if (IsHosting && App) {
        const CFastStringInt mode = App->Flow->NetworkModeScriptName;
        auto rules = std::make_unique<CModeRules>(*App);
        setUp.HasFailed = !co_await rules->LoadScript(mode);
        if (!setUp.HasFailed) m_Rules = std::move(rules);
        // If the mode's script has errors, no message is needed: the player has already seen them in the editor.
        else if (!FindScriptFile(*App, u"Modes", mode))
            ErrorText = u"This title has no mode for servers.";
    }
    co_return setUp;
}

// Without a title module, the host plays the round by `m_Rules`, the script of the mode. If the host has none, the
// round ends at once. The other players never have `m_Rules`: they play until the host ends the round.
CMwRoutineOf<CGameNetwork::ENext> CGameDrovaSphereNetwork::MainLoop_PlayRound()
{
    if (TitleModule) return TitleModule->PlayRound();
    return IsHosting && !m_Rules ? CMwRoutineOf<ENext>() : PlayModeRound(this, m_Rules.get());
}

// After a game that the player has joined by a link, forgets further clicks on the same link. The player may have
// clicked several times, because joining takes a while.
static void ForgetRepeatedLinks(CGameCtnApp& app)
{
    constexpr auto kJoin = SGamePendingAction::Join;
    if (!app.RunningAction || app.RunningAction->Kind != kJoin) return;
    const SGameServerRequest joined = std::exchange(app.RunningAction->Server, {});
    std::erase_if(app.PendingDrovaCodeActions,
                  [&](const SGamePendingAction& each) { return each.Kind == kJoin && each.Server == joined; });
}

CMwRoutine CGameDrovaSphereNetwork::MainLoop_Clean()
{
    m_Rules = nullptr;
    m_HasShownTipsThisGame = false;
    if (TitleModule) co_await TitleModule->Clean();
    InputRelay->Stop();
    InputRelay->Reset();
    GetCtnServerInfo().IsWarmUp = false; // else the next server would begin with the warm-up of this one
    co_await CGameCtnNetwork::MainLoop_Clean();
    if (App) ForgetRepeatedLinks(*App);
}

CMwRoutine CGameDrovaSphereNetwork::StartRoundPlayground()
{
    InputRelay->Reset();
    if (m_Rules) m_Rules->ResetGameTimeIfTooHigh();
    if (!App) co_return;
    using enum CGameCtnLoadProgress::ETips;
    co_await StartChallengeToPlay(*App, MapFile->Map, false,
                                  std::exchange(m_HasShownTipsThisGame, true) ? None : Multi);
    if (!App->GetChallenge()) {
        ErrorText = Translated(u"Could not load map!");
        co_return;
    }
    PlayChallengeMusic(*App, CGameMenuSounds::Race, true);
    if (App->Switcher) App->Switcher->SwitchModule(CGameSwitcher::EMode::Playground);
}

CMwRoutineOf<CGameNetwork::ENext> CGameDrovaSphereNetwork::EndRoundPlayground()
{
    InputRelay->Reset(); // guests who are on the next map before the host must not get inputs of the former map
    if (App && App->Switcher) App->Switcher->LeaveModules();
    co_return IsApplicationQuitting ? ENext::Leave : ENext::GoOn;
}

void CGameDrovaSphereNetwork::OnParticipantAdded(CGameNetPlayerInfo& player)
{
    if (TitleModule) TitleModule->OnParticipantAdded(player);
}
void CGameDrovaSphereNetwork::OnParticipantRemoved(CGameNetPlayerInfo& player)
{
    if (TitleModule) TitleModule->OnParticipantRemoved(player);
}

bool CGameDrovaSphereNetwork::OnGameFormReceived(CGameNetForm& form)
{
    return CGameCtnNetwork::OnGameFormReceived(form) || (TitleModule && TitleModule->OnGameFormReceived(form));
}
