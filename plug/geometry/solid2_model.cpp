/*
 * Saves, loads, checks and copies a model that is a flat list of geometries. ArchiveBody serves
 * both directions, so the order of its calls is the layout of the file. After reading it drops
 * geometries without a visual and then asks FindFault whether the indices fit. The other methods
 * build on this and use the visuals without testing for null. CopyFrom duplicates the visuals but
 * shares the skeleton and the materials with the source, while Log and SkelJointsSort are reached
 * as actions of the member table.
 */
#include "plug/geometry/solid2_model.h"

#include "core/bits.h"
#include "core/log.h"
#include "core/text/format.h"
#include "plug/anim/skel.h"
#include "plug/geometry/visuals/visual.h"
#include "plug/shading/material.h"

#include <map>

// clang-format off
MW_CLASS_TABLE(CPlugSolid2Model) = {
    .ClassId = 0x090BB000,
    .Factory = MwNew<CPlugSolid2Model>,
    .Members = {
        NODE(Skel, CPlugSkel),
        NODE(Materials, CPlugMaterial),
        FIELD(MaterialIds),
        FIELD(DamageZoneCount),
        ACTION(Log),
        ACTION(SkelJointsSort),
        FIELD(ImportString),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) {
            // This is the version that gets written. Files may carry a lower one, which is why
            // ArchiveBody tests it before it touches Kind.
            u32 version = 2;
            if (CheckChunkVersion(archive, &version)) model.ArchiveBody(archive, version);
        }},
    },
    .HeaderChunks = {
        {0x000, kSaved, [](Self&, CClassicArchive& archive) {
            u32 version = 2; // other programs refuse a higher version
            archive.DoNat32(&version);
        }},
    },
};
// clang-format on

CPlugSolid2Model::~CPlugSolid2Model() = default;

void CPlugSolid2Model::ArchiveBody(CClassicArchive& archive, u32 version)
{
    DoBits(archive, &Flags);
    Name.Archive(archive);
    CustomBox.ArchiveRaw(archive);
    archive.DoNodRef(&Skel);
    archive.DoNodList(&Materials);
    archive.DoCount(&MaterialIds, 4);
    for (CMwId& id : MaterialIds) id.Archive(archive);

    // One element takes at least 20 bytes: index 4, mask 4, reference 4 and two words of 4. Keep
    // the number in step with the fields below. IsVisible is left out on purpose, as it is not
    // stored.
    archive.DoCount(&ShadedGeoms, 20);
    for (SShadedGeom& geom : ShadedGeoms) {
        archive.DoInteger(&geom.MaterialIndex);
        archive.DoNat32(&geom.LodMask);
        archive.DoNodRef(&geom.Visual);
        for (u32& word : geom.Words) archive.DoNat32(&word);
    }
    archive.DoArray(&LodDistances);
    archive.DoArray(&LodVertexCounts);

    // 68 bytes are 4 for the name, 48 for the location, 4 for the reference and 12 for three
    // words. A locator has just the first two, hence 52.
    archive.DoCount(&Lights, 68);
    for (SLight& light : Lights) {
        light.Name.Archive(archive);
        light.Location.Archive(archive);
        archive.DoNodRef(&light.Light);
        for (u32& word : light.Words) archive.DoNat32(&word);
    }
    archive.DoCount(&Locators, 52);
    for (SLocator& locator : Locators) {
        locator.Name.Archive(archive);
        locator.Location.Archive(archive);
    }
    archive.DoNat32(&DamageZoneCount);
    archive.DoStringInt(&ImportString);
    SPlugPreLight::Archive(archive, &PreLight);
    archive.DoNat64(&ImportTime);
    // Older files have no such field, so Kind then keeps the value it had before loading.
    if (version >= 2) archive.DoUncheckedEnum(&Kind);
    if (archive.IsWriting) return;

    // This has to come before FindFault, which follows the Visual pointer of each geometry.
    std::erase_if(ShadedGeoms, [](const SShadedGeom& geom) { return !geom.Visual; });
    // Kinds 0 and 1 become kObject, which is 2; higher values stay as read.
    if (Kind < kObject) Kind = kObject;
    if (const char* fault = FindFault()) archive.ThrowCorrupted(fault);
}

// Returns the message for the first fault, or null if there is none. The material count comes from
// MaterialIds when Materials is empty. With two materials the indices -1, 0 and 1 pass, where -1
// is the default of a geometry without a material.
const char* CPlugSolid2Model::FindFault() const
{
    const size_t materialCount = Materials.empty() ? MaterialIds.size() : Materials.size();
    const s32 jointCount = Skel ? s32(Skel->GetJointCount()) : 0;
    for (const SShadedGeom& geom : ShadedGeoms) {
        if (geom.MaterialIndex < -1 || geom.MaterialIndex >= s32(materialCount))
            return "A mesh refers to a material that does not exist";
        // Without a skeleton there is no joint count to compare with, so the skin is left
        // unchecked.
        if (!Skel || !geom.Visual->GetSkin()) continue;
        for (const auto& joint : geom.Visual->GetSkin()->Joints)
            if (joint.Index >= jointCount) return "A mesh refers to a joint that does not exist";
    }
    return nullptr;
}

// Relies on the boxes stored in the visuals, so a visual needs its box computed before it counts
// here.
GmBoxAligned CPlugSolid2Model::GetBox() const
{
    if (Flags.HasCustomBox) return CustomBox;
    GmBoxAligned box;
    for (const SShadedGeom& geom : ShadedGeoms) box.AddBox(geom.Visual->GetBBox());
    return box;
}

void CPlugSolid2Model::CopyFrom(const CPlugSolid2Model& source)
{
    Name = source.Name;
    Flags = source.Flags;
    Kind = source.Kind;
    CustomBox = source.CustomBox;
    Skel = source.Skel;
    Materials = source.Materials;
    MaterialIds = source.MaterialIds;
    // Both models refer to the same visuals until the loop below replaces them.
    ShadedGeoms = source.ShadedGeoms;
    // a visual that several geometries share is copied only once
    std::map<const CPlugVisual*, CMwNodRef<CPlugVisual>> copies;
    for (SShadedGeom& geom : ShadedGeoms) {
        // The first lookup of a visual creates an empty entry, which the next line fills.
        // Geometries with the visuals A, B, A thus get two copies, and the first and third share
        // one.
        CMwNodRef<CPlugVisual>& copy = copies[geom.Visual.Get()];
        if (!copy) copy = geom.Visual->NewInstance();
        geom.Visual = copy;
    }
    LodDistances = source.LodDistances;
    LodVertexCounts = source.LodVertexCounts;
    Lights = source.Lights;
    Locators = source.Locators;
    DamageZoneCount = source.DamageZoneCount;
    ImportString = source.ImportString;
    PreLight = source.PreLight;
    ImportTime = source.ImportTime;
}

void CPlugSolid2Model::Log()
{
    ::Log(Format("%zu geometries, %zu materials, %zu lights", ShadedGeoms.size(),
                 std::max(Materials.size(), MaterialIds.size()), Lights.size()));
    if (Skel) ::Log(Skel->GetDebugText());
}

void CPlugSolid2Model::SkelJointsSort()
{
    if (!Skel || Skel->IsInAnimFile) return;
    // A real copy, not a reference, because JointsSort reorders the names and the old numbers can
    // only be translated through the old order.
    const CFastBuffer<CMwId> names = Skel->JointNames;
    Skel->JointsSort();
    for (const SShadedGeom& geom : ShadedGeoms)
        if (SPlugVisualSkin* skin = geom.Visual->GetSkin())
            for (auto& joint : skin->Joints) {
                u16 place = Skel->GetJointIndex(joint.Name);
                // If no joint of the skeleton has this name, takes the joint that had the number joint.Index before
                // JointsSort.
                if (place == kNoJoint && u32(joint.Index) < names.size())
                    place = Skel->GetJointIndex(names[u32(joint.Index)]);
                // If neither name is found, the index stays as it was.
                if (place != kNoJoint) joint.Index = place;
            }
}
