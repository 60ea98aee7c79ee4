/*
 * Lets a test work a CGameEditorModel as a user would, by commands, keys and the pointer. Keys and
 * pointer moves go to User, which keeps their state, and to the editor as events. Neither these
 * nor queued commands call Update: Frame does, and Run and Tap end each command or key with a
 * Frame.
 */
#pragma once

#include "core/gm/gm_mat4.h"
#include "core/members/member_path.h"
#include "game/asset_editors/modeller/edit_pos3d.h"
#include "game/asset_editors/modeller/editor_model.h"
#include "game/asset_editors/modeller/editor_tex_coords.h"
#include "game/cameras/editor_camera.h"
#include "plug/crystal/plug_crystal.h"
#include "scene/pocs/camera.h"
#include "tests/camera_user.h"
#include "tests/crystals.h"
#include "tests/scenes.h"

#include <gtest/gtest.h>

// An editor of meshes, whose user looks at the mesh from (3, 4, -5) or so.
struct SModellerStage {
    // The default solid is held only by a temporary until the statement that creates the stage
    // ends, so the member Solid keeps a reference of its own.
    explicit SModellerStage(const GmIso4& location = {}, CPlugSolid* solid = NewSolid().Get())
        : Solid(solid), Location(location)
    {
        Camera->GetHmsCamera().Projection.SetPerspectiveRect({ -1, -1, 1, 1 }, 0.1f, 1000);
        const SCameraOrbitalKey view{ 7, -0.5f, 0.6f, GmVec3{ 0.5f, 0.5f, 0.5f }.MultIso4(location) };
        Model->Init({ Camera.Get(), Scene.Get(), User.Port.Get() });
        Model->InitFromSolid(*solid, { .Location = location }, &view);
        Model->Update();
    }

    CCrystal& Mesh() const { return Model->GetMesh(); }
    void Queue(const char* command)
    {
        SMwMemberPath path;
        EXPECT_EQ(path.SetFromText(*Model, command), 0u) << command;
        EXPECT_EQ(Model->ParamSetByPath(path, nullptr), kParamDone) << command;
    }
    void Run(std::initializer_list<const char*> commands) // runs one command in each frame
    {
        for (const char* command : commands) {
            Queue(command);
            Frame();
        }
    }
    void Frame()
    {
        User.Wait(16);
        Model->Update();
    }
    // User changes first, so that the editor finds the new state if it asks for held keys while it
    // handles the event.
    void Press(SInputName input, bool isPressed = true)
    {
        User.Hold(input, isPressed);
        Model->OnInputEvent({ Input(input), isPressed });
    }
    void Tap(SInputName input)
    {
        Press(input);
        Press(input, false);
        Frame();
    }
    void Point(GmVec2 place)
    {
        User.Point(place);
        Model->OnInputEvent(RealInput(Input("_MouseX"), place.x));
        Model->OnInputEvent(RealInput(Input("_MouseY"), place.y));
    }
    // `point` is in the space of the mesh. Location takes it to the scene, and the camera's
    // present view to the screen, so point again after the camera moves.
    void PointAt(const GmVec3& point) // points at a place on the mesh
    {
        const GmMat4 projection = SGameEditViewContext{ .Camera = Camera.Get() }.GetViewProjectionMatrix();
        const GmVec3 seen = GmVec3().SetProjected(GmVec3(point).MultIso4(Location), projection);
        Point({ seen.x, seen.y });
    }
    // Replaces the selection of this list only; the other kinds of elements keep theirs. Each id
    // must exist.
    template <class T> void Select(CCrystalList<T>& list, std::initializer_list<u32> ids)
    {
        list.ClearGroup(CGameEditorModel::kSelection);
        for (const u32 id : ids) list.GetById(id)->SetInGroup(CGameEditorModel::kSelection, true);
    }
    void SelectAllFaces() { Mesh().Faces.AddToGroup(CGameEditorModel::kSelection, Mesh().Faces.GetAll()); }
    FElementCounts CountSelected() const
    {
        const auto count = [](const auto& list) { return u32(list.GetGroup(CGameEditorModel::kSelection).size()); };
        return { count(Mesh().Vertices), count(Mesh().Edges), count(Mesh().Faces) };
    }

    SCameraUserStage User;
    const CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    const CMwNodRef<CSceneCamera> Camera = new CSceneCamera;
    const CMwNodRef<CPlugSolid> Solid;
    const GmIso4 Location;
    // Declared last, so it is destroyed first, while the scene, camera and input port that Init
    // got as plain pointers still exist.
    CMwNodRef<CGameEditorModel> Model = new CGameEditorModel;
};
