#pragma once

#include "core/buffer.h"
#include "plug/physics/gm_surf.h"
#include "plug/physics/surface_id.h"
#include "plug/plug.h"

// Returns a material that only tells what a surface is made of. Files name these materials by number.
CPlugMaterial* GetBareSurfaceMaterial(ESurfaceId id);
ESurfaceId GetSurfaceIdOf(const CPlugMaterial* material); // returns Concrete if `material` is null

// A shape to collide with, and the materials that say what its parts are made of.
class CPlugSurface : public CPlug {
    MW_CLASS(CPlugSurface, CPlug)

    void OnCreate() override; // makes a sphere of concrete

    GmSurf* GetGmSurf() const { return m_Surf.get(); }
    const GmSurfRef& ShareGmSurf() const { return m_Surf; }
    void SetGmSurf(GmSurfRef surf) { m_Surf = std::move(surf); }
    void UpdateSurfMaterialIdsFromMaterialIndexs();

    CFastBuffer<CMwNodRef<CPlugMaterial>> Materials;

private:
    // Members for tools. Radii and boxes belong to one type of shape each: for other types, they read as defaults and
    // cannot be set.
    EGmSurfType GetSurfType() const { return m_Surf ? m_Surf->Type : EGmSurfType::None; }
    void SetSurfType(EGmSurfType type);
    float GetRadius() const;
    void SetRadius(float sphereRadius);
    GmVec3 GetRadii() const;
    void SetRadii(const GmVec3& radii);
    GmVec3 GetAabbCenter() const;
    void SetAabbCenter(const GmVec3& center);
    GmVec3 GetAabbHalfSize() const;
    void SetAabbHalfSize(const GmVec3& halfSize);

    void ArchiveMaterials(CClassicArchive& archive);
    std::vector<u8> GetSurfaceIds() const; // returns one id for each material
    // Takes a shape that was just read, once its materials have been read too. With `keepsSurfaceIds`, a shape that is
    // a mesh keeps the surface ids that the file gave its triangles. Otherwise the surface ids follow from the
    // materials.
    void AdoptSurf(CClassicArchive& archive, GmSurfRef surf, bool keepsSurfaceIds = false);

    GmSurfRef m_Surf;
};
