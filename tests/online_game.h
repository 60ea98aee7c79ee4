/*
 * Joins a profile, a network session and the master server's client to the game, which the base
 * class provides. A test first changes what it needs, then calls LogIn to go through connecting
 * and identifying.
 */
#pragma once

#include "game/application/flow.h"
#include "game/flow/online.h"
#include "game/profile/chunks/account_settings.h"
#include "game/session/ctn_network.h"
#include "tests/web_game.h"

// A game whose player is about to go online.
class COnlineGame : public CWebGame {
protected:
    COnlineGame()
    {
        MwAddRef(Client.get()); // this reference keeps sessions, which also hold the client, from deleting it
        Profile->Init();
        Profile->NoSave = true;
        App->Game.Profile = Profile.Get();
        App->Game.MasterServer = Client.get();
        App->Network = Session.Get();
        Session->Downloads = Downloads;
        Client->IsEnabled = false;
    }
    ~COnlineGame() override
    {
        // The game outlives Session, which is a member of this class, so it must let go of the
        // pointer first.
        App->Network = nullptr;
        Session->ShutdownNetwork();
    }
    void LogIn(const char* answer = "<c><l>bob</l><s>S1</s></c>")
    {
        // The answer has to be in place before the routine runs, since connecting asks for it.
        Server.Answers["Connect"] = answer;
        Run(App->Flow->ConnectToInternet({}));
        Run(App->Flow->IdentifyOnInternet());
    }
    std::vector<std::string> TakeMessages() { return std::exchange(Messages, {}); }

    const CMwNodRef<CGamePlayerProfile> Profile = new CGamePlayerProfile;
    // Refers into Profile, so it must stay declared after it.
    CGamePlayerProfileChunk_AccountSettings& Settings = Profile->EnsureAccountSettings();
    const CMwNodRef<CGameCtnNetwork> Session = new CGameCtnNetwork(nullptr, App.Get());
};
