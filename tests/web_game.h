#pragma once

#include "control/label.h"
#include "control/lookup.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/online/ctn_master_server.h"
#include "game/session/downloads/downloads.h"
#include "game/user_folders.h"
#include "platform/web.h"
#include "system/config/config.h"
#include "system/packs/pack_manager.h"
#include "tests/installation.h"
#include "tests/master_server_stand_in.h"
#include "tests/menus.h"

// A game with a disk, dialogs and a master server, for tests of what comes from the web. The stand-in for the master
// server also serves files.
class CWebGame : public testing::Test {
protected:
    CWebGame()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        App->SetConfig(Config.Get());
        Packs.SetCacheFolder(App->CacheFolder.Get(), 1 << 30);
        App->Game.MakeCurrent();
        App->BasicDialogs = Dialogs;
        App->Game.Dialogs = Dialogs.Get();
        Dialogs->MenuContext = &Menus;
        Dialogs->Dialogs = NewMenu(R"(
            FrameMessage: Label LabelMessage, Button ButtonOk
            FrameWaitMessage: Label LabelMessage, UiRange Progress, Button ButtonAbort
            FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo
            FrameThrobber: Button ButtonCancel)");
        Client->ServerNonSecurePort = Client->ServerSecurePort = Server.Web.Port;
        Client->AddServer("127.0.0.1", "/online_game");
        Client->SetServer("127.0.0.1", "/online_game");
        Client->SetCredentials("bob", "secret", "", "");
        Client->IsEnabled = true;
    }
    void Frame()
    {
        PerformWebTransfers(1);
        Core->Frame();
    }
    template <class Condition> void FramesUntil(Condition isTrue)
    {
        for (int i = 0; i < 10000; ++i) {
            if (isTrue()) return;
            Frame();
        }
        ADD_FAILURE() << "it takes too long";
    }
    // Runs `routine` to its end, and answers each dialog with the first of `buttons` that the dialog has.
    template <class T> T Run(CMwRoutineOf<T> routine, std::vector<const char*> buttons = { "ButtonOk" })
    {
        T result{};
        CMwRoutine run = [](CMwRoutineOf<T> inner, T* out) -> CMwRoutine {
            *out = co_await std::move(inner);
        }(std::move(routine), &result);
        Finish(run, buttons);
        return result;
    }
    void Run(CMwRoutine routine, std::vector<const char*> buttons = { "ButtonOk" }) { Finish(routine, buttons); }

    // Calls `begin` again and again, and aborts the routine that it returns: first at its first wait, then at its
    // second one, and so on. Checks that this leaves no dialog and no download.
    template <class Begin> void AbortAtEachWait(Begin begin)
    {
        bool isWaiting = true;
        for (int abortAtWait = 1; isWaiting && abortAtWait < 50; ++abortAtWait) {
            {
                CMwRoutine routine = begin();
                for (int i = 0; isWaiting && i < abortAtWait; ++i) {
                    isWaiting = routine.Resume();
                    Press("ButtonYes");
                    Frame();
                }
            }
            EXPECT_FALSE(Dialogs->IsDialogShown()) << abortAtWait;
            EXPECT_EQ(Client->CountWaitingDownloads(0, 0xFFFFFFFF), 0u) << abortAtWait;
        }
    }

    std::string GetMessage() const // returns the text of the dialog that is shown
    {
        CControlBase* const label = Find("LabelMessage");
        return label ? ToUtf8(static_cast<CControlLabel*>(label)->Label) : "";
    }
    bool Press(const char* button)
    {
        CControlBase* const found = Find(button);
        if (!found || !found->GetIsVisible()) return false;
        Messages.push_back(GetMessage());
        found->OnAction();
        return true;
    }

    std::string GetUrl(const std::string& path) const { return Server.Web.GetUrl() + path; }
    CSystemFid& GetUserFile(const CFastStringInt& path) { return *Files->GetUserFolder()->GetOrCreateFidByPath(path); }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CInstallation Files;
    CSystemPackManager Packs;
    const CMwNodRef<CSystemConfig> Config = new CSystemConfig;
    CStandInMasterServer Server;
    const struct SFirstRequestPort { // sets the default port, which clients read when they are made
        explicit SFirstRequestPort(u16 port) { CNetMasterServer::s_FirstRequestPort = port; }
        ~SFirstRequestPort() { CNetMasterServer::s_FirstRequestPort = 80; }
    } FirstRequestPort{ Server.Web.Port };
    CTestMenuContext Menus;
    const CMwNodRef<CGameDialogs> Dialogs = new CGameDialogs;
    const CMwNodRef<CGameCtnApp> App = new CGameCtnApp;
    const std::unique_ptr<CGameCtnMasterServer> Client = std::make_unique<CGameCtnMasterServer>();
    const CMwNodRef<CGameDownloads> Downloads = new CGameDownloads(*App, *Client);
    std::vector<std::string> Messages; // the messages that were answered

private:
    CControlBase* Find(const char* name) const
    {
        return Dialogs->IsDialogShown() ? FindControlByName(Dialogs->Dialogs->GetCurrentFrame(), name) : nullptr;
    }
    void Finish(CMwRoutine& routine, const std::vector<const char*>& buttons)
    {
        for (int i = 0; i < 10000; ++i) {
            if (!routine.Resume()) return;
            for (const char* button : buttons)
                if (Press(button)) break;
            Frame();
        }
        ADD_FAILURE() << "it takes too long: " << GetMessage();
    }
};
