/*
 * Draws recorded steps of a car into the 3D scene as lines, sprites and shapes. DrawStates finds
 * one step in each of two recordings and passes it to DrawState, which draws the parts switched on
 * in the settings; DrawForcesAndContacts works on the lists of forces, impulses and contacts.
 * Poses come from the recording, but shapes, tuning and the centre of mass come from the car as it
 * is now, so a later change to them shows in old steps, too.
 */
#include "scene/vehicles/debug/car_recording_view.h"

#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/surface_drawing.h"

namespace {

// Indexed by the kind of force; several kinds share a colour. The table needs at least as many
// entries as the Forces setting, whose size is the limit checked before the lookup.
constexpr GmVec4 kForceColors[27] = {
    kBlack,
    kBlack,
    kRed,
    kMagenta,
    kMagenta,
    kGreen,
    kBlue,
    kRed,
    kOrange,
    kOrange,
    kCyan,
    kRed,
    kRed,
    kRed,
    kYellow,
    kWhite,
    kBlack,
    kRed,
    kPink,
    kBlue,
    kGreen,
    kRed,
    kYellow,
    kRed,
    kBlue,
    { 1, 0, 0.5f, 1 },
    { 0.5f, 0, 1, 1 },
};

// Only the first WheelCount entries of the array count. The span points into the list, which must
// outlive it.
template <class T> std::span<const T> ListOf(const SCarDebugStepState::SPerWheel<T>& list)
{
    return std::span(list.Of).first(list.WheelCount);
}

} // namespace

void CCarRecordingView::AddArrow(const GmVec3& from, const GmVec3& way, const GmVec4& color) const
{
    m_Set.Lines0->AddLineDir(from, way, color, m_Settings.HelpersHalfWidth);
}

void CCarRecordingView::AddPoint(const GmVec3& place, const GmVec4& color) const
{
    m_Set.Sprites0->AddSprite({ .Position = place, .Size = 3, .Color = color });
}

void CCarRecordingView::DrawStates(const SCarDebugData& data, u32 stepBeforeCollision, u32 stepAfterCollision) const
{
    // Draws the first entry with this number and stops. If the ring has none, nothing appears.
    const auto draw = [&](const auto& ring, u32 stepNumber, const GmVec4& color) {
        for (const SCarDebugStepState& state : ring.GetEntries())
            if (state.StepNumber == stepNumber) return DrawState(state, color);
    };
    if (m_Settings.DrawBeforeCollisionStates) draw(data.StepStatesBeforeCollisions, stepBeforeCollision, kBlue);
    if (m_Settings.DrawAfterCollisionStates) draw(data.StepStatesAfterCollisions, stepAfterCollision, kMagenta);
}

void CCarRecordingView::DrawState(const SCarDebugStepState& state, const GmVec4& color) const
{
    const SCarViewSettings& s = m_Settings;
    // The centre of mass is in the car's axes; Location puts it into the world.
    const GmVec3 center = GmVec3(m_Car.MassProps.CenterOfMass).MultIso4(state.Location);
    DrawWheelAndSurroundingShapes(state, color);
    if (s.DrawDampers) DrawDampers(state);
    if (s.DrawVehicleVel) AddArrow(center, state.LinearVelocity, kYellow);
    // Scaled to a tenth: an angular velocity of 5 gives a line of length 0.5.
    if (s.DrawVehicleAngularVel) AddArrow(center, state.AngularVelocity * 0.1f, kBlack);
    if (s.DrawAvgGroundNormal && state.GroundContact) {
        AddArrow(center, state.GroundRight, kRed);
        AddArrow(center, state.GroundNormal, kGreen);
        AddArrow(center, state.GroundForward, kBlue);
    }
    if (s.DrawCenterOfMass) AddPoint(center, kRed);
    const auto wheels = ListOf(state.Wheels), orientations = ListOf(state.WheelOrientations);
    for (size_t i = 0; i < wheels.size(); ++i) {
        const GmVec3 place = GmVec3(wheels[i].Transl).MultIso4(state.Location);
        if (s.DrawWheelCenters) AddPoint(place, kGreen);
        // The list of orientations has its own count, which may be lower than that of the wheels.
        if (s.DrawWheelRefs && i < orientations.size())
            m_Set.Lines0->AddAxes({ orientations[i], place }, 1, s.HelpersHalfWidth);
        // Velocities and forces are directions, so Location only turns them; MultIso4 would shift
        // them, too.
        AddArrow(place, GmVec3(state.PointVelocities.Of[i]).MultMat3(state.Location), kOrange);
        AddArrow(place, GmVec3(state.WheelForces.Of[i]).MultMat3(state.Location), kRed);
    }
    if (s.DrawNormalEnv && m_Car.Tuning->NormalEnv) DrawNormalEnv(state, center);
    if (s.DrawVehicleRef) m_Set.Triangles0->AddDirectionMarker(state.Location, { 0.5f, 0.03f, 1 }, kWhite);
}

// The collision shapes are fainter where something hides them.
void CCarRecordingView::DrawWheelAndSurroundingShapes(const SCarDebugStepState& state, GmVec4 color) const
{
    CSceneSurfaceDrawer drawer;
    drawer.HasPalette = false;
    // Each pass sets its own opacity in color, which is why the function takes it by value.
    const auto draw = [&](const GmSurf& surface, const GmIso4& place) {
        color.w = 0.3f;
        drawer.Draw(*m_Set.Triangles1, surface, place, color);
        color.w = 0.6f;
        drawer.Draw(*m_Set.Triangles0, surface, place, color);
    };
    const GmSurfCompound* const shape = m_Car.CollSurf ? m_Car.CollSurf->GetCompound() : nullptr;
    const auto wheels = ListOf(state.Wheels);
    // A negative part index marks a wheel without a shape of its own. The smaller of the recorded
    // and the present wheel count keeps both lists in range.
    if (m_Settings.DrawSurfaceWheels && shape)
        for (size_t i = 0; i < std::min<size_t>(wheels.size(), m_Car.WheelCount); ++i)
            if (const s32 part = m_Car.Wheels[i].ModelWheel->SurfacePartIndex; part >= 0)
                draw(*shape->Parts[size_t(part)].Surf, GmIso4(wheels[i]).MultLeft(state.Location));
    // From here on, the shapes around the car are drawn, not its own body: the zone is asked for
    // what is at the car's box in the recorded place, and the car's own item is passed over.
    if (!m_Settings.DrawSurfaceBody || !m_Car.CollZone || !m_Car.CollSurf) return;
    for (const SHmsCollLeaf* leaf : m_Car.CollZone->QueryBox(m_Car.CollSurf->GetBox(state.Location), {}))
        if (leaf->Item != m_Car.CollItem) draw(*leaf->Surf, leaf->Location);
}

// Marks four heights at each wheel: yellow for the present length of its damper, green for the greatest and red for the
// least length, and black for the height as modelled.
void CCarRecordingView::DrawDampers(const SCarDebugStepState& state) const
{
    const CPlugVehicleCarPhyTuning& tuning = *m_Car.Tuning;
    const auto lengths = ListOf(state.DamperLengths);
    for (size_t i = 0; i < std::min<size_t>(lengths.size(), m_Car.WheelCount); ++i) {
        // A longer damper puts the wheel lower, so lengths are subtracted: with an offset of 0.5,
        // a length of 0.2 marks 0.3 above the modelled centre, and a length of 0.6 marks 0.1 below
        // it.
        const std::pair<float, GmVec4> marks[] = { { tuning.DamperOffset - lengths[i], kYellow },
                                                   { tuning.DamperOffset - tuning.DamperLengthMax, kGreen },
                                                   { tuning.DamperOffset - tuning.DamperLengthMin, kRed },
                                                   { 0, kBlack } };
        for (const auto& [height, color] : marks) {
            // The height is added before the change to world axes, so the marks tilt with the car.
            const GmVec3 place = (m_Car.Wheels[i].ModelWheel->Center + GmVec3{ 0, height, 0 }).MultIso4(state.Location);
            for (const GmVec3& axis : { state.Location.GetAxisX(), state.Location.GetAxisZ() })
                m_Set.Lines0->AddLine(place - axis * 0.1f, place + axis * 0.1f, color, m_Settings.HelpersHalfWidth);
        }
    }
}

void CCarRecordingView::DrawNormalEnv(const SCarDebugStepState& state, const GmVec3& center) const
{
    const CPlugVehicleCarPhyTuning& tuning = *m_Car.Tuning;
    const float x = tuning.BodyNormalEnv_HalfSizeX, z = tuning.BodyNormalEnv_HalfSizeZ;
    // The corners are relative to the centre of mass, so the rectangles take their rotation from
    // Location but their origin from center.
    for (const float y : { tuning.BodyNormalEnv_FlatZoneYMin, tuning.BodyNormalEnv_FlatZoneYMax })
        m_Set.Lines0->AddPolygon(std::array<GmVec3, 4>{ { { -x, y, -z }, { -x, y, z }, { x, y, z }, { x, y, -z } } },
                                 kWhite, { state.Location, center });
    const auto wheels = ListOf(state.Wheels);
    for (size_t i = 0; i < std::min<size_t>(wheels.size(), m_Car.WheelCount); ++i) {
        const SPlugVehicleWheel& wheel = *m_Car.Wheels[i].ModelWheel;
        // With a half width of 0.2 and a coefficient of 0.5, the two circles stand 0.1 to each
        // side of the wheel's middle.
        const GmVec3 aside{ wheel.HalfWidth * tuning.WheelNormalEnv_WidthCoef1, 0, 0 };
        for (const GmVec3& place : { wheels[i].Transl - aside, wheels[i].Transl + aside })
            m_Set.Lines0->AddCircle(kWhite, GmVec3(place).MultIso4(state.Location), state.Location.GetAxisX(),
                                    wheel.Radius, 10);
    }
}

void CCarRecordingView::DrawForcesAndContacts(const SCarDebugData& data, u32 stepNumber) const
{
    const SCarViewSettings& s = m_Settings;
    // Step 0 stands for all recorded steps.
    const auto isShown = [stepNumber](const auto& entry) { return stepNumber == 0 || entry.StepNumber == stepNumber; };
    if (s.DrawForces3d)
        for (const SCarDebugForce& force : data.Forces.GetEntries())
            if (const u32 kind = u32(force.Kind); isShown(force) && kind < s.Forces.size() && s.Forces[kind])
                m_Set.Lines0->AddLineDir(force.Point, force.Force * s.ForceDisplayScale, kForceColors[kind]);
    // Kinds from 3 up share the last colour: kind 5 becomes min(5, 3) = 3, yellow.
    constexpr GmVec4 kImpulseColors[] = { kPink, kGreen, kRed, kYellow };
    if (s.DrawImpulses)
        for (const SCarDebugImpulse& impulse : data.Impulses.GetEntries())
            if (isShown(impulse))
                m_Set.Lines0->AddLineDir(impulse.Point, impulse.Impulse * s.ImpulseDisplayScale,
                                         kImpulseColors[std::min(impulse.Kind, 3u)]);
    DrawContacts(data.Contacts, stepNumber, s.DrawContacts, s.DrawReplacements);
    DrawContacts(data.FilteredContacts, stepNumber, s.DrawFilteredContacts, s.DrawFilteredReplacements);
}

template <class Ring>
void CCarRecordingView::DrawContacts(const Ring& ring, u32 stepNumber, bool hasNormals, bool hasPushes) const
{
    constexpr GmVec4 kOfBody{ 0.5f, 0.5f, 0, 1 };
    u32 number = 0;
    for (const SCarDebugContact& contact : ring.GetEntries()) {
        if (stepNumber != 0 && contact.StepNumber != stepNumber) continue;
        const u32 only = m_Settings.DrawOnlyContact;
        // Counts only contacts that passed the step test, and only while a single one is wanted.
        // With only at 2, contacts 0 and 1 are passed over, the third is drawn and later ones are
        // skipped.
        if (only != SCarViewSettings::kAllContacts && only != number++) continue;
        // A negative Wheel means that the body touched, not a wheel.
        if (hasNormals) AddArrow(contact.Point, contact.Normal, contact.Wheel < 0 ? kOfBody : kYellow);
        if (hasPushes) AddArrow(contact.Point, contact.PushOut, kBlack);
    }
}
