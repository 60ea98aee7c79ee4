/*
 * Builds, combines, converts and interpolates quaternions, and chains poses made of a rotation and
 * a translation. In a product the right factor acts first. Most of the code expects unit
 * quaternions and does not check this: Conjugate, for instance, serves as the inverse. The setters
 * return the object so that calls can be chained. SquadSegment makes control rotations with Log
 * and Exp and passes them to Squad, which consists of three calls of Slerp.
 */
#include "core/gm/gm.h"
#include "core/gm/gm_real.h"

#include <bit>

static GmVec3 VectorOf(const GmQuat& q) { return { q.x, q.y, q.z }; }
// `axis` must have length 1, or the result is no unit quaternion.
static GmQuat FromHalfAngle(float half, const GmVec3& axis)
{
    const float s = std::sin(half);
    return { std::cos(half), s * axis.x, s * axis.y, s * axis.z };
}

GmQuat operator*(const GmQuat& a, const GmQuat& b)
{
    return { a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
             a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x, a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w };
}

GmQuat& GmQuat::SetRotX(float angle) { return *this = FromHalfAngle(angle * 0.5f, { 1, 0, 0 }); }
GmQuat& GmQuat::SetRotY(float angle) { return *this = FromHalfAngle(angle * 0.5f, { 0, 1, 0 }); }
GmQuat& GmQuat::SetRotZ(float angle) { return *this = FromHalfAngle(angle * 0.5f, { 0, 0, 1 }); }
// The new turn is the left factor, so it acts after the present rotation, about the fixed x axis.
GmQuat& GmQuat::RotateX(float angle) { return *this = GmQuat().SetRotX(angle) * *this; }
GmQuat& GmQuat::RotateZ(float angle) { return *this = GmQuat().SetRotZ(angle) * *this; }

// The result is the product of the three turns, with the signs of all four numbers reversed. It stands for the same
// rotation as the product itself.
GmQuat& GmQuat::SetFromEuler(float yaw, float pitch, float roll)
{
    // Yaw turns about y, roll about z and pitch about x. The product below is yaw * roll * pitch,
    // so pitch acts first and yaw last. GetEuler depends on this order.
    const float sy = std::sin(yaw * 0.5f), cy = std::cos(yaw * 0.5f);
    const float sp = std::sin(pitch * 0.5f), cp = std::cos(pitch * 0.5f);
    const float sr = std::sin(roll * 0.5f), cc = std::cos(roll * 0.5f);
    return *this = { sp * sy * sr - cp * cy * cc, -cp * sy * sr - sp * cy * cc, -sp * cy * sr - cp * sy * cc,
                     sp * sy * cc - cp * cy * sr };
}

GmVec3 GmQuat::GetEuler() const
{
    const float e = w * z + x * y;
    // At a roll of a quarter turn, yaw and pitch turn about the same axis. The yaw then gets the whole turn about this
    // axis, and the pitch is 0.
    if (std::fabs(e) > 0.5f - 1e-5f) {
        // At a roll of +90 degrees, `x` and `w` are the sine and cosine of half of yaw + pitch,
        // scaled alike; at -90 degrees, of half of pitch - yaw. Hence the factor `side`.
        const float side = std::copysign(1.f, e);
        return { side * std::atan2(2 * x * w, w * w - x * x), 0, side * (kPi / 2) };
    }
    return { std::atan2(2 * (w * y - z * x), 1 - 2 * (y * y + z * z)),
             std::atan2(2 * (w * x - z * y), 1 - 2 * (z * z + x * x)), std::asin(2 * e) };
}

GmQuat& GmQuat::SetFromMat3(const GmMat3& rot)
{
    // For a rotation matrix the trace is 4 w^2 - 1. If it is positive, `w` is above 0.5 in size
    // and can be divided by. The identity has the trace 3, so `root` is 2 and `w` is 1.
    const float trace = rot.RotL1C1 + rot.RotL2C2 + rot.RotL3C3;
    if (trace > 0) {
        const float root = std::sqrt(trace + 1), f = 0.5f / root;
        return *this = { root / 2, (rot.RotL2C3 - rot.RotL3C2) * f, (rot.RotL3C1 - rot.RotL1C3) * f,
                         (rot.RotL1C2 - rot.RotL2C1) * f };
    }
    const auto m = std::bit_cast<std::array<GmVec3, 3>>(rot);
    // Here `w` may be 0, so the largest diagonal element selects the largest of x, y and z as the
    // divisor. A half turn about z has the diagonal -1, -1, 1, which gives i = 2, root = 2 and z =
    // 1.
    u32 i = m[0].x < m[1].y ? 1 : 0;
    if (m[2].z > m[i][i]) i = 2;
    const u32 j = (i + 1) % 3, k = (j + 1) % 3;
    const float root = std::sqrt(m[i][i] - (m[j][j] + m[k][k]) + 1), f = 0.5f / root;
    GmVec3 v;
    v[i] = root / 2;
    v[j] = (m[j][i] + m[i][j]) * f;
    v[k] = (m[k][i] + m[i][k]) * f;
    return *this = { (m[k][j] - m[j][k]) * f, v.x, v.y, v.z };
}

GmQuat& GmQuat::SetFromTwoVectors(const GmVec3& unitFrom, const GmVec3& unitTo)
{
    GmVec3 axis = Cross(unitFrom, unitTo);
    // Vectors along one line have no cross product to serve as an axis; they give the identity.
    return *this = axis.Normalize() ? FromHalfAngle(AcosClamped(Dot(unitFrom, unitTo)) / 2, axis) : GmQuat();
}

// Only the directions from the center count, so the two radii may differ. If a point coincides
// with the center, the function returns false and leaves the rotation as it was.
bool GmQuat::SetFromArc(const GmVec3& center, const GmVec3& from, const GmVec3& to)
{
    GmVec3 u = from - center, v = to - center;
    if (!u.Normalize() || !v.Normalize()) return false;
    SetFromTwoVectors(u, v);
    return true;
}

bool GmQuat::SetFromArcLocal(const GmTransQuat& pose, const GmVec3& center, const GmVec3& from, const GmVec3& to)
{
    // Takes a point into the axes of the pose by undoing its translation first and its rotation
    // second.
    const auto toLocal = [&](const GmVec3& p) { return (p - pose.Trans).RotateByQuat(pose.Rot.Conjugate()); };
    return SetFromArc(toLocal(center), toLocal(from), toLocal(to));
}

float GmQuat::GetAxisAngle(GmVec3* axis) const
{
    const GmVec3 vector = VectorOf(*this);
    *axis = vector;
    if (!axis->Normalize()) {
        *axis = { 1, 0, 0 };
        return 0;
    }
    // The quotient below is the length of the vector part. Dividing by the largest component of
    // the axis keeps the divisor well away from 0.
    const GmVec3 size = Abs(*axis);
    u32 i = size.x >= size.y ? 0 : 1;
    if (size.z > size[i]) i = 2;
    // The length is positive, so the angle lies between 0 and 2 pi, and is above pi if `w` is
    // negative.
    return 2 * std::atan2(vector[i] / (*axis)[i], w);
}

GmQuat& GmQuat::Normalize()
{
    const float k = 1 / std::sqrt(w * w + x * x + y * y + z * z);
    // A zero quaternion makes `k` infinite, an overflowing sum makes it 0, and NaN fails both
    // comparisons. These cases all give the identity.
    const bool hasDirection = k > 1e-5f && k < std::numeric_limits<float>::max();
    return *this = hasDirection ? GmQuat{ w * k, x * k, y * k, z * k } : GmQuat();
}

GmTransQuat GmTransQuat::Inverse() const
{
    const GmQuat back = Rot.Conjugate();
    return { back, (-Trans).RotateByQuat(back) };
}

GmTransQuat operator*(const GmTransQuat& a, const GmTransQuat& b)
{
    // The translation of `b` is given in the axes of `a`, so it is rotated before that of `a` is
    // added.
    return { a.Rot * b.Rot, GmVec3(b.Trans).RotateByQuat(a.Rot) + a.Trans };
}

GmQuat& GmQuat::SetLerp(const GmQuat& a, const GmQuat& b, float t)
{
    return *this = std::bit_cast<GmQuat>(GmVec4().SetLerp(std::bit_cast<GmVec4>(a), std::bit_cast<GmVec4>(b), t));
}

GmQuat& GmQuat::Slerp(const GmQuat& a, const GmQuat& b, float t)
{
    float m = a.w * b.w + a.x * b.x + a.y * b.y + a.z * b.z;
    const float side = m < 0 ? -1.0f : 1.0f; // -1 reverses the signs of `a`, so that the rotation takes the shorter way
    m *= side;
    float wa = 1 - t, wb = t;
    // For nearly equal rotations the linear weights are good enough, and the sine to divide by
    // would be almost 0. The test also keeps an `m` that rounding pushed slightly above 1 away
    // from the arc cosine. With a quarter turn between the rotations and t = 0.5, the angle is pi
    // / 4 and both weights are 0.541.
    if ((1 - m) * std::max(std::fabs(1 - t), std::fabs(t)) > 1e-5f) {
        const float angle = std::acos(m), s = std::sin(angle);
        if (std::fabs(s) >= 1e-5f) {
            wa = std::sin((1 - t) * angle) / s;
            wb = std::sin(t * angle) / s;
        }
    }
    // The sign goes to `a`, so t = 1 gives `b` itself, but t = 0 may give `a` with reversed signs.
    wa *= side;
    return *this = { wa * a.w + wb * b.w, wa * a.x + wb * b.x, wa * a.y + wb * b.y, wa * a.z + wb * b.z };
}

GmQuat& GmQuat::Squad(const GmQuat& q1, const GmQuat& a, const GmQuat& b, const GmQuat& q2, float t)
{
    // The last weight is 0 at both ends and 0.5 in the middle. The curve therefore starts at `q1`
    // and ends at `q2`, and is only drawn towards `a` and `b` in between.
    return Slerp(GmQuat().Slerp(q1, q2, t), GmQuat().Slerp(a, b, t), 2 * t * (1 - t));
}

static GmVec3 Log(const GmQuat& q)
{
    const GmVec3 v = VectorOf(q);
    // Rounding can make the sine slightly larger than 1, for which the arc sine would be NaN.
    const float size = Length(v), angle = std::asin(std::min(size, 1.0f));
    return size > 1e-5f ? v * (angle / size) : GmVec3{ angle, 0, 0 };
}

static GmQuat Exp(const GmVec3& v)
{
    const float size = Length(v);
    return size > 1e-5f ? FromHalfAngle(size, v / size) : GmQuat();
}

GmQuat& GmQuat::SquadSegment(const GmQuat& q0, const GmQuat& q1, const GmQuat& q2, const GmQuat& q3, float t)
{
    // For evenly spaced rotations the two logarithms cancel, and the control is `q` itself. The
    // next segment computes the same control for the rotation it shares with this one, which makes
    // the curve smooth there.
    const auto control = [](const GmQuat& before, const GmQuat& q, const GmQuat& after) {
        return Exp((Log(after * q.Conjugate()) + Log(before * q.Conjugate())) * -0.25f) * q;
    };
    return Squad(q1, control(q0, q1, q2), control(q1, q2, q3), q2, t);
}

// Compares the numbers, not the rotations: a quaternion and its negative count as different.
bool GmQuat::IsNearlyEqual(const GmQuat& other) const
{
    return VectorOf(*this).IsNearlyEqual(VectorOf(other)) && GmVec3{ w, 0, 0 }.IsNearlyEqual({ other.w, 0, 0 });
}
