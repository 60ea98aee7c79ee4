/*
 * Adds a scene with a floor, a camera and a car to the stage of a map editor, for tests that work
 * with points in space instead of cells. Point aims the camera at a target, and Press, Click and
 * Type then hand input straight to the editor, past the port and without a frame.
 */
#pragma once

#include "game/cameras/game_camera.h"
#include "game/map/object_info.h"
#include "input/keys.h"
#include "plug/vehicle/vehicle_vis_model.h"
#include "scene/pocs/camera.h"
#include "scene/vehicles/visuals/mgr_vehicle_vis.h"
#include "tests/car_world.h"
#include "tests/game_stage.h"
#include "tests/map_editor.h"

// A map editor whose scene is a flat floor at height 0. The mouse points where the test says.
struct SMapEditorFloor : SMapEditorStage {
    explicit SMapEditorFloor(u8 features)
    {
        Stage.Scene->ScenePhy->CreateManagers();
        Stage.Game->GetMgrCollision()->AddItem(Floor(5000), 0, nullptr, EHmsCollCategory::Static, SHmsCollItem::Build,
                                               {});
        Stage.Scene->CreateManager(ClassIdOf<CSceneMgrVehicleVis>);
        App->GameCamera = new CGameCamera;
        Stage.Scene->AddObject(*App->GameCamera->SceneCamera);
        App->GameScene = Stage.Game.Get();
        Car->Ident = SMapEnvironment::Ident(CMwId("Car"));
        Car->ObjectInfoType = EObjectInfoType::Vehicle;
        Car->PhyModel = new STestCarModel;
        Car->VisModel = new CPlugVehicleVisModel;
        Environment.AddArticle(*Car, Car->Ident);
        // The map names its car by the same Ident under which the environment has just received
        // the article.
        Map->VehicleIdentifier = Car->Ident;
        Features = features;
        // The base class has already opened an editor, but with default features and before the
        // scene existed. This one replaces it.
        Reopen();
    }
    ~SMapEditorFloor()
    {
        // The base destructor would close the editor too, but only after `Stage` and `Car` are
        // destroyed. The application belongs to the base class and outlives them as well, so it
        // has to let go of the scene here.
        Close();
        App->GameScene = nullptr;
        App->GameCamera = nullptr;
    }
    void Reopen() { Open(new CTestMapEditor(CGameEditorModule::EMapEditor::Free, Features)); }

    void Point(const GmVec3& target) const
    {
        // The camera moves instead of the mouse: it stands 50 above the target and 50 back along
        // z. For the target (16, 0, 16) it is at (16, 50, -34).
        App->GameCamera->SceneCamera->SetLocation(GmIso4().SetLookAt(target + GmVec3{ 0, 50, -50 }, target));
    }
    void Press(const GmVec3& target, SInputName button, bool isPressed = true) const
    {
        Point(target);
        Editor->OnInputEvent({ Input(button), isPressed });
    }
    void Click(const GmVec3& target, SInputName button = "_MouseButLeft") const
    {
        Press(target, button);
        Press(target, button, false);
    }
    // The key goes into the upper half of the value and leaves the lower 16 bits zero: key 65
    // gives 4259840.
    void Type(SInputKey key) const { Editor->OnInputEvent({ Input("_TextChar"), key << 16 }); }

    SGameStage Stage;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    u8 Features;
};
