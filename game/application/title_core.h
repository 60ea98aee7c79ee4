#pragma once

#include "game/application/flow.h"
#include "game/nod.h"
#include "system/fid_nod_ref.h"

class CGameDrovaSphere;
class CGameEditorModule;
class CGamePlaygroundModule;
class SGameTitleModule;

// One kind of game: what is edited and played in its titles, and what the application does differently there. The class
// of a core must be a part of the program, because packs cannot contain code. This program contains no core. Titles
// that need one cannot be played with it.
class CGameDrovaTitleCore : public CGameNod {
    MW_CLASS(CGameDrovaTitleCore, CGameNod)

    CGameDrovaTitleCore();
    ~CGameDrovaTitleCore() override;

    // The core is attached as long as one of its titles is loaded. The next core is attached before the former one is
    // detached.
    virtual void Attach(CGameDrovaSphere& app);
    virtual void Detach(CGameDrovaSphere&) { DrovaSphere = {}; }

    // The name of the set of input bindings for the players of this kind of game. A core with a set of its own
    // registers it in Attach. If the set names "PlaygroundCommon" as its parent, it also has the actions of the
    // application: game/application/profiles/input_bindings.h
    virtual const char* GetPlayBindingSet() const { return "PlaygroundCommon"; }

    // The application calls the functions below in its own functions, most of which have the same names:
    // game/application/ctn_app.h
    virtual CMwNodRef<CGameEditorModule> CreateEditorModule(u32 kind);
    // The players of a race should start when its replay does (ReplayRecord->GetRecordStartTime(), up to 0.1 s after
    // Begin), or a fixed time later. An opponent from a replay then starts together with them. While the players of a
    // server wait for each other, this start moves on.
    virtual CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule();
    virtual CMwNodRef<CGameCtnChallengeParameters> NewChallengeParameters() const;
    virtual CFastStringInt CheckChallengePlayable(const CGameCtnChallenge& map) const;
    virtual u32 GetUnusedMapSceneValue() const;
    virtual u32 GetMapShadowMode() const;
    virtual bool OffersMapsOfAllKinds() const { return true; }
    virtual void OnChallengeSceneCreated() {}
    virtual void OnChallengeSceneDestroyed() {}
    virtual void OnChallengeEntered() {}

    // CPlatformFlow calls the next two functions from its own functions of the same names: see game/application/flow.h
    virtual CMwRoutineOf<bool> LocalLoopPrepare() { return {}; }
    // Titles about races usually also call QuickSavePlayerBestGhost here, which keeps the best run as a replay.
    virtual CMwRoutineOf<CGameFlow::SPlayed> LocalLoopAfterPlay(CGameFlow& flow)
    {
        return flow.CGameFlow::LocalLoopAfterPlay();
    }
    virtual SGameTitleModule* GetTitleModule() { return nullptr; } // the title's rules for networked games

    CFastString DisplayName;
    CFastString NameForMasterServer;
    CMwNodLink<CGameDrovaSphere> DrovaSphere; // null unless the core is attached
    FidNodRef<CMwNod> CollectionCommonFid;    // a collection that all titles with this core share
    CFastStringInt ModeScriptFolderName;      // below "Scripts\Modes\"
    bool WithLocalMultiplayer = false;        // false: the menus offer games in the LAN instead of games at one machine
};
