/*
 * Works out the matrices that lay an image on the model. One step takes the model to a plane,
 * through the camera's view for a brush or the sticker's own axes for a sticker, and a second
 * takes that plane to the image; callers multiply the two. The sticker functions share one
 * convention: the sticker's z axis points into the surface, against the normal.
 */
#include "game/asset_editors/painter/projection.h"

std::array<float, 6> SPaintImage::GetPlaneToImageTransform(float viewerRoll) const
{
    // Both results are divided by the scale, so a scale of 0 is replaced by a tiny one.
    const float scale = Scale == 0 ? 0.00001f : Scale, aspect = float(Width) / float(Height);
    // The longer side takes the whole scale. An image of 100 by 200 at scale 0.5 gets x = 0.25 and
    // y = 0.5.
    const float x = scale * std::min(aspect, 1.f) * (IsMirrored ? -1.f : 1.f), y = scale * std::min(1 / aspect, 1.f);
    const float cos = std::cos(Angle), sin = std::sin(Angle);
    // The viewer's roll turns only the place of the centre, not the image itself. The plane's x is
    // mirrored, so without roll the plane point (-CenterOnPlane.x, CenterOnPlane.y) lands on the
    // image's origin.
    const float placeCos = std::cos(Angle - viewerRoll), placeSin = std::sin(Angle - viewerRoll);
    return { cos / x,
             -sin / x,
             sin / y,
             cos / y,
             (placeCos * CenterOnPlane.x + placeSin * CenterOnPlane.y) / x,
             -(placeCos * CenterOnPlane.y - placeSin * CenterOnPlane.x) / y };
}

GmMat4 SPaintImage::GetPlaneToImageMatrix(float viewerRoll) const
{
    const auto [xx, xy, yx, yy, x, y] = GetPlaneToImageTransform(viewerRoll);
    return { { { { xx, xy, 0, x }, { yx, yy, 0, y }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } } };
}

// Mirrors x, because it runs in opposite directions on screens and on the engine's images.
static GmMat4 TurnX(GmMat4 projection)
{
    projection.Rows[0] = projection.Rows[0] * -1;
    return projection;
}

GmMat4 GetBrushProjection(const GmFrustum& view, const GmIso4& modelToCamera)
{
    // Half the height also serves as half the width, so x and y have the same unit whatever the
    // shape of the view.
    const float half = (view.YMax - view.YMin) / 2;
    const GmFrustum square =
        GmFrustum().SetPerspectiveRect({ -half, view.YMin, half, view.YMax }, view.ZNear, view.ZFar);
    return GmMat4().SetMultIso4(TurnX(GmMat4().SetProjection(square, true)), modelToCamera);
}

GmMat3 GetStickerAxes(const GmVec3& normal)
{
    const GmVec3 size = Abs(normal);
    // The sticker's top points up the surface. On a level surface, whose normal runs mostly along y, it points along z.
    const bool isLevel = size.y > size.x && size.y >= size.z;
    // The up direction must not be parallel to the normal, or the turn about the normal would be
    // undefined. That is why { 0, 1, 0 } as a normal needs z.
    return GmMat3().SetFromDirUp(-normal, isLevel ? GmVec3{ 0, 0, 1 } : GmVec3{ 0, 1, 0 });
}

void MoveSticker(GmIso4* sticker, const GmVec3& position, const GmVec3& normal)
{
    // The shortest turn from the old direction to the new one adds no roll about the normal.
    const GmMat3 turn = GmMat3().SetFromQuat(GmQuat().SetFromTwoVectors(sticker->GetAxisZ(), -normal));
    // Orthonormalizing keeps rounding errors from adding up over many moves.
    static_cast<GmMat3&>(*sticker).SetMult(*sticker, turn).Orthonormalize();
    sticker->Transl = position;
}

void AlignSticker(GmIso4* sticker, float imageAngle, const GmMat3& model)
{
    const GmVec3 ahead = sticker->GetAxisZ(), up = sticker->GetAxisY();
    const GmVec3 top = up * std::cos(imageAngle) + Cross(ahead, up) * std::sin(imageAngle), size = Abs(top);
    // Picks the largest component by size, ties going to x and then to y. A top of (0.4, -0.7,
    // 0.5) picks axis 1, and its negative sign reverses the axis below.
    const u32 axis = size.x >= size.y && size.x >= size.z ? 0 : size.y >= size.z ? 1 : 2;
    const GmVec3 nearest = std::array{ model.GetAxisX(), model.GetAxisY(), model.GetAxisZ() }[axis];
    static_cast<GmMat3&>(*sticker).SetFromDirUp(ahead, top[axis] > 0 ? nearest : -nearest);
}

GmMat4 GetStickerProjection(const GmIso4& sticker, const GmIso4& model)
{
    // Expresses the model in the sticker's own axes, so the sticker's position lands on the
    // origin.
    return TurnX(GmMat4().SetFromIso4(GmIso4(model).MultLeftInverse(sticker)));
}

float GetStickerRoll(const GmMat3& sticker, const GmMat3& camera)
{
    const GmVec3 ahead = camera.GetAxisZ(), up = camera.GetAxisY();
    // The sticker is first turned to face along the camera, so that the two tops lie in one plane
    // and a signed angle between them makes sense. The angle is 0 where they agree.
    const GmVec3 top = sticker.GetAxisY().RotateByQuat(GmQuat().SetFromTwoVectors(sticker.GetAxisZ(), ahead));
    return std::atan2(Dot(Cross(top, up), ahead), Dot(top, up));
}

GmMat4 GetMirrored(GmMat4 projection)
{
    // Negating the factors of x makes the result at (-1, 2, 3) equal to the former one at (1, 2,
    // 3).
    for (GmVec4& row : projection.Rows) row.x = -row.x;
    return projection;
}

GmMat4 SPaintFade::GetModelToPictureMatrix(bool isOtherSide) const
{
    const GmVec3 d = Direction;
    // Depth must not be 0. With Depth = 2, k is 0.25: the second row gives 0.5 at Point, and with
    // a Direction of length 1 it gives 1 two units further along it and 0 two units back.
    const float k = 0.5f / Depth;
    GmMat4 matrix;
    matrix.Rows[0] = { d.x / 2, d.y / 2, d.z / 2, 0.5f };
    matrix.Rows[1] = { d.x * k, d.y * k, d.z * k, 0.5f - Dot(d, Point) * k };
    return isOtherSide ? GetMirrored(matrix) : matrix;
}
