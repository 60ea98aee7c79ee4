/*
 * Creates, loads and saves collision shapes, copies the primitive ones, and computes the boxes
 * that enclose them at a location. ArchiveByType is the entry for a shape whose type is not known
 * beforehand: it handles the type value, has CreateByType build an object of default size when
 * reading, and lets that object's own Archive fill in the fields. Each Archive reads and writes
 * with the same calls, so their order is the file layout.
 */
#include "plug/physics/gm_surf.h"

#include "core/archive.h"
#include "plug/physics/gm_surf_compound.h"
#include "plug/physics/gm_surf_convex.h"
#include "plug/physics/gm_surf_mesh.h"

// When reading, depth 64 is still accepted and 65 is not.
constexpr u32 kMaxDepth = 64;

GmSurfRef GmSurf::CreateByType(EGmSurfType type)
{
    using enum EGmSurfType;
    switch (type) {
    case Sphere:
        return std::make_shared<GmSurfSphere>();
    case Ellipsoid:
        return std::make_shared<GmSurfEllipsoid>();
    case Aabb:
        return std::make_shared<GmSurfAabb>();
    case Mesh:
        return std::make_shared<GmSurfMesh>();
    case VCylinder:
        return std::make_shared<GmSurfVCylinder>();
    case MultiSphere:
        return std::make_shared<GmSurfMultiSphere>();
    case ConvexPolyhedron:
        return std::make_shared<GmSurfConvexPolyhedron>();
    case Capsule:
        return std::make_shared<GmSurfCapsule>();
    case Circle:
        return std::make_shared<GmSurfCircle>();
    case Compound:
        return std::make_shared<GmSurfCompound>();
    case SphereLocated:
        return std::make_shared<GmSurfSphereLocated>();
    case CompoundInstance:
        return std::make_shared<GmSurfCompoundInstance>();
    default:
        return nullptr;
    }
}

// A null shape is written as None, and reading None gives null again. Reading replaces the object
// that `surf` held instead of filling it.
void GmSurf::ArchiveByType(CClassicArchive& archive, GmSurfRef* surf, u32 depth)
{
    EGmSurfType type = *surf ? (*surf)->Type : EGmSurfType::None;
    archive.DoUncheckedEnum(&type);
    if (!archive.IsWriting) {
        *surf = CreateByType(type);
        if (type > EGmSurfType::CompoundInstance && type != EGmSurfType::None) // only a newer program knows the type
            archive.HoldsMoreThanRead = archive.HasStoppedInChunk = true;
        // Thrown before the shape reads its content, so that nested compounds cannot recurse any
        // further.
        if (depth > kMaxDepth) archive.ThrowCorrupted("Surfaces are nested too deep");
    }
    if (*surf) (*surf)->Archive(archive, depth);
}

// Compares exact types, so an object of a class derived from a listed one gives null, not a sliced
// copy. The chain of || stops at the first match, because the new pointer counts as true.
template <class... Shape> static std::shared_ptr<GmSurfPrimitive> CopyAsOneOf(const GmSurf& surf)
{
    std::shared_ptr<GmSurfPrimitive> copy;
    ((typeid(surf) == typeid(Shape) && (copy = std::make_shared<Shape>(static_cast<const Shape&>(surf)))) || ...);
    return copy;
}

std::shared_ptr<GmSurfPrimitive> GmSurfPrimitive::CopyOf(const GmSurf& surf)
{
    return CopyAsOneOf<GmSurfSphere, GmSurfEllipsoid, GmSurfAabb, GmSurfVCylinder, GmSurfMultiSphere,
                       GmSurfConvexPolyhedron, GmSurfCapsule, GmSurfSphereLocated>(surf);
}

static GmBoxAligned BoxAround(const GmVec3& center, float radius) { return { center, { radius, radius, radius } }; }

void GmSurfSphere::Archive(CClassicArchive& archive, u32)
{
    archive.DoReal(&Radius);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfSphere::GetBox(const GmIso4& location) const { return BoxAround(location.Transl, Radius); }

void GmSurfEllipsoid::Archive(CClassicArchive& archive, u32)
{
    Radii.Archive(archive);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfEllipsoid::GetBox(const GmIso4& location) const
{
    return GmBoxAligned{ {}, Radii }.Transform(location);
}

void GmSurfAabb::Archive(CClassicArchive& archive, u32)
{
    Box.ArchiveMinMax(archive);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfAabb::GetBox(const GmIso4& location) const { return GmBoxAligned(Box).Transform(location); }

void GmSurfVCylinder::Archive(CClassicArchive& archive, u32)
{
    archive.DoReal(&Radius);
    archive.DoReal(&Height);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfVCylinder::GetBox(const GmIso4& location) const
{
    // Only the position of the location matters. With Height 2 and a location at y = 5, the center
    // is at y = 6 and the box reaches from 5 to 7.
    return { location.Transl + GmVec3{ 0, Height / 2, 0 }, { Radius, Height / 2, Radius } };
}

void GmSurfMultiSphere::Archive(CClassicArchive& archive, u32)
{
    archive.DoArray(&Spheres);
    // Ten spheres pass, eleven do not. GmPlacedSpheres has room for just kMaxCount and leaves out
    // further ones.
    if (!archive.IsWriting && Spheres.size() > kMaxCount) archive.ThrowCorrupted("A surface has too many spheres");
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfMultiSphere::GetBox(const GmIso4& location) const
{
    GmBoxAligned box;
    for (const SSphere& sphere : Spheres)
        box.AddBox(BoxAround(GmVec3(sphere.Center).MultIso4(location), sphere.Radius));
    return box;
}

void GmSurfCapsule::Archive(CClassicArchive& archive, u32)
{
    Start.Archive(archive);
    Direction.Archive(archive);
    archive.DoReal(&Length);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfCapsule::GetBox(const GmIso4& location) const
{
    // A box that holds both end spheres also holds everything between them. With the default
    // values and an identity location, y reaches from -1 to 2.
    return BoxAround(GmVec3(Start).MultIso4(location), Radius)
        .AddBox(BoxAround((Start + Direction * Length).MultIso4(location), Radius));
}

void GmSurfSphereLocated::Archive(CClassicArchive& archive, u32)
{
    Center.Archive(archive);
    archive.DoReal(&Radius);
    archive.DoNat16(&MaterialIndex);
}
GmBoxAligned GmSurfSphereLocated::GetBox(const GmIso4& location) const
{
    return BoxAround(GmVec3(Center).MultIso4(location), Radius);
}

void GmSurfCircle::Archive(CClassicArchive& archive, u32)
{
    // No material index is stored, since a circle is not a GmSurfPrimitive.
    Center.Archive(archive);
    Normal.Archive(archive);
    archive.DoReal(&Radius);
}
