/*
 * Turns the pointer's position on the model into images on the canvas. FindHit reads the
 * viewport's picker, the brush is projected from the camera and the sticker from its own axes, and
 * both end in Paint, which hands the projection, the fade and the tool's values to the canvas. The
 * sticker's place outlives a single call: a hit must have set it before its fade or projection is
 * computed, and PickUpSticker must come before PaintPickedUpSticker.
 */
#include "game/asset_editors/painter/strokes.h"

#include "core/gm/gm_real.h"
#include "game/asset_editors/painter/canvas.h"
#include "game/asset_editors/painter/paint_solid.h"
#include "game/asset_editors/painter/projection.h"
#include "game/asset_editors/painter/scene.h"
#include "game/asset_editors/painter/tool_values.h"
#include "game/cameras/orbital_camera.h"
#include "hms/item.h"
#include "hms/view/viewport.h"
#include "plug/file/file_img.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"

// Construct this when the painter opens: the orbit's distance is read once, as the reference for
// GetMagnification. The tool's values are held by reference, so later changes to them apply to the
// next stroke.
CPaintStrokes::CPaintStrokes(CPaintScene& scene, CPaintCanvas& canvas, const SPaintToolValues& tool,
                             CHmsViewport& viewport)
    : m_Scene(scene), m_Canvas(canvas), m_Tool(tool), m_Viewport(&viewport),
      m_FirstDistance(scene.Orbit->GetOrbitKey().Distance)
{
}

// What the pointer is on.

const CHmsPicker::SPick& CPaintStrokes::GetPick() const { return m_Viewport->Picker->Result; }

GmVec2 CPaintStrokes::GetPointerInView() const { return GetPick().PosRect; }

bool CPaintStrokes::IsPointerOnScene() const
{
    constexpr float kControls = -0.46f; // the controls lie below this height on the screen
    return GetPick().IsEnable && GetPick().InputPos.y >= kControls;
}

std::optional<CPaintStrokes::SHit> CPaintStrokes::FindHit() const
{
    const CHmsPicker::SPick& pick = GetPick();
    const bool isOnModel = pick.Corpus && pick.Corpus->Item == m_Scene.Mobil->Item.Get();
    if (!isOnModel || !pick.Tree || !m_Canvas.ShowsTexture(*pick.Tree)) return {};
    return SHit{ pick.PickPosZ, pick.PickNormalZ, pick.Tree.Get() };
}

std::optional<GmVec2> CPaintStrokes::FindUv(const SHit& hit) const
{
    // The picker's world coordinates are turned into those of the model. With an unturned model at
    // (10, 0, 0), the point (11, 2, 0) becomes (1, 2, 0), while the normal is just rotated and
    // here stays the same.
    const GmIso4& model = m_Scene.Mobil->GetLocation();
    return FindPaintedUv(*hit.Tree, m_Canvas.GetShown(), GmVec3(hit.Position).InverseTransform(model),
                         GmVec3(hit.Normal).MultMat3Transposed(model));
}

// Painting.

SPaintImage CPaintStrokes::GetImage() const
{
    const SPlugImgLayout& image = m_Canvas.GetImage()->Layout();
    return { .Scale = m_Tool.Scale,
             .Angle = m_Tool.Angle,
             .IsMirrored = m_Tool.IsImageMirrored,
             .Width = image.Width,
             .Height = image.Height };
}

void CPaintStrokes::Paint(SPaintImage image, float viewerRoll, const GmMat4& projection, const SPaintFade& fade,
                          bool commit)
{
    // Stickers keep their own colours, unless they are texts.
    const bool isImage = m_Tool.Mode == EPaintMode::Sticker && !m_Tool.IsText();
    // Captures `image` by reference, so that the second call below sees the changed mirroring.
    const auto paint = [&](const GmMat4& from, bool isOtherSide) {
        m_Canvas.Project({ .Image = GmMat4().SetMult(image.GetPlaneToImageMatrix(viewerRoll), from),
                           .Fade = fade.GetModelToPictureMatrix(isOtherSide),
                           .Color = isImage ? GmColor{ 1, 1, 1 } : m_Tool.Color,
                           .Opacity = m_Tool.Opacity,
                           .Shininess = m_Tool.Shininess },
                         commit);
    };
    paint(projection, false);
    // Without `commit`, the preview shows the image on one side, even if the tool is symmetric.
    if (!commit || !m_Tool.IsSymmetric) return;
    // mirrors the text once more, so that it can be read on both sides
    if (m_Tool.IsText()) image.IsMirrored = !image.IsMirrored;
    paint(GetMirrored(projection), true);
}

float CPaintStrokes::GetMagnification(const SHit& hit) const
{
    const GmVec3& eye = m_Scene.GetCamera().GetHmsCamera().NextLocation.Transl;
    // If the camera was 10 away at first and is now 5 from the hit, the result is 2. The lower
    // limit of 0.01 avoids a division by zero.
    return m_FirstDistance / std::max(Length(eye - hit.Position), 0.01f);
}

void CPaintStrokes::PaintBrush(bool commit)
{
    const CHmsCamera& camera = m_Scene.GetCamera().GetHmsCamera();
    const GmFrustum& view = camera.Projection;
    const GmIso4 &model = m_Scene.Mobil->GetLocation(), &eye = camera.NextLocation;
    const GmRect& rect = camera.FovRect;
    const float aspect =
        view.XMax / view.YMax * (camera.FovRectEnable ? (rect.YMax - rect.YMin) / (rect.XMax - rect.XMin) : 1.f);
    SPaintImage image = GetImage();
    // Scaling x by the aspect gives both axes the same unit, half the height of the view.
    image.CenterOnPlane = { aspect * GetPointerInView().x, GetPointerInView().y };
    // The fade reaches deeper for a larger brush or a wider view. A brush of 0.05 with YMax = 0.35
    // and YMin = -0.35 gives 0.05 * 0.5 * 0.35 / 0.035 = 0.25; a brush of 0.2 gives 1, which is
    // cut to 0.75.
    const float depth = m_Tool.GetBrushScaleOnModel() * 0.5f * ((view.YMax - view.YMin) / 2) / 0.035f;
    const SPaintFade fade = { .Direction = GmVec3(GetPick().RayDir).MultMat3(eye).MultMat3Transposed(model),
                              .Point = GmVec3(GetPick().PickPosZ).InverseTransform(model),
                              .Depth = ClampReal(depth, 0.05f, 0.75f) };
    Paint(image, 0, GetBrushProjection(view, GmIso4(model).MultLeftInverse(eye)), fade, commit);
}

void CPaintStrokes::MoveSticker(const SHit& hit)
{
    // The first hit derives the axes from the normal; later hits carry on from the present axes.
    if (!m_Sticker) m_Sticker = { GetStickerAxes(hit.Normal), {} };
    ::MoveSticker(&*m_Sticker, hit.Position, hit.Normal);
}

void CPaintStrokes::AlignSticker()
{
    // Without a hit, the sticker is aligned where it last was. Nothing happens if it has not
    // touched the model yet.
    if (const std::optional<SHit> hit = FindHit()) MoveSticker(*hit);
    if (m_Sticker) ::AlignSticker(&*m_Sticker, m_Tool.Angle, m_Scene.Mobil->GetLocation());
}

SPaintFade CPaintStrokes::GetStickerFade() const
{
    const GmIso4& model = m_Scene.Mobil->GetLocation();
    return { .Direction = m_Sticker->GetAxisZ().MultMat3Transposed(model),
             .Point = GmVec3(m_Sticker->Transl).InverseTransform(model),
             .Depth = ClampReal(0.75f * m_Tool.Scale, 0.05f, 0.75f) };
}

void CPaintStrokes::PaintSticker(const SHit& hit, bool commit)
{
    // Must come first, since the projection and the fade are computed from the new place.
    MoveSticker(hit);
    Paint(GetImage(), 0, GetStickerProjection(*m_Sticker, m_Scene.Mobil->GetLocation()), GetStickerFade(), commit);
}

void CPaintStrokes::PickUpSticker(const SHit& hit)
{
    MoveSticker(hit);
    m_PointerAtPickUp = GetPointerInView();
}

void CPaintStrokes::PaintPickedUpSticker(bool commit)
{
    SPaintImage image = GetImage();
    // The sticker's place stays as it was at the pick-up, and the image is shifted in its plane.
    // Picked up at (0.2, 0.1), with the pointer now at (0.5, 0.1), the image moves by (0.3, 0).
    image.CenterOnPlane = GetPointerInView() - *m_PointerAtPickUp;
    const GmIso4& eye = m_Scene.GetCamera().GetHmsCamera().NextLocation;
    Paint(image, GetStickerRoll(*m_Sticker, eye), GetStickerProjection(*m_Sticker, m_Scene.Mobil->GetLocation()),
          GetStickerFade(), commit);
}
