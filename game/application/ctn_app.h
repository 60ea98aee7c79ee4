#pragma once

#include "game/application/app.h"

template <class T> class FidNodRef;
class CGameRemoteControl;

enum class EGameCollection : s32;

// The application of games with maps. Editors, playgrounds and replays take turns as its modules; each kind of game
// derives an application that makes them.
class CGameCtnApp : public CGameApp {
    MW_CLASS(CGameCtnApp, CGameApp)

    CGameCtnApp();
    ~CGameCtnApp() override;

    void SetChallenge(CGameCtnChallenge* map);
    CGameCtnChallenge* GetChallenge() const;

    // Kinds of games have their own.
    virtual CMwNodRef<CGameCtnChallengeParameters> NewChallengeParameters() const;
    virtual CMwNodRef<CGameCtnChallengeScript> CreateChallengeScript() const;
    virtual bool FilterChallengeInfo(const CGameCtnChallengeInfo&) { return false; } // true: not in the list of maps
    virtual u32 GetMapSceneValue() const { return 8; }
    virtual u32 GetMapSceneValue2() const { return 0; }
    struct SCmdLineReplay {
        s32 Result = 0, Index = -1;
    };
    virtual CMwRoutineOf<SCmdLineReplay> OnCmdLineReplay(CMwNodRef<CGameCtnChallenge>) { return {}; }

    CMwNodRef<CGameCtnMenus> Menus;
    CMwNodRef<CGameCtnEditor> Editor;
    CMwNodRef<CGameSwitcher> Switcher;
    CMwNodRef<CGamePlayground> CurrentPlayground;
    CMwNodRef<CGameCtnMediaClipViewer> ClipViewer;
    CMwNodRef<CGameCtnReplayRecord> CurrentReplay; // that is watched or edited
    CMwNodRef<CMwNod> EditorModel;

    CMwNodRef<CGameCtnCatalog> GlobalCatalog;
    CFastBuffer<FidNodRef<CGameCtnCollection>> CollectionFids;
    CFastBuffer<FidNodRef<CMwNod>> AdditionalSkinsFids;
    CMwId VehicleCollection;
    CMwNodRef<CGameCtnObjectInfo> DefaultCollectorVehicle;
    CMwNodRef<CGameAdvertising> Advertising;

    // A campaign whose file is gone leaves its place empty.
    CFastBuffer<CMwNodRef<CGameCtnCampaign>> BaseOfficialCampaigns, BaseDynamicCampaigns, OfficialCampaigns,
        DynamicCampaigns;
    CMwNodRef<CGameCtnCampaign> CurrentCampaign;
    CMwNodRef<CMwNod> OfficialRecorder;
    CMwNodRef<CGameOfficialRecord> CurrentOfficialRecord;
    CFastBuffer<CMwNodRef<CGamePlayerProfile>> PlayerProfiles;

    const std::unique_ptr<CGameRemoteControl> RemoteControl; // game/application/remote_control.h

    bool CanModifyWithoutInvalidate = false;
    bool MenuBackground_MustLoopIntro = false;
    struct SStereoscopy {
        bool IsEnabled = false;
        float Strength = 0.15f, ScreenDistance = 8, ColorFactor = 1;
        s32 Mode = 0, Option = 0;
    } Stereoscopy;

private:
    EGameCollection GetVehicleCollection() const;
    void SetVehicleCollection(EGameCollection collection);
    void AddCollection(CMwNod* collection);
    void AddAdditionalSkin(CMwNod* skin);
    const CFastBuffer<CMwNodRef<CGameFid>>& GetChallengeInfos() const;
    void AddChallengeInfo(CMwNod* info);
    void RemoveChallengeInfo(u32 index);
    const CFastBuffer<CMwNodRef<CGameFid>>& GetReplayRecordInfos() const;
    void RemoveReplayRecordInfo(u32 index);
    u32 GetMessagesCount() const { return 0; } // as long as nobody brings any
    CFastStringInt GetMoney() const;
    CGamePlayerProfile* GetCurrentProfile() const;
    void Keep(CMwNod*) {} // tools may change what these hold, but not exchange it

    void ArchiveCampaigns(CClassicArchive& archive);
    void DressDefaultVehicle();

    CMwNodRef<CGameCtnChallenge> Challenge;
};
