#pragma once

#include "control/label.h"
#include "game/drovalink/page.h"
#include "game/hud/ui_config_mgr.h"
#include "game/resources.h"
#include "game/session/network.h"
#include "tests/playground.h"
#include "tests/title_game.h"

// A mode that shows a page and a message to all players, and then begins an intro. There is no intro to show, so the
// mode should soon go on. Its status message tells whether it had to wait long.
inline constexpr const char* kShownMode = R"(
main() {
    RequestLoadMap();
    while (!MapLoaded) yield;
    declare Layer <=> UIManager.UILayerCreate();
    Layer.DrovalinkPage = "<label text=\"Round one\"/>";
    UIManager.UIAll.UILayers.add(Layer);
    UIManager.UIAll.SendNotice("Welcome", CGamePlaygroundUIConfig::ENoticeLevel::Default, Null,
        CGamePlaygroundUIConfig::EAvatarVariant::Default, CGamePlaygroundUIConfig::EUISound::Silence, 0);
    UIManager.UIAll.UISequence = CGamePlaygroundUIConfig::EUISequence::Intro;
    declare Start = Now;
    yield;
    while (!UIManager.UIAll.UISequenceIsCompleted) yield;
    declare Waited = "a moment";
    if (Now - Start > 3000) Waited = "long";
    UIManager.UIAll.StatusMessage = "after " ^ Waited;
    while (!MatchEndRequested) yield;
    RequestUnloadMap();
    while (MapLoaded) yield;
})";

// Makes the title play the mode `script` in all games: solo, online and on a shared screen. The game must be open, and
// the title must not be loaded yet.
inline void UseModeScript(STitleGame& game, CScene2d& screen, const char* script = kShownMode)
{
    game.Environment.Files.Disk.Write("user/Scripts/Modes/Show.Script.txt", script);
    UserFolders().Refresh(kScriptsFolder);
    CSystemFid* const file = UserFolders().FindFid(kScriptsFolder, u"Modes\\Show.Script.txt");
    for (const auto member :
         { &CGameDrovaTitle::SoloModeFid, &CGameDrovaTitle::NetModeFid, &CGameDrovaTitle::SplitScreenModeFid })
        ((*game.Title).*member).Fid = file;
    game.Game->SetResources(CMwNodRef<CGameResources>(new CGameResources).Get());
    game.Game->Resources->RaceInterfaceFid.Fid = &game.Environment.Files->GetDataFolder()->AddFid(u"Race.Scene2d.Kvz");
    game.Game->Resources->RaceInterfaceFid.Fid->AttachNod(screen);
}

// Returns the texts on the screen: those of the pages, the message, and the status message of the mode.
inline CFastString ReadScreen(const STitleGame& game, CScene2d& screen)
{
    auto& root = static_cast<CControlContainer&>(*screen.GetInterfaceRoot());
    CFastString text;
    std::vector<CControlBase*> labels;
    if (auto* const pages = FindNamed<CControlContainer>(&root, "FrameDrovalinkPageContainer"))
        pages->CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    for (CControlBase* const label : labels) text += ToUtf8(static_cast<CControlLabel*>(label)->Label) + ", ";
    if (const auto* const message = FindNamed<CControlLabel>(&root, "LabelMessage"))
        text += ToUtf8(message->Label) + ", ";
    return text + ToUtf8(game.Game->Network->UIConfigMgr->GetLocalPlayerConfig().GetValues().StatusMessage);
}
inline constexpr const char* kShownTexts = "Round one, Welcome, after a moment";
