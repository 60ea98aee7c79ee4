#pragma once

#include "script/machine/value.h"
#include "script/setting.h"

#include <xmlrpc-c/base.h>

// Converts values of scripts for remote controls. If something cannot be done, `env` gets a fault. The caller releases
// what is returned.

// Returns null, without a fault, for values that XML-RPC does not know, such as vectors, objects and infinite reals.
xmlrpc_value* ScriptValueToXmlRpc(xmlrpc_env* env, const SScriptType& type, const SScriptSlot& value);

// Returns the value of each setting, by its name.
xmlrpc_value* ScriptSettingsToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings);
// Returns a list with the name, description, type and default of each setting.
xmlrpc_value* ScriptSettingsDescToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings);

struct SScriptNamedValue {
    CFastString Name;
    CScriptSetting::SValue Value;
};
std::vector<SScriptNamedValue> ReadScriptSettingValues(xmlrpc_env* env, xmlrpc_value* values);
// Applies `values` one by one. Stops with a fault at the first value whose setting is unknown or has another type. If
// one of `values` cannot be read, sets a fault and applies none.
void ApplyScriptSettingValues(xmlrpc_env* env, const CScriptSettings& settings, xmlrpc_value* values);
