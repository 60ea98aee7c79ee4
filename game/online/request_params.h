#pragma once

#include "core/text/text.h"

#include <concepts>

// The parameters of a request: texts with their names, in order. The parameters also tell lists of one kind apart.
class CGameMasterServerRequestParams {
public:
    // A value as text: numbers in decimal, reals with four decimals, yes and no as 1 and 0, texts in UTF-8.
    struct SValue {
        SValue(std::string_view text) : Text(text) {}
        SValue(const CFastString& text) : Text(text) {}
        SValue(const char* text) : Text(text) {}
        SValue(std::u16string_view text); // leaves out letters that XML cannot hold, because players may use them
        SValue(const CFastStringInt& text) : SValue(std::u16string_view(text)) {}
        SValue(bool flag) : Text(flag ? "1" : "0") {}
        SValue(std::integral auto number) : Text(std::to_string(number)) {}
        SValue(float number);

        CFastString Text;
    };
    struct SParam {
        CFastString Name;
        SValue Value;
    };
    CGameMasterServerRequestParams() = default;
    CGameMasterServerRequestParams(std::initializer_list<SParam> params);

    // Sets a parameter. One that exists keeps its place, a new one comes last. Names must consist of ASCII letters and
    // digits, and begin with a letter: others are ignored.
    void Set(std::string_view name, const SValue& value);
    void Remove(std::string_view name);

    const CFastString* GetText(std::string_view name) const; // null: there is no such parameter
    s32 GetInteger(std::string_view name, s32 missing) const;
    bool GetBool(std::string_view name) const { return GetInteger(name, 0) == 1; }
    void AppendToKey(std::string_view name, CFastString* key) const; // "name=value", or nothing

    auto begin() const { return m_Params.begin(); }
    auto end() const { return m_Params.end(); }

private:
    std::vector<SParam> m_Params;
};
