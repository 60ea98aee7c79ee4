/*
 * Draws what a scene camera sees into square bitmaps and makes the JPEG thumbnail that a map
 * carries. For a thumbnail, the camera is moved for a moment, one picture is drawn through
 * RenderPicture, and the result is shrunk, encoded and stored in the map. Saving the map is a
 * separate last step. Each step runs only if the one before it has succeeded, and the camera is
 * back at its former place when the functions return.
 */
#include "game/scene/stage/thumbnail.h"

#include "core/camera_keys.h"
#include "game/map/document/challenge.h"
#include "game/map/grid/map_grid.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "plug/file/bitmap_render.h"
#include "plug/file/image_codecs.h"
#include "scene/effects/colour/tone_mapping.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/archive_nod.h"

namespace {

// Puts the camera at another place for as long as this object lives.
class CCameraAt {
public:
    CCameraAt(CSceneCamera& camera, const SGameCtnThumbnailCamera& place)
        : m_Camera(camera), m_Former(camera.GetCameraDesc(true, true))
    {
        SHmsCameraDesc desc = place.Lens;
        // The lens is taken over as it is, but its location is replaced by one made from position
        // and angles.
        desc.Location = SCameraFreeKey{ place.Position, place.Pitch, place.Yaw, place.Roll }.GetLocation();
        m_Camera.SetFromCameraDesc(desc, {}, true);
    }
    CCameraAt(const CCameraAt&) = delete;
    ~CCameraAt() { m_Camera.SetFromCameraDesc(m_Former, {}, true); }

private:
    CSceneCamera& m_Camera;
    const SHmsCameraDesc m_Former;
};

} // namespace

CMwNodRef<CPlugBitmap> NewCameraBitmap(CSceneCamera& camera, CHmsViewport& viewport, u32 size)
{
    const CMwNodRef<CPlugBitmapRenderCamera> render = new CPlugBitmapRenderCamera;
    render->Camera = &camera.GetHmsCamera();
    const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
    bitmap->InitAsRenderTarget(size, size, false, false);
    bitmap->SetPixelUpdate(CPlugBitmap::kRendered, render.Get());
    viewport.CreateBitmap(*bitmap);
    return bitmap;
}

CMwNodRef<CPlugFileImg> RenderPicture(CSceneCamera& camera, CHmsViewport& viewport, u32 size)
{
    const auto* const scene = NodAs<CScene3d>(camera.Scene);
    CSceneFx* const tones = scene ? scene->GetSceneFx(ClassIdOf<CSceneFxToneMapping>) : nullptr;
    // Tone mapping adapts to brightness over several frames. A single picture would otherwise be
    // exposed for whatever was seen before.
    if (tones) static_cast<CSceneFxToneMapping*>(tones)->ResetAdaptation();
    const CMwNodRef<CPlugBitmap> bitmap = NewCameraBitmap(camera, viewport, size);
    viewport.RenderCameraAlone(camera.GetHmsCamera());
    return bitmap->Image && bitmap->Image->IsInSystemMemory() ? bitmap->Image : nullptr;
}

bool RenderChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport)
{
    constexpr u32 kRenderedSize = 1024, kQuality = 70;
    if (!viewport) return false;
    // The default place is written into the map and stays there even if no picture can be made.
    if (!map.ThumbnailCamera.IsSet() && map.Grid)
        map.ThumbnailCamera = map.Grid->GetDefaultThumbnailCamera(map.ThumbnailCamera);
    CMwNodRef<CPlugFileImg> image;
    {
        // The inner block ends the life of `there` right after drawing, so the camera is restored
        // even if there is no image.
        const CCameraAt there(camera, map.ThumbnailCamera);
        image = RenderPicture(camera, *viewport, kRenderedSize);
    }
    if (!image) return false;
    // Drawn at 1024 and stored at 512: dropping the largest level leaves the next one, whose
    // averaged pixels have smoother edges. The levels must be built first.
    image->BuildMips();
    image->DropLargestMips(1);
    const std::vector<u8> picture = EncodeImage(EImageCodec::Jpeg, *image, kQuality);
    if (picture.empty()) return false;
    map.ThumbnailJpeg.assign(picture.begin(), picture.end());
    return true;
}

bool RenderAndSaveChallengeThumbnail(CSceneCamera& camera, CGameCtnChallenge& map, CHmsViewport* viewport)
{
    // A map without a file is not even drawn. If only the saving fails, the map in memory already
    // has the new picture.
    return map.Fid && RenderChallengeThumbnail(camera, map, viewport) &&
           CSystemArchiveNod::SaveNodToFid(*map.Fid, map, kSaveCompressed | kSaveWithoutEditorData);
}
