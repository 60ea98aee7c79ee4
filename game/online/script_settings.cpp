/*
 * Reads and writes script settings through one routine for both directions. ArchiveScriptSettings
 * works on a list of its own and passes each setting's value and default to DoValue, which stores
 * a text or a single word.
 */
#include "game/online/script_settings.h"

#include "core/archive_fields.h"

#include <algorithm>
#include <cmath>

static void DoValue(CClassicArchive& archive, CScriptSetting::SValue& value, EScriptSettingType type)
{
    constexpr EScriptType kTypes[] = { EScriptType::Boolean, EScriptType::Integer, EScriptType::Real,
                                       EScriptType::Text };
    // The type is an index into the table, so the caller must have refused Unsupported before.
    value.Type = kTypes[u32(type)];
    if (type == EScriptSettingType::String) return DoFields(archive, value.Text);
    DoFields(archive, value.Word);
    // A real that is NaN or infinite becomes 0.
    if (type == EScriptSettingType::Real && !std::isfinite(std::bit_cast<float>(value.Word))) value.Word = 0;
    if (type == EScriptSettingType::Boolean) value.Word = value.Word != 0;
}

void ArchiveScriptSettings(CClassicArchive& archive, CScriptSettings& settings)
{
    CScriptSettings list;
    if (archive.IsWriting) // settings of unsupported types are not written
        std::ranges::copy_if(settings, std::back_inserter(list),
                             [](const auto& setting) { return setting->GetType() < EScriptSettingType::Unsupported; });
    archive.DoCount(&list, 5 * sizeof(u32));
    for (CMwNodRef<CScriptSetting>& setting : list) {
        if (!setting) setting = new CScriptSetting;
        EScriptSettingType type = setting->GetType();
        DoFields(archive, setting->Name, setting->Desc, type);
        if (type >= EScriptSettingType::Unsupported) archive.ThrowCorrupted("The type of a setting is unknown");
        DoValue(archive, setting->Value, type);
        DoValue(archive, setting->DefaultValue, type);
    }
    // The caller's settings are replaced only after the whole list was read, so an exception on
    // the way leaves them as they were.
    if (!archive.IsWriting) settings = std::move(list);
}
