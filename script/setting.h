#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "script/type.h"

class CScript;

enum class EScriptSettingType : u32 { Boolean, Integer, Real, String, Unsupported };
template <>
inline constexpr SMwEnum EnumOf<EScriptSettingType> = { "Type",
                                                        { "Boolean", "Integer", "Real", "String", "UnsupportedType" } };

// A value that a script offers for change, such as the time limit of a game mode.
class CScriptSetting : public CMwNod {
    MW_CLASS(CScriptSetting, CMwNod)

    struct SValue {
        EScriptType Type = EScriptType::Void;
        u32 Word = 0; // the value, unless it is a text
        CFastStringInt Text = {};

        bool operator==(const SValue&) const = default;
    };

    CMwNodRef<CScriptSetting> Copy() const;
    EScriptSettingType GetType() const;

    // The Get and Set functions read and write `Value`. Only those that fit the type of the setting make sense.
    bool GetBoolean() const { return Value.Word != 0; }
    void SetBoolean(bool value) { Value.Word = value; }
    s32 GetInteger() const { return s32(Value.Word); }
    void SetInteger(s32 value) { Value.Word = u32(value); }
    float GetReal() const { return std::bit_cast<float>(Value.Word); }
    void SetReal(float value) { Value.Word = std::bit_cast<u32>(value); }
    const CFastStringInt& GetText() const { return Value.Text; }
    void SetText(const CFastStringInt& value) { Value.Text = value; }

    CFastString Name;
    SValue Value, DefaultValue;
    CFastStringInt Desc;
};

// The settings of a script, or copies of them with other values.
using CScriptSettings = std::vector<CMwNodRef<CScriptSetting>>;
// Adds copies of `settings` to `list`. Each copy replaces the setting of `list` with the same name and type, if any.
void MergeScriptSettings(CScriptSettings& list, const CScriptSettings& settings);
// Returns copies of those `settings` that have another value in `reference`.
CScriptSettings CollectChangedScriptSettings(const CScriptSettings& reference, const CScriptSettings& settings);
// Removes the settings that the script does not have, and adds those that are missing, with their defaults. Without a
// script, all are removed.
void SyncScriptSettings(CScriptSettings& list, const CScript* script);
