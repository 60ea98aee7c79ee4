#pragma once

#include "core/id.h"
#include "core/text/text.h"
#include "scene/helpers/helper_drawer.h"

// Prints names with their values, line after line.
class CSceneDebugTextCursor {
public:
    CSceneDebugTextCursor(GmVec2 position, const SSceneHelperDrawSet& set, const SSceneDebugTextStyle& style = {});

    // Moves the cursor by `height`, but at least by the height of the text: up if VAlign is Above, otherwise down.
    void NewLine(float height = 0);
    void Print(std::string_view text, bool advancesX = false, bool advancesY = true);
    void PrintFloat(const char* name, float value);
    void PrintInt(const char* name, s32 value);
    void PrintBool(const char* name, bool value);
    void PrintString(const char* name, const CFastString& text);
    void PrintId(const char* name, CMwId id); // `name` may be null
    void PrintVec3(const char* name, const GmVec3& value, float scale = 1);
    void PrintPair(std::u16string_view name, std::u16string_view value);

    GmVec2 Position;
    SSceneDebugTextStyle Style;
    CFastStringInt LastText; // the text that was printed last

private:
    void PrintText(bool advancesX, bool advancesY);

    const SSceneHelperDrawSet& m_Set;
};

// The latest values of a graph, each with its colour.
struct SSceneDebugGraphSamples {
    static constexpr u32 kCount = 100;
    struct SSample {
        float Value = 0;
        GmVec4 Color;
    };
    std::array<SSample, kCount> Samples;
    u32 Head = 0; // the index in `Samples` at which the next sample is written
};

// A part of the picture, placed by the cells of a grid that starts at the upper left of the picture.
class CSceneDebugPanel {
public:
    struct SPlace {
        u32 Column = 0, Row = 0, ColumnSpan = 1, RowSpan = 1;
    };
    struct SGraph {
        const char* Name = nullptr;
        GmVec4 Color{ 1, 1, 1, 1 };
        float Min = 0, Max = 1;
        bool DrawsBackground =
            true; // true: draws the background first; false: draws only the graph, over what is there
    };

    explicit CSceneDebugPanel(const SSceneHelperDrawSet& set) : m_Set(set) {}

    void Layout(const SPlace& place);
    GmVec3 MapToPanel(float u, float v) const; // u and v go from 0 at the lower left to 1 at the upper right
    void DrawBackground();
    void DrawTitle(std::u16string_view name);
    void DrawGraph(const SSceneDebugGraphSamples& samples, const SPlace& place, const SGraph& graph);
    void AddSampleAndDraw(SSceneDebugGraphSamples& samples, float value, const SPlace& place, const SGraph& graph);

    float CellWidth = 0.6f, CellHeight = 0.3f;
    GmVec2 Offset;
    float X0 = 0, Y0 = 0, X1 = 0, Y1 = 0;

private:
    void DrawRect(float y0, float y1, float z, float opacity);

    const SSceneHelperDrawSet& m_Set;
    u32 m_LabelCount = 0;
};
