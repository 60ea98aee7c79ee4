/*
 * Describes the size of a map and the scene around it, for tools and for files. A file with a size
 * of 0 is refused, while the setters for tools raise a 0 to 1. MarkBackgroundAndCountVertices
 * walks a loaded scene to mark its items, hold its resources and count its vertices.
 */
#include "game/map/decoration/size.h"

#include "core/chunk_rows.h"
#include "hms/item.h"
#include "plug/geometry/visuals/visual.h"
#include "scene/effects/fx_nod.h"
#include "scene/environment/mobil_clouds.h"
#include "scene/scene3d.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnDecorationSize) = {
    .ClassId = 0x0303B000,
    .Factory = MwNew<CGameCtnDecorationSize>,
    .Members = {
        NODE(Scene, CScene3d),
        FIELD(SizeX, SET(SetSizeX)),
        FIELD(SizeY, SET(SetSizeY)),
        FIELD(SizeZ, SET(SetSizeZ)),
        FIELD(BaseHeight),
        FIELD(OffsetBlockY),
        FIELD(EditionZoneMin),
        FIELD(EditionZoneMax),
        FIELD(VertexCount),
    },
    .Chunks = {
        {0x000, kSaved, RUNS(it.ArchiveEditionZone(archive))},
        {0x001, kReadOnly, RUNS(
            it.ArchiveHeightAndSizes(archive);
            DoFields(archive, it.Scene);
            it.OffsetBlockY = false)},
        {0x002, kSaved, RUNS(
            it.ArchiveHeightAndSizes(archive);
            DoFields(archive, it.OffsetBlockY, it.Scene))},
    },
};
// clang-format on

void CGameCtnDecorationSize::ArchiveEditionZone(CClassicArchive& archive)
{
    // The third value just fills its place in the file: it is written as 0 and dropped on reading.
    DoFields(archive, EditionZoneMin, EditionZoneMax, 0.f);
}

void CGameCtnDecorationSize::ArchiveSizes(CClassicArchive& archive)
{
    DoFields(archive, SizeX, SizeY, SizeZ);
    if (!SizeX || !SizeY || !SizeZ) archive.ThrowCorrupted("The size of a map is 0");
}

void CGameCtnDecorationSize::ArchiveHeightAndSizes(CClassicArchive& archive)
{
    // Two chunks share this order, so a change here would break both.
    DoFields(archive, BaseHeight);
    ArchiveSizes(archive);
}

void CGameCtnDecorationSize::MarkBackgroundAndCountVertices()
{
    const auto former = std::exchange(SceneResources, {}); // keeps the former resources until the new ones are held
    const auto hold = [&](CMwNod* nod) {
        if (!nod || !nod->Fid) return false;
        SceneResources.emplace_back(nod);
        return true;
    };
    VertexCount = 0;
    const CScene3d& scene = *Scene.Nod;
    for (const CMwNodRef<CSceneMobil>& mobil : scene.Mobils) {
        // Adds the flag to those that the item has, so its other flags stay.
        if (CHmsItem* const item = mobil->GetItem()) item->SetVIdFlags(item->VIdFlags | kVIdBackground);
        CPlugSolid* const solid = mobil->GetSolid();
        const auto* const clouds = NodAs<CSceneMobilClouds>(mobil.Get());
        // Holds the model of the solid if it has one, else the solid itself. If that has no file,
        // the solids of a cloud mobil are held one by one.
        if (!hold(solid && solid->Model ? solid->Model.Get() : solid) && clouds)
            for (const auto& cloud : clouds->GetSolids()) hold(cloud.Get());
        if (CPlugTree* const tree = mobil->GetTree())
            for (const CPlugTree* part : tree->GetHierarchy())
                if (part->Visual) VertexCount += part->Visual->GetVertexCount();
    }
    hold(scene.GetFxRoot());
}
