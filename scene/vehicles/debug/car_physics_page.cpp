/*
 * Draws a page of driving data over the picture, from the car's present state and its DebugData.
 * Draw hands the work to helpers for graphs, dials, text and wheel sketches; the graph samples are
 * what the page keeps between calls. The panels share one grid of cells: columns 0 to 3 hold the
 * wheel graphs, 4 and 5 the car graphs, and 6 the dials. PrintRecording stands apart and prints
 * the recorded state of one chosen step.
 */
#include "scene/vehicles/debug/car_physics_page.h"

#include "core/text/format.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "scene/helpers/colors.h"

namespace {

constexpr float kSmallText = 0.025f;

float ToDegrees(float angle) { return angle * 180 / kPi; }

// An id beyond the table gives an empty text instead of a read past its end.
const char* GetSurfaceName(u8 id) { return id < kSurfaceNames.size() ? kSurfaceNames.begin()[id] : ""; }

// Returns how fast the wheel slides sideways.
float GetLateralSpeed(const CSceneVehicleCarPhy& car, const SCarPhyWheel& wheel)
{
    // PointVelocity is in the axes of the car and WorldLateral in those of the world, so the first
    // is converted before the product. The sign tells the side.
    return Dot(car.ToWorld(wheel.PointVelocity), wheel.WorldLateral);
}

CSceneDebugPanel MakePanel(const SSceneHelperDrawSet& set)
{
    CSceneDebugPanel panel(set);
    panel.CellWidth = 0.2f;
    panel.CellHeight = 0.15f;
    return panel;
}

// Draws a square with a title, a text, and lines from its middle.
void DrawDial(const char16_t* name, const char* text, u32 row, std::span<const std::pair<GmVec2, GmVec4>> hands,
              const SSceneHelperDrawSet& set)
{
    CSceneDebugPanel panel = MakePanel(set);
    panel.Layout({ 6, row });
    panel.DrawBackground();
    panel.DrawTitle(name);
    // Hands are in fractions of the panel and start at its middle, so a length of 0.5 reaches the
    // edge.
    for (const auto& [way, color] : hands)
        set.Lines1->AddLine(panel.MapToPanel(0.5f, 0.5f), panel.MapToPanel(0.5f + way.x, 0.5f + way.y), color);
    set.DrawText(WidenLatin1(text), { panel.X1, panel.Y0 + kSmallText, 0 }, { .TextHeight = 0.02f });
}

void DrawDials(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set)
{
    // 30 degrees in radians. An angle of this size gives -0.5, a line from the middle to the edge;
    // half of it gives -0.25.
    constexpr float kFullSteer = 0.5235988f;
    const SCarDebugData& data = *car.DebugData;
    const auto aside = [](float angle) { return GmVec2{ -angle / kFullSteer / 2, 0 }; };
    // Gas and brake go opposite ways along y. Pink is the angle that the input asks for and yellow
    // the present one, so the two lines part where they differ.
    const std::pair<GmVec2, GmVec4> inputs[] = { { { 0, data.SmoothGas / 2 }, kGreen },
                                                 { { 0, -data.SmoothBrake / 2 }, kRed },
                                                 { aside(car.Inputs->Steer * data.InputSteerAngleMax), kPink },
                                                 { aside(data.SteerAngle), kYellow } };
    DrawDial(u"Inputs", Format("SteerAngle : %f", double(ToDegrees(data.SteerAngle))).c_str(), 0, inputs, set);
    const std::pair<GmVec2, GmVec4> slip[] = { { { std::sin(data.SlipAngle) / 2, std::cos(data.SlipAngle) / 2 },
                                                 kGreen } };
    DrawDial(u"SlipAngle", Format("SlipAngle : %f", double(ToDegrees(data.SlipAngle))).c_str(), 1, slip, set);
}

// Draws the wheels as seen from above. Two lines at each wheel show what `get` returns for it: x as a line to the side,
// y as a line ahead.
template <class F>
void DrawWheels(const CSceneVehicleCarPhy& car, float y, const SSceneHelperDrawSet& set, const F& get)
{
    // Maps x and z of the car to x and y of the picture. A value of 10 becomes a line of 10 *
    // 0.016 = 0.16.
    constexpr float kScale = 0.08f, kValueScale = 0.2f * kScale;
    for (u32 i = 0; i < car.WheelCount; ++i) {
        const SCarPhyWheel& wheel = car.Wheels[i];
        const GmVec3& at = wheel.ModelWheel->Center;
        const GmVec3 place{ -0.8f + at.x * kScale, y + at.z * kScale, 0.5f };
        const GmVec4& color = wheel.IsSlipping ? kRed : kGreen;
        set.Lines1->AddCircle(color, place, { 0, 0, 1 }, 0.5f * kScale, 10);
        if (wheel.HasContact) set.Lines1->AddCircle(kWhite, place, { 0, 0, 1 }, 0.05f * kScale, 4);
        const GmVec2 values = get(wheel);
        set.Lines1->AddLineDir(place, { values.x * kValueScale, 0, 0 }, kYellow);
        set.Lines1->AddLineDir(place, { 0, values.y * kValueScale, 0 }, kPink);
    }
}

void PrintValues(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set)
{
    const SCarDebugData& data = *car.DebugData;
    const CPlugVehicleCarPhyTuning& tuning = *car.Tuning;
    CSceneDebugTextCursor cursor({ -0.7f, 0.8f }, set, { .TextHeight = kSmallText });
    cursor.PrintId(nullptr, tuning.Id);
    cursor.Print(car.IsDrifting ? "Drifting" : "Normal");
    // The blank keeps a line in place when no wheel slips, so the lines below do not jump.
    cursor.Print(car.AnySlipping ? "$f00Slipping" : " ");
    cursor.PrintFloat(car.WantsReverseGearSmoothed >= 0.9f ? "$f00WantsReverseGear" : "WantsReverseGear",
                      car.WantsReverseGearSmoothed);
    cursor.PrintInt("CurGear", car.CurGear);
    const auto printAxes = [&](const char* name, const GmVec3& v) {
        for (u32 axis = 0; axis < 3; ++axis) cursor.PrintFloat(Format("%s.%c", name, "xyz"[axis]).c_str(), v[axis]);
    };
    printAxes("LocalVel", data.LocalVel);
    printAxes("LocalAngularVel", data.LocalAngularVel);
    const GmVec3& velocity = car.Body->LinearVelocity;
    cursor.PrintFloat("WorldVel.y", SpeedToKmh(velocity.y));
    cursor.Print(GetSurfaceName(car.Wheels[0].SurfaceMaterial));
    cursor.PrintFloat("Grip", data.Grip);
    cursor.PrintFloat("AccelCoef", data.AccelCoef);
    cursor.PrintFloat("BrakeCoef", data.BrakeCoef);
    cursor.PrintFloat("MaxSpeed", SpeedToKmh(tuning.MaxSpeed * data.MaxSpeedCoef));
    constexpr const char* kRpmModes[] = { "TakeOff1", "TakeOff2", "ChangeGear", "Normal", "TakeOffRear", "Burnout" };
    // The mode is the index, so the names must stand in the order of its values, one for each.
    cursor.PrintString("RpmUpdtMode", kRpmModes[car.RpmUpdtMode]);
    cursor.PrintInt("EngineRpm", s32(car.CurRPM));
    cursor.PrintInt("ClutchRpm", s32(data.ClutchRpm));
    // The division comes before the cast to s32, so that long gaps still fit. A difference of
    // 2,500,000 prints as 2.
    cursor.PrintInt("GroundContactDt", s32((data.Now - car.LastGroundContactTime) / 1'000'000));
    cursor.PrintInt("GroundContact3WheelsDt", s32((data.Now - car.Last3WheelsContactTime) / 1'000'000));
    for (u32 i = 0; i < car.WheelCount; ++i)
        cursor.Print(
            Format("Damper %d:%f / %f", s32(i), double(car.Wheels[i].DamperLength), double(tuning.DamperLengthRest)));
    cursor.PrintFloat("DamperReleaseCoef", data.DamperReleaseCoef);
    cursor.PrintFloat("AerialForceCoef", data.AerialForceCoef);
    constexpr float kMoving = 2;
    // A copy, because velocity refers to the body itself and must stay as it is. The label turns
    // red without a direction or at a speed of 2 or less.
    GmVec3 direction = velocity;
    const bool hasDirection = direction.Normalize() && Length(velocity) > kMoving;
    cursor.PrintVec3(hasDirection ? "WorldVelNorm" : "$f00WorldVelNorm", direction);
    cursor.PrintFloat("HorizontalVel", SpeedToKmh(Length({ data.LocalVel.x, 0, data.LocalVel.z })));
    cursor.PrintFloat("GlideAngle", data.GlideAngle);
}

} // namespace

// DebugData and Tuning must be set before the call. The graphs take one sample per call, but none
// while isPaused is true or Draw2dCurves is off.
void CCarPhysicsPage::Draw(CSceneVehicleCarPhy& car, const SCarViewSettings& settings, const SSceneHelperDrawSet& set,
                           bool isPaused)
{
    SCarDebugData& data = *car.DebugData;
    CSceneDebugTextCursor alarms({ 0, 0.8f }, set);
    if (data.FrictionFlag) alarms.Print("FRICTION");
    // Reading the flag also clears it, so the alarm shows for one call each time it is raised.
    // FrictionFlag is left as it is here.
    if (std::exchange(data.DangerZoneStopFlag, 0)) alarms.Print("DANGER ZONE STOP");
    if (settings.Draw2dCurves) {
        DrawWheelGraphs(car, set, isPaused);
        DrawGraphs(car, set, isPaused);
    }
    if (settings.DrawInputs) DrawDials(car, set);
    PrintValues(car, set);
    DrawWheels(car, -0.7f, set, [](const auto& wheel) { return GmVec2{ wheel.LateralForce, wheel.BrakeForce }; });
    DrawWheels(car, -0.2f, set, [&](const auto& wheel) {
        return GmVec2{ GetLateralSpeed(car, wheel), wheel.ForwardSpeed };
    });
}

// While paused, it draws the stored samples and ignores value; otherwise it adds value first. The
// caller must pass the same samples for the same quantity in each frame.
static void DrawOne(CSceneDebugPanel& panel, SSceneDebugGraphSamples& samples, float value,
                    const CSceneDebugPanel::SPlace& place, const CSceneDebugPanel::SGraph& graph, bool isPaused)
{
    isPaused ? panel.DrawGraph(samples, place, graph) : panel.AddSampleAndDraw(samples, value, place, graph);
}

// Gives each wheel a column and each quantity a row. m_WheelGraphs has room for four wheels, so
// WheelCount must not exceed 4.
void CCarPhysicsPage::DrawWheelGraphs(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set, bool isPaused)
{
    // The order is that of car.Wheels: around the car, with the right rear wheel before the left.
    constexpr const char* kNames[] = { "FL", "FR", "RR", "RL" };
    constexpr const char16_t* kTitles[] = { u"LateForces", u"Absorbers", u"WheelVelY", u"BrakeForces",
                                            u"LateralSpeeds" };
    CSceneDebugPanel panel = MakePanel(set);
    for (u32 row = 0; row < std::size(kTitles); ++row) {
        panel.Layout({ 0, row, 4 });
        panel.DrawTitle(kTitles[row]);
    }
    for (u32 i = 0; i < car.WheelCount; ++i) {
        const SCarPhyWheel& wheel = car.Wheels[i];
        // An entry is one curve, not one row. Row 1 holds two: contact as a low step at 0.1 of its
        // range, then the damper force, without a background that would cover the first curve.
        const struct {
            u32 Row;
            float Value, Min, Max;
            bool DrawsBackground = true;
        } graphs[] = {
            { 0, wheel.LateralForce, 0, 40 },
            { 1, wheel.HasContact ? 0.1f : 0, 0, 1 },
            { 1, wheel.DamperForce, 0, 30, false },
            { 2, car.Body->GetLocalPointVelocity(wheel.ModelWheel->Center).y, -10, 10 },
            { 3, std::fabs(wheel.BrakeForce), 0, 80 },
            { 4, std::fabs(GetLateralSpeed(car, wheel)), -10, 10 },
        };
        // Samples are stored by entry k, so the six entries fill the six arrays of m_WheelGraphs;
        // another entry needs a larger member.
        for (size_t k = 0; k < std::size(graphs); ++k)
            DrawOne(panel, m_WheelGraphs[k][i], graphs[k].Value, { i, graphs[k].Row },
                    { kNames[i], kWhite, graphs[k].Min, graphs[k].Max, graphs[k].DrawsBackground }, isPaused);
        panel.Layout({ i, 0 });
        const std::string ground =
            std::string(wheel.IsSlipping ? "$f00S" : "$fffN ") + GetSurfaceName(wheel.SurfaceMaterial);
        set.DrawText(WidenLatin1(ground), { panel.X1, panel.Y0 + 0.05f, 0 }, { .TextHeight = 0.02f });
    }
}

void CCarPhysicsPage::DrawGraphs(const CSceneVehicleCarPhy& car, const SSceneHelperDrawSet& set, bool isPaused)
{
    const SCarDebugData& data = *car.DebugData;
    // Steering wheels count as front and the others as back. If every wheel steers, back stays 0.
    float front = 0, back = 0;
    for (u32 i = 0; i < car.WheelCount; ++i)
        (car.Wheels[i].ModelWheel->WheelIsSteering ? front : back) += car.Wheels[i].LateralForce;
    const float speed = car.Body->GetLocalLinearVelocity().z;
    // An entry without a title must follow the one whose cell it shares; the spaces in its name
    // move its label clear of the first one. InputSteerAngleMax turns from white to magenta while
    // a wheel slips.
    const struct {
        const char16_t* Title; // null: the value is drawn into the graph of the entry before
        float Value, Min, Max;
        const char* Name = nullptr;
        GmVec4 Color = kWhite;
    } graphs[] = {
        { u"AngularSpeed", std::fabs(data.LocalAngularVel.y), 0, 10 },
        { u"AccelForce", data.AccelForce, 0, 30 },
        { u"TurboForce", data.TurboForce, 0, 150 },
        { u"Adherence", data.AdherenceBase, 0, 1, "base" },
        { nullptr, car.Adherence, 0, 1, "      slope", kYellow },
        { u"DragForce", data.DragForce, 0, 40 },
        { u"AerialForce", data.AerialForce, -5, 20 },
        { u"AerialMoveSpeed", data.AerialMoveSpeed, 0, 20 },
        { u"SteerAngle", ToDegrees(data.SteerAngle), -30, 30 },
        { u"SlippingBackCoef", data.SlippingBackCoef, 0, 1 },
        { u"InputSteerAngleMax", data.InputSteerAngleMax, 0, 1, nullptr, { 1, car.AnySlipping ? 0.f : 1.f, 1, 1 } },
        { u"LateralForces", front, -20, 20, "Front" },
        { nullptr, back, -20, 20, "         Back", kYellow },
        { u"Speed", speed, -50, 50 },
        { u"Rpm", car.CurRPM, 2000, 10000, "EngineRpm" },
        { nullptr, data.ClutchRpm, 2000, 10000, "                  ClutchRpm", kYellow },
    };
    // Samples are stored by entry and not by cell. The 16 entries here fit the 18 places of
    // m_Graphs.
    static_assert(std::size(graphs) <= std::tuple_size_v<decltype(m_Graphs)>);
    constexpr u32 kRows = 8;
    CSceneDebugPanel panel = MakePanel(set);
    u32 cell = 0;
    for (size_t i = 0; i < std::size(graphs); ++i) {
        const auto& [title, value, min, max, name, color] = graphs[i];
        // Only a titled entry opens a new cell: Adherence is in cell 3, the slope stays there, and
        // DragForce gets cell 4. Cell 8 goes to column 4 + 8 / 8 = 5, row 8 % 8 = 0.
        if (title && i > 0) ++cell;
        const CSceneDebugPanel::SPlace place{ 4 + cell / kRows, cell % kRows };
        DrawOne(panel, m_Graphs[i], value, place, { name, color, min, max, title != nullptr }, isPaused);
        // Needs no Layout, since DrawOne has just moved the panel to this cell.
        if (title) panel.DrawTitle(title);
    }
}

void CCarPhysicsPage::PrintRecording(const SCarDebugData& data, u32 stepNumber, GmVec2 position,
                                     const SSceneHelperDrawSet& set)
{
    // Only the first Count entries have been filled, so the search stops there. A step that is not
    // among them prints nothing.
    const auto states = std::span(data.StepStatesAfterCollisions.Entries).first(data.StepStatesAfterCollisions.Count);
    const auto found = std::ranges::find(states, stepNumber, &SCarDebugStepState::StepNumber);
    if (found == states.end()) return;
    CSceneDebugTextCursor cursor(position, set, { .TextHeight = kSmallText });
    cursor.PrintVec3("Vel", found->LinearVelocity);
    cursor.PrintFloat("VelLen", Length(found->LinearVelocity));
    cursor.PrintInt("GroundContact", s32(found->GroundContact));
    cursor.PrintFloat("Acc", found->Acc);
    cursor.PrintFloat("InputAccel", found->InputAccel);
    cursor.PrintFloat("AccelBase", found->AccelBase);
    cursor.PrintFloat("ClutchCoef2", found->ClutchCoef2);
    cursor.PrintInt("cRecentDrivingWheelGroundContact", s32(found->cRecentDrivingWheelGroundContact));
}
