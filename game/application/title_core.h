#pragma once

#include "game/application/flow.h"
#include "game/nod.h"
#include "system/fid_nod_ref.h"

class CGameDrovaSphere;
class CGameEditorModule;
class CGamePlaygroundModule;
class SGameTitleModule;

// A kind of game, which no pack can bring: what is edited and played in its titles, and what the application does
// differently there. This program has none; titles that want one cannot be played with it.
class CGameDrovaTitleCore : public CGameNod {
    MW_CLASS(CGameDrovaTitleCore, CGameNod)

    CGameDrovaTitleCore();
    ~CGameDrovaTitleCore() override;

    // While one of its titles is loaded. The next core is there before the last one goes.
    virtual void Attach(CGameDrovaSphere& app) { DrovaSphere = &app; }
    virtual void Detach(CGameDrovaSphere&) { DrovaSphere = {}; }

    // What its players can do, and with which keys: a set that it has registered when it was attached, with those of
    // the application as its parents: game/application/profiles/input_bindings.h
    virtual const char* GetPlayBindingSet() const { return "PlaygroundCommon"; }

    // As the application has them: game/application/ctn_app.h
    virtual CMwNodRef<CGameEditorModule> CreateEditorModule(u32 kind);
    virtual CMwNodRef<CGamePlaygroundModule> CreatePlaygroundModule();
    virtual CMwNodRef<CGameCtnChallengeParameters> NewChallengeParameters() const;
    virtual CFastStringInt CheckChallengePlayable(const CGameCtnChallenge& map) const;
    virtual u32 GetMapSceneValue() const;
    virtual u32 GetMapSceneValue2() const;
    virtual bool OffersAllMaps() const { return true; }
    virtual void OnChallengeSceneCreated() {}
    virtual void OnChallengeSceneDestroyed() {}
    virtual void OnChallengeEntered() {}

    // Its turns in the course of the game: game/application/flow.h
    virtual CMwRoutineOf<bool> LocalLoopPrepare() { return {}; }
    virtual CMwRoutineOf<CGameFlow::SPlayed> LocalLoopAfterPlay(CGameFlow& flow)
    {
        return flow.CGameFlow::LocalLoopAfterPlay();
    }
    virtual SGameTitleModule* GetTitleModule() { return nullptr; } // its rules for networked games

    CFastString DisplayName;
    CFastString ServerText;                   // how the master server knows its games
    CMwNodLink<CGameDrovaSphere> DrovaSphere; // while it is attached
    FidNodRef<CMwNod> CollectionCommonFid;    // that all of its titles have
    CFastStringInt ModeScriptFolderName;      // below "Scripts\Modes\"
    bool WithLocalMultiplayer = false;        // with menus of its own for several players at one machine
};
