#include "plug/physics/surface_geom.h"

#include "core/archive.h"
#include "core/id.h"

// Skips an id and a box that have no meaning any more.
static void SkipHead(CClassicArchive& archive)
{
    CMwId id;
    id.Archive(archive);
    archive.SkipData(sizeof(GmBoxAligned));
}

// Reads the shape of older files. If `knowsAllKinds` is false, the file can store only four types of shapes; if it
// names another type, `surf` keeps its shape.
static void ReadSurf(CClassicArchive& archive, GmSurfRef& surf, bool knowsAllKinds)
{
    using enum EGmSurfType;
    EGmSurfType type = None;
    archive.DoUncheckedEnum(&type);
    const bool isStored =
        type == Sphere || type == Ellipsoid || type == Aabb || type == Mesh || (type == MultiSphere && knowsAllKinds);
    const bool isKept = !isStored && !knowsAllKinds;
    if (!isKept) surf = GmSurf::CreateByType(type);
    if (isStored) surf->Archive(archive);
    // Skips the material for the whole shape, if one follows.
    if (type == Mesh || (isKept ? !surf : !isStored)) archive.SkipData(2);
}

static GmSurfRef ReadSurfWithoutMaterial(CClassicArchive& archive)
{
    EGmSurfType type = EGmSurfType::None;
    archive.DoUncheckedEnum(&type);
    if (type == EGmSurfType::Sphere) {
        const auto sphere = std::make_shared<GmSurfSphere>();
        archive.DoReal(&sphere->Radius);
        return sphere;
    }
    if (type == EGmSurfType::Ellipsoid) {
        const auto ellipsoid = std::make_shared<GmSurfEllipsoid>();
        ellipsoid->Radii.Archive(archive);
        return ellipsoid;
    }
    if (type == EGmSurfType::Aabb) {
        const auto aabb = std::make_shared<GmSurfAabb>();
        aabb->Box.ArchiveMinMax(archive);
        return aabb;
    }
    return nullptr;
}

MW_CLASS_TABLE(CPlugSurfaceGeom) = {
    .ClassId = 0x0900F000,
    .Factory = MwNew<CPlugSurfaceGeom>,
    .Chunks = {
        {0x0900C000, kReadOnly, [](Self&, CClassicArchive& archive) { CMwId().Archive(archive); }},
        {0x0900C001, kReadOnly, [](Self&, CClassicArchive& archive) { archive.SkipData(4); }},
        {0x0900D002, kReadOnly, [](Self& geom, CClassicArchive& archive) {
            geom.Surf = GmSurf::CreateByType(EGmSurfType::Mesh);
            geom.Surf->Archive(archive);
        }},
        {0x000, kReadOnly},
        {0x001, kReadOnly, [](Self& geom, CClassicArchive& archive) {
            if (const GmSurfRef surf = ReadSurfWithoutMaterial(archive)) geom.Surf = surf;
        }},
        {0x002, kReadOnly, [](Self& geom, CClassicArchive& archive) { ReadSurf(archive, geom.Surf, false); }},
        {0x003, kReadOnly, [](Self&, CClassicArchive& archive) { SkipHead(archive); }},
        {0x004, kReadOnly, [](Self& geom, CClassicArchive& archive) {
            SkipHead(archive);
            ReadSurf(archive, geom.Surf, true);
        }},
    },
};
