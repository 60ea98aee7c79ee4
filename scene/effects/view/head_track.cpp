/*
 * Draws the scene through an off-centre frustum that follows the player's head. Draw first brings
 * the head up to date, then finds the window's rectangle on the screen and makes a camera from
 * both. An active stereoscopy effect at the input with ExternalControl set gets two such cameras,
 * one per eye; otherwise the target's own camera is replaced until the input has been drawn.
 */
#include "scene/effects/view/head_track.h"

#include "core/chunk_rows.h"
#include "hms/view/camera_scope.h"
#include "scene/effects/fx_nod.h"

MW_CLASS_TABLE(CSceneFxHeadTrack) = {
    .ClassId = 0x0A044000,
    .Factory = MwNew<CSceneFxHeadTrack>,
    .Chunks = {
        {0x000, kSavedExceptR},
    },
};

GmRect GetFxWindowOnScreen(const SHmsDeviceState& device, GmVec2 screenSize)
{
    const auto [width, height] = screenSize;
    const SHmsNat2 desktop = device.DesktopSize;
    if (device.IsFullScreen || desktop.GetArea() == 0) return { -width / 2, -height / 2, width / 2, height / 2 };
    const SHmsPixelRect& window = device.Window;
    // Pixel 0 becomes 0.5 and the far edge -0.5, so the window's right edge gives XMin and its
    // lower edge YMin.
    const auto toScreen = [](u32 pixel, u32 pixelCount) { return 0.5f - float(pixel) / float(pixelCount); };
    return { toScreen(window.Left + window.Width, desktop.x) * width,
             toScreen(window.Top + window.Height, desktop.y) * height, toScreen(window.Left, desktop.x) * width,
             toScreen(window.Top, desktop.y) * height };
}

SFxEyeCamera GetHeadTrackedEye(const SFxEyeCamera& camera, const SFxHead& head, const GmRect& window)
{
    const auto& [x, y, z] = head.Pos;
    SFxEyeCamera eye = camera;
    // The edges are projected from the head to depth 1, which needs a negative z. With x = 0.1, z
    // = -2 and edges at -0.1875 and 0.1875, XMin is -0.14375 and XMax 0.04375.
    eye.Frustum.SetPerspectiveRect(
        { (window.XMin - x) / -z, (window.YMin - y) / -z, (window.XMax - x) / -z, (window.YMax - y) / -z },
        camera.Frustum.ZNear, camera.Frustum.ZFar);
    const GmVec3 step = GmVec3{ x, y, z + head.ZOffset } * head.WorldScale;
    eye.Location.Transl += GmVec3(step).MultMat3(camera.Location);
    return eye;
}

void CSceneFxHeadTrack::UpdateHead()
{
    const GmVec2 watched = Viewport->Device.HeadTrack;
    // The command is cleared only when Take has accepted a sample; until then it is offered again
    // with the next picture.
    if (HeadTrackMode == Position) {
        Head.Pos.x = watched.x;
        Head.Pos.y = watched.y;
    } else if (HeadTrackMode == Distance) {
        Head.Pos.x = watched.x;
        // A reading of 1 gives 0, 0 gives -2 and -1 gives -4.
        Head.Pos.z = (watched.y * 0.5f - 0.5f) * 4;
    } else if (HeadTrackMode == OtherProgram && m_Input.Take(&Head, HeadTrackCommand))
        HeadTrackCommand = 0;
    Head.Pos.z = std::min(Head.Pos.z, -0.01f); // keeps the head in front of the screen
}

bool CSceneFxHeadTrack::Draw(CSceneFxNod& nod, CHmsTextureTarget& target)
{
    if (!target.Camera || !Viewport || (HeadTrackMode == OtherProgram && !m_Input.IsOpen())) return false;
    UpdateHead();
    CHmsCamera& camera = *target.Camera;
    const CHmsCameraRestorer restorer(camera);
    const GmRect window = GetFxWindowOnScreen(Viewport->Device, Head.ScreenSize);
    const auto getEye = [&](float aside) {
        SFxHead eye = Head;
        eye.Pos.x += aside;
        return GetHeadTrackedEye({ restorer.Projection, restorer.Location }, eye, window);
    };

    CSceneFxNod* const input = nod.GetInput();
    auto* const stereo = input && input->GetIsActive() ? NodAs<CSceneFxStereoscopy>(input->GetFx()) : nullptr;
    if (stereo && stereo->ExternalControl) {
        // As x grows to the left, the left eye gets the positive half: 0.03 for a separation of
        // 0.06.
        stereo->ExternalEyes = { getEye(HeadEyeSeparation / 2), getEye(-HeadEyeSeparation / 2) };
        nod.PassInputOn(target);
        stereo->ExternalEyes.reset();
        return true;
    }
    const SFxEyeCamera eye = getEye(0);
    camera.SetLocationNow(eye.Location);
    camera.Projection = eye.Frustum;
    nod.PassInputOn(target);
    return true;
}
