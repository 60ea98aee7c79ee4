#pragma once

#include "plug/physics/surface_id.h"
#include "scene/objects/toy.h"
#include "scene/vehicles/boats/boat_crew.h"
#include "scene/vehicles/boats/boat_manoeuvres.h"
#include "scene/vehicles/boats/boat_motion.h"
#include "scene/vehicles/boats/boat_record.h"

#include <optional>

// What a boat has touched.
struct SBoatContact {
    CSceneMobil* Other = nullptr;
    GmIso4 OtherLocation;
    GmVec3 Normal, Point; // in the space of the other; the normal points towards the boat
    ESurfaceId SurfaceId = {};
};

// A sailing boat. Its host has a body for it and calls its steps; frames show the boat between two of them, with its
// sails, its crew and its sounds.
class CSceneToyBoat : public CSceneToy {
    MW_CLASS(CSceneToyBoat, CSceneToy)

    CSceneToyBoat();
    ~CSceneToyBoat() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetSolid(CPlugSolid* solid) override;
    void SetIsVisible(bool isVisible) override;
    void CollectReferencedNods(std::vector<CMwNod*>& nods) const override;

    void EdBoatCreate(); // from its parameters and its solid; before, it does not sail
    void ResetState();

    GmIso4 Step(const GmIso4& location, float dt); // answers where the boat is then
    void OnContact(const SBoatContact& contact);
    void UpdateFrame(float dt);

    // Replays and other players. Times are those of the computer. False for damaged data.
    bool ReadState(CClassicBuffer& begin, u32 beginTime, CClassicBuffer& end, u32 endTime, u32 format);
    bool ApplyControlMessage(CClassicBuffer& message, u32 time);

    bool RequestSail(EBoatSailType type); // as head sail; false: refused
    CBoatSailState* FindSailState(EBoatSailType type) const;
    const CBoatMotion& GetMotionState() const { return m_Motion; }
    const SBoatRecord& GetRecord() const { return m_Current; } // after the last step

    CMwNodRef<CBoatParam> Params;
    float TillerTargetAngle = 0; // what the tiller follows
    bool TeamMatesVisible = true, StemWavesVisible = true, WindIndicatorVisible = false;

private:
    enum ESound : u32 {
        kWind,
        kHisserSpi,
        kGonflerSpi,
        kAffalerSpi,
        kHisserVoile,
        kAffalerVoile,
        kFaseyage,
        kFaseyageSpi,
        kCrackBorder,
        kWinch,
        kPont,
        kMat,
        kCollisionBoat,
        kCollisionRock,
        kCollisionSand,
        kTrainee,
        kSoundCount,
    };
    struct SSound {
        bool IsOn = true;
        float Volume = 1, Pitch = 1, Speed = 0;
    };
    // What the crew does on each side of the wind, and at the sheets.
    enum ECrewAction : u32 {
        kPresBabord,
        kPresTribord,
        kPortantBabord,
        kPortantTribord,
        kUseWinch,
        kStopUseWinch,
        kNone
    };
    // Between the two records.
    struct SReplay {
        u32 BeginTime, EndTime;
    };
    struct SOld; // what older files hold, until it is converted

    SOld& GetOld();
    void ConvertOldParts();
    void ConvertOldManoeuvres();
    void ReadOldLinks(CClassicArchive& archive);

    void BindModel();
    void MakeStems();
    void JoinScene(); // with what belongs to the boat
    void LeaveScene();
    void RetrieveSounds();
    void ResetLocation() { SetLocation(GmIso4()); }
    void ChangeSail();
    template <class T> T* FindLinked(std::string_view name) const;

    SBoatRig GetRig() const;
    bool HasSpinnaker() const { return m_Manoeuvres.HeadSail && IsSpinnaker(m_Manoeuvres.HeadSail->GetType()); }
    void UpdateWeather(const GmVec3& place);
    void UpdateBlocker();
    void FillRecord(const GmIso4& location);

    void UpdateNow();
    float GetShownShare() const;
    void ShowRecord(const SBoatRecord& record);
    void UpdateCrew(float dt);
    void UpdateManoeuvreSounds();
    void UpdateSounds();
    void PlaySound(ESound sound, const SSound& how);

    float RealBoatWidth = 0, RealBoatLength = 0;
    CMwNodRef<CMotionWindBlocker> WindShadow;
    CMwNodRef<CPlugParticleEmitterModel> SplashEmitterModel; // kept for others
    CFastBuffer<CMwNodRef<CBoatSailState>> SailStates;
    float GamePlayCoef_BSLevel = 1, GamePlayCoef_BSCatchBack = 1, GamePlayCoef_BSGeneral = 1;
    float GamePlayCoef_BSSpi = 1, GamePlayCoef_BSNoSpi = 1, GamePlayCoef_BSManoeuvre = 1;

    bool m_IsCreated = false;
    bool m_IsStepped = false; // else frames alone move it on
    CBoatMotion m_Motion;
    SBoatHull m_Hull;
    CBoatManoeuvres m_Manoeuvres;
    CMwNodRef<CBoatSailState> m_MainSail;
    SBoatRecord m_Previous, m_Current;
    std::optional<SReplay> m_Replay;
    std::optional<GmIso4> m_NewLocation; // from another player, for the next step

    CBoatCrew m_Crew;
    ECrewAction m_PointOfSail = kNone, m_WinchAction = kNone;
    CBoatManoeuvres::SStep m_SeenStep;
    bool m_IsFirstFrame = true;
    u32 m_FrameTime = 0;

    CMwNodRef<CSceneToySea> m_Sea;
    std::vector<CMwNodRef<CSceneToyStem>> m_Stems;
    std::array<CMwNodRef<CSceneSoundSource>, kSoundCount> m_Sounds;
    std::unique_ptr<SOld> m_Old;
};
