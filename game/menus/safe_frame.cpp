/*
 * Fits a picture of a chosen size into a part of the screen: the camera's view is widened until
 * that picture can be seen whole, and a band with a border is drawn around it. Update derives Zoom
 * from the sizes in pixels and moves the corners of the overlay; ApplyToCamera then builds the
 * projection from the same Zoom. Both start from the view that the camera's owner has set, which
 * is remembered because the projection itself gets overwritten.
 */
#include "game/menus/safe_frame.h"

#include "hms/view/viewport.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "plug/shading/shader_apply.h"
#include "scene/objects/mobil.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <cmath>

// clang-format off
MW_CLASS_TABLE(CGameSafeFrameConfig) = {
    .ClassId = 0x030B7000,
    .Factory = MwNew<CGameSafeFrameConfig>,
    .Members = {
        FIELD(Color),
        FIELD(LinesColor),
    },
};

MW_CLASS_TABLE(CGameSafeFrame) = {
    .ClassId = 0x030B6000,
    .Factory = MwNew<CGameSafeFrame>,
    .Members = {
        FIELD(SafeFrameSizeX),
        FIELD(SafeFrameSizeY),
        FIELD(Zoom),
        FIELD(Position),
        FIELD(AutoZoom),
    },
};
// clang-format on

CMwNodRef<CGameSafeFrameConfig> CGameSafeFrameConfig::s_FrameColors;

CGameSafeFrame::CGameSafeFrame() = default;
CGameSafeFrame::~CGameSafeFrame()
{
    if (FramedCamera && m_Scene) FramedCamera->RemoveOverlay(*m_Scene);
}

// What the camera shows, and what a picture of SafeFrameSizeX x SafeFrameSizeY pixels would show.

GmVec2 CGameSafeFrame::GetPixelSize() const
{
    const SHmsNat2 size = Viewport ? Viewport->GetSize() : SHmsNat2();
    const GmVec2 part = ViewRect.GetSize() * 0.5f;
    // ViewRect spans 2 units for the full screen, hence the half above. The minimum of 1 keeps the
    // division by size.y in GetSafeWindow defined.
    return { std::max(part.x * float(size.x), 1.f), std::max(part.y * float(size.y), 1.f) };
}

// Returns half the height of the view at a distance of 1, as the camera's owner has set it, even if ApplyToCamera has
// changed it since.
float CGameSafeFrame::GetOriginalViewHalfHeight() const
{
    if (!FramedCamera) return 1;
    const CHmsCamera& camera = FramedCamera->GetHmsCamera();
    // If YMin and YMax are unchanged, the projection is still the one set by ApplyToCamera, and
    // the remembered height counts. Otherwise the height comes from the field of view in degrees:
    // 90 degrees yield tan(45 degrees) = 1.
    const bool isOwn = camera.Projection.YMin == m_AppliedView.YMin && camera.Projection.YMax == m_AppliedView.YMax;
    return isOwn ? m_OriginalViewHalfHeight : std::tan(camera.GetFov() * (kPi / 360));
}

GmRect CGameSafeFrame::GetSafeWindow() const
{
    const GmVec2 size = GetPixelSize();
    const float zoom = Zoom > 0 ? Zoom : 1;
    // With an original half height of 1, 1024 x 768 pixels, a target of 1920 x 1080 and a Zoom of
    // 0.5333, y is 768 / 1080 / 0.5333 = 1.333 and x is 1.778: as wide as the target window, but
    // higher.
    const float y = GetOriginalViewHalfHeight() * size.y / float(std::max(SafeFrameSizeY, 1u)) / zoom;
    const float x = y * size.x / size.y;
    return { x * (Position.x - 1), y * (Position.y - 1), x * (Position.x + 1), y * (Position.y + 1) };
}

GmRect CGameSafeFrame::GetTargetWindow() const
{
    const float y = GetOriginalViewHalfHeight();
    const float x = y * float(std::max(SafeFrameSizeX, 1u)) / float(std::max(SafeFrameSizeY, 1u));
    return { -x, -y, x, y };
}

GmRect CGameSafeFrame::GetTargetRectInView() const
{
    GmRect inner = GetTargetWindow();
    inner.Map(GmScaleOffset2().SetFromRects(GetSafeWindow(), { -1, -1, 1, 1 }));
    return inner;
}

void CGameSafeFrame::ApplyToCamera()
{
    if (!m_IsEnabled || !FramedCamera) return;
    GmFrustum& view = FramedCamera->GetHmsCamera().Projection;
    // This must be read before the projection is overwritten; otherwise each picture would widen a
    // view that has been widened already.
    m_OriginalViewHalfHeight = GetOriginalViewHalfHeight();
    view.SetPerspectiveRect(GetSafeWindow(), view.ZNear, view.ZFar);
    m_AppliedView = view;
}

// Drawing the safe frame.

static CMwNodRef<CPlugTree> NewTree(CPlugVisual& visual, const SAlphaColor& color, float depth)
{
    const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
    shader->SetBlend(kBlendAlpha);
    shader->SetVertexColorMode(CPlugShaderGeneric::Custom, color, color.a);
    const CMwNodRef<CPlugTree> tree = new CPlugTree;
    tree->SetVisual(&visual, shader.Get());
    GmIso4 place;
    place.Transl.z = depth;
    tree->SetLocation(place);
    return tree;
}

void CGameSafeFrame::Build()
{
    constexpr SAlphaColor kDark = { {}, 0.8f };
    const CGameSafeFrameConfig* const config = CGameSafeFrameConfig::s_FrameColors.Get();
    m_Band = new CPlugVisualIndexedTriangles;
    // Vertices 0 to 3 are the inner corners and 4 to 7 the outer ones, in the same order; Update
    // fills in their positions. For i = 3, `next` wraps round to 0 and the triangles are 3, 7, 0
    // and 0, 7, 4.
    m_Band->SetVertexCount(8);
    for (u16 i = 0; i < 4; ++i) { // two triangles for each side of the band
        const u16 next = (i + 1) % 4;
        for (const u16 corner : { i, u16(i + 4), next, next, u16(i + 4), u16(next + 4) })
            m_Band->GetIndices().push_back(corner);
    }
    m_Band->MarkIndexationChanged();
    m_Border = new CPlugVisualIndexedLines;
    m_Tree = new CPlugTree;
    m_Tree->AddChild(NewTree(*m_Band, config ? config->Color : kDark, 1).Get());
    m_Tree->AddChild(NewTree(*m_Border, config ? config->LinesColor : kDark, 0.8f).Get());
    const CMwNodRef<CSceneMobil> mobil = new CSceneMobil;
    mobil->SetTree(m_Tree.Get());
    m_Scene = new CScene2d;
    m_Scene->SetOverlayRect({ ViewRect.XMin, ViewRect.YMin }, { ViewRect.XMax, ViewRect.YMax });
    m_Scene->AddObject(*mobil);
    FramedCamera->AddOverlay(*m_Scene, 3);
}

// The corners go round the rectangle, so that neighbours in the array share a side; the triangles
// of the band and the lines of the border need this.
static std::array<GmVec3, 4> GetCorners(const GmRect& rect)
{
    return { { { rect.XMin, rect.YMin, 0 },
               { rect.XMin, rect.YMax, 0 },
               { rect.XMax, rect.YMax, 0 },
               { rect.XMax, rect.YMin, 0 } } };
}

void CGameSafeFrame::Update()
{
    if (!m_IsEnabled) return;
    const GmVec2 size = GetPixelSize();
    // The smaller ratio lets both sides fit: 1024 / 1920 = 0.533 and 768 / 1080 = 0.711 give
    // 0.533. A Zoom set from outside lasts only until here.
    Zoom = AutoZoom
               ? std::min(size.x / float(std::max(SafeFrameSizeX, 1u)), size.y / float(std::max(SafeFrameSizeY, 1u)))
               : 1;
    if (!FramedCamera) return;
    if (!m_Scene) Build();
    m_Scene->SetOverlayRect({ ViewRect.XMin, ViewRect.YMin }, { ViewRect.XMax, ViewRect.YMax });

    const auto inner = GetCorners(GetTargetRectInView()), outer = GetCorners({ -1, -1, 1, 1 });
    for (size_t i = 0; i < 4; ++i) {
        m_Band->GetVertexArray()[i].Pos = inner[i];
        m_Band->GetVertexArray()[i + 4].Pos = outer[i];
    }
    m_Band->MarkChanged();
    constexpr GmVec4 kWhite{ 1, 1, 1, 1 };
    // The lines are added anew each time, so the former ones have to go first.
    m_Border->SetVertexCount(0);
    m_Border->GetIndices().clear();
    m_Border->AddLineEx({ inner[0], kWhite }, { inner[1], kWhite });
    m_Border->ContinueLine({ inner[2], kWhite });
    m_Border->ContinueLine({ inner[3], kWhite });
    m_Border->LinkLastTo(0);
    m_Border->MarkChanged();
    m_Border->MarkIndexationChanged();
    m_Tree->UpdateBBox();
}

void CGameSafeFrame::SetEnabled(bool isEnabled)
{
    AutoZoom = isEnabled;
    // m_IsEnabled changes only after this call: when the frame is switched off, Update still runs
    // once and sets Zoom back to 1.
    Update();
    m_IsEnabled = isEnabled;
    if (m_Scene) m_Scene->GetZone()->IsVisible = isEnabled;
}
