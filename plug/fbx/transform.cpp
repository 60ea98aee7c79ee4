/*
 * Turns the parts of a node's transform into matrices and places the node below its parent.
 * Matrices act on columns, so a product applies its rightmost factor first. PlaceChild builds the
 * child's global matrix and also hands on the pure rotation and the own scaling, which the next
 * level needs for its inherit type. BlendRotation goes from angles to quaternions and back, with
 * one rotation order both ways.
 */
#include "plug/fbx/transform.h"

#include <numbers>

namespace {

SFbxMatrix MakeScale(const CFbxVector& scale)
{
    SFbxMatrix matrix;
    for (u32 i = 0; i < 3; ++i) matrix.Linear[i][i] = scale[i];
    return matrix;
}

SFbxMatrix MakeMove(const CFbxVector& move, double sign = 1)
{
    SFbxMatrix matrix;
    for (u32 i = 0; i < 3; ++i) matrix.Position[i] = sign * move[i];
    return matrix;
}

// Returns the axes in the order in which the turns follow each other.
std::array<u8, 3> GetAxes(u32 order)
{
    constexpr std::array<u8, 3> kOrders[] = { { 0, 1, 2 }, { 0, 2, 1 }, { 1, 2, 0 },
                                              { 1, 0, 2 }, { 2, 0, 1 }, { 2, 1, 0 } };
    return kOrders[order < std::size(kOrders) ? order : 0];
}

// Undoes MakeTurn for the same order. to[a][b] is part b of the image of axis a, and the sign is
// -1 for orders that run against X, Y, Z, such as X, Z, Y. The middle angle lies within -90 to 90.
// Turns of 30, 90 and 10 about X, Y and Z are locked and come back as 20, 90 and 0, which is the
// same rotation.
CFbxVector GetDegrees(const GmMat3& turn, u32 order)
{
    const auto [i, j, k] = GetAxes(order);
    const GmVec3 to[] = { turn.GetAxisX(), turn.GetAxisY(), turn.GetAxisZ() };
    const double sign = j == (i + 1) % 3 ? 1 : -1, cosine = std::hypot(to[i][i], to[i][j]);
    const bool isLocked = cosine < 1e-4; // the first and last turn are about one axis, so the last becomes 0
    CFbxVector angles;
    angles[i] = isLocked ? std::atan2(-sign * to[k][j], to[j][j]) : std::atan2(sign * to[j][k], to[k][k]);
    angles[j] = std::atan2(-sign * to[i][k], cosine);
    angles[k] = isLocked ? 0 : std::atan2(sign * to[i][j], to[i][i]);
    for (double& angle : angles) angle *= 180 / std::numbers::pi;
    return angles;
}

SFbxMatrix MakeTurn(const CFbxVector& degrees, u32 order = 0)
{
    SFbxMatrix turn;
    for (const u32 axis : GetAxes(order)) {
        const double angle = degrees[axis] * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
        const u32 from = (axis + 1) % 3, to = (axis + 2) % 3;
        SFbxMatrix single;
        single.Linear[from][from] = single.Linear[to][to] = c;
        single.Linear[from][to] = -s;
        single.Linear[to][from] = s;
        // Multiplying from the left makes the first axis of the order act first on a point.
        turn = single * turn;
    }
    return turn;
}

// Transposing inverts only a pure rotation, so the matrix must hold no scale. A position would be
// dropped.
SFbxMatrix InverseTurn(const SFbxMatrix& turn)
{
    SFbxMatrix inverse;
    for (u32 i = 0; i < 3; ++i)
        for (u32 j = 0; j < 3; ++j) inverse.Linear[i][j] = turn.Linear[j][i];
    return inverse;
}

} // namespace

CFbxVector SFbxMatrix::operator*(const CFbxVector& point) const
{
    CFbxVector result = Position;
    for (u32 i = 0; i < 3; ++i)
        for (u32 j = 0; j < 3; ++j) result[i] += Linear[i][j] * point[j];
    return result;
}

SFbxMatrix SFbxMatrix::operator*(const SFbxMatrix& first) const
{
    // The empty braces set Linear to zeros instead of its default identity, which the sums below
    // rely on. The vector product also adds this matrix's own Position.
    SFbxMatrix result{ {}, *this * first.Position };
    for (u32 i = 0; i < 3; ++i)
        for (u32 j = 0; j < 3; ++j)
            for (u32 k = 0; k < 3; ++k) result.Linear[i][j] += Linear[i][k] * first.Linear[k][j];
    return result;
}

GmIso4 SFbxMatrix::ToIso4(double unit) const
{
    // Linear holds rows, so an axis is gathered from one column.
    const auto axis = [&](u32 j) { return GmVec3{ float(Linear[0][j]), float(Linear[1][j]), float(Linear[2][j]) }; };
    GmIso4 place;
    place.SetFromAxes(axis(0), axis(1), axis(2));
    place.Transl = { float(Position[0] * unit), float(Position[1] * unit), float(Position[2] * unit) };
    return place;
}

SFbxMatrix SFbxTransform::ToMatrixWithoutPivots() const
{
    return MakeMove(Translation) * MakeTurn(Rotation) * MakeScale(Scaling);
}

void SFbxTransform::BlendRotation(const CFbxVector& other, double weight, bool isAdditive)
{
    const auto toQuat = [&](const CFbxVector& degrees) {
        return GmQuat().SetFromMat3(MakeTurn(degrees, RotationOrder).ToIso4());
    };
    // With 40 degrees about Z, another 60 and weight 0.5, the additive goal is 100 and the result
    // 70; otherwise the goal is 60 and the result 50.
    const GmQuat own = toQuat(Rotation), goal = isAdditive ? own * toQuat(other) : toQuat(other);
    Rotation = GetDegrees(GmMat3().SetFromQuat(GmQuat().Slerp(own, goal, float(weight)).Normalize()), RotationOrder);
}

SFbxPlace SFbxPlace::PlaceChild(const SFbxTransform& child) const
{
    const SFbxMatrix scale = MakeScale(child.Scaling);
    const SFbxMatrix turn = MakeTurn(child.PreRotation) * MakeTurn(child.Rotation, child.RotationOrder) *
                            InverseTurn(MakeTurn(child.PostRotation));
    // Only the position of this product is used below. With a rotation pivot of (1, 0, 0) and 90
    // degrees about Z, it is (1, 0, 0) - (0, 1, 0) = (1, -1, 0).
    const SFbxMatrix local = MakeMove(child.Translation) * MakeMove(child.RotationOffset) *
                             MakeMove(child.RotationPivot) * turn * MakeMove(child.RotationPivot, -1) *
                             MakeMove(child.ScalingOffset) * MakeMove(child.ScalingPivot) * scale *
                             MakeMove(child.ScalingPivot, -1);

    SFbxMatrix linear = Global;
    linear.Position = {};
    // Take a parent scaled by 2 along X and a child turned by 90 degrees about Z. In case 0 the
    // child's X axis is stretched before the turn and becomes (0, 2, 0); in the default case it is
    // turned first and stays (0, 1, 0).
    switch (child.InheritType) {
    case 0:
        linear = Turn * turn * InverseTurn(Turn) * linear * scale;
        break;
    case 2: {
        CFbxVector without;
        // Divides the parent's own scale out again but keeps the scales further up. A scale of 0
        // cannot be undone, so 1 stands in and avoids an infinite factor.
        for (u32 i = 0; i < 3; ++i) without[i] = OwnScaling[i] == 0 ? 1 : 1 / OwnScaling[i];
        linear = linear * MakeScale(without) * turn * scale;
        break;
    }
    default:
        linear = linear * turn * scale;
    }
    return { { linear.Linear, Global * local.Position }, Turn * turn, child.Scaling };
}
