#pragma once

#include "script/machine/value.h"
#include "script/setting.h"

#include <xmlrpc-c/base.h>

// Values of scripts as remote controls send and get them. What cannot be done is a fault of the environment. The
// caller releases what is returned.

// Null, without a fault, for what has no form there: vectors, objects, infinite reals.
xmlrpc_value* ScriptValueToXmlRpc(xmlrpc_env* env, const SScriptType& type, const SScriptSlot& value);

xmlrpc_value* ScriptSettingsToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings);     // their values by name
xmlrpc_value* ScriptSettingsDescToXmlRpc(xmlrpc_env* env, const CScriptSettings& settings); // for who wants to set them

struct SScriptNamedValue {
    CFastString Name;
    CScriptSetting::SValue Value;
};
std::vector<SScriptNamedValue> ReadScriptSettingValues(xmlrpc_env* env, xmlrpc_value* values);
// Those before one that does not fit are set.
void ApplyScriptSettingValues(xmlrpc_env* env, const CScriptSettings& settings, xmlrpc_value* values);
