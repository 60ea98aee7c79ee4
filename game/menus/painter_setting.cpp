/*
 * Stores the skin painter's settings in files and guards the values that tools write to them. The
 * class table routes the scale ranges through SetRange and new scenes through AddScene, while
 * chunks fill the fields in the order of the file. ArchiveScenesAndRanges serves both a current
 * chunk and an older one, so the two share one layout. FindSceneFid later searches the list that
 * loading and AddScene have filled.
 */
#include "game/menus/painter_setting.h"

#include "core/chunk_rows.h"
#include "game/cameras/orbital_camera.h"
#include "platform/text.h"
#include "plug/file/bitmap.h"
#include "plug/shading/material.h"
#include "plug/skin/game_skin.h"
#include "system/fids.h"
#include "system/paths.h"

#include <algorithm>

// clang-format off
#define RANGE(name) FIELD(name, SET(SetRange<&Self::name>))

// The order of fields within a chunk is the file format, so a swap would make existing files load
// wrongly. Read-only chunks keep old layouts readable, and what they hold is saved through the
// newer ones: 0x000, for example, is now spread over 0x006, 0x007 and 0x008.
MW_CLASS_TABLE(CGameCtnPainterSetting) = {
    .ClassId = 0x03048000,
    .Factory = MwNew<CGameCtnPainterSetting>,
    .Members = {
        RANGE(MinMaxScaleFill),
        RANGE(MinMaxScaleSticker),
        RANGE(MinMaxScaleStickerText),
        RANGE(MinMaxScaleBrush),
        RANGE(MinMaxScaleBrushText),
        NODE(Camera, CGameControlCameraOrbital3d),
        ACTION(SetDefaultCameraSettings),
        NODE(MaterialPaint, CPlugMaterial),
        NODE(MaterialFillColor, CPlugMaterial),
        NODE(MaterialLayerBlend, CPlugMaterial),
        NODE(MaterialLayerModulate, CPlugMaterial),
        NODE(BitmapBrushFade, CPlugBitmap),
        NODE(BitmapStickerFade, CPlugBitmap),
        NODE(ImageSubObjectAllIcon, CMwNod),
        NODE(ScenesFids, CMwNod, ADD(AddScene)),
        FIELD(MouseZDeltaRot),
        FIELD(MouseZDeltaScale),
        FIELD(CameraBottomClipGeometry),
        FIELD(CameraBottomIn_m1p1),
        NODE(Remapping, CPlugGameSkin),
        FIELD(RemapFolder, .Target = ClassIdOf<CSystemFidsFolder>),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            DoFields(archive, it.MaterialPaint, it.BitmapBrushFade, it.BitmapStickerFade, it.MaterialLayerBlend);
            it.ArchiveScenesAndRanges(archive))},
        {0x001, kSaved, STORES(it.Camera)},
        {0x002, kSaved, STORES(it.ImageSubObjectAllIcon)},
        {0x003, kSaved, STORES(it.ImageSubObjectAllIcon, it.MouseZDeltaRot, it.MouseZDeltaScale)},
        {0x004, kSaved, STORES(it.CameraBottomClipGeometry, it.CameraBottomIn_m1p1)},
        {0x005, kSaved, RUNS(DoFields(archive, it.Remapping); archive.DoFids(&it.RemapFolder))},
        {0x006, kSaved, RUNS(it.ArchiveScenesAndRanges(archive))},
        {0x007, kSaved, STORES(it.MaterialPaint, it.MaterialFillColor, it.MaterialLayerBlend, it.MaterialLayerModulate)},
        {0x008, kSaved, STORES(it.BitmapBrushFade, it.BitmapStickerFade)},
        // Old files hold these settings in chunks of CGameResources, which lets this table read them.
        {0x0302D00A, kReadOnly, STORES(it.MaterialPaint, it.BitmapBrushFade, it.BitmapStickerFade)},
        {0x0302D00B, kReadOnly, RUNS(
            DoFields(archive, it.MaterialPaint, it.BitmapBrushFade, it.BitmapStickerFade);
            if (ReadField<bool>(archive)) DoField(archive, it.ScenesFids.emplace_back()))},
        {0x0302D00C, kReadOnly, RUNS(
            DoFields(archive, it.MaterialPaint, it.BitmapBrushFade, it.BitmapStickerFade);
            DoList(archive, it.ScenesFids))},
        {0x0302D00D, kReadOnly, RUNS(
            DoFields(archive, it.MaterialPaint, it.BitmapBrushFade, it.BitmapStickerFade, it.MaterialLayerBlend);
            DoList(archive, it.ScenesFids))},
    },
};
// clang-format on

void CGameCtnPainterSetting::ArchiveScenesAndRanges(CClassicArchive& archive)
{
    // The scenes come before the ranges in both chunks that use this method.
    DoList(archive, ScenesFids);
    DoFields(archive, MinMaxScaleFill, MinMaxScaleSticker, MinMaxScaleStickerText, MinMaxScaleBrush,
             MinMaxScaleBrushText);
}

void CGameCtnPainterSetting::SetDefaultCameraSettings()
{
    // The constructor calls this first and finds no camera. Later calls reset the camera that is
    // already there, so other holders of it see the change.
    if (!Camera) Camera = new CGameControlCameraOrbital3d;
    Camera->MaxFov = Camera->DefaultFov = 60;
    Camera->Latitude = 0.12f;
    Camera->Longitude = 0.8f;
    // Equal to RadiusMax below, so the camera starts at its farthest distance.
    Camera->Radius = 4.4f;
    Camera->WheelSensitivity = 0.1f;
    Camera->RadiusScale = { 1, 0.8f, 1 };
    Camera->RadiusMin = 3.2f;
    Camera->RadiusMax = 4.4f;
    Camera->LatitudeMin = -0.096f;
    Camera->OcclusionIsEnable = false;
}

void CGameCtnPainterSetting::ReleaseMaterials()
{
    // Clears only the loaded object of each reference. The Fid stays, and with it the knowledge of
    // which file to load again. Bitmaps are not touched.
    for (auto* const material : { &MaterialPaint, &MaterialFillColor, &MaterialLayerBlend, &MaterialLayerModulate })
        material->Nod = {};
}

CSystemFid* CGameCtnPainterSetting::FindSceneFid(std::u16string_view name) const
{
    // An entry may have no Fid, so that is tested before the file name is read. The whole name
    // must match, apart from case: "garage" finds Garage.Scene.kvz, "Gara" does not. If several
    // files share a name, the first in the list wins.
    const auto found = std::ranges::find_if(ScenesFids, [=](const auto& scene) {
        return scene.Fid && EqualsNoCase(PathGetFileNameNoExt(scene.Fid->FileName), name);
    });
    return found == ScenesFids.end() ? nullptr : found->Fid.Get();
}

// Keeps the range between kSmallest and kLargest, and its smallest value below its largest one, whatever a tool writes.
template <GmVec2 CGameCtnPainterSetting::*range> void CGameCtnPainterSetting::SetRange(GmVec2 value)
{
    constexpr float kSmallest = 0.001f, kLargest = 10;
    // The upper end is limited first, because the lower end is derived from it: { 50, 100 } gives
    // 10 here and then 9.9 below.
    const float largest = std::min(kLargest, value.y);
    // The outer max comes last so that the result stays positive even if value.y is zero or
    // negative: { 1, 0 } gives 0.001.
    const float smallest = std::max(kSmallest, std::min(largest * 0.99f, value.x));
    // Lifts the upper end again where kSmallest has pushed the lower end past it: { 1, 0 } ends as
    // { 0.001, 0.00101 }. This cannot exceed kLargest, since the lower end is at most 9.9 and 9.9
    // * 1.01 is 9.999.
    this->*range = { smallest, std::max(smallest * 1.01f, largest) };
}

void CGameCtnPainterSetting::AddScene(CMwNod* scene)
{
    // A null scene, or one that belongs to no file, gives null here and is then ignored without an
    // error.
    CSystemFid* const file = scene && scene->Fid ? &scene->Fid->GetMaster() : nullptr;
    const bool isOnDisk = file && file->IsKindOf(ClassIdOf<CSystemFidFile>);
    // Compares the file objects themselves, not their names, so files with equal names in
    // different folders can both be listed.
    const auto isIt = [=](const auto& listed) { return listed.Fid == file; };
    if (isOnDisk && std::ranges::none_of(ScenesFids, isIt)) ScenesFids.emplace_back(file);
}
