#pragma once

#include "control/label.h"
#include "control/lookup.h"
#include "core/class_registry.h"
#include "core/log.h"
#include "game/application/drova_sphere.h"
#include "game/application/links.h"
#include "game/application/switcher.h"
#include "game/application/title_core.h"
#include "game/flow/titles/stations.h"
#include "game/map/lists/challenge_info.h"
#include "game/map_editor/actions.h"
#include "game/map_editor/editor_common.h"
#include "game/online/master_server.h"
#include "game/profile/profile.h"
#include "tests/application.h"
#include "tests/master_server_stand_in.h"
#include "tests/menus.h"
#include "tests/staged_map.h"

#include <chrono>
#include <functional>
#include <stdexcept>

// An account of a player, and the master server that knows it.
struct SAccount {
    explicit SAccount(const CFastStringInt& login) : Login(login)
    {
        CNetMasterServer::s_FirstRequestPort = Server.Web.Port;
    }
    ~SAccount() { CNetMasterServer::s_FirstRequestPort = 80; }
    SAccount(const SAccount&) = delete;

    // For the start of the game: sets the master server, and puts login and password on the command line.
    void SignIn(CGameDrovaSphere& game) const
    {
        game.Config->NetworkLastUsedMSAddress = "127.0.0.1";
        game.Config->NetworkLastUsedMSPath = "/online_game";
        for (const auto& [option, value] : { std::pair("/login", Login), { "/password", u"secret" } })
            game.CommandLine.Options.push_back({ option, value });
    }
    // sends the game to the port of `Server`, because tests may not use the real ports
    void MovePorts(const CGameDrovaSphere& game) const
    {
        CGameMasterServer& server = *game.Game.MasterServer;
        server.ServerSecurePort = server.ServerNonSecurePort = Server.Web.Port;
    }

    const CFastStringInt Login;
    CStandInMasterServer Server;
};

// The whole platform, with menus, as a player starts it.
struct STitleProgram : SGameProgram {
    ~STitleProgram() { Close(); }
    void Open()
    {
        Close();
        Game = static_cast<CGameDrovaSphere*>(CreateNodByClassId(0x03013000));
        SetDevicesAndConfig(*Game);
        Game->DrovaTitlesFolder = TitlesFolder;
        Game->TerminateTarget = { *HasEnded, &CFlag::Set };
        HasEnded->IsSet = false;
        Game->CommandLine.Options.push_back({ "/profile", PlayerName });
        if (Account) Account->SignIn(*Game);
        Game->Menus->Menus = NewMenu(Pages);
        Game->Menus->Dialogs = NewMenu(Dialogs);
        Game->Menus->SystemDialogs = NewMenu("");
        Game->BasicDialogs->Dialogs = NewMenu(R"(FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Label LabelMessage, Button ButtonAbort
            FrameThrobber: Button ButtonCancel
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
            FrameDialogSaveAs: Label LabelMessage, Button ButtonSave, Entry EntryFileName, ListCard ListCardFiles)");
        if (OnCreate) OnCreate();
        Game->Start();
        if (Account) Account->MovePorts(*Game);
        const auto isOpen = [&] {
            if (OnStart) OnStart();
            return GetPage() == "FrameMain";
        };
        if (!RunUntil(isOpen)) throw std::runtime_error(GetState());
    }
    void Close()
    {
        if (Game) Game->Shutdown();
        Game = nullptr;
    }
    template <class F> bool RunUntil(F isDone, u32 frames)
    {
        while (frames-- > 0 && !isDone()) Frame();
        return isDone();
    }
    template <class F> bool RunUntil(F isDone)
    {
        // Waits for at least 10 s before it gives up. A number of frames alone is no measure, because disks, networks
        // and pages take their time, however fast the frames are.
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
        while (!RunUntil(isDone, 3000))
            if (std::chrono::steady_clock::now() > end) return false;
        return true;
    }
    CFastString GetPage() const
    {
        const CMwNodRef<CGameMenu>& menu = Game->Menus->Menus;
        return menu->IsDisplayed && menu->GetCurrentFrame() ? menu->GetCurrentFrame()->GetIdName() : "";
    }
    CFastString GetMessage() const
    {
        const auto* const label =
            FindNamed<CControlLabel>(Game->BasicDialogs->Dialogs->GetCurrentFrame(), "LabelMessage");
        return label ? ToUtf8(label->GetText()) : "";
    }
    CFastString GetDialog() const
    {
        const CMwNodRef<CGameMenu>& menu = Game->BasicDialogs->Dialogs;
        return menu->IsDisplayed && menu->GetCurrentFrame() ? menu->GetCurrentFrame()->GetIdName() : "";
    }
    CFastString GetState() const { return Lines.Text + GetPage() + ": " + GetMessage(); }
    void Do(const char* action) // runs an action, as a button of a page does
    {
        Frames(10);
        if (!Game->Menus->RunAction(action)) throw std::runtime_error(CFastString("no action ") + action);
        Frames(10);
    }
    // Chooses `map` in the list of maps. The game then plays the map, or edits it if the menus are at the page of the
    // editors.
    void ChooseMap(CMwNodRef<CGameCtnChallengeInfo> map)
    {
        Game->Menus->SelectedChallengeInfo = map;
        Do("MenuChooseChallenge_OnOk");
    }
    // Saves the edited map as `name`, and replaces a former map of the same name.
    bool SaveMap(const char16_t* name)
    {
        auto& editor = static_cast<CGameCtnEditorCommon&>(*Game->Editor.Nod());
        editor.Press(EMapAction::SaveChallenge);
        const bool isSaved = RunUntil([&] {
            const CFastString dialog = GetDialog();
            Game->BasicDialogs->String = name;
            if (!dialog.empty())
                Answer(Game->BasicDialogs->Dialogs, dialog == "FrameMessage"    ? "ButtonOk"
                                                    : dialog == "FrameAskYesNo" ? "ButtonYes"
                                                                                : "ButtonSave");
            // closes the dialog that shows the saved map
            if (Game->Menus->Dialogs->GetCurrentFrame()) Answer(Game->Menus->Dialogs, "ButtonOk");
            return !Game->GetChallenge()->IsModified && editor.GetStatus() == EEditorStatus::Running;
        });
        Frames(10);
        return isSaved;
    }
    // Opens a file as if the player had opened it with the game.
    void OpenFile(const CSystemFid& file) { Game->LinkHandler->PendingWideLink = file.GetFullFileName(); }
    bool Quit()
    {
        Do("MenuDrovaSphere_AskQuit");
        Answer(Game->BasicDialogs->Dialogs, "ButtonYes");
        return RunUntil([&] { return HasEnded->IsSet; });
    }
    // Gives the menus a result, as a page would. The tests do not have the scenes and lists that the pages need.
    void Choose(EMenuResult result)
    {
        Frames(10);
        Game->Menus->MenuResult = result;
        Frames(10);
    }
    bool Launch(const CMwNodRef<CGameDrovaTitle>& title) // starts a title as the start page does
    {
        static_cast<CGameCtnMenusDrovaSphere&>(*Game->Menus).TitleToLaunch = title;
        Choose(EMenuResult::UseTitle);
        const bool isLoaded = RunUntil([&] {
            const auto& loaded = Game->LoadedDrovaTitle;
            return loaded && loaded->Id == title->Id && !Game->BasicDialogs->IsDialogShown();
        });
        Frames(10);
        return isLoaded && GetPage() == "FrameMain";
    }

    static void Answer(const CMwNodRef<CGameMenu>& menu, const char* button)
    {
        CControlBase* const found = FindControlByName(menu->GetCurrentFrame(), button);
        if (!found) throw std::runtime_error(CFastString("no button ") + button);
        found->OnAction();
    }
    void Press(SDL_Scancode key)
    {
        for (const bool isDown : { true, false }) Key(key, isDown), Frames(3);
    }
    bool IsIn(CGameSwitcher::EMode mode) const { return Game->Switcher->GetMode() == mode; }
    bool Drive() // drives straight on until the game ends; returns false if that takes too long
    {
        if (!RunUntil([&] { return IsIn(CGameSwitcher::EMode::Playground); })) return false;
        Frames(5);
        Key(SDL_SCANCODE_UP, true);
        const bool isThere = RunUntil([&] { return !IsIn(CGameSwitcher::EMode::Playground); });
        Key(SDL_SCANCODE_UP, false);
        Frames(10);
        return isThere;
    }

    CFastStringInt PlayerName = u"Ann";
    const SAccount* Account = nullptr; // null: the player stays offline
    std::function<void()> OnCreate;    // called before the game starts
    std::function<void()> OnStart;     // called in each frame until FrameMain is open
    // the pages of the menus, written as for NewMenu
    std::string Pages = "FrameMain: Button CardBack\nFrameSolo: Button CardBack";
    std::string Dialogs = "FrameDialogReplayLoaded: Button ButtonWatch";

    struct CFlag : CMwNod {
        void Set() { IsSet = true; }
        bool IsSet = false;
    };
    const CMwNodRef<CFlag> HasEnded = new CFlag;
    const CLogCapture Lines;
    CMwNodRef<CSystemFids> TitlesFolder; // null: no titles lie on the disk
    CMwNodRef<CGameDrovaSphere> Game;
};

// The platform with a title, as a player starts it.
struct STitleGame : STitleProgram {
    explicit STitleGame(CMwNodRef<CGameDrovaTitleCore> core) : Core(std::move(core))
    {
        Environment.AddVehicle(*Car);
        Title->Id = CMwId("Racing");
        Title->Name = u"Racing";
        Title->RootTitleIdText = "Racing";
        Title->TitleCoreFid = Attach(*Core, u"Racing.TitleCore.Kvz");
        Title->CollectionFids.emplace_back(Environment.Chapter->CollectionFid.Get());
        Title->VehicleIdent = Car->Ident;
        TitlesFolder = &Environment.Files->GetDataFolder()->GetOrCreateFolderByPath(u"Titles\\");
    }
    ~STitleGame() { Close(); }
    // Makes `nod` the content of the file `name`, without saving it, and returns a reference to it.
    CGameDrovaTitle::FileRef Attach(CMwNod& nod, const char16_t* name) const
    {
        Environment.Files->GetDataFolder()->AddFid(name).AttachNod(nod);
        CGameDrovaTitle::FileRef file;
        file.Set(&nod);
        return file;
    }

    void Open()
    {
        Environment.Save();
        // Saves a second title, too, because the game would load a single one by itself when it starts.
        const CMwNodRef<CGameDrovaTitle> other = new CGameDrovaTitle;
        other->Id = CMwId("Other");
        if (!CSystemArchiveNod::SaveNodToFile(u"Racing.Title.Kvz", *Title, TitlesFolder.Get()) ||
            !CSystemArchiveNod::SaveNodToFile(u"Other.Title.Kvz", *other, TitlesFolder.Get()))
            throw std::runtime_error("the titles are not saved");
        STitleProgram::Open();
        // Adds the title's station to the profile, as the master server would.
        Game->Game.Profile->Get<CGamePlayerProfileChunk_DrovaSphereStations>()->AddOrUpdateStation(7, 0, Title->Id, {},
                                                                                                   0);
        Game->RefreshStations();
    }
    bool Launch() { return STitleProgram::Launch(Title); }

    SStagedEnvironment Environment;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    const CMwNodRef<CGameDrovaTitle> Title = new CGameDrovaTitle;
    const CMwNodRef<CGameDrovaTitleCore> Core;
};
