#pragma once

#include "core/text/text.h"
#include "net/remote/rpc_value.h"

// Returns a text that the XML-RPC library can send. Characters above U+FFFD, such as a player's emoji, become U+FFFD,
// and control characters other than tab and line ends are dropped. The library refuses a whole message because of one
// character above U+FFFD, or of a text that is no UTF-8. So one player's emoji would keep tools from reading what all
// others write. The library does send control characters, but nobody can read them.
CFastString ToRpcText(std::string_view utf8);
// Replaces characters above U+FFFD in a whole XML message, also those that are written as numbers, because the XML-RPC
// library refuses them.
CFastString ReplaceUnsupportedCharacters(const CFastString& xml);
CFastString ReadRpcText(xmlrpc_env* fault, const xmlrpc_value* value);

template <class T> auto MakeSafeForRpc(const T& value) { return value; }
inline CFastString MakeSafeForRpc(const CFastString& text) { return ToRpcText(text); }
inline CFastString MakeSafeForRpc(const CFastStringInt& text) { return ToRpcText(ToUtf8(text)); }

template <class T> T ToRpcArgument(const T& safe) { return safe; }
inline const char* ToRpcArgument(const CFastString& text) { return text.c_str(); }

// Works like xmlrpc_build_value, but also takes the engine's texts, and returns null after a fault.
template <class... T> xmlrpc_value* BuildRpcValue(xmlrpc_env* fault, const char* format, const T&... parts)
{
    const auto build = [&](const auto&... safe) { return xmlrpc_build_value(fault, format, ToRpcArgument(safe)...); };
    xmlrpc_value* const value = build(MakeSafeForRpc(parts)...);
    return fault->fault_occurred ? nullptr : value;
}
