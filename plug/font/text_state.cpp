/*
 * Reads text one character at a time and applies the codes in between to the current look and
 * link. Codes are consumed from the front of the caller's view, so reading can go on with the next
 * line in the same state. "$<" pushes a copy of that state, and "$>" pops it.
 */
#include "plug/font/text_state.h"

namespace {

char16_t Lower(char16_t letter) { return letter >= u'A' && letter <= u'Z' ? char16_t(letter - u'A' + u'a') : letter; }

std::optional<float> PeekIntensity(std::u16string_view text)
{
    // The sixteen digits spread evenly over 0 to 1: "8" gives 8 / 15 and "f" gives 1.
    const size_t digit = text.empty() ? text.npos : std::u16string_view(u"0123456789abcdef").find(Lower(text[0]));
    return digit == text.npos ? std::nullopt : std::optional(float(digit) / 15);
}

} // namespace

void SPlugFontTextState::Reset(const GmVec4& color, bool hasShadow)
{
    *this = {};
    Look = m_FirstLook = { color, hasShadow };
}

std::optional<char16_t> SPlugFontTextState::ReadCharacter(std::u16string_view& text)
{
    while (!text.empty()) {
        const char16_t character = text[0];
        const bool isDoubled = text.starts_with(u"$$");
        text.remove_prefix(isDoubled ? 2 : 1);
        if (character != u'$' || isDoubled) return character;
        // A line break stays in the text and is returned as the next character.
        if (!text.empty() && text[0] != u'\n') ReadCode(text); // a "$" at the end of a line is left out
    }
    return std::nullopt;
}

void SPlugFontTextState::ReadCode(std::u16string_view& text)
{
    // The digit is only peeked at, because TakeColor still has to read it.
    if (PeekIntensity(text)) return TakeColor(text);
    const char16_t code = Lower(text[0]);
    text.remove_prefix(1);
    if (const size_t kind = std::u16string_view(u"lhp").find(code); kind != text.npos) ReadLink(u32(kind), text);
    if (code == u's') Look.HasShadow = !Look.HasShadow;
    // Only the look goes back; an open link and the kept styles stay.
    if (code == u'z') Look = m_FirstLook;
    if (code == u'<') m_StylesToRestore.push_back({ Look, Link, m_LinkCodeCount });
    if (code == u'>' && !m_StylesToRestore.empty()) {
        SStyleToRestore& kept = m_StylesToRestore.back();
        Look = kept.Look;
        // With the count at 1 on "$<", a "$l" inside makes it 2, so "$>" brings back the old link
        // and the 1. If the counts agree, the link is left alone and keeps its current area.
        if (std::exchange(m_LinkCodeCount, kept.LinkCodeCount) != kept.LinkCodeCount) {
            Link = std::move(kept.Link);
            if (Link) Link->HasArea = false; // the link goes on after other text, so it needs another area
        }
        m_StylesToRestore.pop_back();
    }
}

// Reads three digits, one for each part of the colour. Missing digits are 0.
void SPlugFontTextState::TakeColor(std::u16string_view& text)
{
    // "$f8" before an "x" gives red 1, green 8 / 15 and blue 0.
    for (float* component : { &Look.Color.x, &Look.Color.y, &Look.Color.z }) {
        const std::optional<float> intensity = PeekIntensity(text);
        *component = intensity.value_or(0);
        if (intensity) text.remove_prefix(1);
    }
}

void SPlugFontTextState::ReadLink(u32 kind, std::u16string_view& text)
{
    ++m_LinkCodeCount;
    // A line break before the "]" means that there is no target, and the "[" is then read as
    // ordinary text.
    const size_t end = text.starts_with(u'[') ? text.find_first_of(u"]\n") : text.npos;
    if (end != text.npos && text[end] == u']') {
        // A target begins a new link even while another is open. Without one, the code ends the
        // open link or begins one.
        Link = { kind, CFastStringInt(text.substr(1, end - 1)) };
        text.remove_prefix(end + 1);
    } else if (Link) {
        Link.reset();
    } else {
        Link = { kind, {} };
    }
}

CFastStringInt StripStyleCodes(std::u16string_view text)
{
    CFastStringInt plain;
    SPlugFontTextState state;
    while (const std::optional<char16_t> character = state.ReadCharacter(text)) plain += *character;
    return plain;
}

CFastStringInt EscapeStyleCodes(std::u16string_view plain)
{
    CFastStringInt text;
    // StripStyleCodes turns the result back into `plain`.
    for (const char16_t character : plain) text.append(character == u'$' ? 2 : 1, character);
    return text;
}
