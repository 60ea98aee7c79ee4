/*
 * Describes to the class system how a boat's crew is stored, finds its parts by id, and converts a
 * crew from older objects. `CBoatTeamDesc` keeps actions, places and animations in three list
 * objects, which exist from construction on and are created again after loading if the file had
 * none. The finders and the conversion build on that. Results of the finders belong to the lists,
 * and null means that nothing fits.
 */
#include "scene/vehicles/boats/team_desc.h"

#include "core/chunk_rows.h"
#include "function/path_mesh.h"
#include "function/tree.h"
#include "motion/tracks/team.h"

// clang-format off
MW_CLASS_TABLE(CBoatTeamMateLocationDesc) = {
    .ClassId = 0x0A109000,
    .Factory = MwNew<CBoatTeamMateLocationDesc>,
    .Members = {
        FIELD(LocationId),
        FIELD(Translation),
        FIELD(RotationYDeg),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.LocationId, it.Translation, it.RotationYDeg)},
    },
};

// `AnimAfterIsTimeStop` has a chunk of its own, so a file with just chunk 0x000 can still be read
// and leaves the flag at false. The order of the fields within a chunk is the order in the file.
MW_CLASS_TABLE(CBoatTeamMateActionDesc) = {
    .ClassId = 0x0A107000,
    .Factory = MwNew<CBoatTeamMateActionDesc>,
    .Members = {
        FIELD(TeamMateId),
        FIELD(DestLocationId),
        FIELD(AnimBeforeId),
        FIELD(AnimAfterId),
        FIELD(AnimAfterIsLooping),
        FIELD(AnimAfterIsTimeStop),
        FIELD(WalkSpeed),
    },
    .Chunks = {
        {0x000, kSaved, STORES(it.TeamMateId, it.DestLocationId, it.AnimBeforeId, it.AnimAfterId, it.AnimAfterIsLooping,
                               it.WalkSpeed)},
        {0x001, kSaved, STORES(it.AnimAfterIsTimeStop)},
    },
};

MW_CLASS_TABLE(CBoatTeamActionDesc) = {
    .ClassId = 0x0A106000,
    .Factory = MwNew<CBoatTeamActionDesc>,
    .Members = {
        FIELD(TeamActionId),
        NODE(TeamMateActionDescs, CBoatTeamMateActionDesc, .Access = kReadWrite | kAdd | kRemove,
             .ElementName = "TeamMateActionDesc"),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(DoFields(archive, it.TeamActionId); archive.DoNodList(&it.TeamMateActionDescs))},
    },
};

MW_CLASS_TABLE(CBoatTeamDesc) = {
    .ClassId = 0x0A105000,
    .Factory = MwNew<CBoatTeamDesc>,
    .Members = {
        FIELD(TeamMateIds, .Access = kReadWrite | kAdd | kRemove, .ElementName = "TeamMateId"),
        NODE(TeamActionDescs, CMwRefBuffer),
        NODE(TeamMateLocationDescs, CMwRefBuffer),
        NODE(TeamMateVisualAnims, CMwRefBuffer),
        FIELD(AnimWalkId),
        ACTION(UpdateCacheData),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& team, CClassicArchive& archive) {
            // The ids come first, then the three lists and the walk animation; reordering these
            // calls would make saved crews unreadable.
            DoList(archive, team.TeamMateIds);
            DoFields(archive, team.TeamActionDescs, team.TeamMateLocationDescs, team.TeamMateVisualAnims,
                     team.AnimWalkId);
        }},
    },
};
// clang-format on

GmIso4 CBoatTeamMateLocationDesc::GetLocation() const
{
    // The place is turned about the vertical axis only. `RotationYDeg` is in degrees and is
    // converted to radians here: 90 becomes about 1.571.
    return { GmMat3().RotateY(RotationYDeg * kPi / 180), Translation };
}

// Fills in just the lists that are null, so it can run both in the constructor and after loading
// without losing content. Each list is created for the class of nod it is to hold.
void CBoatTeamDesc::CreateMissingLists()
{
    if (!TeamActionDescs) TeamActionDescs = new CMwRefBuffer(ClassIdOf<CBoatTeamActionDesc>);
    if (!TeamMateLocationDescs) TeamMateLocationDescs = new CMwRefBuffer(ClassIdOf<CBoatTeamMateLocationDesc>);
    if (!TeamMateVisualAnims) TeamMateVisualAnims = new CMwRefBuffer(ClassIdOf<CFuncTreeSubVisualSequence>);
}

// Returns null if the list is null, if the id is unassigned, or if the nod found is of another
// class than `T`.
template <class T> static T* Find(const CMwNodRef<CMwRefBuffer>& list, CMwId id)
{
    return list && id.IsAssigned() ? dynamic_cast<T*>(list->FindById(id)) : nullptr;
}

const CBoatTeamActionDesc* CBoatTeamDesc::FindAction(CMwId id) const
{
    return Find<CBoatTeamActionDesc>(TeamActionDescs, id);
}
const CBoatTeamMateLocationDesc* CBoatTeamDesc::FindDeckLocation(CMwId id) const
{
    return Find<CBoatTeamMateLocationDesc>(TeamMateLocationDescs, id);
}
CFuncTreeSubVisualSequence* CBoatTeamDesc::FindAnim(CMwId id) const
{
    return Find<CFuncTreeSubVisualSequence>(TeamMateVisualAnims, id);
}

// Adds to what the lists already hold, so it is meant for a fresh object: a second call would
// enter the crew and its actions twice. `deck` and `anims` may be null; then the places stay as
// they are, or the present animation list is kept.
void CBoatTeamDesc::FillFromOldTeam(const CMotionTeamManager& team, const CFuncPathMesh* deck, CMwRefBuffer* anims)
{
    // The list is shared with the caller, not copied.
    if (anims) TeamMateVisualAnims = anims;
    for (const CFastString& name : team.GetNames().Mates) TeamMateIds.emplace_back(name);
    for (const CMwNodRef<CMotionTeamAction>& old : team.Actions) {
        if (!old) continue;
        const CMwNodRef<CBoatTeamActionDesc> action = new CBoatTeamActionDesc;
        action->TeamActionId = old->Id;
        for (const CMwNodRef<CMotionTeamActionInfo>& oldMate : old->TeamMates) {
            if (!oldMate) continue;
            // `mate` refers to the new nod and not to its slot in the buffer, so it stays valid
            // when the buffer grows.
            CBoatTeamMateActionDesc& mate = *action->TeamMateActionDescs.emplace_back(new CBoatTeamMateActionDesc);
            mate.TeamMateId = CMwId(oldMate->Mate.Name);
            mate.DestLocationId = CMwId(oldMate->Destination.Name);
            // The old data supplies just one animation, which becomes the one played at the
            // destination. The other fields keep their defaults, such as a `WalkSpeed` of 2.
            mate.AnimAfterId = CMwId(oldMate->Anim.Name);
        }
        TeamActionDescs->Add(action.Get());
    }
    if (!deck) return;
    for (const CMwNodRef<CFuncPathMeshLocation>& old : deck->Locations) {
        if (!old) continue;
        const CMwNodRef<CBoatTeamMateLocationDesc> place = new CBoatTeamMateLocationDesc;
        place->LocationId = CMwId(old->Name);
        place->Translation = old->Location.Transl;
        // Reduces the full rotation to a turn about the vertical axis, from -180 to 180 degrees;
        // any tilt is lost. With 0.5 and 0.866 in the two cells, the result is 30.
        place->RotationYDeg = std::atan2(old->Location.RotL3C1, old->Location.RotL3C3) * 180 / kPi;
        TeamMateLocationDescs->Add(place.Get());
    }
}
