/*
 * Builds, combines, inverts, compares and archives 3D vectors, turns and places. Most matrix
 * functions split their operands into copied vectors, calculate with Dot and Cross, and write the
 * result in one go, so the destination may also be an operand. GmIso4 leaves the turn to its
 * GmMat3 base and handles Transl itself, where the order counts: a product needs the old turn, an
 * inverse the new one.
 */
#include "core/gm/gm.h"

#include "core/archive.h"
#include "core/gm/gm_plane.h"
#include "core/gm/gm_real.h"

#include <algorithm>
#include <bit>

using Columns = std::array<GmVec3, 3>;

// The cast relies on GmMat3 storing its floats column by column. Column i holds the weights for
// coordinate i of a mapped point: p'.x = Dot(p, c1).
static Columns ColumnsOf(const GmMat3& m) { return std::bit_cast<Columns>(m); }
static GmMat3 FromColumns(const GmVec3& c1, const GmVec3& c2, const GmVec3& c3)
{
    return std::bit_cast<GmMat3>(Columns{ c1, c2, c3 });
}

static float Determinant(const Columns& c) { return Dot(c[2], Cross(c[0], c[1])); }

static bool IsRelativelyNear(float value, float other)
{
    const float tolerance = std::fabs(other) * 1e-5f;
    return other - tolerance <= value && value <= other + tolerance;
}

GmVec3& GmVec3::RotateByQuat(const GmQuat& turn)
{
    const GmVec3 u = { turn.x, turn.y, turn.z };
    // For a quaternion of length 1, this is turn x v x inverse turn, multiplied out. With w = z =
    // 0.7071, (1, 0, 0) gets (-1, 1, 0) added and becomes (0, 1, 0).
    return *this += Cross(u, *this * turn.w + Cross(u, *this)) * 2;
}

bool GmVec3::IsNearlyEqual(const GmVec3& other) const
{
    return IsRelativelyNear(x, other.x) && IsRelativelyNear(y, other.y) && IsRelativelyNear(z, other.z);
}

// Rounding can make the product of two unit vectors greater than 1, where acos has no value. The factor prevents that.
float GmVec3::GetAngle(const GmVec3& otherUnitVector) const
{
    return std::acos(Dot(*this, otherUnitVector) * 0.99999f);
}

float GmVec3::GetSignedAngleAroundY(const GmVec3& otherUnitVector) const
{
    const float angle = GetAngle(otherUnitVector);
    // Positive means from z towards x, as in RotateY. The size is the full angle between the
    // vectors, not the angle around y alone.
    return angle > 1e-5f && Cross(*this, otherUnitVector).y < 0 ? -angle : angle;
}

GmVec4& GmVec4::SetLerp(const GmVec4& a, const GmVec4& b, float t)
{
    const float s = 1 - t;
    return *this = { a.x * s + b.x * t, a.y * s + b.y * t, a.z * s + b.z * t, a.w * s + b.w * t };
}

bool GmVec4::IsNearlyEqual(const GmVec4& other) const
{
    return RealsAreNearlyEqual(x, other.x) && RealsAreNearlyEqual(y, other.y) && RealsAreNearlyEqual(z, other.z) &&
           RealsAreNearlyEqual(w, other.w);
}

GmMat3& GmMat3::SetMult(const GmMat3& first, const GmMat3& next)
{
    // Each column of the product is `first` times that column of `next`. Only the copy changes
    // during the loop, so MultLeft and MultRight can pass *this.
    Columns c = ColumnsOf(next);
    for (GmVec3& column : c) column.MultMat3Transposed(first);
    return *this = std::bit_cast<GmMat3>(c);
}

GmMat3& GmMat3::Scale(float k)
{
    const Columns c = ColumnsOf(*this);
    return *this = FromColumns(c[0] * k, c[1] * k, c[2] * k);
}

// Normals are turned by the transposed inverse of `ofPoints`. Invert fails if the scale is small, so this function
// takes the cofactors instead, which only differ by a factor.
GmMat3& GmMat3::SetForNormals(const GmMat3& ofPoints)
{
    const GmVec3 size = Max(Abs(ofPoints.GetAxisX()), Max(Abs(ofPoints.GetAxisY()), Abs(ofPoints.GetAxisZ())));
    const float largest = std::max({ size.x, size.y, size.z });
    // With the largest element at 1, the products in Cross stay in range. A scale of 1e-25 would
    // otherwise give 1e-50, which a float rounds to 0.
    const GmMat3 m = GmMat3(ofPoints).Scale(largest > 0 ? 1 / largest : 0);
    const GmVec3 x = m.GetAxisX(), y = m.GetAxisY(), z = m.GetAxisZ();
    const std::array axes{ Cross(y, z), Cross(z, x), Cross(x, y) };
    // If `ofPoints` stretches a shape into a long pole, the normals at its ends would get too short to have a
    // direction, so the result is scaled up. Scaling by a power of two adds no rounding errors.
    float shortest = 1;
    for (const GmVec3& axis : axes)
        if (const float length = Length(axis); length > 0) shortest = std::min(shortest, length);
    // For a stretch by (1, 1, 100), the shortest axis is 0.0001, ilogb gives -14, and the factor
    // 16384 makes it 1.6. The limit of 50 keeps the longest axes near 1e15, whose squares still
    // fit into a float, as Normalize requires.
    const float scale = std::ldexp(1.f, std::min(-std::ilogb(shortest), 50));
    // The cofactors carry the sign of the determinant. Without the minus, mirroring by (-1, 1, 1)
    // would give (1, -1, -1), and normals would point inwards.
    return SetFromAxes(axes[0], axes[1], axes[2]).Scale(m.IsMirroring() ? -scale : scale);
}

GmMat3& GmMat3::SetFromAxes(const GmVec3& x, const GmVec3& y, const GmVec3& z)
{
    return *this = { x.x, y.x, z.x, x.y, y.y, z.y, x.z, y.z, z.z };
}

GmMat3& GmMat3::Transpose()
{
    const Columns c = ColumnsOf(*this);
    return SetFromAxes(c[0], c[1], c[2]);
}

bool GmMat3::Invert()
{
    const Columns c = ColumnsOf(*this);
    const float determinant = Determinant(c);
    if (!(std::fabs(determinant) >= 1e-5f)) return false;
    SetFromAxes(Cross(c[1], c[2]), Cross(c[2], c[0]), Cross(c[0], c[1])).Scale(1 / determinant);
    return true;
}

GmMat3& GmMat3::SetFromQuat(const GmQuat& q)
{
    // The names bind in member order, so w must stay first in GmQuat. The formula needs a
    // quaternion of length 1.
    const auto [w, x, y, z] = q;
    return SetFromAxes({ 1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y) },
                       { 2 * (x * y - w * z), 1 - 2 * (x * x + z * z), 2 * (y * z + w * x) },
                       { 2 * (x * z + w * y), 2 * (y * z - w * x), 1 - 2 * (x * x + y * y) });
}

GmMat3& GmMat3::SetInterpolated(const GmMat3& a, const GmMat3& b, float t)
{
    const GmQuat from = GmQuat().SetFromMat3(a);
    const GmQuat turn = GmQuat().Slerp(from, GmQuat().SetFromMat3(b), t);
    // If the turn has not left `from`, the result is `a` itself, without the rounding of a
    // conversion to a quaternion and back.
    const bool isStart = std::bit_cast<GmVec4>(turn).IsNearlyEqual(std::bit_cast<GmVec4>(from));
    return isStart ? *this = a : SetFromQuat(turn);
}

GmMat3& GmMat3::SetFromDirUp(const GmVec3& dir, const GmVec3& up)
{
    GmVec3 x = Cross(up, dir), z = dir;
    if (!z.Normalize() || !x.Normalize()) return *this = {};
    return SetFromAxes(x, Cross(z, x), z);
}

GmMat3& GmMat3::SetFromUpDir(const GmVec3& up, const GmVec3& dir)
{
    GmVec3 x = Cross(up, dir), y = up;
    if (!y.Normalize() || !x.Normalize()) return *this = {};
    return SetFromAxes(x, y, Cross(x, y));
}

GmMat3& GmMat3::SetFromDirSide(const GmVec3& dir, const GmVec3& side)
{
    GmVec3 y = Cross(dir, side), z = dir;
    if (!z.Normalize() || !y.Normalize()) return *this = {};
    return SetFromAxes(Cross(y, z), y, z);
}

GmMat3& GmMat3::SetFromDir(const GmVec3& dir, bool pickBestAxis)
{
    const GmVec3 worldX = { 1, 0, 0 }, worldY = { 0, 1, 0 };
    const float offY = SquaredLength(Cross(worldY, dir));
    // For a vertical `dir`, Cross(worldY, dir) is too short for Normalize, and SetFromDirUp would
    // give the identity.
    if (!pickBestAxis) return SetFromDirUp(dir, offY < 1e-10f ? worldX : worldY);
    // The longer Cross belongs to the world axis further from `dir`. For (0, 1, 0) that is worldX,
    // which stays the x axis of the result.
    return SquaredLength(Cross(worldX, dir)) < offY ? SetFromDirUp(dir, worldY) : SetFromDirSide(dir, worldX);
}

// Keeps the direction of the first column and the plane of the first two. The third column is not
// used, so a mirroring matrix becomes a plain turn.
GmMat3& GmMat3::Orthonormalize()
{
    auto [c1, c2, c3] = ColumnsOf(*this);
    if (!c1.Normalize()) return *this = {};
    c3 = Cross(c1, c2);
    if (!c3.Normalize()) return *this = {};
    return *this = FromColumns(c1, Cross(c3, c1), c3);
}

// The turn follows the matrix, so it mixes columns: y' = y * c - z * s. On a GmIso4, Transl stays
// as it is.
GmMat3& GmMat3::RotateX(float angle)
{
    const auto [c1, c2, c3] = ColumnsOf(*this);
    const float c = std::cos(angle), s = std::sin(angle);
    return *this = FromColumns(c1, c2 * c - c3 * s, c2 * s + c3 * c);
}

GmMat3& GmMat3::RotateY(float angle)
{
    const auto [c1, c2, c3] = ColumnsOf(*this);
    const float c = std::cos(angle), s = std::sin(angle);
    return *this = FromColumns(c1 * c + c3 * s, c2, c3 * c - c1 * s);
}

GmMat3& GmMat3::RotateZ(float angle)
{
    const auto [c1, c2, c3] = ColumnsOf(*this);
    const float c = std::cos(angle), s = std::sin(angle);
    return *this = FromColumns(c1 * c - c2 * s, c1 * s + c2 * c, c3);
}

// The table covers 0 to 90 degrees, and symmetry gives the rest: 20 steps (300 degrees) become 4
// and give 0.5, 9 steps (135 degrees) give -0.7071.
static float CosOf15DegSteps(u32 count)
{
    static constexpr float kFirstQuarter[] = { 1, 0.9659258f, 0.8660254f, 0.70710677f, 0.5f, 0.25881904f, 0 };
    count %= 24;
    if (count > 12) count = 24 - count;
    return count > 6 ? -kFirstQuarter[12 - count] : kFirstQuarter[count];
}

GmMat3& GmMat3::SetRotXQuarterTurns(u32 count)
{
    const float c = CosOf15DegSteps(count % 4 * 6), s = CosOf15DegSteps(count % 4 * 6 + 18);
    return SetFromAxes({ 1, 0, 0 }, { 0, c, s }, { 0, -s, c });
}

GmMat3& GmMat3::SetRotY15DegSteps(u32 count)
{
    // 18 more steps, or 270 degrees, turn the cosine into the sine. Reducing `count` first keeps
    // the sum from wrapping at 2^32, which is no multiple of 24.
    const float c = CosOf15DegSteps(count), s = CosOf15DegSteps(count % 24 + 18);
    return SetFromAxes({ c, 0, -s }, { 0, 1, 0 }, { s, 0, c });
}

bool GmMat3::IsOrthonormal() const
{
    const auto [c1, c2, c3] = ColumnsOf(*this);
    for (const GmVec3& c : { c1, c2, c3 })
        if (!RealsAreNearlyEqual(Length(c), 1, 0.001f)) return false;
    return std::fabs(Dot(c1, c2)) < 0.001f && std::fabs(Dot(c2, c3)) < 0.001f && std::fabs(Dot(c3, c1)) < 0.001f;
}

bool GmMat3::IsMirroring() const { return Determinant(ColumnsOf(*this)) < 0; }

// Zeros in `other` must be matched exactly: RotateX(kPi / 2) leaves about -4e-8 where
// SetRotXQuarterTurns(1) has 0, so those two turns are not nearly equal.
bool GmMat3::IsNearlyEqual(const GmMat3& other) const
{
    const Columns a = ColumnsOf(*this), b = ColumnsOf(other);
    return a[0].IsNearlyEqual(b[0]) && a[1].IsNearlyEqual(b[1]) && a[2].IsNearlyEqual(b[2]);
}

GmIso4& GmIso4::SetMult(const GmIso4& first, const GmIso4& next)
{
    // p' = (p x R1 + T1) x R2 + T2, so T1 passes through all of `next`. This must precede the
    // product below, as MultRight passes *this as `next`.
    const GmVec3 transl = GmVec3(first.Transl).MultIso4(next);
    GmMat3::SetMult(first, next);
    Transl = transl;
    return *this;
}

GmIso4& GmIso4::Invert()
{
    Transpose();
    // p = (p' - Transl) x inverse turn, so the turn is inverted first.
    Transl = (-Transl).MultMat3(*this);
    return *this;
}

bool GmIso4::InvertAffine()
{
    const GmVec3 x = GetAxisX(), y = GetAxisY(), z = GetAxisZ();
    // Crossing the rows gives the columns of the inverse. Only a reciprocal that is not finite
    // fails, so a scale of 0.01, which GmMat3::Invert refuses, works here.
    const float scale = 1 / Dot(x, Cross(y, z));
    if (!std::isfinite(scale)) return false;
    static_cast<GmMat3&>(*this) = FromColumns(Cross(y, z), Cross(z, x), Cross(x, y)).Scale(scale);
    Transl = (-Transl).MultMat3(*this);
    return true;
}

GmIso4& GmIso4::SetFromTransQuat(const GmTransQuat& pose)
{
    SetFromQuat(pose.Rot);
    Transl = pose.Trans;
    return *this;
}

GmIso4& GmIso4::SetDiagTrans(const GmVec3& diagonal, const GmVec3& transl)
{
    SetFromAxes({ diagonal.x, 0, 0 }, { 0, diagonal.y, 0 }, { 0, 0, diagonal.z });
    Transl = transl;
    return *this;
}

GmIso4& GmIso4::SetLookAtUp(const GmVec3& pos, const GmVec3& target, const GmVec3& up)
{
    SetFromDirUp(target - pos, up);
    Transl = pos;
    return *this;
}

GmIso4& GmIso4::SetLookAt(const GmVec3& pos, const GmVec3& target, bool pickBestAxis)
{
    SetFromDir(target - pos, pickBestAxis);
    Transl = pos;
    return *this;
}

GmIso4& GmIso4::SetInterpolated(const GmIso4& a, const GmIso4& b, float t)
{
    const GmVec3 transl = a.Transl + (b.Transl - a.Transl) * t;
    GmMat3::SetInterpolated(a, b, t);
    Transl = transl;
    return *this;
}

GmIso4& GmIso4::Reflect(const GmPlane& plane)
{
    // Needs a normal of length 1. For the plane y = 2, D is -2, and y = 5 goes to 5 - 2 * (5 - 2)
    // = -1. Axes are directions, which the plane's distance must not shift, so they pass 0.
    const auto reflect = [&n = plane.Normal](const GmVec3& v, float d) { return v - n * (2 * (Dot(n, v) + d)); };
    SetFromAxes(reflect(GetAxisX(), 0), reflect(GetAxisY(), 0), reflect(GetAxisZ(), 0));
    Transl = reflect(Transl, plane.D);
    return *this;
}

GmPlane GmIso4::GetAxisPlane(u32 axis) const
{
    const GmVec3 normal = axis == 0 ? GetAxisX() : axis == 1 ? GetAxisY() : GetAxisZ();
    return { normal, -Dot(normal, Transl) };
}

bool GmIso4::IsNearlyEqual(const GmIso4& other) const
{
    return Transl.IsNearlyEqual(other.Transl) && GmMat3::IsNearlyEqual(other);
}

// The order of the pointers is the order in which the archive handles the values, so changing it
// would break stored data.
static void DoReals(CClassicArchive& archive, std::initializer_list<float*> values)
{
    for (float* value : values) archive.DoReal(value);
}

void GmVec2::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y }); }
void GmVec3::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z }); }
void GmVec4::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z, &w }); }
void GmColor::Archive(CClassicArchive& archive) { DoReals(archive, { &r, &g, &b }); }
void GmQuat::Archive(CClassicArchive& archive) { DoReals(archive, { &x, &y, &z, &w }); }

void GmMat3::Archive(CClassicArchive& archive)
{
    DoReals(archive, { &RotL1C1, &RotL2C1, &RotL3C1, &RotL1C2, &RotL2C2, &RotL3C2, &RotL1C3, &RotL2C3, &RotL3C3 });
}

void GmIso4::Archive(CClassicArchive& archive)
{
    GmMat3::Archive(archive);
    Transl.Archive(archive);
}
