#pragma once

#include "core/text/text.h"
#include "net/remote/rpc_value.h"

// The XML-RPC library refuses a text with any character beyond the first 65,533 or that is no UTF-8, and sends control
// characters that nobody can read. So a player's emoji would keep tools from reading what all others write: such a
// character becomes U+FFFD.
CFastString ToRpcText(std::string_view utf8);
CFastString ToRpcMessage(const CFastString& xml); // a whole one that has come in
CFastString ReadRpcText(xmlrpc_env* fault, const xmlrpc_value* value);

template <class T> auto ToRpcPart(const T& value) { return value; }
inline CFastString ToRpcPart(const CFastString& text) { return ToRpcText(text); }
inline CFastString ToRpcPart(const CFastStringInt& text) { return ToRpcText(ToUtf8(text)); }

template <class T> T ToRpcArgument(const T& part) { return part; }
inline const char* ToRpcArgument(const CFastString& text) { return text.c_str(); }

// As xmlrpc_build_value, which takes no texts of ours, and whose answer to a fault is no value, but not null either.
template <class... T> xmlrpc_value* BuildRpcValue(xmlrpc_env* fault, const char* format, const T&... parts)
{
    const auto build = [&](const auto&... safe) { return xmlrpc_build_value(fault, format, ToRpcArgument(safe)...); };
    xmlrpc_value* const value = build(ToRpcPart(parts)...);
    return fault->fault_occurred ? nullptr : value;
}
