#include "game/session/drova_sphere_network.h"

#include "game/application/ctn_app.h"
#include "game/application/maps/map_start.h"
#include "game/application/switcher.h"
#include "game/session/rounds/map_file.h"
#include "game/session/title_module.h"

MW_CLASS_TABLE(CGameDrovaSphereNetwork) = {
    .ClassId = 0x03011000,
};

void CGameDrovaSphereNetwork::Initialize()
{
    GameVersion = "392";
    CGameCtnNetwork::Initialize();
}

CMwRoutineOf<CGameNetwork::SSetUp> CGameDrovaSphereNetwork::MainLoop_SetUp()
{
    SSetUp setUp = co_await CGameCtnNetwork::MainLoop_SetUp();
    if (!setUp.IsCancelled && TitleModule) setUp.IsCancelled = co_await TitleModule->SetUp();
    co_return setUp;
}

// Without rules of a title it is over at once.
CMwRoutineOf<CGameNetwork::ENext> CGameDrovaSphereNetwork::MainLoop_PlayRound()
{
    return TitleModule ? TitleModule->PlayRound() : CMwRoutineOf<ENext>();
}

CMwRoutine CGameDrovaSphereNetwork::MainLoop_Clean()
{
    if (TitleModule) co_await TitleModule->Clean();
    co_await CGameCtnNetwork::MainLoop_Clean();
}

CMwRoutine CGameDrovaSphereNetwork::StartRoundPlayground()
{
    if (!App) co_return;
    co_await StartChallengeMinimal(*App, MapFile->Map, true);
    if (App->GetChallenge() && App->Switcher) App->Switcher->SwitchModule(CGameSwitcher::EMode::Playground);
}

CMwRoutineOf<CGameNetwork::ENext> CGameDrovaSphereNetwork::EndRoundPlayground()
{
    if (App && App->Switcher) App->Switcher->LeaveModules();
    co_return IsQuitting ? ENext::Leave : ENext::GoOn;
}

void CGameDrovaSphereNetwork::OnScreenAdded(CGameNetPlayerInfo& player)
{
    if (TitleModule) TitleModule->OnPlayerAdded(player);
}
void CGameDrovaSphereNetwork::OnScreenRemoved(CGameNetPlayerInfo& player)
{
    if (TitleModule) TitleModule->OnPlayerRemoved(player);
}

bool CGameDrovaSphereNetwork::OnGameFormReceived(CGameNetForm& form)
{
    return CGameCtnNetwork::OnGameFormReceived(form) || (TitleModule && TitleModule->OnGameForm(form));
}
