#pragma once

#include "core/gm/gm_box.h"
#include "plug/font/font.h"
#include "plug/model/tree_generator.h"

// Shows a text under a node: one line, which is squeezed into ClipLength, or several lines, which wrap at ClipLength.
class CPlugTreeGenText : public CPlugTreeGenerator {
    MW_CLASS(CPlugTreeGenText, CPlugTreeGenerator)

    // Which part of the text lies at the node's origin. With `None`, the first base line begins there.
    enum class EAlignHorizontal : u32 { Left, HCenter, Right, None };
    // In a single line, VCenter centers the ascent of the font, and VCenter2 its capital letters, if these are known.
    enum class EAlignVertical : u32 { Top, VCenter, Bottom, None, VCenter2 };
    static constexpr u32 kSingleLine = 0xFFFFFFFF, kNoEndLine = 0xFFFFFFFF;

    CPlugTreeGenText() { Flags.IsSaveGenerated = true; }

    void Generate(CPlugTree& tree) override { GenerateWithLinks(tree, nullptr); }
    void GenerateWithLinks(CPlugTree& tree, CUrlLinks* links);
    void ClearGenerated(CPlugTree& tree) override;
    u32 GetLineCount() const; // how many lines the whole text needs

    CFastStringInt Text;
    CMwNodRef<CPlugFont> Font;
    GmColor Color{ 1, 1, 1 };
    float Alpha = 1;
    bool ForceEmbossed = false;
    float Height = 0.1f; // also the distance between lines
    float RatioXY = 0.9f;
    EAlignHorizontal AlignHorizontal = EAlignHorizontal::None;
    EAlignVertical AlignVertical = EAlignVertical::None;
    float ClipLength = -1; // the greatest width of lines, if above 0
    // How many lines of a text that wraps are kept: the first ones, or with Bottom the last ones. 0 keeps all lines.
    // With kSingleLine, the text is one line, which does not wrap.
    u32 MaxLine = kSingleLine;
    // For text that wraps: if ClipLineMax is set and above ClipLineMin, the lines from ClipLineMin to ClipLineMax - 1
    // are shown, whatever MaxLine says. With Bottom, line ClipLineMax is shown, too, but lines that MaxLine does not
    // keep are hidden.
    u32 ClipLineMin = 0, ClipLineMax = kNoEndLine;

    // The members from here on are not saved.
    bool LastLineTakesRest = false;
    // if there is room, rows that continue a line are indented, to look unlike new lines
    bool IndentsWrappedLines = false;
    bool DynamicGeometry = false;
    // The box around the generated text, in the space of the node's parent. For a single line, this is the box before
    // the line is aligned and squeezed into ClipLength, so it can differ from what is shown.
    GmBoxAligned TextBox;

private:
    void BuildSingleLine(CPlugTree& tree, CUrlLinks* links);
    float GetSingleLineOffsetY(const GmBoxAligned& lineBox) const;
    struct SRow {
        CFastStringInt Text;
        bool ContinuesLine = false; // whether the row continues the one above
    };
    size_t GetFittingSize(std::u16string_view word, float room) const;
    std::vector<SRow> BreakLines(u32 limit) const;
    void BuildLines(CPlugTree& tree, CUrlLinks* links);
    void PlaceLines(std::span<CPlugTree* const> lines) const;
    float GetOffsetX(const GmBoxAligned& box) const;
    float GetOffsetY(const GmBoxAligned& box) const;
    float GetIndent() const { return IndentsWrappedLines && ClipLength > 4 * Height ? Height : 0; }
    GmVec4 GetColor() const { return { Color.r, Color.g, Color.b, Alpha }; }
};
template <>
inline constexpr SMwEnum EnumOf<CPlugTreeGenText::EAlignHorizontal> = { "", { "Left", "HCenter", "Right", "None" } };
template <>
inline constexpr SMwEnum EnumOf<CPlugTreeGenText::EAlignVertical> = {
    "", { "Top", "VCenter", "Bottom", "None", "VCenter2" }
};

// Gives the node a generator for one line, and runs it.
void CreateTextTree(CPlugTree& tree, CFastStringInt text, CPlugFont* font, SPlugFontSize size, const GmVec4& color,
                    float squeezeAboveWidth = -1);
