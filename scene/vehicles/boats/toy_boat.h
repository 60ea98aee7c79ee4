#pragma once

#include "plug/physics/surface_id.h"
#include "scene/objects/toy.h"
#include "scene/vehicles/boats/boat_crew.h"
#include "scene/vehicles/boats/boat_motion.h"
#include "scene/vehicles/boats/boat_record.h"
#include "scene/vehicles/boats/boat_sounds.h"
#include "scene/vehicles/boats/head_sail_change.h"

#include <optional>

// What a boat has touched.
struct SBoatContact {
    CSceneMobil* Other = nullptr;
    GmIso4 OtherLocation;
    GmVec3 NormalInOther, PointInOther; // the normal points towards the boat
    ESurfaceId SurfaceId = {};
};

// A sailing boat, with its sails, its crew and its sounds. Step simulates it. ReadState takes the samples of a
// recording, which the frames then show.
class CSceneToyBoat : public CSceneToy {
    MW_CLASS(CSceneToyBoat, CSceneToy)

    CSceneToyBoat();
    ~CSceneToyBoat() override;
    void OnArchiveRead() override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetSolid(CPlugSolid* solid) override;
    void SetIsVisible(bool isVisible) override;
    void CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const override;

    // Prepares the boat from its parameters and its solid. Before this call, the boat does not sail.
    void EdBoatCreate();

    GmIso4 Step(const GmIso4& location, float dt); // computes the boat's next place; the caller moves the boat there
    void OnContact(const SBoatContact& contact);
    void UpdateFrame(float dt);

    bool ReadState(const SSample& sample, const SSample* next, u64 nowNs, u32 format) override;
    bool ConsumeSample(const SSample& message, u32 format) override;
    // Takes over from a message how another player steers this boat. Returns false if the message is damaged.
    bool ApplyControlMessage(const SSample& message);

    // Changes the head sail. Only lowers it if `type` is None, or if the boat has no sail of this type. Returns false
    // if the request is refused.
    bool RequestSail(EBoatSailType type);
    CBoatSailState* FindSailState(EBoatSailType type) const;
    const CBoatMotion& GetMotionState() const { return m_Motion; }
    const SBoatRecord& GetRecord() const { return m_Current; } // the latest state that Step or ReadState has set

    CMwNodRef<CBoatParam> Params;
    float TillerTargetAngle = 0; // the angle that the tiller moves to
    bool TeamMatesVisible = true, StemWavesVisible = true, WindIndicatorVisible = false;
    // The model of the wind indicator, in the size that it has at 18 m from the boat. Farther away, it is shown larger.
    // Files do not hold the model: a game sets it.
    CMwNodRef<CPlugSolid> WindIndicatorModel;

private:
    struct SOldParts; // what older files hold, until ConvertOldParts has converted it

    SOldParts& GetOldParts();
    void ConvertOldParts();
    void ConvertOldManoeuvres();
    void ReadOldLinks(CClassicArchive& archive);

    void BindModel();
    void MakeStems();
    void AddWavesAndWindShadow(); // adds the wind shadow and the waves of the boat to its scene
    void RemoveWavesAndWindShadow();
    void RetrieveSounds() { m_Sounds.Find(*this); }
    void ResetLocation() { SetLocation(GmIso4()); }
    void ChangeSail();
    void ResetSailing();

    bool IsPrepared() const { return m_IsBuiltFromParams && Params; }
    SBoatRig GetRig() const;
    bool IsSpinnakerUp() const
    {
        return m_HeadSailChange.HeadSail && IsSpinnaker(m_HeadSailChange.HeadSail->GetType());
    }
    void UpdateWeather(const GmVec3& place);
    void UpdateOwnWindShadow();
    void FillRecord(const GmIso4& location);

    void UpdateNow();
    float GetInterpolationShare() const;
    void ShowRecord(const SBoatRecord& record);
    void AddWindIndicator();
    void RemoveWindIndicator();
    void UpdateWindIndicator();

    float RealBoatWidth = 0, RealBoatLength = 0;
    CMwNodRef<CMotionWindBlocker> WindShadow;
    CMwNodRef<CPlugParticleEmitterModel> SplashEmitterModel; // only kept for files and tools
    CFastBuffer<CMwNodRef<CBoatSailState>> SailStates;
    float GamePlayCoef_BSLevel = 1, GamePlayCoef_BSCatchBack = 1, GamePlayCoef_BSGeneral = 1;
    float GamePlayCoef_BSSpi = 1, GamePlayCoef_BSNoSpi = 1, GamePlayCoef_BSManoeuvre = 1;

    bool m_IsBuiltFromParams = false;
    bool m_IsSimulated = false; // true: Step simulates the boat; false: the frames show a recording, if there is one
    CBoatMotion m_Motion;
    SBoatHull m_Hull;
    CHeadSailChange m_HeadSailChange;
    CMwNodRef<CBoatSailState> m_MainSail;
    SBoatRecord m_Previous, m_Current;
    std::optional<float> m_ReplayShare; // how far a recording is between m_Previous and m_Current
    // where a message from another player's machine puts the boat in the next step
    std::optional<GmIso4> m_ReceivedLocation;

    CBoatCrew m_Crew;
    CBoatSounds m_Sounds;
    u32 m_LastFrameTime = 0;

    CMwNodLink<CSceneToySea> m_Sea;
    std::vector<CMwNodRef<CSceneToyStem>> m_Stems;
    CMwNodRef<CSceneMobil> m_WindIndicator; // null while it is not shown
    CMwNodRef<CPlugShaderApply> m_WindIndicatorShader;
    std::unique_ptr<SOldParts> m_OldParts;
};
