/*
 * Draws the contents of a collision zone into the scene, with a legend and a table of memory use
 * over the picture. In each frame, Draw moves the centre of the region of interest to the player,
 * derives the settings of the current mode from the stored ones, and hands both to a CZoneDrawer
 * that lives for that frame only. The drawer filters the leaves of the zone, draws those that
 * pass, and notes which surface ids occurred. The legend is made from these notes, so it has to
 * come after the surfaces.
 */
#include "scene/helpers/helper_mgr_collision.h"

#include "core/text/format.h"
#include "hms/physics/coll_zone.h"
#include "hms/physics/dyna_item.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/characters/mgr_char_phy.h"
#include "scene/helpers/colors.h"
#include "scene/helpers/debug_text.h"
#include "scene/scene.h"
#include "scene/scene_phy.h"
#include "scene/vehicles/physics/mgr_vehicle_phy.h"

template <>
inline constexpr SMwEnum EnumOf<CSceneHelperMgrCollision::EDisplayItemMode> = { "EDisplayItemMode::",
                                                                                { "EntireGroup", "FlaggedItems" } };
template <>
inline constexpr SMwEnum EnumOf<SHmsCollItem::EGroup> = { "ECollisionGroup::",
                                                          { "None", "Detection", "TrafficSimple", "Actor", "Build",
                                                            "TrafficFull", "Actor2", "ActorProxy" } };

// clang-format off
#define SETTING(name, ...) FIELD_AS(name, m_Settings.name __VA_OPT__(,) __VA_ARGS__)
// SETTING publishes a field of m_Settings under its bare name, so texts such as "CollisionGroup"
// reach the field without a prefix.
MW_CLASS_TABLE(CSceneHelperMgrCollision) = {
    .ClassId = 0x0A01A000,
    .Factory = MwNew<CSceneHelperMgrCollision>,
    .Members = {
        SETTING(DisplayItemMode),
        SETTING(CollisionGroup),
        SETTING(DrawAABBs),
        SETTING(DrawSurfacesPlain),
        SETTING(DrawSurfacesWireFrame),
        SETTING(DrawSurfaceLocs),
        SETTING(UseInterAABB),
        SETTING(InterAABBCenter),
        SETTING(InterAABBHalf),
        SETTING(DrawAABBTree),
        SETTING(DrawWaterLayer),
        SETTING(DrawWorldReferential),
        SETTING(DrawWarpExclusionBox),
        SETTING(DrawOverlay),
        SETTING(DrawStats),
        SETTING(ColorOffset),
        SETTING(DrawSurfaceOnlyMaterialId),
        ACTION(DrawSurfaceAll),
    },
};
// clang-format on

namespace {

using SSettings = CSceneHelperMgrCollision::SSettings;

// The colours are indexed by group. A group past the end of the table takes the last entry: 9
// becomes index 7.
GmVec4 GetGroupColor(const SHmsCollItem& item)
{
    constexpr GmVec4 kColors[] = { kWhite,         { 0, 0, 1, 1 }, { 1, 0, 1, 1 }, kYellow,
                                   { 1, 0, 0, 1 }, { 0, 1, 0, 1 }, kYellow,        {} };
    return kColors[std::min<size_t>(item.GetGroup(), std::size(kColors) - 1)];
}

// True in the first 250 of every 500 units of time: 600 / 250 = 2 is even and gives true, 800 /
// 250 = 3 is odd and gives false.
bool IsFirstQuarter(u32 time) { return time / 250 % 2 == 0; }

// Returns true if a trigger has a wrong shape. The box of a trigger must be thinnest along x for the kinds 12 and 13,
// along y for 14 and 15, and along z for 16 and 17. DrawStatic lets the boxes of wrong triggers blink.
bool IsMisshapen(const SHmsCollItem& item, const GmVec3& half)
{
    // The kinds are compared only for the Detection group, so an item of another group with the
    // kind 12 is never reported.
    if (item.GetGroup() != SHmsCollItem::Detection) return false;
    switch (item.GetKind()) {
    case 12:
    case 13:
        // The comparisons are strict, so equal sides pass. Half sizes of 2, 3 and 1 are wrong
        // here, because 2 > 1 makes z thinner than x.
        return half.x > half.y || half.x > half.z;
    case 14:
    case 15:
        return half.x < half.y || half.y > half.z;
    case 16:
    case 17:
        return half.x < half.z || half.y < half.z;
    default:
        return false;
    }
}

// Draws one zone for one frame. It keeps references to the zone, the settings and the draw set, so
// these must outlive it.
class CZoneDrawer {
public:
    CZoneDrawer(const CHmsCollZone& zone, const SSettings& settings, const SSceneHelperDrawSet& set, u32 time)
        : m_Zone(zone), m_Settings(settings), m_Set(set), m_Time(time)
    {
        m_Surfaces.OnlySurfaceId = settings.DrawSurfaceOnlyMaterialId;
        m_Surfaces.PaletteOffset = settings.ColorOffset;
        // If the box is switched off or its half size is negative, `m_Region` stays as it was
        // constructed, and IsShown then skips the test against it.
        if (settings.UseInterAABB && !(settings.InterAABBHalf.x < 0))
            // `m_Region` hides all surfaces outside it. An empty region hides none.
            m_Region = { settings.InterAABBCenter, settings.InterAABBHalf };
    }

    void Draw()
    {
        // Leaves of the tree are white and its inner nodes are yellow.
        if (m_Settings.DrawAABBTree)
            for (const GmBoxTreeNode& node : m_Zone.GetStaticTree().Nodes)
                m_Set.Lines0->AddAlignedBox(node.Box, {}, node.IsLeaf() ? kWhite : kYellow);
        if (!m_Region.IsEmpty()) m_Set.Lines0->AddAlignedBox(m_Region, {}, kYellow);
        // The category of the list decides how a leaf is drawn: static leaves go to DrawStatic,
        // and both moving categories share DrawMoving.
        for (const auto category :
             { EHmsCollCategory::Static, EHmsCollCategory::Continuous, EHmsCollCategory::Discrete })
            for (const SHmsCollLeaf& leaf : m_Zone.GetLeaves(category))
                if (IsShown(leaf)) category == EHmsCollCategory::Static ? DrawStatic(leaf) : DrawMoving(leaf);
        if (m_Settings.DrawWaterLayer) DrawWater();
        if (m_Settings.DrawWarpExclusionBox)
            m_Set.Lines1->AddAlignedBox({ m_Zone.WarpExclusionBoxCenter, m_Zone.WarpExclusionBoxHalf }, {}, kWhite);
        if (m_Settings.DrawWorldReferential) m_Set.Lines0->AddAxes({}, 1);
    }

    // Must run after Draw, which fills `DrawnSurfaceIds`. Before that there would be no rows.
    void DrawLegend(const SSceneHelperDrawSet& overlay) const
    {
        float row = 0;
        for (u32 id = 0; id < CSceneSurfaceDrawer::kAllSurfaces; ++id) {
            if (!m_Surfaces.DrawnSurfaceIds[id]) continue;
            // `row` grows only for ids that were drawn, so the list has no gaps: the first row is
            // at 0.9 and the third at 0.8.
            const float y = 0.9f - 0.05f * row++;
            const GmVec4 color = CSceneSurfaceDrawer::GetPaletteColor(id, m_Settings.ColorOffset, 1);
            // A larger x is further left, so the coloured box from 1.515 to 1.565 stands to the
            // left of its name at 1.48.
            overlay.Triangles0->AddQuad2D({ 1.515f, y - 0.0475f }, { 1.565f, y - 0.0225f }, 0, color);
            overlay.DrawText(WidenLatin1(kSurfaceNames.begin()[id]), { 1.48f, y - 0.01f, 0 }, {});
        }
    }

private:
    bool IsShown(const SHmsCollLeaf& leaf) const
    {
        const u32 group = m_Settings.CollisionGroup;
        // The test for a null item comes first because the tests after it read the item. Group 0
        // selects the mask 0xFF, which accepts an item with at least one of the eight lowest bits
        // set.
        return leaf.Item &&
               (m_Settings.DisplayItemMode == CSceneHelperMgrCollision::EntireGroup ||
                leaf.Item->IsFlaggedForDisplay) &&
               leaf.Item->GetGroupMask() & (group ? SHmsCollItem::MaskOfGroup(group) : 0xFF) &&
               (m_Region.IsEmpty() || leaf.Box.Intersects(m_Region));
    }
    CPlugVisualIndexedTriangles& Triangles() const
    {
        // The sets are numbered in opposite ways: Triangles1 shows through what is before it, but
        // for lines it is Lines0 that does.
        return m_Settings.DrawOverlay ? *m_Set.Triangles1 : *m_Set.Triangles0;
    }
    CPlugVisualIndexedLines& Lines() const { return m_Settings.DrawOverlay ? *m_Set.Lines0 : *m_Set.Lines1; }

    void DrawStatic(const SHmsCollLeaf& leaf)
    {
        // Surfaces that show through everything are half transparent, so that they don't fully
        // cover the scene.
        const float opacity = m_Settings.DrawOverlay ? 0.5f : 1;
        if (m_Settings.DrawSurfaceLocs) Lines().AddAxes(leaf.Location, 0.5f);
        if (m_Settings.DrawSurfacesPlain)
            m_Surfaces.Draw(Triangles(), *leaf.Surf, leaf.Location, { 0.5f, 0.5f, 0.5f, opacity });
        if (m_Settings.DrawSurfacesWireFrame) CSceneSurfaceDrawer::DrawWire(Lines(), *leaf.Surf, leaf.Location, kWhite);
        // A box with the right shape is drawn in every frame. A misshapen one is drawn only while
        // IsFirstQuarter is true, which makes it blink.
        if (m_Settings.DrawAABBs && (IsFirstQuarter(m_Time) || !IsMisshapen(*leaf.Item, leaf.Box.HalfDiag)))
            DrawBox(leaf);
    }
    // Of the settings for surfaces, only DrawSurfacesPlain counts here: moving items get neither a
    // wire frame nor axes.
    void DrawMoving(const SHmsCollLeaf& leaf)
    {
        if (m_Settings.DrawSurfacesPlain) {
            // The space that the item sweeps along its displacement is fainter (0.5) than the item
            // itself (0.8), so the two can be told apart.
            if (leaf.Item->GetCategory() == EHmsCollCategory::Continuous)
                m_Surfaces.DrawSwept(Triangles(), *leaf.Surf, leaf.Location, leaf.Displacement,
                                     { 0.5f, 0.4f, 0.4f, 0.5f });
            m_Surfaces.Draw(Triangles(), *leaf.Surf, leaf.Location, { 0.8f, 0.64f, 0.64f, 0.8f });
        }
        if (m_Settings.DrawAABBs) DrawBox(leaf);
    }
    void DrawBox(const SHmsCollLeaf& leaf) { Lines().AddAlignedBox(leaf.Box, {}, GetGroupColor(*leaf.Item)); }

    // Draws each cell with water as two squares: one at the height of the water and one at that of the bottom.
    void DrawWater()
    {
        const SByteGrid2d& grid = m_Zone.WaterGrid;
        for (u32 z = 0; z < grid.CountZ; ++z)
            for (u32 x = 0; x < grid.CountX; ++x) {
                // The cells are stored row by row along x: with CountX = 10, the cell x = 2, z = 1
                // has the index 12. The cast makes the product 64 bits wide where size_t is.
                const u32 kind = grid.Cells[size_t(z) * grid.CountX + x];
                if (kind == 0) continue;
                // The half moves the point from the corner of the cell to its middle: with an
                // origin of 0 and cells of 4, cell 0 is centred at 2. The y of these 2D vectors
                // runs along the z axis of the world.
                const GmVec3 center = { grid.Origin.x + (float(x) + 0.5f) * grid.CellSize.x, 0,
                                        grid.Origin.y + (float(z) + 0.5f) * grid.CellSize.y };
                // Kind 1 has the deep bottom. Every other kind except 0 has the shallow one.
                const float bottom = kind == 1 ? m_Zone.WaterBottomDeep : m_Zone.WaterBottomShallow;
                const auto addSquare = [&](float height, const GmVec4& color) {
                    m_Set.Lines0->AddSquare(color, center + GmVec3{ 0, height, 0 }, grid.CellSize.x, 1, 1);
                };
                addSquare(bottom, { 0, 0, 0, 1 });
                addSquare(m_Zone.WaterTop, { 0, 0, 1, 1 });
            }
    }

    const CHmsCollZone& m_Zone;
    const SSettings& m_Settings;
    const SSceneHelperDrawSet& m_Set;
    const u32 m_Time;
    // The box that leaves must meet to be shown. While it is empty, there is no such limit.
    GmBoxAligned m_Region;
    CSceneSurfaceDrawer m_Surfaces;
};

void DrawStatistics(const CHmsCollZone& zone, const SSceneHelperDrawSet& overlay)
{
    // Subtracting a distance moves to the right on the screen, since +x is to the left: "Count" is
    // aligned at 1.59 - 0.8 = 0.79.
    constexpr float kRight = 1.59f, kColumns[] = { 0.6f, 0.8f, 1, 1.2f }; // kColumns holds distances from kRight
    CSceneDebugTextCursor({ kRight, 0.9f }, overlay, { .HasShadow = true }).Print("$0f0MgrCollision");

    CSceneDebugTextCursor cursor(
        { kRight, 0.8f }, overlay,
        { .Color = kOrange, .HAlign = SSceneDebugTextStyle::Right, .VAlign = SSceneDebugTextStyle::Middle });
    const auto printRow = [&](const std::array<CFastString, 4>& cells) {
        for (size_t i = 0; i < cells.size(); ++i) {
            cursor.Position.x = kRight - kColumns[i];
            // Only the last cell ends the line, so the four cells share one row.
            cursor.Print(cells[i], false, i + 1 == cells.size());
        }
        // The first row, which holds the titles, is printed in orange, and all rows after it in
        // green.
        cursor.Style.Color = kGreen;
    };
    // The precision pads to two digits, so 5 is printed as "05".
    const auto number = [](size_t value) { return Format("%.2d", s32(value)); };
    printRow({ "Name", "Count", "UsedMem", "AllocMem" });
    size_t used = 0, reserved = 0;
    for (const SHmsCollZonePartSize& list : zone.GetPartSizes()) {
        printRow({ list.Name, number(list.Count), number(list.UsedBytes), number(list.ReservedBytes) });
        used += list.UsedBytes;
        reserved += list.ReservedBytes;
    }
    printRow({ "Total", "", number(used), number(reserved) });
}

} // namespace

bool CSceneHelperMgrCollision::CanShow(const CScene& scene) const
{
    // Draw uses both pointers without a test, so it may be called only while this returns true.
    return scene.ScenePhy && scene.ScenePhy->MgrCollision;
}

CSceneHelperMgrCollision::SSettings CSceneHelperMgrCollision::GetModeSettings() const
{
    using enum SHmsCollItem::EGroup;
    // Indexed by mode. NextMode keeps the mode from 0 to 4, so a new mode needs both a new entry
    // here and a larger divisor there.
    constexpr SHmsCollItem::EGroup kGroups[] = { None, Actor, Detection, TrafficSimple, Build };
    // The changes go into a copy, so that mode 0 still finds the settings as they were made.
    SSettings settings = m_Settings;
    if (m_Mode == 0) return settings;
    settings.CollisionGroup = kGroups[m_Mode];
    // a map has too many surfaces to show those far from the player
    settings.UseInterAABB = settings.CollisionGroup == Build;
    if (settings.UseInterAABB) settings.DrawAABBs = settings.DrawSurfaceLocs = settings.DrawAABBTree = false;
    return settings;
}

void CSceneHelperMgrCollision::Draw(CScene& scene, const SSceneHelperDrawSet& overlay,
                                    const SSceneHelperDrawSet& inScene)
{
    const CSceneMgrVehiclePhy* const vehicles = scene.ScenePhy->MgrVehiclePhy.Get();
    // The character is looked up after the car and overwrites its position, which gives it
    // precedence. With neither, the centre keeps the value that was last set.
    if (const s32 car = vehicles ? vehicles->FirstCarWithBody() : -1; car >= 0)
        m_Settings.InterAABBCenter = vehicles->GetCars()[size_t(car)]->Body->Location.Transl;
    const CSceneMgrCharPhy* const characters = scene.ScenePhy->MgrCharPhy.Get();
    if (characters && !characters->GetRecords().empty())
        m_Settings.InterAABBCenter = characters->GetRecords()[0]->State.Pos;
    const CHmsCollZone& zone = *scene.ScenePhy->MgrCollision;
    // Has to follow the updates of the centre, because the settings are copied here. The copy must
    // also live as long as `drawer`, which refers to it.
    const SSettings settings = GetModeSettings();
    CZoneDrawer drawer(zone, settings, inScene, scene.GetTime());
    drawer.Draw();
    drawer.DrawLegend(overlay);
    if (settings.DrawStats) DrawStatistics(zone, overlay);
}
