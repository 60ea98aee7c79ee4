#pragma once

#include "core/gm/gm_box.h"

#include <memory>
#include <span>
#include <vector>

// Files and members name the shapes by these. Not all of them exist.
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

// A shape to collide with, in a space of its own: whoever holds it also places it, and many may hold the same.
class GmSurf {
public:
    virtual ~GmSurf() = default;
    GmSurf& operator=(const GmSurf&) = delete;

    static GmSurfRef CreateByType(EGmSurfType type); // of a usual size; null for a type without a shape
    // The type, then the shape. Compounds may hold compounds, to a depth that no use of them reaches.
    static void ArchiveByType(CClassicArchive& archive, GmSurfRef* surf, u32 depth = 0);

    virtual void Archive(CClassicArchive& archive, u32 depth = 0) = 0;
    virtual GmBoxAligned GetBox(const GmIso4& location) const = 0;
    GmBoxAligned GetLocalBox() const { return GetBox({}); }
    virtual u32 CountMaterials() const { return 0; } // that it takes its owner to have

    virtual void Rebuild() {} // what follows from the geometry, after a change of it
    virtual void SetSurfaceIdsFromMaterials(std::span<const u8>) {}
    virtual void SetSurfaceId(u8) {}

    const EGmSurfType Type;

protected:
    explicit GmSurf(EGmSurfType type) : Type(type) {}
    GmSurf(const GmSurf&) = default;
};

// The first surface id where the shape names a material that its owner does not have.
inline u8 SurfaceIdOf(std::span<const u8> ids, u32 material) { return material < ids.size() ? ids[material] : u8(0); }

// What is solid and of one material.
class GmSurfPrimitive : public GmSurf {
public:
    static std::shared_ptr<GmSurfPrimitive> CopyOf(const GmSurf& surf); // null for a shape that is no primitive

    u32 CountMaterials() const override { return MaterialIndex + 1u; }
    void SetSurfaceIdsFromMaterials(std::span<const u8> ids) override { SurfaceId = SurfaceIdOf(ids, MaterialIndex); }
    void SetSurfaceId(u8 id) override { SurfaceId = id; }

    u16 MaterialIndex = 0; // into the materials of the owning CPlugSurface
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

// Stands upright on its origin, however it is turned.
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

// All points within the radius of a segment.
class GmSurfCapsule : public GmSurfPrimitive {
public:
    GmSurfCapsule() : GmSurfPrimitive(EGmSurfType::Capsule) {}
    void Archive(CClassicArchive& archive, u32 depth) override;
    GmBoxAligned GetBox(const GmIso4& location) const override;

    GmVec3 Start, Direction{ 0, 1, 0 };
    float Length = 1;
    float Radius = 1; // files do not hold it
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
