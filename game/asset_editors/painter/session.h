/*
 * Holds the parts that live as long as one skin is being painted. They are built from one another
 * and share the scene, the device and the surfaces. After construction, CreateSurfaces has to
 * succeed before the parts can draw.
 */
#pragma once

#include "core/commands/cmd.h"
#include "game/asset_editors/painter/canvas.h"
#include "game/asset_editors/painter/gutter.h"
#include "game/asset_editors/painter/painter.h"
#include "game/asset_editors/painter/pictures.h"
#include "game/asset_editors/painter/scene.h"
#include "game/asset_editors/painter/screen.h"
#include "game/asset_editors/painter/skin_file.h"
#include "game/asset_editors/painter/strokes.h"
#include "game/menus/painter_setting.h"
#include "hms/view/paint_device.h"
#include "plug/geometry/solid.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"

struct CGameCtnPainter::SSession {
    // `scene` must already be loaded: its OriginalTexture and the tree of its Mobil are
    // dereferenced here, and both are certain only after CPaintScene::Load has returned true.
    SSession(CGameCtnPainter& painter, std::unique_ptr<CPaintScene> scene, CHmsViewport& viewport,
             CHmsPaintDevice& device)
        : Scene(std::move(scene)), Device(device), Surfaces(device, *Scene->OriginalTexture),
          Canvas(Surfaces, *painter.m_Setting, *Scene->Mobil->GetTree()),
          Strokes(*Scene, Canvas, painter.m_Tool, viewport), Text(device),
          Icon(device, Scene->GetIconCamera().GetHmsCamera()), Gutter(device, Surfaces.Target)
    {
    }
    bool CreateSurfaces()
    {
        // Stops at the first part that fails, so after false some parts have no surfaces.
        return Icon.CreateSurfaces() && Text.CreateSurfaces() && Gutter.CreateSurfaces() && Surfaces.CreateSurfaces();
    }

    // Members are constructed in the order of their declaration and destroyed in reverse. `Scene`
    // must stay before the parts that refer to it, and `Surfaces` before `Canvas` and `Gutter`.
    const std::unique_ptr<CPaintScene> Scene;
    CHmsPaintDevice& Device;
    CPaintSurfaces Surfaces;
    CPaintCanvas Canvas;
    CPaintStrokes Strokes;
    CPaintText Text;
    CPaintIcon Icon;
    CPaintGutter Gutter;
    // Not set by the constructor, so it is null until a screen is assigned.
    std::unique_ptr<CPaintScreen> Screen;
    SSkinContent Skin;                               // the skin as it was last read; saving replaces texture and icon
    std::vector<CMwNodRef<CMwCmdFastCall>> Commands; // called in each frame
};
