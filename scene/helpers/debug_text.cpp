/*
 * Writes debug text and graphs into the draw set of a helper drawer, in coordinates where x grows
 * to the left and y upwards. The cursor turns a value into text, draws it and moves on. The panel
 * first needs Layout, which sets the rectangle that its other methods draw into. Both keep only a
 * reference to the draw set, which must outlive them.
 */
#include "scene/helpers/debug_text.h"

#include "core/text/format.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/geometry/visuals/visual_indexed_triangles.h"

#include <cmath>

CSceneDebugTextCursor::CSceneDebugTextCursor(GmVec2 position, const SSceneHelperDrawSet& set,
                                             const SSceneDebugTextStyle& style)
    : Position(position), Style(style), m_Set(set)
{
}

void CSceneDebugTextCursor::NewLine(float height)
{
    const float step = std::max(height, Style.TextHeight);
    Position.y += Style.VAlign == SSceneDebugTextStyle::Above ? step : -step;
}

// Draws at the current position and only then moves. Going right means a smaller x, so the width
// is subtracted. It is 0 without a font, and then only the line advances. NewLine leaves x alone,
// so a caller that advanced x has to set it back itself.
void CSceneDebugTextCursor::PrintText(bool advancesX, bool advancesY)
{
    const float width = m_Set.DrawText(LastText, { Position.x, Position.y, 0 }, Style);
    if (advancesY) NewLine();
    if (advancesX) Position.x -= width;
}

void CSceneDebugTextCursor::Print(std::string_view text, bool advancesX, bool advancesY)
{
    LastText = WidenLatin1(text);
    PrintText(advancesX, advancesY);
}

void CSceneDebugTextCursor::PrintFloat(const char* name, float value) { Print(Format("%s=%g", name, double(value))); }
void CSceneDebugTextCursor::PrintInt(const char* name, s32 value) { Print(Format("%s=%d", name, value)); }
void CSceneDebugTextCursor::PrintBool(const char* name, bool value)
{
    Print(Format(value ? "%s=$0f0True" : "%s=$f00False", name));
}
void CSceneDebugTextCursor::PrintString(const char* name, const CFastString& text)
{
    Print(Format("%s=%s", name, text.c_str()));
}
void CSceneDebugTextCursor::PrintId(const char* name, CMwId id)
{
    const CFastString text = id.IsAssigned() ? id.GetText() : "<unassigned>";
    name ? PrintString(name, text) : Print(text);
}
void CSceneDebugTextCursor::PrintVec3(const char* name, const GmVec3& value, float scale)
{
    const GmVec3 v = value * scale;
    Print(Format("%s=[%f,%f,%f]", name, double(v.x), double(v.y), double(v.z)));
}
void CSceneDebugTextCursor::PrintPair(std::u16string_view name, std::u16string_view value)
{
    LastText = FormatArgs(u"%1=%2", { name, value });
    PrintText(false, true);
}

// X1 is the left edge and X0 the right one. With the default cell size, column 1 and row 1 give X1
// = 1.6 - 0.6 = 1, Y1 = 0.85 - 0.34 = 0.51, X0 = 0.4 and Y0 = 0.21. Each row leaves 0.04 above it
// for a title.
void CSceneDebugPanel::Layout(const SPlace& place)
{
    constexpr float kTitleHeight = 0.04f;
    X1 = 1.6f - float(place.Column) * CellWidth + Offset.x;
    Y1 = 0.85f - float(place.Row) * (CellHeight + kTitleHeight) + Offset.y;
    X0 = X1 - float(place.ColumnSpan) * CellWidth;
    Y0 = Y1 - float(place.RowSpan) * CellHeight;
}

GmVec3 CSceneDebugPanel::MapToPanel(float u, float v) const
{
    return { X0 + (X1 - X0) * (1 - u), Y0 + (Y1 - Y0) * v, 0.5f };
}

void CSceneDebugPanel::DrawRect(float y0, float y1, float z, float opacity)
{
    const std::array<GmVec3, 4> corners = { { { X0, y0, z }, { X0, y1, z }, { X1, y1, z }, { X1, y0, z } } };
    m_Set.Triangles0->AddQuad(corners, { 0, 0, 0, opacity });
    m_Set.Lines1->AddPolygon(corners, { 0, 0, 0, 0.8f });
}

void CSceneDebugPanel::DrawBackground() { DrawRect(Y0, Y1, 0.5f, 0.3f); }

void CSceneDebugPanel::DrawTitle(std::u16string_view name)
{
    m_Set.DrawText(name, { X1 - 0.01f, Y1 + 0.01f, 0 },
                   { .TextHeight = 0.025f, .VAlign = SSceneDebugTextStyle::Above, .HasShadow = true });
    DrawRect(Y1, Y1 + 0.04f, 0.8f, 0.8f);
}

void CSceneDebugPanel::DrawGraph(const SSceneDebugGraphSamples& samples, const SPlace& place, const SGraph& graph)
{
    constexpr u32 kCount = SSceneDebugGraphSamples::kCount;
    constexpr float kWidth = 0.01f;
    Layout(place);
    // A graph with a background starts a new stack of value labels. Graphs drawn over it continue
    // the count, so their labels go 0.02 lower each time instead of overlapping.
    if (graph.DrawsBackground) {
        DrawBackground();
        m_LabelCount = 0;
    }
    const float range = graph.Max - graph.Min;
    // An empty range puts each value at the bottom instead of dividing by zero. Values outside the
    // range are not clamped and leave the panel.
    const auto getHeight = [&](float value) { return range != 0 ? (value - graph.Min) / range : 0; };
    const float zero = getHeight(0);
    m_Set.Lines1->AddLine(MapToPanel(0, zero), MapToPanel(1, zero), { 0.5f, 0.5f, 0.5f, 1 }, kWidth);

    const SSceneDebugGraphSamples::SSample* previous = nullptr;
    GmVec3 from;
    // Starts one after Head, at the oldest sample, and ends at Head: with Head = 99 the order is 0
    // to 99. A value that is not finite is skipped, and the line joins its neighbours.
    for (u32 i = 0; i < kCount; ++i) {
        const auto& sample = samples.Samples[(samples.Head + 1 + i) % kCount];
        if (!std::isfinite(sample.Value)) continue;
        const GmVec3 to = MapToPanel(float(i) / kCount, getHeight(sample.Value));
        if (previous) m_Set.Lines1->AddLine(from, to, previous->Color, kWidth);
        previous = &sample;
        from = to;
    }

    const auto& newest = samples.Samples[samples.Head];
    const float y = Y1 - 0.005f - float(++m_LabelCount) * 0.02f;
    m_Set.DrawText(WidenLatin1(Format("%f", double(newest.Value))), { X1 - 0.005f, y, 0 },
                   { .TextHeight = 0.02f, .Color = newest.Color, .HasShadow = true });
    if (graph.Name)
        m_Set.DrawText(WidenLatin1(graph.Name), { X1 - 0.005f, Y0 + 0.005f, 0 },
                       { .TextHeight = 0.02f, .Color = { 0, 0, 0, 1 }, .HasShadow = true });
}

void CSceneDebugPanel::AddSampleAndDraw(SSceneDebugGraphSamples& samples, float value, const SPlace& place,
                                        const SGraph& graph)
{
    // Head moves only after drawing, because DrawGraph takes the sample at Head as the newest,
    // both for the label and for the right end of the line.
    samples.Samples[samples.Head] = { value, graph.Color };
    DrawGraph(samples, place, graph);
    samples.Head = (samples.Head + 1) % SSceneDebugGraphSamples::kCount;
}
