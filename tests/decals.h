/*
 * Sets up a scene with a floor, a camera and a set of decals. `AddFloor` makes the floor twice, as
 * a collision surface and as a drawn mesh with the same corners. `SDecalsStage` relies on the
 * order of its members: the floor and the manager need the scene, and the set needs the manager.
 * Its constructor then joins the mouse to the port, sets the camera's projection and saves the
 * decal model to a file.
 */
#pragma once

#include "core/log.h"
#include "game/editors/edit_view_context.h"
#include "hms/physics/coll_zone.h"
#include "input/device.h"
#include "input/port.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_atlas.h"
#include "plug/shading/shader_apply.h"
#include "scene/decals/decals_manager.h"
#include "scene/pocs/camera.h"
#include "scene/scene_phy.h"
#include "system/archive_nod.h"
#include "tests/camera_user.h"
#include "tests/collision_shapes.h"
#include "tests/installation.h"
#include "tests/scenes.h"

// Returns a model for decals. Each decal shows one of its two pictures, "Left" or "Right".
inline CMwNodRef<CPlugDecalModel> NewDecalModel()
{
    const CMwNodRef<CPlugDecalModel> model = new CPlugDecalModel;
    model->DiffuseA = new CPlugBitmap;
    model->DiffuseA->Atlas = new CPlugBitmapAtlas;
    for (const char* name : { "Left", "Right" })
        model->DiffuseA->Atlas->Sprites.push_back({ .Id = CMwId(name), .GroupId = {} });
    return model;
}

// Gives a scene a floor at height 0 that can be seen and touched. The floor reaches 60 times `scale` to each side.
inline CMwNodRef<CHmsItem> AddFloor(CScene3d& scene, float scale = 1)
{
    // A scale of 2 gives 120, so the floor is 240 wide.
    const float half = 60 * scale;
    scene.ScenePhy->CreateManager(ClassIdOf<CHmsCollZone>);
    CHmsCollZone& collision = *scene.ScenePhy->MgrCollision;
    collision.AddItem(Floor(half), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build, {});
    collision.UpdateStatic();

    CHmsZone& zone = *scene.GetDefaultZone();
    SHmsVPackerParams cells = kSmallMapCells;
    // `cells` is a copy, so the shared constant keeps its size while the grid grows with the
    // floor.
    cells.GridBox.HalfDiag *= scale;
    zone.SetupVertexPacker(cells);
    const CMwNodRef<CPlugVisualIndexedTriangles> mesh = new CPlugVisualIndexedTriangles;
    mesh->AddQuad({ GmVec3{ -half, 0, -half }, { -half, 0, half }, { half, 0, half }, { half, 0, -half } },
                  { 1, 1, 1, 1 });
    // Points up, like the collision floor.
    for (SPlugVisual3DVertex& vertex : mesh->GetVertexArray()) vertex.Normal = { 0, 1, 0 };
    mesh->ComputeBBox();
    const CMwNodRef<CPlugTree> tree = NodeOf(mesh, *new CPlugShaderApply);
    tree->Flags.IsPickable = true;
    const CMwNodRef<CHmsItem> item = StaticItemOf(tree);
    zone.AddItem(*item, {});
    return item;
}

// A scene with a floor and a set of decals. `LookAt` shows a point from above.
struct SDecalsStage {
    // Reports one key at a time as held, the one in `Held`. Setting another key lets go of the
    // first.
    class CPort : public CInputPortNull {
    public:
        bool IsKeyDown(u32 key) const override { return key == Held; }
        u32 Held = 0xFFFFFFFF;
    };

    SDecalsStage()
    {
        Port->Mouse = Mouse.Get();
        Mouse->IsInsideWindow = true;
        Camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 1, 1000);
        SaveFile(u":data:\\GameData\\Decals\\Arrow.DecalModel.Kvz", *Arrow);
    }

    void SaveFile(const char16_t* path, CMwNod& nod) const
    {
        // Keeps the object alive during the save, even if the caller passes a new one that nothing
        // else holds.
        const CMwNodRef<CMwNod> held = &nod;
        CSystemArchiveNod::SaveNodToFid(*Files->CreateFidByPath(path), nod);
    }
    void LookAt(const GmVec3& point) const // places the camera ten metres above the point
    {
        GmIso4 view;
        view.SetFromDir({ 0, -1, 0 }, true);
        // For the point (3, 0, 4) the camera stands at (3, 10, 4) and looks straight down.
        view.Transl = point + GmVec3{ 0, 10, 0 };
        Camera->GetHmsCamera().SetTargetLocation(view);
    }
    // The caller owns the layer, and should drop it before the stage goes.
    std::unique_ptr<SDecalLayer> NewSet() const { return Manager->CreateLayer(0); }
    static CMwNodRef<CPlugDecalModel> NewModel() { return NewDecalModel(); }
    SBitmapDecal NewDecal(const GmVec3& at) const
    {
        SBitmapDecal decal{ { Arrow, CMwId("Left"), { 1, 1, 0.5f } }, {} };
        // The same direction as that of the camera in `LookAt`.
        decal.Location.SetFromDir({ 0, -1, 0 }, true);
        decal.Location.Transl = at;
        return decal;
    }
    CFastBuffer<u8> Archive(std::vector<SBitmapDecal> decals) const // returns the decals as maps hold them
    {
        // A layer of its own, so the decals in `Set` are neither written nor changed.
        SDecalLayer layer(0);
        layer.SetBitmapDecals(std::move(decals));
        std::vector<CMwNodRef<CPlugDecalModel>> models{ Arrow };
        CClassicBufferMemory buffer;
        CClassicArchive archive(buffer, CClassicArchive::Writes);
        layer.Archive(archive, *Folder, models);
        // Copies the bytes, because the buffer ends with this method.
        return { buffer.Bytes.begin(), buffer.Bytes.end() };
    }
    size_t CountDrawn() const
    {
        size_t count = 0;
        const CHmsZone& zone = *Scene->GetDefaultZone();
        // Adds up the decals in both kinds of arrays: static arrays of 2 and 3 and a dynamic one
        // of 1 give 6.
        for (const auto& arrays : { zone.StaticDecalArrays, zone.DynamicDecalArrays })
            for (const auto& array : arrays) count += array->Decals.size();
        return count;
    }

    // Comes first, so that it captures the log while the other members are built and until they
    // are destroyed.
    const CLogCapture Quiet;
    CInstallation Files;
    const CMwNodRef<CPlugDecalModel> Arrow = NewDecalModel();
    const CMwNodRef<CSystemFids> Folder = &Files->GetDataFolder()->GetOrCreateFolderByPath(u"Decals\\");
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CHmsItem> Ground = AddFloor(*Scene);
    // A plain pointer to what the scene has created, to be used only while `Scene` lives.
    CSceneDecalsManager* const Manager =
        static_cast<CSceneDecalsManager*>(Scene->CreateManager(ClassIdOf<CSceneDecalsManager>));
    const CMwNodRef<CPort> Port = new CPort;
    const CMwNodRef<CInputDeviceMouse> Mouse = new SCameraUserStage::CMouse(*Port);
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    // Takes plain pointers from `Port` and `Camera`, so it must be declared after them.
    const SGameEditViewContext View{ .InputPort = Port.Get(), .Camera = Camera.Get() };
    // Declared last, so it is built once `Manager` is set and destroyed before the scene.
    const std::unique_ptr<SDecalLayer> Set = NewSet();
};
