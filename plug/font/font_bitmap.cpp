/*
 * Looks up glyphs and kerning in two maps, which are saved and loaded along with the font's
 * measures and its shader. One set of functions serves both directions, so the order of their
 * calls is the layout of the data: changing it makes saved fonts unreadable.
 */
#include "plug/font/font_bitmap.h"

#include "core/archive_fields.h"
#include "plug/shading/shader.h"

namespace {

void DoEntryPart(CClassicArchive& archive, float& kerning) { DoFields(archive, kerning); }

void DoEntryPart(CClassicArchive& archive, char16_t& character)
{
    u16 code = character;
    DoFields(archive, code);
    character = code;
}

void DoEntryPart(CClassicArchive& archive, CPlugFont::SGlyph& glyph)
{
    DoFields(archive, glyph.Advance);
    for (GmRect* rect : { &glyph.Quad, &glyph.Texture })
        DoFields(archive, rect->XMin, rect->YMin, rect->XMax, rect->YMax);
}

// Pairs are handled part by part, so this serves both a glyph entry and a kerning entry, whose key
// is itself a pair.
template <class A, class B> void DoEntryPart(CClassicArchive& archive, std::pair<A, B>& pair)
{
    DoEntryPart(archive, pair.first);
    DoEntryPart(archive, pair.second);
}

template <class Key, class Value> void DoTable(CClassicArchive& archive, std::map<Key, Value>& table)
{
    // The keys inside a map are const and cannot be read into, so the entries pass through a
    // vector.
    std::vector<std::pair<Key, Value>> entries(table.begin(), table.end());
    archive.DoCount(&entries, sizeof(Key) + sizeof(Value));
    for (auto& entry : entries) DoEntryPart(archive, entry);
    // A key that occurs twice in the data ends up as a single entry.
    if (!archive.IsWriting) table = { entries.begin(), entries.end() };
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugFontBitmap) = {
    .ClassId = 0x0904E000,
    .Factory = MwNew<CPlugFontBitmap>,
    .Members = {
        FIELD(FontHeight),
        FIELD(FontAscent),
        FIELD(BBoxCapitalMin),
        FIELD(BBoxCapitalMax),
    },
    .Chunks = {
        {0x000, kSaved, [](Self& font, CClassicArchive& archive) {
            u32 version = 0;
            if (!CheckChunkVersion(archive, &version)) return;
            DoFields(archive, font.FontHeight, font.FontAscent, font.BBoxCapitalMin, font.BBoxCapitalMax, font.Shader);
            DoTable(archive, font.Glyphs);
            DoTable(archive, font.Kernings);
        }},
    },
};
// clang-format on

std::optional<CPlugFont::SGlyph> CPlugFontBitmap::FindGlyph(char16_t character) const
{
    const auto found = Glyphs.find(character);
    return found == Glyphs.end() ? std::nullopt : std::optional(found->second);
}

float CPlugFontBitmap::GetKerning(char16_t first, char16_t second) const
{
    // The order counts: a kerning for "ab" says nothing about "ba". Pairs that are not listed get
    // 0.
    const auto found = Kernings.find({ first, second });
    return found == Kernings.end() ? 0 : found->second;
}

CPlugShader* CPlugFontBitmap::GetShader() const { return Shader.Get(); }
