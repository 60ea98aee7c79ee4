/*
 * Converts script values and settings to XML-RPC and reads settings back from it. A plain value
 * travels as a type with a 32-bit word, which holds the bits of a boolean, integer or real, or
 * with a text. Faults gather in the `env` handed from call to call, and building stops once it
 * holds one. CRpcValue owns what is half built, and Finish passes the finished value to the
 * caller.
 */
#include "net/remote/script_values.h"

#include "net/remote/remote_control.h"
#include "net/remote/rpc_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// The struct takes its own reference to `value`; the one passed in is released on return.
void SetMember(xmlrpc_env* env, const CRpcValue& to, const CFastString& name, CRpcValue value)
{
    if (!env->fault_occurred) xmlrpc_struct_set_value_n(env, to.get(), name.data(), name.size(), value.get());
}

// After a fault `value` keeps its reference, so the caller's CRpcValue releases the half-built
// result.
xmlrpc_value* Finish(xmlrpc_env* env, CRpcValue& value) { return env->fault_occurred ? nullptr : value.release(); }

// Returns null for values that XML-RPC does not know. The library would crash at an infinite real.
xmlrpc_value* NewPlain(xmlrpc_env* env, EScriptType type, u32 word, const CFastStringInt& text)
{
    switch (type) {
    case EScriptType::Boolean:
        return xmlrpc_bool_new(env, word != 0);
    case EScriptType::Integer:
        return xmlrpc_int_new(env, s32(word));
    case EScriptType::Real:
        // The word holds the bits of the real: 0x3F000000 is 0.5. NaN is refused like the
        // infinities.
        return std::isfinite(std::bit_cast<float>(word)) ? xmlrpc_double_new(env, std::bit_cast<float>(word)) : nullptr;
    case EScriptType::Text:
        return BuildRpcValue(env, "s", text);
    default:
        return nullptr;
    }
}

CScriptSetting::SValue ReadPlain(xmlrpc_env* env, const xmlrpc_value* value)
{
    switch (xmlrpc_value_type(const_cast<xmlrpc_value*>(value))) {
    case XMLRPC_TYPE_INT: {
        xmlrpc_int32 number = 0;
        xmlrpc_read_int(env, value, &number);
        // The cast keeps the bits: -1 is stored as 0xFFFFFFFF, and NewPlain and ValueText cast it
        // back to s32.
        return { EScriptType::Integer, u32(number) };
    }
    case XMLRPC_TYPE_BOOL: {
        xmlrpc_bool flag = 0;
        xmlrpc_read_bool(env, value, &flag);
        return { EScriptType::Boolean, flag != 0 };
    }
    case XMLRPC_TYPE_DOUBLE: {
        xmlrpc_double real = 0;
        xmlrpc_read_double(env, value, &real);
        // Scripts have 32-bit reals, so 1e39 is above the limit of about 3.4e38 and ends in the
        // fault below. NaN fails the comparison too.
        if (std::abs(real) <= std::numeric_limits<float>::max())
            return { EScriptType::Real, std::bit_cast<u32>(float(real)) };
        break;
    }
    case XMLRPC_TYPE_STRING:
        return { EScriptType::Text, 0, FromUtf8(ReadRpcText(env, value)) };
    default:
        break;
    }
    RpcSetFault(env, "Unsupported type.");
    return {};
}

CFastString ValueText(const CScriptSetting::SValue& value)
{
    switch (value.Type) {
    case EScriptType::Boolean:
        return value.Word ? "True" : "False";
    case EScriptType::Integer:
        return std::to_string(s32(value.Word));
    case EScriptType::Real:
        return ScriptRealText(std::bit_cast<float>(value.Word));
    default:
        return ToUtf8(value.Text);
    }
}

// Must run before a type is used as an index into kTypes, which has no name for Unsupported. One
// such setting refuses the whole list; an empty list passes.
bool AreSupported(xmlrpc_env* env, const CScriptSettings& settings)
{
    const bool are = std::ranges::none_of(
        settings, [](const auto& setting) { return setting->GetType() == EScriptSettingType::Unsupported; });
    if (!are) RpcSetFault(env, "Unsupported type.");
    return are;
}

} // namespace

xmlrpc_value* ScriptValueToXmlRpc(xmlrpc_env* env, const SScriptType& type, const SScriptSlot& value)
{
    if (type.Kind != EScriptType::Array)
        return NewPlain(env, type.Kind, value.Word, type.Kind == EScriptType::Text ? TextOf(value) : CFastStringInt());
    const auto& array = static_cast<const SScriptArray&>(*value.Payload);
    CRpcValue items(xmlrpc_array_new(env));
    for (u32 i = 0; i < array.Count() && !env->fault_occurred; ++i) {
        // An element that XML-RPC does not know gives null without a fault and is left out, so an
        // array of vectors becomes an empty list.
        CRpcValue item(ScriptValueToXmlRpc(env, *type.Value, array.Values[i]));
        if (!type.IsList()) {
            // Member names of XML-RPC structs are texts, while script keys can have other types.
            // So an entry with a key becomes a struct with the members Key and Value. If either
            // half cannot be converted, the entry is dropped.
            CRpcValue key(item ? ScriptValueToXmlRpc(env, *type.Key, array.Keys[i]) : nullptr);
            if (!key) continue;
            CRpcValue pair(xmlrpc_struct_new(env));
            SetMember(env, pair, "Key", std::move(key));
            SetMember(env, pair, "Value", std::move(item));
            item = std::move(pair);
        }
        if (item && !env->fault_occurred) xmlrpc_array_append_item(env, items.get(), item.get());
    }
    return Finish(env, items);
}

xmlrpc_value* ScriptSettingsToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings)
{
    if (!AreSupported(env, settings)) return nullptr;
    CRpcValue values(xmlrpc_struct_new(env));
    for (const CMwNodRef<CScriptSetting>& setting : settings) {
        if (env->fault_occurred) break;
        const CScriptSetting::SValue& value = setting->Value;
        if (CRpcValue plain{ NewPlain(env, value.Type, value.Word, value.Text) })
            SetMember(env, values, setting->Name, std::move(plain));
    }
    return Finish(env, values);
}

xmlrpc_value* ScriptSettingsDescToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings)
{
    // Indexed by EScriptSettingType, so the order must follow that enum, and a new supported type
    // needs an entry here.
    static constexpr const char* kTypes[] = { "boolean", "int", "double", "string" };
    if (!AreSupported(env, settings)) return nullptr;
    CRpcValue list(xmlrpc_array_new(env));
    for (const CMwNodRef<CScriptSetting>& setting : settings) {
        if (env->fault_occurred) break;
        const CRpcValue one(BuildRpcValue(env, "{s:s,s:s,s:s,s:s}", "Name", setting->Name, "Desc", setting->Desc,
                                          "Type", kTypes[u32(setting->GetType())], "Default",
                                          ValueText(setting->DefaultValue)));
        if (one) xmlrpc_array_append_item(env, list.get(), one.get());
    }
    return Finish(env, list);
}

std::vector<SScriptNamedValue> ReadScriptSettingValues(xmlrpc_env* env, xmlrpc_value* values)
{
    std::vector<SScriptNamedValue> read;
    const int count = xmlrpc_struct_size(env, values);
    for (int i = 0; i < count; ++i) {
        xmlrpc_value *name = nullptr, *value = nullptr;
        xmlrpc_struct_read_member(env, values, u32(i), &name, &value);
        if (env->fault_occurred) return {};
        // The library hands over a reference to both, which these release, also on the return
        // below.
        const CRpcValue ofName(name), ofValue(value);
        read.push_back({ ReadRpcText(env, name), ReadPlain(env, value) });
        if (env->fault_occurred) return {};
    }
    return read;
}

void ApplyScriptSettingValues(xmlrpc_env* env, const CScriptSettings& settings, xmlrpc_value* values)
{
    // The values are read completely before the loop starts. After a fault the list is empty, so
    // no setting changes.
    for (const auto& [name, value] : ReadScriptSettingValues(env, values)) {
        const auto found = std::ranges::find(
            settings, name, [](const auto& setting) -> auto& { return setting->Name; });
        if (found == settings.end()) return RpcSetFault(env, "Unknown setting.");
        // Nothing is converted: an integer is refused for a real setting, and a real for an
        // integer one.
        if ((*found)->Value.Type != value.Type) return RpcSetFault(env, "Wrong setting type.");
        (*found)->Value = value;
    }
}
