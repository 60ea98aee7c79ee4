#include "plug/model/tree_gen_text.h"

#include "core/chunk_rows.h"
#include "plug/font/font_bitmap.h"
#include "plug/font/url_links.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <algorithm>

#define LOOK it.Text, it.Color, it.Alpha, it.Height, it.RatioXY, bool(), it.Font

// clang-format off
MW_CLASS_TABLE(CPlugTreeGenText) = {
    .ClassId = 0x0903F000,
    .Factory = MwNew<CPlugTreeGenText>,
    .Members = {
        FIELD(Text),
        NODE(Font, CPlugFont),
        FIELD(Color),
        FIELD(Height),
        FIELD(RatioXY),
        FIELD(AlignHorizontal),
        FIELD(AlignVertical),
        FIELD(ClipLength),
        FIELD(MaxLine),
        FIELD(ClipLineMin),
        FIELD(ClipLineMax),
    },
    .Chunks = {
        {0x000, kReadOnly, STORES(LOOK)},
        {0x001, kSaved, STORES(LOOK, it.AlignVertical, it.AlignHorizontal)},
        {0x002, kSaved, STORES(it.ClipLength, it.MaxLine, it.ClipLineMin, it.ClipLineMax)},
        {0x003, kSaved, VERSIONED(0, DoFields(archive, it.ForceEmbossed))},
    },
};
// clang-format on

namespace {

struct SWord {
    CFastStringInt Text; // the word, with the separators behind it
    char16_t Last = 0;   // the last character of Text that is no part of a style code; 0: none
    bool EndsLine = false;
};

bool IsAnyOf(char16_t c, std::u16string_view characters) { return characters.find(c) != characters.npos; }

// Chinese and Japanese letters and signs: no blanks stand between their words.
bool IsOfEastAsia(char16_t c)
{
    return (c >= 0x2E80 && c <= 0x312F) || (c >= 0x3190 && c <= 0x9FFF) || (c >= 0xF900 && c <= 0xFAFF) ||
           (c >= 0xFF01 && c <= 0xFF9F);
}

// Returns whether a line may end between two characters.
bool IsBreak(char16_t before, char16_t after)
{
    constexpr std::u16string_view kSeparators = u" !,-./:;?";
    if (IsAnyOf(before, kSeparators)) return !IsAnyOf(after, kSeparators);
    return (IsOfEastAsia(before) || IsOfEastAsia(after)) && before != 0 && !IsAnyOf(after, kSeparators) &&
           !IsAnyOf(
               after,
               u"、。，．：；？！）］｝〕〉》」』】〗’”)]}%…‥・ーゝゞ々ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ") &&
           !IsAnyOf(before, u"（［｛〔〈《「『【〖‘“([{");
}

// Takes the next word off `text`, with the separators behind it. Never cuts a style code apart, not even a link whose
// target holds separators. A word of more than 500 characters comes in parts.
SWord TakeWord(std::u16string_view& text)
{
    constexpr size_t kLongest = 500;
    SPlugFontTextState unused;
    SWord word;
    while (!text.empty() && !word.EndsLine && word.Text.size() < kLongest) {
        std::u16string_view rest = text;
        const std::optional<char16_t> character = unused.ReadCharacter(rest);
        word.EndsLine = character == u'\n';
        if (character && !word.EndsLine) {
            if (IsBreak(word.Last, *character)) break;
            word.Last = *character;
        }
        word.Text += text.substr(0, text.size() - rest.size() - word.EndsLine);
        text = rest;
    }
    return word;
}

} // namespace

void CPlugTreeGenText::ClearGenerated(CPlugTree& tree)
{
    tree.DeleteNonRootedChildren();
    tree.Visual = nullptr;
    tree.Surface = {};
}

void CPlugTreeGenText::GenerateWithLinks(CPlugTree& tree, CUrlLinks* links)
{
    if (!Font || Text.empty()) return ClearGenerated(tree);
    if (MaxLine == kSingleLine)
        BuildSingleLine(tree, links);
    else
        BuildLines(tree, links);
}

u32 CPlugTreeGenText::GetLineCount() const { return MaxLine == kSingleLine ? 1 : Font ? u32(BreakLines(0).size()) : 0; }

// Returns how far a box has to move, so that it is aligned as AlignHorizontal says. On the screen, +x is on the left.
float CPlugTreeGenText::GetOffsetX(const GmBoxAligned& box) const
{
    switch (box.IsEmpty() ? EAlignHorizontal::None : AlignHorizontal) {
    case EAlignHorizontal::Left:
        return -box.Max().x;
    case EAlignHorizontal::HCenter:
        return -box.Center.x;
    case EAlignHorizontal::Right:
        return -box.Min().x;
    default:
        return 0;
    }
}

float CPlugTreeGenText::GetOffsetY(const GmBoxAligned& box) const
{
    switch (box.IsEmpty() ? EAlignVertical::None : AlignVertical) {
    case EAlignVertical::Top:
        return -box.Max().y;
    case EAlignVertical::VCenter:
    case EAlignVertical::VCenter2:
        return -box.Center.y;
    case EAlignVertical::Bottom:
        return -box.Min().y;
    default:
        return 0;
    }
}

// Returns how far a single line has to move up. Centering goes by the measures of the font, so that labels side by side
// share a base line, or by the glyphs of the text if these measures are unknown.
float CPlugTreeGenText::GetSingleLineOffsetY(const GmBoxAligned& lineBox) const
{
    if (const auto* const font = dynamic_cast<CPlugFontBitmap*>(Font.Get())) {
        const GmVec2 low = font->BBoxCapitalMin, high = font->BBoxCapitalMax;
        if (AlignVertical == EAlignVertical::VCenter) return -(font->GetAscentRatio() * Height * 0.5f);
        if (AlignVertical == EAlignVertical::VCenter2 && high.x >= low.x && high.y >= low.y)
            return -((low.y + high.y) * Height * 0.5f);
    }
    return GetOffsetY(lineBox);
}

void CPlugTreeGenText::BuildSingleLine(CPlugTree& tree, CUrlLinks* links)
{
    tree.DeleteNonRootedChildren();
    // Removes the links that an earlier run has added for `tree`. Otherwise they would be squeezed again below,
    // together with the new ones.
    if (links) links->RemoveLinksOf(&tree);
    const CPlugFont::SLineOptions line = { { Height, RatioXY }, 2 * ClipLength, links, DynamicGeometry };
    const float width = Font->BuildTextOnce(&tree, Text, line, GetColor(), ForceEmbossed);
    TextBox = tree.BBox;

    std::vector<CPlugVisual2D*> visuals;
    GmBoxAligned box; // the box of all glyphs, in the space of the node; `tree.BBox` is in that of the node's parent
    for (const auto& child : tree.GetChilds()) {
        if (child->IsRooted()) continue;
        visuals.push_back(static_cast<CPlugVisual2D*>(child->Visual.Get()));
        box.AddBox(child->BBox);
    }
    GmIso3 fit;
    fit.RotL1C1 = ClipLength > 0 && width > ClipLength ? ClipLength / std::min(width, line.ClipWidth) : 1;
    if (AlignHorizontal != EAlignHorizontal::Left) fit.Transl.x = fit.RotL1C1 * GetOffsetX(box);
    fit.Transl.y = GetSingleLineOffsetY(box);
    for (CPlugVisual2D* visual : visuals) {
        visual->Transform2D(fit);
        visual->ComputeBBox();
    }
    for (SUrlLink& link : links ? links->GetLinkAreas() : std::span<SUrlLink>()) {
        if (link.Tree != &tree) continue;
        const GmVec2 low = GmVec2{ link.Rect.XMin, link.Rect.YMin }.MultIso3(fit);
        const GmVec2 high = GmVec2{ link.Rect.XMax, link.Rect.YMax }.MultIso3(fit);
        link.Rect = { low.x, low.y, high.x, high.y };
    }
    tree.UpdateBBox();
}

// Returns how many characters of `word` fit into `room`, but at least 1. The blanks behind them count, too, even if
// they do not fit.
size_t CPlugTreeGenText::GetFittingSize(std::u16string_view word, float room) const
{
    SPlugFontTextState unused;
    struct SEnd {
        size_t Before, After; // where a character begins and ends in `word`
    };
    std::vector<SEnd> ends; // the characters before which `word` can be cut
    const auto fits = [&](const SEnd& end) {
        return Font->MeasureText(word.substr(0, end.After), { Height, RatioXY }) <= room;
    };
    // Finds the end with few measurements, because the word may have hundreds of characters: doubles the measured part
    // of the word until it is too long, then searches by halves.
    std::u16string_view rest = word;
    for (size_t count = 1; !rest.empty(); count *= 2) {
        while (ends.size() < count && !rest.empty()) {
            const size_t before = word.size() - rest.size();
            const std::optional<char16_t> character = unused.ReadCharacter(rest);
            const bool isSecondHalf = character && *character >> 10 == 0xDC00 >> 10;
            if (before != 0 && character != u' ' && !isSecondHalf)
                ends.push_back({ before, word.size() - rest.size() });
        }
        if (!ends.empty() && !fits(ends.back())) break;
    }
    const auto tooLong = std::ranges::partition_point(ends, fits);
    return tooLong == ends.end() ? word.size() : tooLong->Before;
}

// Breaks the text into rows, but makes no more than `limit` unless that is 0.
std::vector<CPlugTreeGenText::SRow> CPlugTreeGenText::BreakLines(u32 limit) const
{
    const auto measure = [this](const CFastStringInt& text) { return Font->MeasureText(text, { Height, RatioXY }); };
    const bool hasLastLine = LastLineTakesRest && MaxLine != 0 && AlignVertical != EAlignVertical::Bottom;
    std::vector<SRow> lines;
    std::u16string_view rest = Text;
    bool wraps = false; // whether the next row continues a line that was too long
    while (!rest.empty() && (!limit || lines.size() < limit)) {
        const bool takesRest = hasLastLine && lines.size() + 1 >= MaxLine;
        const float room = ClipLength - (wraps ? GetIndent() : 0);
        SRow& row = lines.emplace_back(SRow{ {}, wraps });
        CFastStringInt last; // the last character of the row, for the kerning
        float lineWidth = 0;
        bool isFull = false;
        for (SWord word; !rest.empty() && !word.EndsLine && !isFull;) {
            std::u16string_view after = rest;
            word = TakeWord(after);
            const float width = last.empty() ? measure(word.Text) : measure(last + word.Text) - measure(last);
            isFull = ClipLength > 0 && lineWidth + width > room && !takesRest;
            if (isFull && !row.Text.empty()) break;
            if (isFull) { // the word alone is too long for the row
                const size_t size = GetFittingSize(word.Text, room);
                isFull = size < word.Text.size();
                if (isFull) after = rest.substr(size);
                word.Text.resize(size);
            }
            row.Text += word.Text;
            lineWidth += width;
            if (word.Last) last = EscapeStyleCodes({ &word.Last, 1 });
            rest = after;
        }
        wraps = isFull;
    }
    return lines;
}

void CPlugTreeGenText::BuildLines(CPlugTree& tree, CUrlLinks* links)
{
    ClearGenerated(tree);
    const bool keepsLast = AlignVertical == EAlignVertical::Bottom;
    const std::vector<SRow> lines = BreakLines(keepsLast ? 0 : ClipLineMax != kNoEndLine ? ClipLineMax : MaxLine);
    const bool isClipped = ClipLineMin < ClipLineMax && ClipLineMax != kNoEndLine;
    CPlugFont::SLineOptions line = { { Height, RatioXY }, ClipLength, links, DynamicGeometry };
    SPlugFontTextState state;
    state.Reset(GetColor(), ForceEmbossed);
    std::vector<CPlugTree*> shown, indented;
    for (size_t i = 0; i < lines.size(); ++i) {
        const bool isHidden = isClipped && (i < ClipLineMin || i > ClipLineMax);
        const bool hasScrolledOut = keepsLast && MaxLine != 0 && i + MaxLine < lines.size();
        CPlugTree* const child = isHidden || hasScrolledOut ? nullptr : shown.emplace_back(new CPlugTree);
        if (tree.AddChild(child)) child->Flags.IsRooted = false;
        line.ClipWidth = ClipLength - (lines[i].ContinuesLine ? GetIndent() : 0);
        if (child && lines[i].ContinuesLine) indented.push_back(child);
        // a hidden line is read, too, because it can change the style of the next one
        Font->BuildText(child, lines[i].Text, line, state);
        if (links) links->OnLineEnd(state);
    }
    PlaceLines(shown);
    for (CPlugTree* const row : indented) row->Location.Transl.x -= GetIndent();
    tree.UpdateBBox();
    TextBox = tree.BBox;
}

// Places the lines one below the other. Each is aligned horizontally on its own, and all together vertically.
void CPlugTreeGenText::PlaceLines(std::span<CPlugTree* const> lines) const
{
    GmBoxAligned all;
    for (size_t i = 0; i < lines.size(); ++i) {
        CPlugTree& line = *lines[i];
        line.SetLocation({ {}, { GetOffsetX(line.BBox), -float(i) * Height, 0 } });
        line.UpdateOnlyThisBBox();
        all.AddBox(line.BBox);
    }
    for (CPlugTree* line : lines) line->Location.Transl.y += GetOffsetY(all);
}

void CreateTextTree(CPlugTree& tree, CFastStringInt text, CPlugFont* font, SPlugFontSize size, const GmVec4& color,
                    float squeezeAboveWidth)
{
    const CMwNodRef<CPlugTreeGenText> generator = new CPlugTreeGenText;
    generator->Text = std::move(text);
    generator->Font = font;
    generator->Height = size.Height;
    generator->RatioXY = size.RatioXY;
    generator->Color = { color.x, color.y, color.z };
    generator->Alpha = color.w;
    generator->ClipLength = squeezeAboveWidth;
    tree.SetGenerator(generator.Get(), true);
}
