/*
 * Draws the labels of a 3D scene into a flat overlay. In each frame, Update asks the wanted
 * markers for their places, SHud3dLayout arranges the parts of a label, and Draw turns them into
 * quads, text and pictures. Quads and text go into a draw set that is taken before the first label
 * and flushed after the last one. Pictures are lasting objects instead, so they must be hidden
 * first and shown again where needed. x grows to the left throughout, which turns the usual signs
 * around.
 */
#include "game/hud/hud3d.h"

#include "core/commands/clock.h"
#include "core/gm/gm_box.h"
#include "hms/physics/coll_zone.h"
#include "plug/file/bitmap.h"
#include "plug/font/font.h"
#include "plug/geometry/sprite_tree.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"
#include "scene/helpers/helper_drawer.h"
#include "scene/pocs/camera.h"
#include "scene/scene2d.h"
#include "scene/scene3d.h"
#include "scene/scene_phy.h"

#include <algorithm>

// clang-format off
#define SETTING(name, ...) FIELD_AS(name, Settings.name __VA_OPT__(,) __VA_ARGS__)
MW_CLASS_TABLE(CGameHud3d) = {
    .ClassId = 0x03088000,
    .Members = {
        VALUE(CScene2d*, Overlay, .Access = kRead, GET(GetOverlayNod)),
        SETTING(Players),
        SETTING(Markers),
        SETTING(DisplayAvatar),
        SETTING(DisplayName),
        SETTING(DisplayBg),
        SETTING(DoDistanceFade),
        SETTING(DistMax),
        SETTING(DisplaySize),
        SETTING(PlayerBaseTint),
        SETTING(PlayerBaseAlpha),
        SETTING(MarkerBaseTint),
        SETTING(MarkerBaseAlpha),
        SETTING(WorldCartoucheAltitude),
        SETTING(ScreenCartoucheAltitude),
        SETTING(ForceNameShadow),
        SETTING(NameClipLengthSizeRatio),
        SETTING(NameRatioXY),
        SETTING(LineWidthRatio),
        SETTING(GaugeYPos),
        SETTING(GaugeHeight),
        SETTING(GaugeWidth),
        SETTING(VisibilityFadeDuration),
        SETTING(VisibilityTestPeriod),
    },
};
// clang-format on

// A picture in a label. Its object in the overlay is made once, and changed in each frame.
struct CGameHud3d::SPicture {
    explicit SPicture(CScene2d& overlay) { overlay.AddObject(*Mobil); }
    ~SPicture() { Mobil->RemoveFromScene(); }

    void Show(CPlugBitmap& bitmap, GmVec2 center, float size, const GmVec4& color)
    {
        // One unit of x covers kAspect times as many pixels as one unit of y, so the height gets
        // that factor to keep the picture square.
        BuildSpriteTree(&Tree, &bitmap, { .Size = { size, size * SHud3dLayout::kAspect }, .Color = color });
        Mobil->SetTree(Tree.Get());
        Mobil->SetLocation({ {}, { center.x, center.y, 0 } });
        // Undoes the Hide that Update calls for each label before it draws it.
        Mobil->SetIsVisible(true);
    }

    const CMwNodRef<CSceneMobil> Mobil = new CSceneMobil;
    CMwNodRef<CPlugTree> Tree;
};

CGameHud3d::CGameHud3d(CScene3d& scene) : Shapes(scene), Overlay(new CScene2d), m_Scene(&scene)
{
    Overlay->SetOverlayRect({ -1, -1 }, { 1, 1 });
    m_Drawer = std::make_unique<CSceneHelperDrawer>(*Overlay); // only now, because SetOverlayRect makes the zone
}

CGameHud3d::~CGameHud3d() = default;

CScene2d& CGameHud3d::GetOverlay() const { return *Overlay; }

// The drawer and `m_Font` must hold the same font: Draw measures a name with `m_Font` to size the
// label, and the drawer then writes it.
void CGameHud3d::SetFont(CPlugFont* font)
{
    m_Font = font;
    m_Drawer->SetFont(font);
}

// Adding and removing markers, with their labels.

SHud3dMarker& CGameHud3d::AddObjectMarker(CSceneMobil& object)
{
    GmBoxAligned box;
    object.GetBBox(&box);
    // The label lives on the heap, so the returned reference stays valid when the vector grows,
    // until the marker is removed.
    SHud3dMarker& marker = m_Players.emplace_back(new SLabel)->Marker;
    // Reset clears the whole marker, so it has to come before `Mobil` and the flag are set.
    marker.Reset(box);
    marker.Mobil = &object;
    marker.VanishesIfMobilIsDestroyed = true;
    return marker;
}

SHud3dMarker& CGameHud3d::AddBoxMarker(const GmIso4& location, const GmBoxAligned& box)
{
    SHud3dMarker& marker = m_Markers.emplace_back(new SLabel)->Marker;
    // The box is copied because Transform changes it in place. With no `Mobil` set, the result is
    // a place in the world.
    marker.Reset(GmBoxAligned(box).Transform(location));
    return marker;
}

// Finds the label by the marker's address, not by its contents, so the caller must pass the
// reference it got when adding.
void CGameHud3d::RemoveMarker(const SHud3dMarker& marker)
{
    for (FLabels* labels : { &m_Players, &m_Markers })
        std::erase_if(*labels, [&](const auto& label) { return &label->Marker == &marker; });
}

void CGameHud3d::RemoveObjectMarker(const SHud3dMarker& marker)
{
    // Without an object only the marker itself goes. Otherwise null would match each box marker
    // that has no `Mobil`.
    if (const CMwNod* const object = marker.Mobil.Nod())
        std::erase_if(m_Markers, [&](const auto& label) { return label->Marker.Mobil.Nod() == object; });
    RemoveMarker(marker);
}

// Drawing a frame.

static float GetPictureWidth(const SHud3dSettings& settings) { return settings.DisplaySize * 0.015f; }

// Needs at least one part besides gauges, since `CountWithoutGauges() - 1` is unsigned and would
// wrap. With DisplaySize 2, pictures are 0.03 wide and the spacing is 0.003. An avatar and a name
// of 0.2 then make a row of 0.03 + 0.003 + 0.2 = 0.233, and a box 0.239 wide.
SHud3dLayout::SHud3dLayout(const SHud3dSettings& settings, const SParts& parts, GmVec2 anchor, float halfWidth)
    : PictureWidth(GetPictureWidth(settings))
{
    constexpr float kEdge = 0.99f;
    const float spacing = PictureWidth * 0.1f, margin = spacing;
    const float gauge = parts.GaugeCount ? settings.GaugeWidth * settings.DisplaySize : 0;
    // Gauges widen the label only through the name's column, so a short name still gets a box as
    // wide as the gauge.
    const float name = parts.HasName ? std::max(parts.NameWidth, gauge) : 0;
    const float row = PictureWidth * float(u32(parts.HasAvatar) + parts.HasWhiteSquare) +
                      spacing * float(parts.CountWithoutGauges() - 1) + name;
    const float icon = parts.HasIcon ? parts.IconSize * kAspect : 0;
    const float gauges = float(parts.GaugeCount) * settings.GaugeHeight * settings.DisplaySize;
    Size = { std::max(row, parts.HasIcon ? parts.IconSize : 0) + 2 * margin,
             PictureWidth * kAspect + margin + gauges + icon };

    const auto clamp = [](float center, float size, float edge) {
        // A box larger than the screen would give a negative limit, which std::clamp does not
        // allow as its upper bound here. It is centred instead. A box 0.239 wide in a view with
        // edge 1 can move 0.99 - 0.1195 = 0.8705 to either side.
        const float most = std::max(kEdge * edge - size / 2, 0.f);
        return std::clamp(center, -most, most);
    };
    Center = { clamp(anchor.x * halfWidth, Size.x, halfWidth),
               clamp(anchor.y + settings.ScreenCartoucheAltitude, Size.y, 1) };
    // x starts at the left margin and shrinks towards the right. Each part that is present moves
    // it on by its width and the spacing, which gives the order square, avatar, name.
    float x = Center.x + Size.x / 2 - margin;
    const float y = Center.y - icon;
    IconCenter = { x - parts.IconSize / 2, Center.y };
    SquareCenter = { x - PictureWidth / 2, y };
    if (parts.HasWhiteSquare) x -= PictureWidth + spacing;
    AvatarCenter = { x - PictureWidth / 2, y };
    if (parts.HasAvatar) x -= PictureWidth + spacing;
    NameStart = { x, y };
    // With the default GaugeYPos of -1.2 the first gauge lies 0.6 picture heights below the middle
    // of the row, just under its lower edge.
    FirstGaugeY = y + settings.GaugeYPos * 0.5f * kAspect * PictureWidth;
}

// Cuts a gauge into segments with gaps between them, and splits the segment that contains `value`
// into a full and an empty bar. For 0.6 and a step of 0.25, the third segment runs from 0.51 to
// 0.74 and becomes a full bar up to 0.6 and an empty one after it.
std::vector<SHud3dBar> SplitHud3dGauge(float value, float step)
{
    constexpr float kGap = 0.01f;
    // Steps up to 0.1, or from 1 on, give one undivided segment. The lower limit keeps the count
    // at 10 or less, so a segment stays longer than its two gaps and `begin` stays below `end` for
    // the clamp.
    const u32 count = step > 0.1f && step < 1 ? u32(std::lround(1 / step - 1)) + 1 : 1;
    std::vector<SHud3dBar> bars;
    for (u32 i = 0; i < count; ++i) {
        const float begin = float(i) / float(count) + (i > 0 ? kGap : 0),
                    end = float(i + 1) / float(count) - (i + 1 < count ? kGap : 0),
                    full = std::clamp(value, begin, end);
        if (full > begin) bars.push_back({ begin, full, true });
        if (full < end) bars.push_back({ full, end, false });
    }
    return bars;
}

static GmVec4 WithAlpha(const GmColor& color, float alpha) { return { color.r, color.g, color.b, alpha }; }

// Returns a color from red over yellow to green.
static GmVec4 GetGaugeColor(float value, float alpha)
{
    // At 0.5 both red and green are 1, which is yellow. At 0.25 red is still 1 and green is 0.5.
    return { std::clamp(2 - 2 * value, 0.f, 1.f), std::clamp(2 * value, 0.f, 1.f), 0.05f, alpha };
}

void CGameHud3d::Hide(const SLabel& label)
{
    // Pictures are created on first use, so either pointer can be null.
    for (SPicture* const picture : { label.Avatar.get(), label.Icon.get() })
        if (picture) picture->Mobil->SetIsVisible(false);
}

void CGameHud3d::Update(const CSceneCamera& camera)
{
    constexpr size_t kMax = 256;
    SHud3dView view = { .Camera = camera.GetLocation(), .Projection = {}, .NowMs = MwGetTime(EMwClock::Computer) };
    view.Projection.SetProjection(camera.GetHmsCamera().Projection, true);
    // Without physics the zone stays null, and then nothing hides an object.
    if (m_Scene && m_Scene->ScenePhy) view.Zone = m_Scene->ScenePhy->MgrCollision.Get();
    // The overlay gets the shape of the view, so that letters and pictures keep theirs.
    const float halfWidth = camera.GetHmsCamera().GetRatioXY() / SHud3dLayout::kAspect;
    // Draw reads XMax from this frustum as the half width of its layout, so it must be set before
    // any label is drawn. A view of 4:3 gives 0.75.
    Overlay->GetZone()->Frustum = { true, -halfWidth, -1, -1, halfWidth, 1, 1 };
    const SSceneHelperDrawSet& set = m_Drawer->TakeDrawSet();
    m_ShownCount = 0;
    // Box markers come first, so they also use up the limit of kMax labels first.
    for (FLabels* labels : { &m_Markers, &m_Players }) {
        const bool isPlayer = labels == &m_Players;
        for (const auto& label : *labels) {
            // Place is not called for a group that is switched off or after the limit is reached,
            // so the sight state of those markers does not advance either.
            const bool isWanted = (isPlayer ? Settings.Players : Settings.Markers) && m_ShownCount < kMax;
            const auto place = isWanted ? label->Marker.Place(view, Settings) : std::nullopt;
            Hide(*label);
            if (place) Draw(set, *label, *place, isPlayer);
        }
    }
    // Must follow the last Draw, because the labels write into the set taken above.
    m_Drawer->Flush();
    Shapes.Update(view.Camera, Settings.DistMax);
}

static void AddQuad(CPlugVisualIndexedTriangles& quads, GmVec2 center, GmVec2 size, float depth, const GmVec4& color)
{
    quads.AddQuad2D(center - size * 0.5f, center + size * 0.5f, depth, color);
}

void CGameHud3d::DrawBackground(CPlugVisualIndexedTriangles& quads, const SHud3dLayout& layout, GmVec2 lineEnd,
                                const GmVec4& color) const
{
    AddQuad(quads, layout.Center, layout.Size, 0.3f, color);
    // The line is left out if the label is too low to clear its anchor, or if it was pushed down
    // to the anchor to stay on the screen. Only the y of `lineEnd` counts, so the line is vertical
    // under the label's middle.
    const float bottom = layout.Center.y - layout.Size.y / 2;
    if (Settings.ScreenCartoucheAltitude <= layout.Size.y / 2 || bottom <= lineEnd.y) return;
    AddQuad(quads, { layout.Center.x, (bottom + lineEnd.y) / 2 }, // a line leads from the label down towards the object
            { Settings.LineWidthRatio * Settings.DisplaySize, bottom - lineEnd.y }, 0.3f, color);
}

void CGameHud3d::Draw(const SSceneHelperDrawSet& set, SLabel& label, const SHud3dMarker::SPlace& place, bool isPlayer)
{
    const SHud3dMarker& marker = label.Marker;
    const float alpha = place.Opacity * (isPlayer ? Settings.PlayerBaseAlpha : Settings.MarkerBaseAlpha);
    // A negative value means that a gauge is absent. The two sides of the third gauge share one
    // row and count once, even if just one of them is set.
    SHud3dLayout::SParts parts = {
        .HasName = Settings.DisplayName && !marker.Text.empty(),
        .HasAvatar = Settings.DisplayAvatar && Settings.Players && marker.Avatar,
        .HasWhiteSquare = marker.HasWhiteSquare,
        .HasIcon = bool(marker.Icon),
        .IconSize = Settings.IconSizeRatio * Settings.DisplaySize * place.IconScale,
        .GaugeCount =
            u32(marker.Gauge1 >= 0) + (marker.Gauge2 >= 0) + (marker.Gauge3Right >= 0 || marker.Gauge3Left >= 0),
    };
    // Gauges alone do not make a label. The layout below also relies on there being another part.
    if (parts.CountWithoutGauges() == 0) return;
    ++m_ShownCount;
    // The same limit is used for the measured width and for clipping the text, so the box fits a
    // name that is cut off. With the defaults it is 20 * 0.03 = 0.6.
    const float longestName = Settings.NameClipLengthSizeRatio * GetPictureWidth(Settings);
    if (parts.HasName && m_Font)
        parts.NameWidth = std::min(
            longestName, m_Font->MeasureText(marker.Text, { GetPictureWidth(Settings), Settings.NameRatioXY }));
    const SHud3dLayout layout(Settings, parts, place.Anchor, Overlay->GetZone()->Frustum.XMax);
    CPlugVisualIndexedTriangles& quads = *set.Triangles1;
    // An icon that stands alone gets no background.
    if (Settings.DisplayBg && !(parts.HasIcon && parts.CountWithoutGauges() == 1)) {
        const GmColor& tint = isPlayer ? Settings.PlayerBaseTint : Settings.MarkerBaseTint;
        // The background is the mean of the marker's colour and the tint. Both carry the same
        // alpha, so the mean keeps it.
        DrawBackground(quads, layout, place.Anchor, (WithAlpha(marker.Color, alpha) + WithAlpha(tint, alpha)) * 0.5f);
    }
    const auto showPicture = [&](std::unique_ptr<SPicture>& picture, CPlugBitmap& bitmap, GmVec2 center, float size,
                                 const GmVec4& color) {
        // The picture's object is made when it is first needed and then kept with the label, so
        // later frames only change it.
        if (!picture) picture = std::make_unique<SPicture>(*Overlay);
        picture->Show(bitmap, center, size, color);
    };
    if (parts.HasIcon)
        showPicture(label.Icon, *marker.Icon, layout.IconCenter, parts.IconSize,
                    WithAlpha(GmColor().SetLinearFromSrgb(marker.Color), alpha * place.IconOpacityFactor));
    if (parts.HasAvatar)
        showPicture(label.Avatar, *marker.Avatar, layout.AvatarCenter, layout.PictureWidth, { 1, 1, 1, alpha });
    if (parts.HasWhiteSquare)
        AddQuad(quads, layout.SquareCenter, { layout.PictureWidth, layout.PictureWidth * SHud3dLayout::kAspect }, 0.2f,
                { 1, 1, 1, 1 });
    if (parts.HasName && m_Font) {
        // NameStart.y is the middle of the row. The baseline lies below it by the part of the
        // letter height that is not ascent. The division of RatioXY by kAspect cancels the factor
        // in the height, so letters come out as wide as MeasureText assumed.
        const float height = layout.PictureWidth * SHud3dLayout::kAspect,
                    baseLine = layout.NameStart.y - (1 - m_Font->GetAscentRatio()) * height;
        set.DrawText(marker.Text, { layout.NameStart.x, baseLine, 0.1f },
                     { .TextHeight = height,
                       .RatioXY = Settings.NameRatioXY / SHud3dLayout::kAspect,
                       .ClipWidth = longestName,
                       .Color = { 1, 1, 1, alpha },
                       .VAlign = SSceneDebugTextStyle::Above,
                       .HasShadow = Settings.ForceNameShadow });
    }
    DrawGauges(quads, marker, layout, alpha);
}

void CGameHud3d::DrawGauges(CPlugVisualIndexedTriangles& quads, const SHud3dMarker& marker, const SHud3dLayout& layout,
                            float alpha) const
{
    const float width = Settings.GaugeWidth * Settings.DisplaySize,
                height = Settings.GaugeHeight * Settings.DisplaySize;
    // y moves down only after a gauge that is present, so an absent one leaves no empty row.
    float y = layout.FirstGaugeY;
    // `begin` and `end` are fractions of the gauge's width, counted from its left end. x grows to the left.
    const auto addBar = [&](float begin, float end, const GmVec4& color) {
        // Since x grows to the left, `end` gives the smaller x and belongs in the first corner. A
        // gauge 0.1 wide around 0 shows the fractions 0 to 0.25 between x 0.025 and 0.05. Bars
        // fill 0.8 of a row's height, which keeps rows apart.
        const float left = layout.Center.x + width / 2;
        quads.AddQuad2D({ left - width * end, y - height * 0.4f }, { left - width * begin, y + height * 0.4f }, 0.1f,
                        color);
    };
    const GmVec4 empty = { 0.1f, 0.3f, 0.05f, alpha };
    if (marker.Gauge1 >= 0) {
        const float value = std::min(marker.Gauge1, 1.f);
        addBar(0, value, GetGaugeColor(value, alpha));
        addBar(value, 1, empty);
        y -= height;
    }
    if (marker.Gauge2 >= 0) {
        for (const auto& [begin, end, isFilled] : SplitHud3dGauge(marker.Gauge2, marker.Gauge2Step)) {
            const float light = isFilled ? 1 : 0.25f;
            addBar(begin, end, { marker.Color.r * light, marker.Color.g * light, marker.Color.b * light, alpha });
        }
        y -= height;
    }
    if (marker.Gauge3Right >= 0 || marker.Gauge3Left >= 0) {
        // The two sides fill from the outer ends towards the middle, and each can take 0.45 of the
        // width, so a tenth always stays empty between them. An absent side is -1 and clamps to 0.
        // Left 1 and right 0.5 fill 0 to 0.45 and 0.775 to 1.
        constexpr float kHalf = 0.45f;
        const float left = std::clamp(marker.Gauge3Left, 0.f, 1.f), right = std::clamp(marker.Gauge3Right, 0.f, 1.f);
        addBar(kHalf * left, 1 - kHalf * right, empty);
        addBar(0, kHalf * left, GetGaugeColor(left, alpha));
        addBar(1 - kHalf * right, 1, GetGaugeColor(right, alpha));
    }
}
