/*
 * Keeps the records of a scene's characters and turns their physical models into presets. Init
 * empties the manager through Shutdown, copies its settings, adds static spheres to the collision
 * zone and calls BuildPresets, which picks a version of each model with SelectModelVersion.
 * BuildPresets reads the build, the jump targets and the step, so a later change to them takes
 * effect only when it runs again.
 */
#include "scene/characters/mgr_char_phy.h"

#include "hms/physics/coll_zone.h"
#include "plug/character/char_phy_model.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CSceneMgrCharPhy) = {
    .ClassId = 0x0A046000,
    .Factory = MwNew<CSceneMgrCharPhy>,
    .Members = {
        FIELD(ServerVersionBuild),
        NODE(CharPhyModelLibrary, CMwRefBuffer),
        FIELD(CinematicAutoTrigger),
        FIELD(LocalYawPitchSmoothing),
        FIELD(NetworkYawPitchSmoothing),
        FIELD(PvPCollisions),
        FIELD(FilterInputRemoveCommutationsParams),
    },
};
// clang-format on

void SCharPhyRecord::SWishMoves::Add(float walk, float strafe)
{
    // Shifts -1 to 1 into 0 to 1 before the conversion to a byte: an input of 0 becomes 0.5.
    const auto encode = [](float x) { return UnitToByte((x + 1) / 2); };
    Wishes[Head] = { encode(walk), encode(strafe) };
    // After index 199, Head returns to 0, so the 201st input replaces the oldest one while Count
    // stays at 200.
    Head = (Head + 1) % kMaxCount;
    Count = std::min(Count + 1, kMaxCount);
}

void CSceneMgrCharPhy::Init(const SInit& init)
{
    constexpr u32 kSphereKind = 11;
    // Must run before m_CollZone changes, because the old spheres have to leave the zone that
    // holds them.
    Shutdown();
    CharPhyModelLibrary = init.Library;
    m_CollZone = init.CollZone;
    CollisionParams = init.Collision;
    CollisionParams.GroupMaskA = SHmsCollItem::MaskOfGroup(CollisionParams.GroupA);
    CollisionParams.GroupMaskB = SHmsCollItem::MaskOfGroup(CollisionParams.GroupB);
    PvPCollisions = CollisionParams.PvPCollisions;
    m_JumpTargets.assign(init.JumpTargets.begin(), init.JumpTargets.end());
    LocalYawPitchSmoothing = 0;
    NetworkYawPitchSmoothing = 0.85f;
    FilterEnabled = true;
    FilterInputRemoveCommutationsParams = { 1, 0, 0, 0, 0 };
    CinematicAutoTrigger = false;
    SimTime = 0;
    SimStepMs = std::max(init.StepMs, 1u);
    ServerVersionBuild = init.ServerVersionBuild;
    if (m_CollZone) {
        const auto sphere = std::make_shared<GmSurfSphere>();
        for (const GmVec3& position : init.StaticSphereCenters)
            m_SphereItems.push_back(m_CollZone->AddItem(sphere, kSphereKind, nullptr, EHmsCollCategory::Static,
                                                        SHmsCollItem::Detection, { {}, position }));
    }
    CurrentPreset = UseLatestVersion;
    BuildPresets();
}

void CSceneMgrCharPhy::Shutdown()
{
    Presets.clear();
    m_Records.clear();
    if (m_CollZone)
        for (SHmsCollItem* item : m_SphereItems) m_CollZone->RemoveItem(item);
    m_SphereItems.clear();
    m_CollZone = nullptr;
}

CPlugCharPhyModel* CSceneMgrCharPhy::SelectModelVersion(const CFastString& serverBuild, bool useLatest,
                                                        const CMwRefBuffer& entry)
{
    constexpr const char *kBuild = "2012-07-10", *kVersionBefore = "Kyrel22Mai_SpeedUp";
    const auto getVersion = [&](u32 i) { return dynamic_cast<CPlugCharPhyModel*>(entry.GetAt(i)); };
    if (useLatest) return getVersion(entry.GetCount() - 1);
    // Year-month-day strings sort as text in the order of time. An empty build, or a list without
    // a version of that name, leads to version 0.
    if (!serverBuild.empty() && serverBuild < kBuild)
        for (u32 i = 0; i < entry.GetCount(); ++i)
            if (CPlugCharPhyModel* version = getVersion(i); version && version->ModelId == CMwId(kVersionBefore))
                return version;
    return getVersion(0);
}

void CSceneMgrCharPhy::BuildPresets()
{
    Presets.clear();
    const u32 count = CharPhyModelLibrary ? CharPhyModelLibrary->GetCount() : 0;
    // An entry without a usable model keeps a default preset, so that Presets[i] still belongs to
    // entry i of the library.
    Presets.resize(count);
    for (u32 i = 0; i < count; ++i) {
        const auto* const entry = dynamic_cast<CMwRefBuffer*>(CharPhyModelLibrary->GetAt(i));
        CPlugCharPhyModel* const model =
            entry ? SelectModelVersion(ServerVersionBuild, UseLatestVersion, *entry) : nullptr;
        if (model) Presets[i].ComputeFromModel(*model, m_JumpTargets, SimStepMs);
    }
}

SCharPhyRecord* CSceneMgrCharPhy::CreateRecord()
{
    if (m_Records.size() == kMaxRecords) return nullptr;
    return m_Records.emplace_back(std::make_unique<SCharPhyRecord>()).get();
}

void CSceneMgrCharPhy::DestroyRecord(SCharPhyRecord*& record)
{
    // A pointer that is not in the list, null included, is only set to null. Otherwise the last
    // record takes the freed place: destroying index 1 of 4 moves index 3 to 1. Pointers to the
    // other records stay valid.
    const auto found = std::ranges::find(m_Records, record, &std::unique_ptr<SCharPhyRecord>::get);
    record = nullptr;
    if (found == m_Records.end()) return;
    std::swap(*found, m_Records.back());
    m_Records.pop_back();
}
