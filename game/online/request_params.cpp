/*
 * Holds request parameters as named texts in the order in which they were first set. Values become
 * text on entry, so GetInteger parses them again and AppendToKey can copy them unchanged into a
 * list's key. Lookups go through the list from the front, and Set keeps names unique.
 */
#include "game/online/request_params.h"

#include "core/text/format.h"

#include <algorithm>

CGameMasterServerRequestParams::SValue::SValue(float number) : Text(Format("%.4f", number)) {}

CGameMasterServerRequestParams::SValue::SValue(std::u16string_view text)
{
    CFastStringInt clean = FilterText(text);
    // Removes U+FFFE and U+FFFF, which XML 1.0 does not allow.
    std::erase_if(clean, [](char16_t c) { return c >= 0xFFFE; });
    Text = ToUtf8(clean);
}

CGameMasterServerRequestParams::CGameMasterServerRequestParams(std::initializer_list<SParam> params)
{
    // Goes through Set, so a repeated name keeps its first place with the last value, and unusable
    // names are dropped.
    for (const SParam& param : params) Set(param.Name, param.Value);
}

// Returns whether a parameter can have this name, which becomes the name of an XML element.
static bool IsElementName(std::string_view name)
{
    const auto isLetter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
    return !name.empty() && isLetter(name[0]) &&
           std::ranges::all_of(name, [&](char c) { return isLetter(c) || (c >= '0' && c <= '9'); });
}

void CGameMasterServerRequestParams::Set(std::string_view name, const SValue& value)
{
    const auto known = std::ranges::find(m_Params, name, &SParam::Name);
    // A name already in the list passed the check when it was added.
    if (known != m_Params.end())
        known->Value = value;
    else if (IsElementName(name))
        m_Params.push_back({ CFastString(name), value });
}

void CGameMasterServerRequestParams::Remove(std::string_view name)
{
    std::erase_if(m_Params, [&](const SParam& param) { return param.Name == name; });
}

const CFastString* CGameMasterServerRequestParams::GetText(std::string_view name) const
{
    const auto found = std::ranges::find(m_Params, name, &SParam::Name);
    return found == m_Params.end() ? nullptr : &found->Value.Text;
}

s32 CGameMasterServerRequestParams::GetInteger(std::string_view name, s32 missing) const
{
    const CFastString* const text = GetText(name);
    s32 value = 0;
    // A text that is no number counts as missing.
    return text && ParseInteger(*text, &value) ? value : missing;
}

void CGameMasterServerRequestParams::AppendToKey(std::string_view name, CFastString* key) const
{
    // An empty value still gives "f=", which differs from no parameter.
    if (const CFastString* const text = GetText(name)) *key += CFastString(name) + '=' + *text;
}
