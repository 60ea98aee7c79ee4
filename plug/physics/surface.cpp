/*
 * Loads and saves a shape together with its materials, and copies the surface ids of the materials
 * into the shape. Every chunk first reads the shape into a local reference, then the materials,
 * and then calls AdoptSurf, which needs both to check one against the other before it replaces
 * m_Surf. Chunk 0x003 is the one that is also written. The getters and setters at the end cast the
 * shape to the type they serve.
 */
#include "plug/physics/surface.h"

#include "core/archive.h"
#include "core/known_version.h"
#include "plug/physics/surface_geom.h"
#include "plug/shading/material.h"

// clang-format off
MW_CLASS_TABLE(CPlugSurface) = {
    .ClassId = 0x0900C000,
    .Factory = MwNew<CPlugSurface>,
    .Members = {
        NODE(Materials, CPlugMaterial, .ElementName = "SurfaceMaterial"),
        METHOD(UpdateSurfMaterialIdsFromMaterialIndexs),
        VALUE(EGmSurfType, GmSurfType, GET(GetSurfType), SET(SetSurfType)),
        VALUE(float, Radius, GET(GetRadius), SET(SetRadius)),
        VALUE(GmVec3, Radii, GET(GetRadii), SET(SetRadii)),
        VALUE(GmVec3, AABBCenter, GET(GetAabbCenter), SET(SetAabbCenter)),
        VALUE(GmVec3, AABBHalfSize, GET(GetAabbHalfSize), SET(SetAabbHalfSize)),
    },
    .Chunks = {
        {0x000, kReadOnly, [](Self& surface, CClassicArchive& archive) {
            CMwNodRef<CPlugSurfaceGeom> geom;
            archive.DoNodRef(&geom);
            surface.ArchiveMaterials(archive);
            // Moves the shape out of the node, so that the old holder does not go on sharing it.
            // Without a node, the surface keeps its present shape but has the new materials.
            if (geom) surface.AdoptSurf(archive, std::exchange(geom->Surf, {}));
        }},
        {0x001, kReadOnly, [](Self& surface, CClassicArchive& archive) {
            GmSurfRef surf;
            GmSurf::ArchiveByType(archive, &surf);
            // A mesh has two more bytes here. If they were not skipped, the count of materials
            // would be read from the wrong place.
            if (surf && surf->Type == EGmSurfType::Mesh) archive.SkipData(2);
            surface.ArchiveMaterials(archive);
            surface.AdoptSurf(archive, std::move(surf));
        }},
        {0x002, kReadOnly, [](Self& surface, CClassicArchive& archive) {
            GmSurfRef surf;
            GmSurf::ArchiveByType(archive, &surf);
            surface.ArchiveMaterials(archive);
            surface.AdoptSurf(archive, std::move(surf), true);
        }},
        {0x003, kSaved, [](Self& surface, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            // A copy of the reference: a save writes the present shape through it, and a load
            // leaves m_Surf pointing to the old shape until AdoptSurf accepts the new one.
            GmSurfRef surf = surface.m_Surf;
            GmSurf::ArchiveByType(archive, &surf);
            if (archive.HasStoppedInChunk) return;
            surface.ArchiveMaterials(archive);
            // Must come after ArchiveMaterials. On load, the ids of the materials just read are
            // overwritten by the stored ones, and a fresh list is compared with them below.
            std::vector<u8> surfaceIds = surface.GetSurfaceIds();
            archive.DoArray(&surfaceIds);
            // The triangles of a mesh keep the surface ids that they were stored with, unless one of the materials had
            // another id when the file was saved.
            if (!archive.IsWriting) surface.AdoptSurf(archive, std::move(surf), surfaceIds == surface.GetSurfaceIds());
        }},
    },
};
// clang-format on

CPlugMaterial* GetBareSurfaceMaterial(ESurfaceId id)
{
    // Built once, with one shared material for each id. ArchiveMaterials recognises these
    // materials by their address, so the same pointer must be returned for an id each time.
    static const auto s_Materials = [] {
        std::vector<CMwNodRef<CPlugMaterial>> materials;
        for (u32 i = 0; i < kSurfaceNames.size(); ++i) {
            materials.emplace_back(new CPlugMaterial);
            materials[i]->Flags.SurfaceId = u8(i);
        }
        return materials;
    }();
    // The id may come straight from a file. There are 45 names, so 44 is the last valid id and 45
    // gives null.
    return u32(id) < s_Materials.size() ? s_Materials[u32(id)].Get() : nullptr;
}

ESurfaceId GetSurfaceIdOf(const CPlugMaterial* material)
{
    return material ? ESurfaceId(material->Flags.SurfaceId) : ESurfaceId::Concrete;
}

void CPlugSurface::OnCreate()
{
    Materials.push_back(GetBareSurfaceMaterial(ESurfaceId::Concrete));
    m_Surf = GmSurf::CreateByType(EGmSurfType::Sphere);
}

std::vector<u8> CPlugSurface::GetSurfaceIds() const
{
    std::vector<u8> ids;
    for (const CMwNodRef<CPlugMaterial>& material : Materials) ids.push_back(u8(GetSurfaceIdOf(material.Get())));
    return ids;
}

void CPlugSurface::UpdateSurfMaterialIdsFromMaterialIndexs()
{
    if (m_Surf) m_Surf->SetSurfaceIdsFromMaterials(GetSurfaceIds());
}

void CPlugSurface::AdoptSurf(CClassicArchive& archive, GmSurfRef surf, bool keepsSurfaceIds)
{
    if (!surf) return;
    // An empty list counts as one material, so a shape that needs just one still loads. A sphere
    // with material index 1 needs two, and is refused if the file has one.
    if (surf->GetNeededMaterialCount() > std::max<size_t>(Materials.size(), 1))
        archive.ThrowCorrupted("A surface refers to a material that does not exist");
    m_Surf = std::move(surf);
    if (!keepsSurfaceIds || m_Surf->Type != EGmSurfType::Mesh) UpdateSurfMaterialIdsFromMaterialIndexs();
}

// Files hold a material of GetBareSurfaceMaterial as its surface id alone, and any other material as a reference.
void CPlugSurface::ArchiveMaterials(CClassicArchive& archive)
{
    // The size is the least that an entry takes in the file: a bool of four bytes and an id of
    // two.
    archive.DoCount(&Materials, sizeof(u32) + sizeof(u16));
    for (CMwNodRef<CPlugMaterial>& material : Materials) {
        u16 id = u16(GetSurfaceIdOf(material.Get()));
        // An empty slot has the id of Concrete but is not the shared Concrete material, so it
        // counts as its own and is saved as a null reference. On load, DoBool overwrites this
        // value.
        bool isOwn = material.Get() != GetBareSurfaceMaterial(ESurfaceId(id));
        archive.DoBool(&isOwn);
        if (isOwn) {
            archive.DoNodRef(&material);
            continue;
        }
        archive.DoNat16(&id);
        if (archive.IsWriting) continue;
        material = GetBareSurfaceMaterial(ESurfaceId(id));
        // An id beyond the table may come from a newer program, hence the code.
        if (!material) archive.ThrowCorrupted("An unknown kind of surface", kNewerVersionCode);
    }
}

void CPlugSurface::SetSurfType(EGmSurfType type)
{
    // Setting the type that the shape already has must not reset its sizes.
    if (type != GetSurfType()) m_Surf = GmSurf::CreateByType(type);
}

// Gives null for another type and also for a null `surf`, so the accessors below need no check of
// their own for a missing shape.
template <class Shape> static Shape* As(GmSurf* surf) { return dynamic_cast<Shape*>(surf); }

float CPlugSurface::GetRadius() const
{
    const auto* sphere = As<GmSurfSphere>(GetGmSurf());
    return sphere ? sphere->Radius : 1;
}
void CPlugSurface::SetRadius(float sphereRadius)
{
    if (auto* sphere = As<GmSurfSphere>(GetGmSurf())) sphere->Radius = sphereRadius;
}

GmVec3 CPlugSurface::GetRadii() const
{
    const auto* ellipsoid = As<GmSurfEllipsoid>(GetGmSurf());
    return ellipsoid ? ellipsoid->Radii : GmVec3{ 1, 1, 1 };
}
void CPlugSurface::SetRadii(const GmVec3& radii)
{
    if (auto* ellipsoid = As<GmSurfEllipsoid>(GetGmSurf())) ellipsoid->Radii = radii;
}

GmVec3 CPlugSurface::GetAabbCenter() const
{
    const auto* aabb = As<GmSurfAabb>(GetGmSurf());
    return aabb ? aabb->Box.Center : GmVec3();
}
void CPlugSurface::SetAabbCenter(const GmVec3& center)
{
    if (auto* aabb = As<GmSurfAabb>(GetGmSurf())) aabb->Box.Center = center;
}

GmVec3 CPlugSurface::GetAabbHalfSize() const
{
    const auto* aabb = As<GmSurfAabb>(GetGmSurf());
    return aabb ? aabb->Box.HalfDiag : GmVec3();
}
void CPlugSurface::SetAabbHalfSize(const GmVec3& halfSize)
{
    if (auto* aabb = As<GmSurfAabb>(GetGmSurf())) aabb->Box.HalfDiag = halfSize;
}
