/*
 * Bends the shown mesh of a sail by its bulge, its shiver and the progress of its haul. Each
 * shaper hands a small function to Shape, which runs it over the points of the modelled mesh and
 * writes the results to the shown one, so bends do not add up from frame to frame. The two
 * functions that haul a spinnaker instead blend from the points already shown, so a spinnaker has
 * to be shaped just before them.
 */
#include "scene/vehicles/boats/sail_cloth.h"

#include "scene/vehicles/boats/angles.h"

#include <cmath>

static constexpr float kLeastSize = 1e-5f;

// The least size keeps the shapers from dividing by zero when a mesh is flat. The depth grows with
// the square of the bulge but keeps its sign: -0.5 on a sail 4 long gives -(4 * 4 * 0.25) = -4.
SBoatSailCloth::SBoatSailCloth(const CBoatSail& sail, const CPlugVisual3D& base, const CPlugVisual3D* flat,
                               CPlugVisual3D& shown, float bulge, float shiver, float phase)
    : m_Sail(sail), m_Base(base), m_Flat(flat), m_Shown(shown), m_Bulge(bulge), m_Shiver(shiver), m_Phase(phase),
      m_Min(base.GetBBox().Min()), m_Max(base.GetBBox().Max()),
      m_Size(Max(m_Max - m_Min, { kLeastSize, kLeastSize, kLeastSize })),
      m_Depth(4 * m_Size.z * bulge * bulge * (bulge > 0 ? 1.f : -1.f))
{
}

template <class F> void SBoatSailCloth::Shape(F shape) const
{
    const auto basePositions = m_Base.FindVertexData<GmVec3>(EPlugVertexUsage::Position),
               baseNormals = m_Base.FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    const auto positions = m_Shown.FindVertexData<GmVec3>(EPlugVertexUsage::Position),
               normals = m_Shown.FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    if (!basePositions || !baseNormals || !positions || !normals) return;
    for (u32 i = 0; i < std::min(positions.Count, basePositions.Count); ++i) {
        const SPoint point = shape(SPoint{ basePositions[i], baseNormals[i] }, SPoint{ positions[i], normals[i] }, i);
        positions[i] = point.Pos;
        normals[i] = point.Normal;
    }
    // The box has to follow the new points, because HaulSpinnakerUp reads it after the first pass.
    m_Shown.MarkChanged();
    m_Shown.ComputeBBox();
}

// Normal of a surface bent along z, where `slope` is the fall of x per unit of z. Scaling by
// `side` keeps a vertex facing the way it was modelled.
static GmVec3 NormalOf(float side, float slope)
{
    GmVec3 normal = { side, 0, side * slope };
    normal.Normalize();
    return normal;
}

// Bends a point of a jib. `fromLuff` is its distance from the luff, from 0 to 1.
void SBoatSailCloth::Bend(SPoint& point, float fromLuff) const
{
    constexpr float kFlat = 0.03692604f;
    const float wave = m_Sail.VisualShiverAmplitude * m_Shiver, phase = point.Pos.z + m_Phase, t = fromLuff;
    // Both terms are 0 at the luff, so that edge stays on its stay. The curve dips slightly to the
    // other side, crosses 0 a third of the way back, and reaches 0.48 * m_Depth at t = 1.
    point.Pos.x = std::sin(phase) * t * wave + 0.5f * m_Depth * (t * t * t * t - kFlat * t);
    point.Normal =
        NormalOf(Side(point.Normal.x), ((t * t * t - kFlat) * 2 * m_Depth + std::cos(phase) * wave) / m_Size.z);
}

void SBoatSailCloth::ShapeJib() const
{
    Shape([this](SPoint point, const SPoint&, u32) {
        Bend(point, (m_Max.z - point.Pos.z) / m_Size.z);
        return point;
    });
}

void SBoatSailCloth::ShapeMainSail() const
{
    Shape([this](SPoint point, const SPoint&, u32) {
        // The foot stays straight: depth is 0 there, 55% of m_Depth at a tenth of the height and
        // 98% at half. The wave is strongest at the top of the free edge.
        const float out = (m_Max.z - point.Pos.z) / m_Size.z, up = (point.Pos.y - m_Min.y) / m_Size.y;
        const float depth = (1 - std::exp(-8 * up)) * m_Depth, phase = point.Pos.z + m_Phase;
        const float wave = m_Shiver * up * m_Sail.VisualShiverAmplitude;
        point.Pos.x = std::sin(phase) * wave * out + out * depth * (1 - out);
        point.Normal = NormalOf(Side(point.Normal.x), (depth * (1 - 2 * out) + wave * std::cos(phase)) / m_Size.z);
        return point;
    });
}

// Shapes a jib on its way up or down: it is rolled around its stay, or folded on deck.
void SBoatSailCloth::ShapeHauledJib(float done, bool goesUp) const
{
    // `done` runs from 0 to 1 both ways. With z from -4 to 0, half a haul puts furl at -2: points
    // ahead of it collapse onto the stay, the others slide from -4..-2 to -2..0.
    const float furl = goesUp ? m_Min.z + done * m_Size.z : m_Max.z - done * m_Size.z;
    const float deck = goesUp ? m_Max.y - done * m_Size.y : m_Min.y + done * m_Size.y;
    Shape([&](SPoint point, const SPoint&, u32) {
        GmVec3& pos = point.Pos;
        if (m_Sail.IsReefingGear) {
            if (pos.z > furl) {
                pos.z = m_Max.z;
                return point;
            }
            // Bend takes the phase of its wave from z, so it must run before z is shifted.
            Bend(point, (furl - pos.z) / m_Size.z);
            pos.z -= furl;
        } else if (pos.y >= deck) {
            Bend(point, (m_Max.z - pos.z) / m_Size.z);
            pos.y -= deck;
        } else {
            pos.x = std::sin(12 * (pos.y - m_Min.y) / m_Size.y) * 0.02f * m_Size.y;
            pos.y = m_Sail.VisualHaulDelta + m_Min.y - 0.4f * pos.z;
        }
        return point;
    });
}

// Gives the spinnaker a shape between the flat and the full one. When it shivers, its edge towards the wind falls in.
void SBoatSailCloth::ShapeSpinnaker(float awa) const
{
    if (!m_Flat) return;
    const auto flatPositions = m_Flat->FindVertexData<GmVec3>(EPlugVertexUsage::Position),
               flatNormals = m_Flat->FindVertexData<GmVec3>(EPlugVertexUsage::Normal);
    if (!flatNormals || flatPositions.Count < m_Base.GetVertexCount()) return;
    const float full = std::fabs(m_Bulge), side = WrapRealToRange(awa, -kPi, kPi) >= 0 ? 1.f : -1.f;
    // With x from -5 to 5 and a shiver of 0.3, front is -2 for wind angles from 0 up. The edge at
    // -5 then gets fallen = 0.3 at middle height and moves 15% of the way to the centre.
    const float front = side > 0 ? m_Min.x + m_Shiver * m_Size.x : m_Max.x - m_Shiver * m_Size.x;
    const GmVec3 center = (m_Min + m_Max) * 0.5f;
    Shape([&](const SPoint& base, const SPoint&, u32 i) {
        const GmVec3& flat = flatPositions[i];
        const float height = (flat.y - center.y) / (m_Size.y / 2);
        const float fallen = std::max((front - flat.x) * side / m_Size.x, 0.f) * (1 - height * height);
        SPoint point = { flat + (base.Pos - flat) * full, flatNormals[i] + (base.Normal - flatNormals[i]) * full };
        point.Pos.x += fallen * (center.x - point.Pos.x) / 2;
        point.Pos.z += m_Sail.VisualShiverAmplitude * fallen * std::sin(flat.x + m_Phase) * 0.1f * m_Size.x;
        return point;
    });
}

void SBoatSailCloth::ShapeAsymmetricSpinnaker(float aws, float awa, const GmMat3& sailRotation) const
{
    // The transposed rotation brings the wind into the sail's space. Scaling y and z before
    // Normalize changes only the direction; the length comes from the wind's strength, which
    // counts between 3 and 6 knots.
    GmVec3 wind = GmVec3{ std::sin(-awa), 0, std::cos(-awa) }.MultMat3Transposed(sailRotation);
    wind.y /= 2;
    wind.z *= 0.5f / std::max(m_Sail.BulgeSpeed, kLeastSize);
    wind.Normalize();
    wind *= m_Sail.BulgeIntens * ClampReal(float(aws * kKnotsPerMps), 3, 6) / 6;
    Shape([&](SPoint point, const SPoint&, u32) {
        const float phase = m_Phase + 7 * point.Pos.z / m_Size.z, x = point.Pos.x;
        const GmVec3 pull = wind + GmVec3{ 0.33f * std::cos(phase), 0, 0.033f * std::sin(phase) } * m_Shiver;
        point.Pos = GmVec3{ 0, point.Pos.y, point.Pos.z } + pull * x;
        return point;
    });
}

// The spinnaker leaves its bag as a bundle, and opens once it is up.
void SBoatSailCloth::HaulSpinnakerUp(float done) const
{
    // The first 90% of the haul raises the bundle, the rest opens it. At 0.45 the bundle has half
    // its height; at 0.95 opened is 0.5, which mixes in a quarter of the full shape.
    const float risen = std::min(done / 0.9f, 1.f), opened = std::max((done - 0.9f) / 0.100000024f, 0.f);
    const float bottom = m_Shown.GetBBox().Min().y, height = std::max(2 * m_Shown.GetBBox().HalfDiag.y, kLeastSize);
    Shape([&](const SPoint& base, SPoint point, u32) {
        const auto& [x, y, z] = base.Pos;
        const float up = (y - bottom) / height;
        const float width = 0.05f + 0.1f * ClampReal(10 * std::pow((1 - up) * opened, 4.f), 0, 1);
        const float twist = width * m_Sail.VisualShiverAmplitude * std::sin(15 * y / height + m_Phase);
        const GmVec3 bundle = { width * x - twist, bottom + up * risen * height, twist + width * z };
        point.Pos = bundle + (point.Pos - bundle) * (opened * opened);
        return point;
    });
}

void SBoatSailCloth::HaulSpinnakerDown(float done) const
{
    // The small exponent gathers the sail early: after a tenth of the haul, points are already
    // half way to their target.
    const float deck = m_Min.y + done * m_Size.y, gathered = std::pow(done, 0.3f);
    Shape([&](const SPoint& base, SPoint point, u32) {
        const float down = (m_Max.y - base.Pos.y) / m_Size.y, above = (base.Pos.y - deck) / m_Size.y;
        GmVec3 target = { 0, m_Sail.VisualHaulDelta + m_Min.y, std::sin(4 * down) * 0.05f * m_Size.y };
        if (above > 0) {
            const float wave = 2 * std::sin(base.Pos.y + m_Phase) * m_Sail.VisualShiverAmplitude * 0.63f *
                               std::atan(8 * down) * (1 - above);
            target = { wave + point.Pos.x * above, base.Pos.y + m_Min.y - deck,
                       base.Pos.z + above * (point.Pos.z - base.Pos.z) + wave };
        }
        point.Pos += (target - point.Pos) * gathered;
        return point;
    });
}
