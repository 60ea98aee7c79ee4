/*
 * Describes a script setting to the class table and keeps lists of settings in step with a script
 * or with one another. Settings are matched by name, in merging also by type, with a linear
 * search. Lists receive copies, so a later change to a setting in one list leaves the others as
 * they were.
 */
#include "script/setting.h"

#include "script/script.h"

#include <algorithm>

MW_CLASS_TABLE(CScriptSetting) = {
    .ClassId = 0x11000000,
    .Members = {
        VALUE(EScriptSettingType, Type, .Access = kRead, GET(GetType)),
        FIELD(Name, .Access = kRead),
        VALUE(bool, BooleanVal, GET(GetBoolean), SET(SetBoolean)),
        VALUE(s32, IntegerVal, GET(GetInteger), SET(SetInteger)),
        VALUE(float, RealVal, GET(GetReal), SET(SetReal)),
        VALUE(CFastStringInt, TextVal, GET(GetText), SET(SetText)),
    },
};

CMwNodRef<CScriptSetting> CScriptSetting::Copy() const
{
    CMwNodRef<CScriptSetting> copy = new CScriptSetting;
    copy->Name = Name;
    copy->Value = Value;
    copy->DefaultValue = DefaultValue;
    copy->Desc = Desc;
    return copy;
}

EScriptSettingType CScriptSetting::GetType() const
{
    switch (Value.Type) {
    case EScriptType::Boolean:
        return EScriptSettingType::Boolean;
    case EScriptType::Integer:
        return EScriptSettingType::Integer;
    case EScriptType::Real:
        return EScriptSettingType::Real;
    case EScriptType::Text:
        return EScriptSettingType::String;
    default:
        return EScriptSettingType::Unsupported;
    }
}

static auto FindSetting(const CScriptSettings& list, const CScriptSetting& wanted)
{
    return std::ranges::find(
        list, wanted.Name, [](const auto& setting) -> auto& { return setting->Name; });
}

void MergeScriptSettings(CScriptSettings& list, const CScriptSettings& settings)
{
    for (const CMwNodRef<CScriptSetting>& setting : settings) {
        const auto isSame = [&](const CMwNodRef<CScriptSetting>& other) {
            return other->Name == setting->Name && other->GetType() == setting->GetType();
        };
        // A setting with the same name but another type counts as a different one and is added
        // beside the first.
        const auto found = std::ranges::find_if(list, isSame);
        if (found == list.end())
            list.push_back(setting->Copy());
        else
            *found = setting->Copy();
    }
}

// Leaves out settings that `reference` lacks and those whose value is equal. The result holds the
// values from `settings`, not those they differ from.
CScriptSettings CollectChangedScriptSettings(const CScriptSettings& reference, const CScriptSettings& settings)
{
    CScriptSettings changed;
    for (const CMwNodRef<CScriptSetting>& setting : settings)
        if (const auto found = FindSetting(reference, *setting);
            found != reference.end() && (*found)->Value != setting->Value)
            changed.push_back(setting->Copy());
    return changed;
}

void SyncScriptSettings(CScriptSettings& list, const CScript* script)
{
    const CScriptSettings none, &settings = script ? script->Settings : none;
    // Without a script there is nothing to match, so the list is emptied. A setting that stays
    // keeps its value.
    std::erase_if(list, [&](const auto& setting) { return FindSetting(settings, *setting) == settings.end(); });
    for (const CMwNodRef<CScriptSetting>& setting : settings)
        if (FindSetting(list, *setting) == list.end()) {
            list.push_back(setting->Copy());
            // Copy brings along the script's own Value, but a newly listed setting has to start
            // with the default.
            list.back()->Value = setting->DefaultValue;
        }
}
