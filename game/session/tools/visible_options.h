/*
 * Gives tools the server's settings as RPC values. Tell takes a pointer to a member of
 * SServerOptions and reads that member from the options that GetVisibleOptions has filled for the
 * caller. BuildToolValue then picks the RPC type from the member's C++ type.
 */
#pragma once

#include "game/session/ctn_network.h"
#include "game/session/tools/method.h"
#include "game/session/tools/server_settings.h"

// The settings as a tool may know them: only administrators read passwords.
inline SServerOptions GetVisibleOptions(const CGameCtnNetwork& session, const SRpcUser& caller)
{
    // A local object, so the texts that replace the passwords go only into the answer.
    SServerOptions options = FillServerOptions(session);
    for (CFastString* const password : { &options.Password, &options.PasswordForSpectator, &options.RefereePassword })
        if (caller.Level > kRpcAdmin) *password = password->empty() ? "No password" : "Password required";
    return options;
}

template <class T> xmlrpc_value* BuildToolValue(const SToolCall& call, const T& value)
{
    // Types must match exactly: a float or u32 would end up in the last branch, which writes a
    // string.
    if constexpr (std::is_same_v<T, bool>)
        return xmlrpc_bool_new(call, value);
    else if constexpr (std::is_same_v<T, double>)
        return xmlrpc_double_new(call, value);
    else if constexpr (std::is_same_v<T, s32>)
        return xmlrpc_int_new(call, value);
    else
        return BuildRpcValue(call, "s", value);
}
template <class T> xmlrpc_value* BuildToolValue(const SToolCall& call, const SServerOptions::SNowAndNext<T>& value)
{
    // Whatever is not a bool is written as an integer.
    return BuildRpcValue(call, std::is_same_v<T, bool> ? "{s:b,s:b}" : "{s:i,s:i}", "CurrentValue", value.Now,
                         "NextValue", value.Next);
}

// Tells a tool one of the server's settings.
template <auto Option> xmlrpc_value* Tell(CGameCtnNetwork& session, const SToolCall& call)
{
    return BuildToolValue(call, GetVisibleOptions(session, call.Caller).*Option);
}
