/*
 * Puts a bitmap into a scene as a textured quad and builds a collision surface over the same
 * rectangle. Both take their corners from one SDecalPlane, so what is seen and what can be hit
 * stay in the same place. Create is the only way to get a floor: it checks the image, loads the
 * material, builds the surface through the private constructor and then adds the visible object to
 * the scene. The destructor takes that object out again.
 */
#include "game/map_editor/decals/bitmap_floor.h"

#include "hms/physics/coll_zone.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/solid.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/physics/gm_surf_mesh.h"
#include "plug/shading/material.h"
#include "scene/objects/mobil.h"
#include "scene/scene.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/fid_parameters.h"

// Loads the floor's material with its usual picture swapped for the bitmap's own file. If the
// picture or the bitmap's file is missing, the material loads unchanged.
static CMwNodRef<CPlugMaterial> LoadMaterial(const CPlugBitmap& bitmap)
{
    const CSystemEngine* const system = CSystemEngine::s_Instance;
    CSystemFid* const file = system ? system->GetFidByPath(CBitmapFloor::kMaterial) : nullptr;
    CSystemFid* const picture = file ? system->GetFidByPath(CBitmapFloor::kReplacedPicture) : nullptr;
    CSystemFidParameters parameters;
    if (picture && bitmap.Fid) parameters.SetParam(CSystemFidParameters::SParam_Fid(*picture, bitmap.Fid));
    // The parameters count only while `push` lives. It is destroyed after the return value has
    // been made, so they still hold during the load below.
    const CSystemFidParameters::CPush push(parameters);
    return file ? LoadNodRefFromFid<CPlugMaterial>(*file) : nullptr;
}

// Returns the corners of the floor in counter-clockwise order as seen from above, beginning with the lowest x and z.
static std::array<GmVec3, 4> GetCorners(const SDecalPlane& plane)
{
    const float x = SDecalPlane::kWidth / 2, z = plane.Length / 2;
    const GmVec3& center = plane.Center;
    return { center + GmVec3{ -x, 0, -z }, center + GmVec3{ -x, 0, z }, center + GmVec3{ x, 0, z },
             center + GmVec3{ x, 0, -z } };
}

static std::shared_ptr<GmSurfMesh> MakeSurface(const SDecalPlane& plane)
{
    const auto mesh = std::make_shared<GmSurfMesh>();
    for (const GmVec3& corner : GetCorners(plane)) mesh->Vertices.push_back(corner);
    // The two triangles share the diagonal from corner 0 to corner 2 and keep the winding of
    // GetCorners.
    mesh->Triangles = { { .Plane = {}, .Vertices = { 0, 1, 2 } }, { .Plane = {}, .Vertices = { 0, 2, 3 } } };
    mesh->Rebuild();
    return mesh;
}

static CMwNodRef<CPlugTree> MakePicture(const SDecalPlane& plane, CPlugMaterial& material)
{
    // These follow the order of GetCorners. The corner with the lowest x and z gets U 1 and V 0,
    // just as GetPlacementOnBitmap computes it: 1 - (-0.5 + 0.5) = 1. Changing one without the
    // other would mirror or shift the decals against the picture.
    constexpr GmVec2 kPictureCorners[] = { { 1, 0 }, { 1, 1 }, { 0, 1 }, { 0, 0 } };
    const CMwNodRef<CPlugVisualIndexedTriangles> quad = new CPlugVisualIndexedTriangles;
    quad->AddQuad(GetCorners(plane), { 1, 1, 1, 1 });
    quad->AddTexCoordLayer();
    const auto uvs = quad->FindVertexData<GmVec2>(TexCoordUsage(0));
    for (u32 i = 0; i < std::size(kPictureCorners); ++i) uvs[i] = kPictureCorners[i];
    quad->ComputeBBox();
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(quad.Get(), nullptr);
    tree->SetMaterial(&material);
    return tree;
}

CBitmapFloor::CBitmapFloor(const SDecalPlane& plane) : Plane(plane), Zone(new CHmsCollZone)
{
    Zone->AddItem(MakeSurface(plane), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    Zone->UpdateStatic();
}

std::unique_ptr<CBitmapFloor> CBitmapFloor::Create(CScene& scene, CPlugBitmap& bitmap, const GmVec3& camera)
{
    constexpr GmVec3 kBelowCamera = { 0, -8, 0 };
    const SPlugImgLayout image = bitmap.Image ? bitmap.Image->Layout() : SPlugImgLayout();
    // The plane's length is 16 * height / width, so a width of 0 must not get past here. An image
    // of 512 by 256 gives a floor of 16 by 8.
    if (image.Width == 0 || image.Height == 0) return nullptr;
    const CMwNodRef<CPlugMaterial> material = LoadMaterial(bitmap);
    if (!material) return nullptr;
    const SDecalPlane plane(camera + kBelowCamera, { float(image.Width), float(image.Height) });
    // std::make_unique could not reach the private constructor.
    std::unique_ptr<CBitmapFloor> floor(new CBitmapFloor(plane));
    floor->m_Mobil = new CSceneMobil;
    floor->m_Mobil->IsSavedWithScene = false;
    floor->m_Mobil->SetTree(MakePicture(plane, *material).Get());
    scene.AddObject(*floor->m_Mobil);
    return floor;
}

CBitmapFloor::~CBitmapFloor()
{
    if (m_Mobil && m_Mobil->Scene) m_Mobil->Scene->RemoveObject(*m_Mobil);
}
