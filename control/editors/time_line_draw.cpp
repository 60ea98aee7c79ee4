// How a time line is drawn. On the screen, x grows to the left. The earliest time is at the left edge, which is x = 0,
// and the top is y = 0. In this file, `left` and `right` name the smaller and the greater x, so they are the other way
// round than on the screen.
#include "control/editors/time_line.h"
#include "plug/geometry/visuals/visual_2d.h"
#include "plug/shading/shader_apply.h"

#include <algorithm>
#include <cmath>

// The shapes of one drawing, by the depth at which they stand.
struct CControlTimeLine2::SPainting {
    // The values index `Layers`, `m_Trees` and the depths in Show, so their order matters: Show
    // makes quads for the layers before kLines and lines for the rest.
    enum ELayer { kQuads, kBackQuads, kLines, kBackLines };
    // For a quad, From must hold the smaller x and y, because Show takes its size as To - From.
    // For a line, either end may come first.
    struct SShape {
        GmVec2 From, To;
        GmVec4 Color;
    };
    static constexpr size_t kMaxLines = 5000;

    // Drops a line silently once its layer holds kMaxLines, which bounds the vertices that Show
    // writes. Quads have no such limit.
    void Add(ELayer layer, GmVec2 from, GmVec2 to, const GmVec4& color)
    {
        if (layer < kLines || Layers[layer].size() < kMaxLines) Layers[layer].push_back({ from, to, color });
    }

    std::array<std::vector<SShape>, 4> Layers;
};

constexpr GmVec4 kBlack{ 0, 0, 0, 1 }, kWhite{ 1, 1, 1, 1 };

// Gathers the shapes and hit areas anew, then hands the shapes to Show. Within a layer, a later
// shape is meant to cover an earlier one, so the background comes first and the highlight of the
// pointed key last.
void CControlTimeLine2::Draw()
{
    Box.SetMinMax({ -Width, -Height, 0 }, {});
    m_HitAreas.clear();
    SPainting painting;
    painting.Add(painting.kBackQuads, { -Width, -Height }, {}, BgColor);
    // The limit spares a long loop if TrackCount is huge, since Add would drop the further lines
    // anyway.
    for (u32 i = 1; i <= std::min<size_t>(TrackCount, painting.kMaxLines); ++i)
        painting.Add(painting.kBackLines, { 0, -TrackHeight * float(i) }, { -Width, -TrackHeight * float(i) },
                     TrackSeparationColor);
    painting.Add(painting.kBackQuads, { -Width, -Height }, { 0, RulerHeight - Height }, RulerBgColor);
    m_HitAreas.push_back({ { -Width, -Height }, { 0, RulerHeight - Height }, 3, { kRuler, {} } });
    DrawRangeAndDeadZones(painting);
    if (SIo* const io = GetIo()) {
        // The sum is made in 64 bits so that it cannot wrap. If TrackStart is beyond the last
        // track, the loop does not run.
        const u64 end = std::min<u64>(io->GetTrackCount(), u64(TrackStart) + TrackCount);
        for (u32 track = TrackStart; track < end; ++track) DrawTrack(painting, track);
        DrawRuler(painting);
    }
    DrawTimeCursor(painting);
    // Comes after the drawing of tracks, ruler and cursor, because they fill `m_HitAreas`. Nothing
    // may be added to that vector while `pointed` is in use, since growing it could move the
    // areas.
    const SHitArea* const pointed = IsInScene ? FindHit(GetPointer()) : nullptr;
    if (pointed && pointed->Hit.Kind == kKey) painting.Add(painting.kQuads, pointed->Min, pointed->Max, KeyFocusColor);
    Show(painting);
    CControlBase::Draw();
}

// Draws the selected range, and shades the times before 0 and after the end of the content.
void CControlTimeLine2::DrawRangeAndDeadZones(SPainting& painting) const
{
    const float bottom = -Height, top = RulerHeight - Height;
    const auto clampX = [this](float x) { return std::max(std::min(x, 0.f), -Width); };
    // The later time has the smaller x, so the end of the range gives the From corner. With a
    // Width of 1 and the times 0 to 4 in view, a range from 1 to 3 covers x from -0.75 to -0.25.
    if (HasRange())
        painting.Add(painting.kBackQuads, { clampX(GetX(m_RangeEnd)), bottom }, { clampX(GetX(m_RangeStart)), top },
                     kWhite);
    else if (m_RangeStart != kUnset)
        painting.Add(painting.kLines, { GetX(m_RangeStart), bottom }, { GetX(m_RangeStart), top }, kWhite);
    if (GetStart() < 0) painting.Add(painting.kQuads, { clampX(GetX(0)), bottom }, {}, DeadZoneColor);
    // If the content ends before the first time in view, its x is above 0 and is clamped to 0, so
    // the whole control is shaded.
    if (m_ContentEnd > 0 && m_ContentEnd < GetStart() + GetSpan())
        painting.Add(painting.kQuads, { -Width, bottom }, { clampX(GetX(m_ContentEnd)), 0 }, DeadZoneColor);
}

// Needs a living SIo, which Draw has checked, and a track that is not before TrackStart.
void CControlTimeLine2::DrawTrack(SPainting& painting, u32 track)
{
    SIo& io = *GetIo();
    const float top = -TrackHeight * float(track - TrackStart), bottom = top - TrackHeight;
    // The block is inset by this margin, but its highlight is not. With the default heights, (0.05
    // - 0.047) / 2 leaves a rim of 0.0015 above and below a selected block.
    const float margin = (TrackHeight - BlockHeight) / 2;
    for (u32 block = 0; block < io.GetBlockCount(track); ++block) {
        const float right = std::max(std::min(GetX(io.GetBlockStart(track, block)), 0.f), -Width);
        const float left = std::max(std::min(GetX(io.GetBlockEnd(track, block)), 0.f), -Width);
        // Both ends of a block out of view are clamped to the same edge. With a Width of 1 and the
        // times 0 to 1 in view, a block from 2 to 3 gives -1 twice. Its keys are skipped with it.
        if (left == right) continue;
        if (m_ShowBlocks) {
            const SElement element = { s32(track), s32(block) };
            m_HitAreas.push_back({ { left, bottom }, { right, top }, 1, { kBlock, element } });
            // The key is not compared, so a block is also highlighted while one of its keys is
            // selected.
            if (m_Selected.Track == element.Track && m_Selected.Block == element.Block)
                painting.Add(painting.kQuads, { left, bottom }, { right, top }, BlockHighLightColor);
            GmColor color;
            io.GetBlockColor(track, block, &color);
            painting.Add(painting.kQuads, { left, bottom + margin }, { right, top - margin },
                         { color.r, color.g, color.b, 1 });
        }
        DrawKeys(painting, track, block, top);
    }
}

// Draws the keys of a block. If blocks are shown, the first and the last key do not reach beyond their block.
void CControlTimeLine2::DrawKeys(SPainting& painting, u32 track, u32 block, float top)
{
    SIo& io = *GetIo();
    const u32 count = io.GetKeyCount(track, block);
    u32 first = 0;
    // A binary search, which relies on the keys being in the order of time. For keys at 0.2, 0.5
    // and 0.8 and a view from 0.4, it asks for key 1, then key 0, and ends with `first` = 1.
    for (u32 rest = count; rest > 0;) { // finds the first key in view
        const u32 half = rest / 2;
        const bool isEarlier = io.GetKeyTime(track, block, first + half) < GetStart();
        if (isEarlier) first += half + 1;
        rest = isEarlier ? rest - half - 1 : half;
    }
    for (u32 key = first; key < count; ++key) {
        const float time = io.GetKeyTime(track, block, key);
        // The keys after this one are no earlier, so none of them can be in view either.
        if (!IsShown(time)) return;
        const SElement element = { s32(track), s32(block), s32(key) };
        // A range takes precedence: while there is one, a selected key outside it is not marked.
        const bool isMarked = HasRange() ? IsInRange(time) : element == m_Selected;
        const float height = isMarked ? KeyHighLightHeight : KeyHeight;
        const float half = (isMarked ? KeyHighLightWidth : KeyWidth) / 2;
        const float x = GetX(time), inset = (TrackHeight - height) / 2, edge = 0.05f * height;
        const GmVec2 min{ m_ShowBlocks && key + 1 == count ? x : x - half, top - TrackHeight + inset };
        const GmVec2 max{ m_ShowBlocks && key == 0 ? x : x + half, top - inset };
        painting.Add(painting.kQuads, min, max, kBlack);
        painting.Add(painting.kQuads, { min.x + edge, min.y + edge }, { max.x - edge, max.y - edge },
                     isMarked ? KeyHighLightColor : KeyColor);
        // Depth 0 puts keys in front of blocks (1), the time cursor (2) and the ruler (3) when the
        // pointer is over several of them.
        m_HitAreas.push_back({ min, max, 0, { kKey, element } });
    }
}

// Draws ticks at whole multiples of a step. Each tenth tick is long. Without a `SnapRate`, all ticks are long if fewer
// than 100 units of the ruler are in view.
void CControlTimeLine2::DrawRuler(SPainting& painting) const
{
    const double start = GetStart(), span = GetSpan();
    const u32 snapRate = GetIo()->SnapRate;
    double step = 1, longEvery = 10;
    if (snapRate > 0)
        step = 1. / snapRate;
    else {
        if (!(RulerLength > 0) || !std::isfinite(RulerLength)) return;
        // By default the span is 1 and RulerLength is 1000, so `unit` ends at 1000 and `digits` at
        // 4. The step is then 100 units, or 0.1 in time. The limit of 80 ends the loop even if the
        // span is infinite.
        double unit = 0.1; // becomes the largest power of ten in the span, in units of the ruler
        s32 digits = 0;
        for (; digits < 80 && 10 * unit <= span * RulerLength; ++digits) unit *= 10;
        if (digits < 3) longEvery = 1;
        step = (digits < 3 ? unit : unit / 10) / RulerLength;
    }
    // Steps grow tenfold until the ticks fit. A SnapRate of 30 over a span of 3600 would need
    // 108000 ticks, so the step grows twice, from 1/30 to 10/3, and 1080 remain. The maximum is
    // below kMaxLines because the track separators share the layer.
    constexpr double kMaxTicks = 4000;
    while (span / step > kMaxTicks) step *= 10;
    const float bottom = -Height;
    // Rounding towards 0 can put the first tick before the view, and the extra tick at the end
    // makes up for rounding in the quotient. IsShown drops those outside.
    const double first = std::trunc(start / step), last = std::trunc((start + span) / step) + 1;
    // Counts the ticks by whole numbers, because a double that is far from 0 stays the same when 1 is added.
    for (u32 tick = 0; tick <= last - first; ++tick) {
        const double i = first + tick;
        const float time = float(i * step);
        if (!IsShown(time)) continue;
        // `i` counts from time 0 and not from the edge of the view, so long ticks keep their times
        // when the view scrolls.
        const bool isLong = std::fmod(i, longEvery) == 0;
        painting.Add(painting.kBackLines, { GetX(time), bottom },
                     { GetX(time), bottom + (isLong ? RulerHeight : RulerHeight / 2) },
                     isLong ? RulerLinesColorBig : RulerLinesColorSmall);
    }
    if (IsShown(0)) painting.Add(painting.kBackLines, { GetX(0), bottom }, { GetX(0), 0 }, kBlack);
}

void CControlTimeLine2::DrawTimeCursor(SPainting& painting)
{
    if (!IsShown(Time)) return;
    const float x = GetX(Time);
    const GmVec2 min{ x - TimeCursorWidth / 2, -Height }, max{ x + TimeCursorWidth / 2, TimeCursorHeight - Height };
    painting.Add(painting.kQuads, min, max, m_TimeCursorHandleColor);
    m_HitAreas.push_back({ min, max, 2, { kTimeCursor, {} } });
    painting.Add(painting.kLines, { x, -Height }, { x, 0 }, TimeCursorLineColor);
}

void CControlTimeLine2::Show(const SPainting& painting)
{
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    if (!drawTree) return;
    // Looking at the first tree is enough, because all four are made and attached together. They
    // are made again when the draw tree has changed.
    if (!m_Trees[0] || m_Trees[0]->GetParent() != drawTree) {
        const CMwNodRef<CPlugShaderApply> shader = new CPlugShaderApply;
        shader->SetBlend(kBlendAlpha);
        shader->SetShadowRecvGroups(0);
        shader->RenderFlags.ProjectorReceiver = false;
        // In the order of ELayer. From front to back this gives lines, quads, back lines and back
        // quads.
        constexpr float kDepths[] = { 0.01f, 0.02f, 0.005f, 0.015f };
        for (u32 i = 0; i < m_Trees.size(); ++i) {
            ReleaseTree(m_Trees[i]);
            m_Trees[i] = new CPlugTree;
            m_Trees[i]->SetLocation({ {}, { 0, 0, kDepths[i] } });
            CPlugVisual* const visual =
                i < SPainting::kLines ? static_cast<CPlugVisual*>(new CPlugVisualQuads2D) : new CPlugVisualLines2D;
            visual->SetUseVertexColor(true);
            m_Trees[i]->SetVisual(visual, shader.Get(), nullptr, true);
            drawTree->AddChild(m_Trees[i].Get());
        }
    }
    for (u32 i = 0; i < m_Trees.size(); ++i) {
        const std::vector<SPainting::SShape>& shapes = painting.Layers[i];
        auto& visual = static_cast<CPlugVisual2D&>(*m_Trees[i]->Visual);
        const bool isQuads = i < SPainting::kLines;
        visual.SetVertexCount(u32(shapes.size()) * (isQuads ? 4 : 2));
        for (u32 j = 0; j < shapes.size(); ++j) {
            const auto& [from, to, color] = shapes[j];
            if (isQuads)
                static_cast<CPlugVisualQuads2D&>(visual).SetQuad(j, (from + to) * 0.5f, to - from, color);
            else {
                visual.GetVertexArray()[2 * j] = { from, { 1, 1 }, color };
                visual.GetVertexArray()[2 * j + 1] = { to, { 1, 1 }, color };
            }
        }
        visual.MarkChanged();
        // Box spans the whole control and was set at the start of Draw, so no bounds are worked
        // out from the shapes.
        visual.SetBBox(Box);
        m_Trees[i]->Flags.IsVisible = !shapes.empty();
    }
}

void CControlTimeLine2::Clean()
{
    for (CMwNodRef<CPlugTree>& tree : m_Trees) ReleaseTree(tree);
    CControlBase::Clean();
}

// The full redraw moves the highlight to the key now under the pointer.
void CControlTimeLine2::UpdateHover()
{
    Draw();
    CControlBase::UpdateHover();
}
