/*
 * Prints the physics state of one character as text and draws graphs and small panels beside it.
 * Draw first handles the collision boxes, then prints a header, picks the record at CharPhyIndex
 * and passes it to PrintState and DrawGraphs. The page, the index and the switches are members
 * that tools reach by name through the class table, so their values can change between two draws.
 * The graph samples are kept from one draw to the next, while the text is built anew from the
 * manager and the record.
 */
#include "scene/characters/helper_mgr_char_phy.h"

#include "core/text/format.h"
#include "hms/physics/coll_zone.h"
#include "plug/character/char_phy_material.h"
#include "plug/character/char_phy_model.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/physics/surface_id.h"
#include "scene/helpers/colors.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"

// clang-format off
#define SWITCH_ROW(name, value) FIELD_AS(name, Switches.name),
// SWITCH_ROW makes one row for each entry of CHAR_PHY_SWITCHES, and the same list makes the fields
// and their off values. A new switch therefore needs only one new entry there. The rows are found
// by name, so renaming one breaks the callers that use that name.
MW_CLASS_TABLE(CSceneHelperMgrCharPhy) = {
    .ClassId = 0x0A01B000,
    .Factory = MwNew<CSceneHelperMgrCharPhy>,
    .Members = {
        FIELD(AllCharPhys),
        FIELD(CharPhyIndex),
        ACTION(NextPreset),
        FIELD(LastSimulationFrame),
        FIELD(SimulationFrame),
        FIELD(iSlideMoveStep),
        ACTION(DisableAll),
        FIELD(Preset),
        CHAR_PHY_SWITCHES(SWITCH_ROW)
        FIELD_AS(HelpersHalfWidth, Switches.HelpersHalfWidth),
        FIELD_AS(HelpersDisplayScale, Switches.HelpersDisplayScale),
    },
};
// clang-format on

static float ToKmh(float x, float y = 0, float z = 0) { return Length({ x, y, z }) * 3.6f; }

// Draw follows both pointers without testing them, so it may run only where this returns true.
bool CSceneHelperMgrCharPhy::CanShow(const CScene& scene) const { return scene.ScenePhy && scene.ScenePhy->MgrCharPhy; }

void CSceneHelperMgrCharPhy::DisableAll()
{
    Preset = None;
    // Builds a whole new set in which each listed switch is false, and carries the two sizes over
    // from the old one. The macro ends in a comma, so the next designator can follow it directly.
    // With Helpers2d off, Draw then prints nothing at all.
    Switches = { CHAR_PHY_SWITCHES(CHAR_PHY_SWITCH_OFF).HelpersHalfWidth = Switches.HelpersHalfWidth,
                 .HelpersDisplayScale = Switches.HelpersDisplayScale };
}

// Draws the boxes of the collision items around a character.
static void DrawCollisions(const CHmsCollZone& zone, const SCharPhyRecord& record, CPlugVisualIndexedLines& lines)
{
    const GmBoxAligned around = { record.State.Pos + GmVec3{ 0, 1, 0 }, { 1, 1, 1 } };
    for (const SHmsCollLeaf* leaf : zone.QueryBox(around, {})) lines.AddAlignedBox(leaf->Box, {}, { 1, 0.5f, 1, 0.2f });
}

void CSceneHelperMgrCharPhy::Draw(CScene& scene, const SSceneHelperDrawSet& overlay, const SSceneHelperDrawSet& inScene)
{
    // Indexed by Preset, so the order must match EPage. Preset can also be set by name to a value
    // past the last page, hence the range test where it is printed.
    constexpr const char* kPages[] = {
        "None", "MoveShapeVel", "MoveShapePens", "MoveShapeClips", "HitShape", "Prediction", ""
    };
    const CSceneMgrCharPhy& manager = *scene.ScenePhy->MgrCharPhy;
    const CHmsCollZone* const zone = scene.ScenePhy->MgrCollision.Get();
    // Comes before the test of Helpers2d, so the boxes can be shown without the text. The
    // collision manager may be absent, and then no boxes are drawn.
    if (Preset == HitShapes && Switches.Helpers3d && zone)
        for (const auto& record : manager.GetRecords()) DrawCollisions(*zone, *record, *inScene.Lines0);
    if (!Switches.Helpers2d || Preset == Prediction || Preset == HitItem) return;

    CSceneDebugTextCursor cursor({ -0.6f, 0.9f }, overlay, { .TextHeight = 0.025f });
    cursor.PrintString("Preset", Preset < kPageCount ? kPages[Preset] : "");
    cursor.PrintString("ServerBuildversion", manager.ServerVersionBuild);
    // The header stays visible while there is nothing to list. The index is compared with the
    // current number of records, so with no records even index 0 stops here.
    if (scene.GetPeriod() == 0 || CharPhyIndex >= manager.GetRecords().size()) return;
    const SCharPhyRecord& record = *manager.GetRecords()[CharPhyIndex];
    PrintState(manager, record, cursor);
    DrawGraphs(manager, record, overlay);
}

static void PrintPower(CSceneDebugTextCursor& cursor, const char* name, u32 end, u32 now)
{
    // Both values are times in milliseconds. An end of 3500 at time 1000 prints 2.5 seconds left.
    // A power that has ended leaves an empty line, so the rows below keep their places.
    end > now ? cursor.Print(Format("%s:%3.1f", name, double(end - now) * 0.001)) : cursor.NewLine();
}

void CSceneHelperMgrCharPhy::PrintState(const CSceneMgrCharPhy& manager, const SCharPhyRecord& record,
                                        CSceneDebugTextCursor& cursor) const
{
    const SCharPhyState& state = record.State;
    const SCharPhyInput& input = record.Input;
    // An index out of range gives no preset, and the model and material rows below then fall back
    // to empty or zero values.
    const SCharPhyPreset* const preset =
        record.PresetIndex < manager.Presets.size() ? &manager.Presets[record.PresetIndex] : nullptr;
    const u32 count = u32(manager.GetRecords().size()), poolSize = CSceneMgrCharPhy::kMaxRecords;
    // The manager holds its records through pointers, so each one is counted with the size of its
    // pointer.
    constexpr u32 kRecordSize = sizeof(SCharPhyRecord) + sizeof(void*);
    cursor.Print(Format("Char Mem %u / %u ", count * kRecordSize, poolSize * kRecordSize));
    cursor.Print(Format("CharPhy Size = %u, (%u/%u)\r\n", u32(sizeof(SCharPhyState)), count, poolSize));
    cursor.PrintInt("Time", s32(manager.SimTime));

    cursor.Print("$0f0State");
    cursor.PrintId("Model", preset && preset->Model ? preset->Model->ModelId : CMwId());
    cursor.PrintString("State", GetCharPhyStateName(state.State));
    cursor.PrintFloat("WorldVel.y", state.WorldVel.y * 3.6f);
    // Leaves out the vertical part: a velocity of 3 in x and 4 in z prints 18 km/h, whatever y is.
    cursor.PrintFloat("WorldVel.xz", ToKmh(state.WorldVel.x, 0, state.WorldVel.z));
    cursor.PrintFloat("WorldVel.Length", Length(state.WorldVel) * 3.6f);
    cursor.PrintFloat("AirControlVel.xz", ToKmh(state.AirControlVel.x, 0, state.AirControlVel.z));
    cursor.PrintInt("JumpChain", state.JumpChain);
    cursor.PrintBool("Rushing", state.StateFlags & SCharPhyState::kRushing);
    cursor.PrintBool("Attractor", state.StateFlags & SCharPhyState::kAttractor);
    cursor.PrintFloat("AttractorRestLen", state.AttractorRestLen);
    cursor.PrintBool("Underground", state.StateFlags & SCharPhyState::kUnderground);
    cursor.PrintFloat("Pos.x", state.Pos.x);
    cursor.PrintFloat("Pos.y", state.Pos.y);
    cursor.PrintFloat("Pos.z", state.Pos.z);
    cursor.PrintInt("Stamina", state.Stamina);
    cursor.PrintFloat("WalkSpeed", Length(state.WorldVel) * 3.6f);
    cursor.PrintFloat("CrouchCoef", state.CrouchCoef);

    const u8 ground = record.GroundMaterialId;
    // The material needs a preset as well as an id within its table. The surface name below needs
    // only the id, which is tested against the size of the name list.
    const CPlugCharPhyMaterial* const material =
        preset && ground < SCharPhyPreset::kMaterialCount ? preset->MaterialsById[ground].Get() : nullptr;
    if (ground < kSurfaceNames.size())
        cursor.PrintString("GroundMaterialId", kSurfaceNames.begin()[ground]);
    else
        cursor.Print("No Ground");
    cursor.PrintFloat("  SpeedCoef", material ? material->MoveSpeedCoef : 0);
    cursor.PrintFloat("  Blast", material ? material->Blast : 0);

    // The ends of the powers are compared with the time of the simulation, not with that of the
    // scene.
    PrintPower(cursor, "Turbo", state.Turbo, manager.SimTime);
    cursor.PrintFloat("TurboVal", state.TurboVal);
    PrintPower(cursor, "SpeedUp", state.SpeedUp, manager.SimTime);
    cursor.PrintFloat("SpeedUpCoef", state.SpeedUpCoef);
    PrintPower(cursor, "FreeWheeling", state.FreeWheeling, manager.SimTime);
    cursor.PrintInt("StaminaLevel", state.StaminaLevel);
    cursor.PrintInt("DiscontinuityCount", state.DiscontinuityCount);
    cursor.PrintInt("StateStartTime", s32(state.StateStartTime));

    cursor.NewLine();
    cursor.Print("$0f0Inputs");
    // Angles are kept in radians and shown in degrees, so an angle of kPi / 2 prints 90.
    cursor.PrintFloat("Yaw", input.Yaw * 180 / kPi);
    cursor.PrintFloat("Pitch", input.Pitch * 180 / kPi);
    cursor.PrintFloat("Walk", input.Walk);
    cursor.PrintFloat("Strafe", input.Strafe);
    constexpr std::pair<const char*, u32> kFlags[] = {
        { "Jump", SCharPhyInput::kJump },
        { "Run", SCharPhyInput::kRun },
        { "Crouch", SCharPhyInput::kCrouch },
        { "Fly", SCharPhyInput::kFly },
        { "Attractor", SCharPhyInput::kAttractor },
        { "Slide", SCharPhyInput::kSlide },
        { "Gliding", SCharPhyInput::kGliding },
        { "BackFlip", SCharPhyInput::kBackFlip },
        { "FrontFlip", SCharPhyInput::kFrontFlip },
        { "Dash", SCharPhyInput::kDash },
        { "NoPlayerCollision", SCharPhyInput::kNoPlayerCollision },
    };
    for (const auto& [name, flag] : kFlags) cursor.PrintBool(name, input.Flags & flag);
    cursor.PrintFloat("ImmersionDepth", record.ImmersionDepth);
}

// Adds one sample to each graph per call, so the graphs advance with the draws and not with the
// simulation steps.
void CSceneHelperMgrCharPhy::DrawGraphs(const CSceneMgrCharPhy& manager, const SCharPhyRecord& record,
                                        const SSceneHelperDrawSet& set)
{
    const SCharPhyState& state = record.State;
    const CPlugCharPhyModel* const model =
        record.PresetIndex < manager.Presets.size() ? manager.Presets[record.PresetIndex].Model.Get() : nullptr;
    CSceneDebugPanel panel(set);
    panel.CellWidth = panel.CellHeight = 0.3f;
    // The position in this table picks the sample buffer in m_Graphs, so both need the same
    // length. Row picks the cell. A filtered input shares the row of its raw input, so the two
    // curves can be compared in one cell.
    const struct {
        float Value;
        u32 Row;
        CSceneDebugPanel::SGraph Graph;
    } graphs[] = {
        { ToKmh(state.WorldVel.x, 0, state.WorldVel.z), 0, { "HSpeed", kWhite, 0, 100 } },
        { state.WorldVel.y * 3.6f, 1, { "VSpeed", kWhite, -100, 100 } },
        { state.Pos.y, 2, { "VPos", kWhite, -10, 50 } },
        { record.Input.Walk, 3, { "Walk", kYellow, -1.1f, 1.1f } },
        { record.FilteredWalk, 3, { nullptr, { 0, 0, 1, 1 }, -1.1f, 1.1f, false } },
        { record.Input.Strafe, 4, { "Strafe", kYellow, -1.1f, 1.1f } },
        { record.FilteredStrafe, 4, { nullptr, { 1, 0.5f, 1, 1 }, -1.1f, 1.1f, false } },
        { state.MicroStamina, 5, { "MicroStamina", kWhite, -0.1f, 1.1f } },
        { model ? EvaluateCurve(model->WalkAccelCoefFromMicroStamina, state.MicroStamina) : 0,
          6,
          { "MicroStaminaAccelCoef", kWhite, -0.1f, 1 } },
    };
    // Five rows fill a column: row 6 lands in column 1, row 1.
    for (size_t i = 0; i < std::size(graphs); ++i)
        panel.AddSampleAndDraw(m_Graphs[i], graphs[i].Value, { graphs[i].Row / 5, graphs[i].Row % 5 }, graphs[i].Graph);

    // Selects the cell that MapToPanel refers to, so it has to run before the lines of that cell.
    // Column 2 is free because the graphs fill only columns 0 and 1.
    const auto draw = [&](const char16_t* name, u32 row) {
        panel.Layout({ 2, row });
        panel.DrawBackground();
        panel.DrawTitle(name);
    };
    // Draws from the middle of the cell. Offsets are fractions of the cell, so 0.5 reaches its
    // edge.
    const auto line = [&](float u, float v, const GmVec4& color) {
        set.Lines1->AddLine(panel.MapToPanel(0.5f, 0.5f), panel.MapToPanel(0.5f + u, 0.5f + v), color);
    };
    if (Switches.Inputs) {
        draw(u"Inputs", 0);
        line(0, record.Input.Walk * 0.5f, { 0, 1, 0, 1 });
        line(record.Input.Strafe * 0.5f, 0, { 1, 0, 0, 1 });
    }
    if (Switches.AirControlVel && model) {
        draw(u"AirControl", 1);
        const CCurveRef& curve = model->AirControlAccelFromAirControlSpeed;
        // The last key of the curve sets the scale. A key at 36 km/h gives 10 m/s and a scale of
        // 0.05, so that speed reaches the edge. Without keys the lower limit of 1 avoids a
        // division by zero.
        const float last = curve && curve->GetKeyCount() ? curve->Track.Keys.back().Time / 3.6f : 0;
        const float scale = 0.5f / std::max(last, 1.f);
        line(state.AirControlVel.x * scale, state.AirControlVel.z * scale, kWhite);
    }
    if (!Switches.WishMoveHistory || !model) return;
    draw(u"WishMoveHistory", 2);
    const auto& wishes = record.WishMoveHistory;
    // Shows no more wishes than have been recorded, and no more than fit in the model's time span:
    // 500 ms with steps of 10 ms gives at most 50.
    const u32 count = std::min(wishes.Count, model->MicroStaminaDurationMaxMs / manager.SimStepMs);
    const auto getPoint = [&](u32 age) {
        const auto& [walk, strafe] = wishes.GetWishByAge(age);
        return panel.MapToPanel(0.5f + SCharPhyRecord::SWishMoves::Decode(strafe) * 0.5f,
                                0.5f + SCharPhyRecord::SWishMoves::Decode(walk) * 0.5f);
    };
    // Each line joins a wish to the one before it, so the loop starts at 1 and fewer than two
    // wishes draw nothing.
    for (u32 age = 1; age < count; ++age) set.Lines1->AddLine(getPoint(age - 1), getPoint(age), kWhite);
}
