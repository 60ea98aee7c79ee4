/*
 * Builds and applies 4x4 matrices for column vectors: SetFromIso4 turns a placement into a matrix,
 * SetProjection a frustum, and SetMult chains two of them. SetProjected then takes a point through
 * the result and divides by w.
 */
#include "core/gm/gm_mat4.h"

#include "core/gm/gm_2d.h"
#include "core/gm/gm_frustum.h"

GmVec4& GmVec4::SetMultMat4(const GmVec4& v, const GmMat4& matrix)
{
    const auto dot = [v](const GmVec4& row) { return row.x * v.x + row.y * v.y + row.z * v.z + row.w * v.w; };
    return *this = { dot(matrix.Rows[0]), dot(matrix.Rows[1]), dot(matrix.Rows[2]), dot(matrix.Rows[3]) };
}

GmVec3& GmVec3::SetProjected(const GmVec3& point, const GmMat4& projection)
{
    const GmVec4 p = GmVec4().SetMultMat4({ point.x, point.y, point.z, 1 }, projection);
    // In perspective w is the depth. Its absolute value keeps a point behind the eye on its own
    // side instead of mirroring it; a w of 0 gives no finite result.
    const float w = std::fabs(p.w);
    return *this = { p.x / w, p.y / w, p.z / w };
}

GmMat4& GmMat4::SetFromIso4(const GmIso4& place)
{
    // Rows and columns of the rotation change places, because the matrix multiplies a column, and
    // the translation becomes the fourth column.
    Rows[0] = { place.RotL1C1, place.RotL2C1, place.RotL3C1, place.Transl.x };
    Rows[1] = { place.RotL1C2, place.RotL2C2, place.RotL3C2, place.Transl.y };
    Rows[2] = { place.RotL1C3, place.RotL2C3, place.RotL3C3, place.Transl.z };
    Rows[3] = { 0, 0, 0, 1 };
    return *this;
}

GmMat4& GmMat4::SetFromIso3(const GmIso3& place) { return SetFromIso4(GmIso4().SetFromIso3(place)); }

GmMat4& GmMat4::SetMult(const GmMat4& next, const GmMat4& first)
{
    // Built apart from the operands, because PreMult passes this matrix as `first`. Row i of the
    // product sums the rows of `first`, weighted by row i of `next`.
    GmMat4 product;
    for (u32 i = 0; i < 4; ++i) {
        const GmVec4 k = next.Rows[i];
        const auto sum = [&](float GmVec4::*c) {
            return k.x * first.Rows[0].*c + k.y * first.Rows[1].*c + k.z * first.Rows[2].*c + k.w * first.Rows[3].*c;
        };
        product.Rows[i] = { sum(&GmVec4::x), sum(&GmVec4::y), sum(&GmVec4::z), sum(&GmVec4::w) };
    }
    return *this = product;
}

GmMat4& GmMat4::SetProjection(const GmFrustum& f, bool zeroToOneDepth)
{
    const float depth = f.ZFar - f.ZNear, scaleX = 2 / (f.XMax - f.XMin), scaleY = 2 / (f.YMax - f.YMin);
    const float moveX = -(f.XMin + f.XMax) / (f.XMax - f.XMin), moveY = -(f.YMin + f.YMax) / (f.YMax - f.YMin);
    if (f.IsOrtho) {
        const float k = (zeroToOneDepth ? 1 : 2) / depth;
        const float m = -(zeroToOneDepth ? f.ZNear : f.ZNear + f.ZFar) / depth;
        Rows = { { { scaleX, 0, 0, moveX }, { 0, scaleY, 0, moveY }, { 0, 0, k, m }, { 0, 0, 0, 1 } } };
    } else {
        // With depths 1 to 100 and a range from 0 to 1, k is 100 / 99 and m is -100 / 99. Depth 1
        // gives 0, and depth 100 gives 100, which is 1 after division by w = 100.
        const float k = (zeroToOneDepth ? f.ZFar : f.ZNear + f.ZFar) / depth;
        const float m = -(zeroToOneDepth ? 1 : 2) * f.ZNear * f.ZFar / depth;
        // The last row copies z into w, and moveX and moveY multiply z, so the window grows with
        // depth.
        Rows = { { { scaleX, 0, moveX, 0 }, { 0, scaleY, moveY, 0 }, { 0, 0, k, m }, { 0, 0, 1, 0 } } };
    }
    return *this;
}

void GmMat4::Archive(CClassicArchive& archive)
{
    for (GmVec4& row : Rows) row.Archive(archive);
}
