/*
 * Keeps one unsaved mobil in a scene, with a tree for each kind of debug shape and one for text,
 * and lends them out as a draw set. A round begins with TakeDrawSet, which empties the shapes and
 * texts of the last round; callers then add to the set, and Flush makes the result visible. The
 * scene is either the caller's or an overlay scene that the drawer owns.
 */
#include "scene/helpers/helper_drawer.h"

#include "hms/item.h"
#include "hms/view/viewport.h"
#include "plug/font/font.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/geometry/visuals/visual_sprite.h"
#include "plug/shading/shader_sprite.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"
#include "system/archive_nod.h"
#include "system/engine.h"

float SSceneHelperDrawSet::DrawText(std::u16string_view text, const GmVec3& position,
                                    const SSceneDebugTextStyle& style) const
{
    // Without a font nothing is drawn and the width is 0, so callers need no check of their own.
    if (!Font || !TextTree) return 0;
    auto* const line = new CPlugTree;
    TextTree->AddChild(line);
    const CPlugFont::SLineOptions options = { .Size = { style.TextHeight, style.RatioXY },
                                              .ClipWidth = style.ClipWidth,
                                              .IsDynamic = true };
    const float width = Font->BuildTextOnce(line, text, options, style.Color, style.HasShadow);
    GmIso4 place;
    place.Transl = position;
    // The text is built first because its width decides the shift: a width of 0.2 and an HAlign of
    // 1 move it by 0.1. Middle adds half of the part below the ascent, so a ratio of 0.8 and a
    // height of 0.02 give 0.002.
    place.Transl.x += width * 0.5f * float(style.HAlign);
    if (style.VAlign == SSceneDebugTextStyle::Below) place.Transl.y -= style.TextHeight;
    if (style.VAlign == SSceneDebugTextStyle::Middle)
        place.Transl.y += (1 - Font->GetAscentRatio()) * style.TextHeight * 0.5f;
    line->SetLocation(place);
    return width;
}

// Makes a translucent shader. `bias` moves what the shader draws towards the viewer.
template <class T> static CMwNodRef<T> NewShader(u32 bias)
{
    const CMwNodRef<T> shader = new T;
    shader->SetVertexColor(CPlugShaderGeneric::CopyVertex);
    shader->SetBlend(kBlendAlpha);
    shader->RenderFlags.BiasZ = bias;
    return shader;
}

CSceneHelperDrawer::CSceneHelperDrawer(CScene& scene) { Init(scene); }

CSceneHelperDrawer::CSceneHelperDrawer(u32 overlayPriority, GmVec2 extents) : m_OwnScene(new CScene2d)
{
    SetOverlayRect({ -1, -1 }, { 1, 1 });
    m_OwnScene->GetZone()->Frustum = { true, -extents.x, -extents.y, -1, extents.x, extents.y, 1 };
    if (CHmsViewport* viewport = GetVisionViewport(0))
        viewport->AddOverlayZone(*m_OwnScene->GetZone(), overlayPriority);
    Init(*m_OwnScene);
}

CSceneHelperDrawer::~CSceneHelperDrawer()
{
    // Only a drawer with its own scene has added an overlay zone. The viewport must let go of it
    // before that scene is released with the members.
    if (CHmsViewport* viewport = m_OwnScene ? GetVisionViewport(0) : nullptr)
        viewport->RemoveOverlayZone(*m_OwnScene->GetZone());
    if (m_Scene) m_Scene->RemoveObject(*m_Mobil);
}

template <class T> T* CSceneHelperDrawer::AddVisual(CPlugShader& shader)
{
    T* const visual = new T;
    visual->SetIsGeometryStatic(false);
    visual->SetIsIndexationStatic(false);
    auto* const tree = new CPlugTree;
    // Hidden until Flush finds vertices. The test against the bounding box is off because Flush
    // updates that box only for the text, so shapes could vanish by an outdated one.
    tree->Flags.IsVisible = tree->Flags.TestBBoxVisibility = tree->Flags.IsShadowCaster = false;
    tree->SetVisual(visual, &shader);
    visual->SetUseVertexColor(true);
    m_Mobil->GetTree()->AddChild(tree);
    m_Trees.push_back(tree);
    return visual;
}

void CSceneHelperDrawer::Init(CScene& scene)
{
    m_Scene = &scene;
    m_Mobil = new CSceneMobil;
    m_Mobil->IsSavedWithScene = false;
    m_Mobil->SetTree(new CPlugTree);

    constexpr u32 kBeforeAll = 31;
    // The digits in the names do not tell the depth: Triangles0 has the small bias but Lines0 the
    // large one. Lines with a bias of 2 win over Triangles0 with 1, which keeps the outline of a
    // panel visible on a fill at the same depth.
    const auto before = NewShader<CPlugShaderApply>(kBeforeAll), lines = NewShader<CPlugShaderApply>(2);
    m_Set.Triangles0 = AddVisual<CPlugVisualIndexedTriangles>(*NewShader<CPlugShaderApply>(1));
    m_Set.Triangles1 = AddVisual<CPlugVisualIndexedTriangles>(*before);
    m_Set.Lines1 = AddVisual<CPlugVisualIndexedLines>(*lines);
    m_Set.Lines0 = AddVisual<CPlugVisualIndexedLines>(*before);
    m_Set.Lines3 = AddVisual<CPlugVisualIndexedLines>(*lines);
    m_Set.Lines2 = AddVisual<CPlugVisualIndexedLines>(*before);
    m_Set.Sprites0 = AddVisual<CPlugVisualSprite>(*NewShader<CPlugShaderSprite>(kBeforeAll));
    m_Set.Sprites1 = AddVisual<CPlugVisualSprite>(*NewShader<CPlugShaderSprite>(0));
    for (CPlugVisualIndexedLines* each : { m_Set.Lines2, m_Set.Lines3 }) each->SetIndexMode(2);
    for (CPlugVisualSprite* each : { m_Set.Sprites0, m_Set.Sprites1 })
        each->GetSpriteParam().SetRenderMode(CPlugSpriteParam::RotatedQuad, true);

    scene.AddObject(*m_Mobil);
}

void CSceneHelperDrawer::SetVisible(bool isVisible) { m_Mobil->SetIsVisible(isVisible); }

void CSceneHelperDrawer::SetOverlayRect(GmVec2 min, GmVec2 max)
{
    if (m_OwnScene) m_OwnScene->SetOverlayRect(min, max);
}

void CSceneHelperDrawer::SetFont(CPlugFont* font)
{
    // The old text tree goes together with the lines made from the old font. A null font leaves no
    // tree, which turns DrawText off.
    if (m_Set.TextTree) m_Mobil->GetTree()->DeleteChild(m_Set.TextTree);
    m_Font = m_Set.Font = font;
    m_Set.TextTree = font ? new CPlugTree : nullptr;
    if (font) m_Mobil->GetTree()->AddChild(m_Set.TextTree);
}

void CSceneHelperDrawer::LoadConsoleFont()
{
    CSystemFids* const data = CSystemEngine::s_Instance ? CSystemEngine::s_Instance->GetDataFolder() : nullptr;
    if (!data) return;
    // If the file gives no font, the current one stays in use.
    const auto nod = CSystemArchiveNod::LoadNodFromPath(u"Menu\\Media\\Font\\Console.Font.Kvz", data);
    if (auto* const font = NodAs<CPlugFont>(nod.Get())) SetFont(font);
}

const SSceneHelperDrawSet& CSceneHelperDrawer::TakeDrawSet()
{
    // Sprites have no indices, so these are cleared only where the visual is an indexed one; old
    // indices would otherwise point past the emptied vertices.
    for (CPlugTree* tree : m_Trees) {
        tree->Visual->SetVertexCount(0);
        if (auto* const indexed = NodAs<CPlugVisualIndexed>(tree->Visual.Get())) indexed->GetIndices().clear();
    }
    if (m_Set.TextTree) m_Set.TextTree->DeleteChilds();
    const bool hasCamera = m_Scene && !m_Scene->Cameras.empty();
    // Looked up anew in each round, as cameras can come and go; it is null while the scene has
    // none.
    m_Set.Camera = hasCamera ? &m_Scene->Cameras[0]->GetHmsCamera() : nullptr;
    return m_Set;
}

void CSceneHelperDrawer::Flush()
{
    for (CPlugTree* tree : m_Trees) {
        tree->Visual->MarkChanged();
        tree->Visual->MarkIndexationChanged();
        // Shapes that got no vertices in this round stay hidden.
        tree->Flags.IsVisible = tree->Visual->GetOwnVertexCount() > 0;
    }
    if (m_Set.TextTree) m_Set.TextTree->UpdateBBox();
}
