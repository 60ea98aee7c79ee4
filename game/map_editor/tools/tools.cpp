/*
 * Carries out the editor's tools for articles, skins, card decks, bases, pictures and block
 * properties. They share their state through the editor object: the article in question waits in
 * ArticleToDelete until the user says yes, and WasWarnedOfExtraGenerators keeps a warning from
 * being repeated. Helpers for drawing are made when first needed and kept there too. What is
 * hidden for a picture or a view from above is shown again by a matching second step, either a
 * destructor or SwitchFromTopView.
 */
#include "game/map_editor/tools/tools.h"

#include "core/text/i18n.h"
#include "game/application/ctn_app.h"
#include "game/application/files.h"
#include "game/cameras/editor_camera.h"
#include "game/cameras/game_camera.h"
#include "game/current_game.h"
#include "game/editors/outline_box.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map/catalog/article.h"
#include "game/map/catalog/catalog.h"
#include "game/map/macroblock/macro_block_info.h"
#include "game/map_editor/cursor/cursor_update.h"
#include "game/map_editor/editor_common.h"
#include "game/map_editor/parts.h"
#include "game/map_editor/placement/placement.h"
#include "game/map_editor/script/plugins.h"
#include "game/map_editor/selection/outlines.h"
#include "game/map_editor/tools/jump_paths.h"
#include "game/map_editor/tools/property_labels.h"
#include "game/menus/dialog_answers.h"
#include "game/scene/stage/thumbnail.h"
#include "hms/view/viewport.h"
#include "plug/character/char_phy_special_property.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene3d.h"
#include "system/fids.h"

#include <algorithm>

// Deleting articles.

static void RemoveArticle(CGameCtnEditorCommon& editor, CGameCtnArticle& article)
{
    CGameCtnCollection& collection = *editor.Challenge->Collection;
    const auto isIt = [&](const auto& each) { return each.Get() == &article; };
    // The lists are searched for this very object, so another article with an equal identifier
    // stays in them.
    for (auto* list :
         { &collection.ArticleMacroBlockInfoList, &collection.ArticlePluginList, &collection.ArticleBlockInfoList,
           &collection.ArticleObjectInfoList, &collection.ArticleMacroDecalsList, &collection.ArticleDecalList })
        std::erase_if(*list, isIt);
    const CGameCtnCatalog* const catalog = CurrentGame().Catalog.Get();
    CGameCtnChapter* const chapter = catalog ? catalog->FindChapterByCollection(collection.CollectionId) : nullptr;
    // The chapter is searched by identifier instead, and kNone also stands for a missing chapter,
    // so one test covers both cases.
    const u32 index = chapter ? chapter->IndexOfArticle(article.Ident) : CGameCtnChapter::kNone;
    if (index != CGameCtnChapter::kNone) chapter->RemoveArticleAt(index);
}

void AskDeleteArticle(CGameCtnEditorCommon& editor, CGameCtnArticle& article)
{
    if (!editor.App || !editor.App->BasicDialogs) return;
    // Stored before the dialog opens, because the answer comes in a later call that is not given
    // the article.
    editor.ArticleToDelete = &article;
    const char16_t* const question = article.IsMacroBlock() ? u"Delete this Macroblock?"
                                     : article.IsPlugin()   ? u"Delete this Plugin?"
                                                            : u"Delete this Article?";
    DoAskConsent(*editor.App->BasicDialogs, { .Message = CFastStringInt(CClassicI18n::s_Instance.Translate(question)),
                                              .OnYes = { editor, &CGameCtnEditorCommon::DeleteArticle_OnYes } });
}

void DeleteConfirmedArticle(CGameCtnEditorCommon& editor)
{
    // Takes the article out of the editor at once, so a second call finds nothing and returns. The
    // local references keep the article and its file alive while the lists below let go of them.
    const CMwNodRef<CGameCtnArticle> article = std::exchange(editor.ArticleToDelete, {}).Get();
    const CMwNodRef<CSystemFid> file = article ? article->CollectorFid.Get() : nullptr;
    if (!file) return;
    // IsMacroBlock reads the file, so it is asked before the file is deleted.
    const bool isMacroblock = article->IsMacroBlock(), isPlugin = article->IsPlugin();
    // Deletion comes before all other changes, so a file that is protected or cannot be deleted
    // leaves the lists, the selected macroblock and the plugin being edited as they were.
    if (IsWriteProtected(*file) || !DeleteFileAndForget(*file))
        return editor.ShowMessage(u"Could not delete the file.");
    // The editor holds a macroblock and the question was about an article, so the two are matched
    // by their identifiers.
    if (isMacroblock && editor.CurrentMacroBlockInfo && editor.CurrentMacroBlockInfo->Ident == article->Ident)
        editor.SelectMacroblockModel(nullptr);
    if (editor.PluginToEdit.Get() == file.Get()) editor.PluginToEdit = nullptr;
    RemoveArticle(editor, *article);
    // Plugins, scripts and the screen are told only after RemoveArticle, so what they read from
    // the lists no longer has the article.
    if (isPlugin) editor.PluginManager->ReloadAll();
    if (isMacroblock) editor.PluginManager->RefreshMacroblockModels();
    if (editor.EditorInterface) editor.GetScreen()->OnArticlesChanged();
    editor.ShowMessage(isMacroblock ? u"Macroblock deleted" : isPlugin ? u"Plugin deleted" : u"Article deleted");
}

// Skins, decks and bases.

void SetBlockSkin(CGameCtnEditorCommon& editor, CGameCtnBlock& block, const CMwNodRef<CGameCtnBlockSkin>& skin)
{
    CMapGrid& grid = GetGrid(editor.Map);
    std::vector<CGameCtnBlock*> blocks{ &block };
    // A piece of an asymmetric rectangle passes its skin on to its whole group. Other blocks, and
    // those with replacement units, have no group here and stand alone.
    const auto group = block.IsKind(EBlockKind::RectAsym) && !block.Flags.HasReplacementUnits
                           ? GetRectGroupBounds(grid, block)
                           : std::nullopt;
    // Without a group the condition fails at once, and the start value 1 is never used. Both
    // bounds are included: x from 2 to 3 and z from 5 to 6 visit four cells, all on the level of
    // `block`, which is already in the list and so is skipped.
    for (u32 x = group ? group->Min.x : 1; group && x <= group->Max.x; ++x)
        for (u32 z = group->Min.z; z <= group->Max.z; ++z)
            if (CGameCtnBlock* const piece = grid.GetBlockAt({ x, block.Coord.y, z }); piece && piece != &block)
                blocks.push_back(piece);
    // Adds the pillars below to `blocks`, because pillars get the look of the blocks that they hold up.
    for (size_t i = 0, count = blocks.size(); i < count; ++i) {
        // `count` was taken before the loop, so pillars added on the way are not searched for
        // pillars of their own. Access by index stays valid when push_back moves the storage of
        // the vector.
        const CGameCtnBlockInfoVariant* const variant = blocks[i]->GetVariant();
        for (u32 unit = 0; variant && unit < variant->BlockUnitInfos.size(); ++unit) {
            const CMwNodRef<CGameCtnBlockInfo>& pillar = variant->BlockUnitInfos[unit]->PillarBlockInfo;
            if (!pillar) continue;
            // The column runs from Bottom.y up to, but not including, End: 2 and 5 give the levels
            // 2, 3 and 4. Only blocks of this unit's pillar model are taken, so others in the
            // column keep their skin.
            const SPillarColumn column = GetPillarColumn(grid, { *variant, blocks[i]->Coord, blocks[i]->Dir }, unit);
            for (u32 y = column.Bottom.y; y < column.End; ++y)
                if (CGameCtnBlock* const below = grid.GetBlockAt({ column.Bottom.x, y, column.Bottom.z });
                    below && below->BlockInfo == pillar)
                    blocks.push_back(below);
        }
    }
    for (CGameCtnBlock* const each : blocks) {
        each->Skin = skin;
        each->ApplySkin();
        grid.Scene.QueueBlockToRebuild(each);
    }
    // Committed once, after the whole group and its pillars have the skin, and as a change of
    // looks only.
    editor.CommitChange(CGameCtnEditorCommon::EChange::Looks);
}

void StoreEventCardDeck(CGameCtnEditorCommon& editor, const CFastString& name, std::vector<SGameCtnIdentifier> cards)
{
    CGameCtnChallenge& map = *editor.Challenge;
    // A deck of this name gets its cards replaced as a whole; a new deck is added only if there is
    // none, so storing twice does not double it.
    SGameCtnDeck* const deck = map.GetDeckByName(name);
    (deck ? *deck : map.Decks.emplace_back(SGameCtnDeck{ CMwId(name), {} })).EventCards = std::move(cards);
    // Marks the map as modified without touching IsCourseModified, because the cards do not change
    // the course.
    map.IsModified = true;
}

void UpdateBases(CGameCtnEditorCommon& editor)
{
    // Forgets the last warning, so this call warns even if the same state of the map was reported
    // before.
    editor.WasWarnedOfExtraGenerators = false;
    UpdateBasesWarnOnce(editor);
}

void UpdateBasesWarnOnce(CGameCtnEditorCommon& editor)
{
    const bool isWrong = GetGrid(editor.Map).Bases.UpdateAndFindExtraGenerator(*editor.Challenge);
    if (isWrong && !editor.WasWarnedOfExtraGenerators)
        editor.ShowMessage(u"Warning: some bases have more than one generator");
    // The flag follows each result, so a warning comes only when the map turns wrong. Calls that
    // find wrong, wrong, right, wrong warn at the first and the fourth.
    editor.WasWarnedOfExtraGenerators = isWrong;
}

// Taking pictures, without what belongs to the editor.

static void ShowTerrain(const CGameCtnEditorCommon& editor, bool isShown)
{
    // Changes only whether the terrain is seen; its blocks stay in the map.
    for (const auto& block : editor.Challenge->Blocks)
        if (block->IsTerrain()) block->SetMobilsVisible(isShown);
}

void SwitchToTopView(CGameCtnEditorCommon& editor)
{
    // The camera's own mode tells which view is on, so a repeated call does nothing, and neither
    // does SwitchFromTopView without a switch before it.
    if (!editor.OrbitalCameraControl || editor.OrbitalCameraControl->IsTopView()) return;
    if (editor.IsUnderground) editor.SetUnderground(false);
    if (editor.EditorInterface) editor.GetScreen()->SetShown(false);
    ShowTerrain(editor, false);
    editor.OrbitalCameraControl->SetTopViewMode();
    editor.UpdateGrid();
}

void SwitchFromTopView(CGameCtnEditorCommon& editor)
{
    if (!editor.OrbitalCameraControl || !editor.OrbitalCameraControl->IsTopView()) return;
    if (editor.EditorInterface) editor.GetScreen()->SetShown(true);
    ShowTerrain(editor, true);
    editor.OrbitalCameraControl->SetPerspectiveMode();
    editor.UpdateGrid();
}

// The initializers note the state of the editor before the body changes it, and the destructor
// restores from these notes. The challenge must therefore exist, and the editor must outlive this
// object.
CEditorAidsHider::CEditorAidsHider(CGameCtnEditorCommon& editor)
    : m_Editor(editor), m_HadHelpers(editor.Challenge->IsBlockHelpers),
      m_HadConstructionHelpers(editor.Challenge->IsConstructionHelpers), m_WasUnderground(editor.IsUnderground)
{
    if (m_WasUnderground) editor.SetUnderground(false);
    HideCursor(editor);
    for (const auto& box :
         { editor.SelectionBox, editor.CustomSelectionBox, editor.OffZoneSelectionBox, editor.DragBox })
        if (box && box->Mobil->GetIsVisible()) {
            box->Hide();
            m_Boxes.push_back(box);
        }
    // The grid's former visibility is not noted; the destructor leaves it to UpdateGrid.
    if (editor.Grid) editor.Grid->SetIsVisible(false);
    GetGrid(editor.Map).SetBlockHelpers(false, false);
}

CEditorAidsHider::~CEditorAidsHider()
{
    GetGrid(m_Editor.Map).SetBlockHelpers(m_HadHelpers, m_HadConstructionHelpers);
    m_Editor.UpdateGrid();
    for (const auto& box : m_Boxes) box->Show();
    if (m_WasUnderground) m_Editor.SetUnderground(true);
    // The cursor comes last, so it is updated for the view and the outlines that are back by then.
    UpdateCursor(m_Editor);
}

void TakeMacroDecalsIconPicture(CGameCtnEditorCommon& editor)
{
    constexpr u32 kSize = 128;
    CHmsViewport* const viewport = editor.App ? editor.App->Viewport.Get() : nullptr;
    CSceneCamera* const camera = editor.GameCamera ? editor.GameCamera->SceneCamera.Get() : nullptr;
    // Lives until the function returns, so the aids are hidden while the picture is rendered, and
    // come back on the early return as well.
    const CEditorAidsHider view(editor);
    const CMwNodRef<CPlugFileImg> picture = viewport && camera ? RenderPicture(*camera, *viewport, kSize) : nullptr;
    // A failure leaves the picture that was taken before in its place.
    if (!picture) return editor.ShowMessage(u"There is no display to take the picture from.");
    editor.MacroDecalsIconPicture = picture;
}

// The lines and sprites that show the special properties of blocks, while the user edits them.

// Draws a line to the place to which a jump pad throws characters, and the way that they fly.
static void DrawJump(CGameCtnEditorCommon& editor, const GmVec3& pad, const CPlugCharPhySpecialProperty& property,
                     CPlugVisualIndexedLines& lines)
{
    constexpr GmVec4 kRed{ 1, 0, 0, 1 }, kGreen{ 0, 1, 0, 1 }, kMagenta{ 1, 0, 1, 1 };
    // The destination is an offset from the pad, so this red line ends where the character should
    // land.
    lines.AddLineDir(pad, property.JumpPadDestinationOffset, kRed, 2);
    if (!editor.JumpPaths) editor.JumpPaths = std::make_shared<CJumpPaths>(editor);
    const auto& path = editor.JumpPaths->GetPath(property.JumpPadDestinationOffset, property.TrajectoryCurve);
    // The points of the path are relative to the pad as well. Each pair of neighbours gives one
    // line, so 11 points make 10 lines, and a path of fewer than two points draws none. Green
    // tells that the pad has a fixed velocity.
    for (size_t i = 1; i < path.size(); ++i)
        lines.AddLine(pad + path[i - 1], pad + path[i], property.JumpPadFixedVel ? kGreen : kMagenta);
}

void DrawBlockProperties(CGameCtnEditorCommon& editor, const SEditorHelperDrawContext& context)
{
    constexpr GmVec4 kYellow{ 1, 1, 0, 1 }, kPink{ 1, 0, 0.5f, 1 }, kMagenta{ 1, 0, 1, 1 };
    if (editor.GetModes().Place != EPlaceMode::BlockProperty || !context.Scene || !editor.Challenge) return;
    // The labels need a camera, so without one they are left out, while the lines and sprites are
    // still drawn.
    if (!editor.PropertyLabels && editor.GameCamera) editor.PropertyLabels = std::make_shared<CPropertyLabels>(editor);
    if (editor.PropertyLabels) editor.PropertyLabels->Update();
    const auto addSprite = [&](const GmVec3& at, const GmVec4& color) {
        context.Scene->Sprites0->AddSprite({ .Position = at, .Size = 5, .Color = color });
    };
    for (const auto& block : editor.Challenge->Blocks) {
        const CMwNodRef<CPlugCharPhySpecialProperty> property = block->GetCharPhySpecialProperty();
        if (!property) continue;
        const GmIso4 place = block->GetLocation(GetGrid(editor.Map).GetCellGeometry());
        // Types that are not named here draw nothing.
        switch (property->SpecialType) {
        case CPlugCharPhySpecialProperty::JumpPad:
            DrawJump(editor, place.Transl, *property, *context.Scene->Lines0);
            break;
        case CPlugCharPhySpecialProperty::SpeedUp:
            addSprite(place.Transl, kPink);
            break;
        case CPlugCharPhySpecialProperty::Turbo:
            // The line follows the Z axis of the block, so it turns with the block and shows its
            // direction.
            context.Scene->Lines0->AddLineDir(place.Transl, place.GetAxisZ(), kYellow);
            break;
        case CPlugCharPhySpecialProperty::FreeWheeling:
            addSprite(place.Transl, kMagenta);
            break;
        }
    }
}
