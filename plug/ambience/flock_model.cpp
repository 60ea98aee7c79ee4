/*
 * Describes a bird flock's settings to the engine's class table, so that they can be edited by
 * name and stored in chunks, and works out which model frames a bird shows in a given state. The
 * bird's model is held as a reference to its file and not as a loaded solid: SetBirdModel takes a
 * solid but keeps just its file, and CollectDependencies reports that file. Stored frame numbers
 * are kept as they are and are corrected when GetAnimRange reads them.
 */
#include "plug/ambience/flock_model.h"

#include "core/chunk_rows.h"
#include "plug/geometry/solid.h"
#include "system/fid.h"
#include "system/fid_parameters.h"

// clang-format off
MW_CLASS_TABLE(CPlugFlockModel) = {
    .ClassId = 0x090E5000,
    .Factory = MwNew<CPlugFlockModel>,
    .Members = {
        FIELD(BirdModelFid, .Target = ClassIdOf<CPlugSolid>, SET(SetBirdModel)),
        NODE(Sound, CPlugSound),
        FIELD(Volatility, .Min = 0, .Max = 1),
        FIELD(Range),
        FIELD(CosViewAngle),
        FIELD(MinSpeed),
        FIELD(MaxSpeed),
        FIELD(UpdateFrequency),
        FIELD(Variance),
        FIELD(vAvoidance),
        FIELD(kAvoidance),
        FIELD(vGrouping),
        FIELD(kGrouping),
        FIELD(vMatching),
        FIELD(kMatching),
        FIELD(vGroundAvoid),
        FIELD(kGroundAvoid),
        FIELD(GroundAltitude),
        FIELD(StandingDuration),
        FIELD(AnimPeriod),
        FIELD(Anim_StandingStar),
        FIELD(Anim_StandingEnd),
        FIELD(Anim_GlidingStart),
        FIELD(Anim_GlidingEnd),
        FIELD(Anim_FlappingStart),
        FIELD(Anim_FlappingEnd),
    },
    .Chunks = {
        {0x000, kSaved, VERSIONED(1, DoFields(archive,
            it.Range, it.CosViewAngle, it.MinSpeed, it.MaxSpeed, it.UpdateFrequency, it.Variance,
            it.vAvoidance, it.kAvoidance, it.vGrouping, it.kGrouping, it.vMatching, it.kMatching,
            it.Volatility, it.vGroundAvoid, it.kGroundAvoid, it.GroundAltitude, it.StandingDuration))},
        {0x001, kSaved, [](Self& flock, CClassicArchive& archive) {
            // Version 1 ends after the period. The frame numbers then keep the values they had
            // before loading, which are the defaults in a new flock.
            u32 version = 2;
            if (!CheckChunkVersion(archive, &version)) return;
            archive.DoFid(&flock.BirdModelFid);
            DoFields(archive, flock.AnimPeriod);
            if (version >= 2) DoFields(archive, flock.Anim_StandingStar, flock.Anim_StandingEnd,
                                                flock.Anim_GlidingStart, flock.Anim_GlidingEnd,
                                                flock.Anim_FlappingStart, flock.Anim_FlappingEnd);
        }},
        {0x002, kSaved, VERSIONED(1, DoFields(archive, it.Sound))},
    },
};
// clang-format on

CPlugFlockModel::SAnimRange CPlugFlockModel::GetAnimRange(EBirdState state) const
{
    // Stored numbers can be out of order or 0. A range from 9 to 1 becomes 9 to 9, and a period of
    // 0 becomes 1.
    const auto range = [](u32 first, u32 last, u32 period) {
        return SAnimRange{ first, std::max(first, last), std::max(period, 1u) };
    };
    if (state == Standing) return range(Anim_StandingStar, Anim_StandingEnd, AnimPeriod);
    if (state == Flapping) return range(Anim_FlappingStart, Anim_FlappingEnd, AnimPeriod);
    // Gliding frames stay twice as long as the others: a period of 50 gives 100 ms.
    return range(Anim_GlidingStart, Anim_GlidingEnd, 2 * AnimPeriod);
}

void CPlugFlockModel::CollectDependencies(const CSystemFidParameters&, CSystemFidParameters&,
                                          std::vector<SFidDependency>& files)
{
    if (BirdModelFid) files.push_back({ BirdModelFid, true });
}

void CPlugFlockModel::SetBirdModel(CPlugSolid* solid)
{
    // A null solid leaves the current reference alone, while a solid without a file clears it.
    if (solid) BirdModelFid = solid->Fid ? &solid->Fid->GetMaster() : nullptr;
}
