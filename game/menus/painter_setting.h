#pragma once

#include "core/buffer.h"
#include "core/gm/gm.h"
#include "system/fid_nod_ref.h"

// How the skin painter works: what it paints with, how large its tools get, and how its camera moves around the model.
class CGameCtnPainterSetting : public CMwNod {
    MW_CLASS(CGameCtnPainterSetting, CMwNod)

    CGameCtnPainterSetting() { SetDefaultCameraSettings(); }
    void SetDefaultCameraSettings();
    void ReleaseMaterials(); // the materials are loaded again when they are needed
    // Finds a scene by its file's name, without extension. Returns null if there is no such scene.
    CSystemFid* FindSceneFid(std::u16string_view name) const;

    FidNodRef<CPlugMaterial> MaterialPaint, MaterialFillColor, MaterialLayerBlend, MaterialLayerModulate;
    FidNodRef<CPlugBitmap> BitmapBrushFade, BitmapStickerFade;
    FidNodRef<CMwNod> ImageSubObjectAllIcon;
    // The smallest and the largest scale of each tool.
    GmVec2 MinMaxScaleFill{ 0.01f, 1 }, MinMaxScaleSticker{ 0.03f, 1 }, MinMaxScaleStickerText{ 0.1f, 1 },
        MinMaxScaleBrush{ 0.01f, 0.4f }, MinMaxScaleBrushText{ 0.06f, 1 };
    // What one step of the mouse wheel does to the tool. MouseZDeltaRot turns it, in radians. MouseZDeltaScale resizes
    // it: 0.05 changes its scale by 5 %, or by 0.05 in the mode Fill.
    float MouseZDeltaRot = 0.3f, MouseZDeltaScale = 0.05f;
    CMwNodRef<CGameControlCameraOrbital3d> Camera;
    bool CameraBottomClipGeometry = false;
    float CameraBottomIn_m1p1 = -0.5f;
    CMwNodRef<CPlugGameSkin> Remapping;        // the files that are replaced in the scenes
    CMwNodRef<CSystemFids> RemapFolder;        // holds the new files for Remapping
    CFastBuffer<FidNodRef<CMwNod>> ScenesFids; // the scenes that the painter can show

private:
    template <GmVec2 CGameCtnPainterSetting::*range> void SetRange(GmVec2 value);
    void AddScene(CMwNod* scene);
    void ArchiveScenesAndRanges(CClassicArchive& archive);
};
