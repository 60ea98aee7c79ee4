/*
 * Keeps a marker on the HUD for each block of the map whose waypoint property has a tag. An update
 * compares the stored labels with the map: stale ones go first, then blocks without a label get
 * one, and each text is written again, so an edited tag or order shows at the next update.
 */
#include "game/map_editor/tools/property_labels.h"

#include "game/application/ctn_app.h"
#include "game/cameras/game_camera.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/placement/placement.h"
#include "game/resources.h"
#include "game/scene/game_scene.h"
#include "plug/font/font.h"
#include "scene/scene3d.h"

#include <algorithm>

CPropertyLabels::CPropertyLabels(const CGameCtnEditorCommon& editor)
    : m_Editor(editor),
      m_Hud(new CNameLabels(*editor.GameScene, *editor.GameCamera,
                            editor.App->Resources ? editor.App->Resources->InterfaceFont.Get() : nullptr))
{
}

static CFastStringInt GetText(const CGameCtnBlock& block) // returns an empty text if the block has no label
{
    const CGameWaypointSpecialProperty* const property = block.GetWaypointSpecialProperty();
    if (!property || property->Tag.empty()) return {};
    // An order of 0 counts as none: the tag "Checkpoint" gives "Checkpoint #2" with order 2, and
    // plain "Checkpoint" with order 0.
    return FromUtf8(property->Tag + (property->Order ? " #" + std::to_string(property->Order) : ""));
}

void CPropertyLabels::Update()
{
    const CMapGrid& grid = GetGrid(m_Editor.Map);
    std::erase_if(m_Labels, [&](const SLabel& label) {
        if (grid.HasBlock(*label.Block) && !GetText(*label.Block).empty()) return false;
        // The marker leaves the HUD before its label is erased, because the label holds the
        // pointer needed to remove it.
        m_Hud->RemoveMarker(*label.Marker);
        return true;
    });
    const SCellGeometry& cells = grid.GetCellGeometry();
    const GmVec3 half{ cells.SquareSize / 2, cells.SquareHeight / 2, cells.SquareSize / 2 };
    for (const auto& block : m_Editor.Challenge->Blocks) {
        const CFastStringInt text = GetText(*block);
        if (text.empty()) continue;
        auto label = std::ranges::find(m_Labels, block, &SLabel::Block);
        if (label == m_Labels.end())
            label = m_Labels.insert(label, { block, &m_Hud->AddBoxMarker(block->GetLocation(cells), { half, half }) });
        label->Marker->Text = text;
    }
}
