#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "script/type.h"

class CScript;

enum class EScriptSettingType : u32 { Boolean, Integer, Real, String, Unsupported };
template <>
inline constexpr SMwEnum EnumOf<EScriptSettingType> = { "Type",
                                                        { "Boolean", "Integer", "Real", "String", "UnsupportedType" } };

// A value of a script that its host may change: the time limit of a game mode.
class CScriptSetting : public CMwNod {
    MW_CLASS(CScriptSetting, CMwNod)

    struct SValue {
        EScriptType Type = EScriptType::Void;
        u32 Word = 0; // all but texts
        CFastStringInt Text = {};

        bool operator==(const SValue&) const = default;
    };

    CMwNodRef<CScriptSetting> Copy() const;
    EScriptSettingType GetType() const;

    // Of Value; the host uses the one that fits the type.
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

// Hosts keep lists of their own.
using CScriptSettings = std::vector<CMwNodRef<CScriptSetting>>;
// Settings of a name and type that are there take the new values, others are added.
void MergeScriptSettings(CScriptSettings& list, const CScriptSettings& settings);
// Copies of those that are there in another way.
CScriptSettings CollectChangedScriptSettings(const CScriptSettings& reference, const CScriptSettings& settings);
// What the script does not have goes, what it has besides comes with its default. No script: all go.
void SyncScriptSettings(CScriptSettings& list, const CScript* script);
