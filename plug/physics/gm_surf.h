#pragma once

#include "core/gm/gm_box.h"

#include <memory>
#include <span>
#include <vector>

// The types of shapes. Files and class members name a shape by the value of its type. Some types have no class.
enum class EGmSurfType : u32 {
    Sphere,
    Ellipsoid,
    Plane,
    QuadHeight,
    TriangleHeight,
    Polygon,
    Aabb,
    Mesh,
    VCylinder,
    MultiSphere,
    ConvexPolyhedron,
    Capsule,
    Circle,
    Compound,
    SphereLocated,
    CompoundInstance,
    None = 0xFFFFFFFF,
};

template <>
inline constexpr SMwEnum EnumOf<EGmSurfType> = {
    "GmSurfType::",
    { "Sphere", "Ellipsoid", "Plane", "QuadHeight", "TriangleHeight", "Polygon", "AABB", "Mesh", "VCylinder",
      "MultiSphere", "ConvexPolyhedron", "Capsule", "Circle", "Compound", "SphereLocated", "CompoundInstance" }
};

class GmSurf;
using GmSurfRef = std::shared_ptr<GmSurf>;

// A shape for collisions, in a space of its own. It does not know where it stands, so that many objects can share it.
class GmSurf {
public:
    virtual ~GmSurf() = default;
    GmSurf& operator=(const GmSurf&) = delete;

    static GmSurfRef CreateByType(EGmSurfType type); // a shape of default size, or null for a type without a class
    // Reads or writes the type, then the shape. `depth` is the number of compounds around the shape. It is limited,
    // because damaged files could nest compounds without end.
    static void ArchiveByType(CClassicArchive& archive, GmSurfRef* surf, u32 depth = 0);

    virtual void Archive(CClassicArchive& archive, u32 depth = 0) = 0;
    virtual GmBoxAligned GetBox(const GmIso4& location) const = 0;
    GmBoxAligned GetLocalBox() const { return GetBox({}); }
    virtual u32 GetNeededMaterialCount() const { return 0; } // how many materials the shape's owner must have

    // Updates what is computed from the geometry, such as planes. To be called after changes of the geometry.
    virtual void Rebuild() {}
    virtual void SetSurfaceIdsFromMaterials(std::span<const u8>) {}
    virtual void SetSurfaceId(u8) {}

    const EGmSurfType Type;

protected:
    explicit GmSurf(EGmSurfType type) : Type(type) {}
    GmSurf(const GmSurf&) = default;
};

// Returns the surface id of a material, or that of concrete if the owner of the shape does not have that material.
inline u8 SurfaceIdOf(std::span<const u8> ids, u32 material) { return material < ids.size() ? ids[material] : u8(0); }

// A solid shape of one material.
class GmSurfPrimitive : public GmSurf {
public:
    static std::shared_ptr<GmSurfPrimitive> CopyOf(const GmSurf& surf); // returns null if `surf` is no primitive

    u32 GetNeededMaterialCount() const override { return MaterialIndex + 1u; }
    void SetSurfaceIdsFromMaterials(std::span<const u8> ids) override { SurfaceId = SurfaceIdOf(ids, MaterialIndex); }
    void SetSurfaceId(u8 id) override { SurfaceId = id; }

    u16 MaterialIndex = 0; // index among the materials of the owning CPlugSurface
    u8 SurfaceId = 0;      // not stored: it follows from the material

protected:
    using GmSurf::GmSurf;
};

class GmSurfSphere : public GmSurfPrimitive {
public:
    GmSurfSphere() : GmSurfPrimitive(EGmSurfType::Sphere) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    float Radius = 1;
};

class GmSurfEllipsoid : public GmSurfPrimitive {
public:
    GmSurfEllipsoid() : GmSurfPrimitive(EGmSurfType::Ellipsoid) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    GmVec3 Radii{ 2, 1, 1 };
};

class GmSurfAabb : public GmSurfPrimitive {
public:
    GmSurfAabb() : GmSurfPrimitive(EGmSurfType::Aabb) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    GmBoxAligned Box{ {}, { 0.5f, 0.5f, 0.5f } };
};

// A cylinder that always stands upright on the origin of its location: a rotation of the location does not turn it.
class GmSurfVCylinder : public GmSurfPrimitive {
public:
    GmSurfVCylinder() : GmSurfPrimitive(EGmSurfType::VCylinder) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    float Height = 2, Radius = 1;
};

class GmSurfMultiSphere : public GmSurfPrimitive {
public:
    static constexpr u32 kMaxCount = 10;
    struct SSphere {
        float Radius = 1;
        GmVec3 Center;
    };

    GmSurfMultiSphere() : GmSurfPrimitive(EGmSurfType::MultiSphere) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    std::vector<SSphere> Spheres{ SSphere() };
};

// All points that are at most Radius away from a segment.
class GmSurfCapsule : public GmSurfPrimitive {
public:
    GmSurfCapsule() : GmSurfPrimitive(EGmSurfType::Capsule) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    GmVec3 Start, Direction{ 0, 1, 0 };
    float Length = 1;
    float Radius = 1; // not saved in files
};

class GmSurfSphereLocated : public GmSurfPrimitive {
public:
    GmSurfSphereLocated() : GmSurfPrimitive(EGmSurfType::SphereLocated) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    GmVec3 Center;
    float Radius = 1;
};

// A flat disc. It has neither a material nor a box.
class GmSurfCircle : public GmSurf {
public:
    GmSurfCircle() : GmSurf(EGmSurfType::Circle) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4&) const override { return {}; }

    GmVec3 Center, Normal{ 0, 1, 0 };
    float Radius = 1;
};
