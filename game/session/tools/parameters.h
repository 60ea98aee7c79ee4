#pragma once

#include "core/text/text.h"
#include "net/remote/remote_control.h"

#include <cstdlib>
#include <tuple>

class CGameNetwork;

// A method that tools may call is a plain function of the session. Its parameters say what a call has to bring: s32,
// bool, double, text and bytes. It answers why it has refused, and nothing when its work is done; one that has more to
// tell takes the environment of the call behind the session, and makes the value itself.

template <class T, class Stored, char Letter> struct SToolNumber {
    static constexpr char kLetter = Letter;
    auto Places() { return std::tuple(&Value); }
    T Get() const { return T(Value); }
    Stored Value = {};
};
template <class T> struct SToolParameter;
template <> struct SToolParameter<s32> : SToolNumber<s32, xmlrpc_int32, 'i'> {
};
template <> struct SToolParameter<bool> : SToolNumber<bool, xmlrpc_bool, 'b'> {
};
template <> struct SToolParameter<double> : SToolNumber<double, double, 'd'> {
};
template <> struct SToolParameter<CFastString> {
    static constexpr char kLetter = 's';
    ~SToolParameter() { std::free(Text); }
    auto Places() { return std::tuple(&Text); }
    CFastString Get() const { return Text; }
    char* Text = nullptr;
};
template <> struct SToolParameter<std::vector<u8>> {
    static constexpr char kLetter = '6';
    ~SToolParameter() { std::free(Bytes); }
    auto Places() { return std::tuple(&Bytes, &Size); }
    std::vector<u8> Get() const { return { Bytes, Bytes + Size }; }
    unsigned char* Bytes = nullptr;
    size_t Size = 0;
};

// Without parameters whatever comes is ignored. False: they are others, which is the fault of the call.
template <class... T> bool ReadToolParameters(xmlrpc_env* fault, xmlrpc_value* values, std::tuple<T...>& parameters)
{
    if constexpr (sizeof...(T) != 0) {
        constexpr char kFormat[] = { '(', T::kLetter..., ')', 0 };
        const auto places = std::apply([](T&... each) { return std::tuple_cat(each.Places()...); }, parameters);
        std::apply([&](auto*... each) { xmlrpc_decompose_value(fault, values, kFormat, each...); }, places);
        // The library has released what it had read.
        if (fault->fault_occurred) std::apply([](auto*... each) { ((*each = {}), ...); }, places);
    }
    return !fault->fault_occurred;
}

inline xmlrpc_value* AnswerTool(xmlrpc_env* fault, const CFastString& refusal)
{
    if (refusal.empty()) return xmlrpc_bool_new(fault, true);
    return RpcSetFault(fault, refusal), nullptr;
}

using FToolHandler = xmlrpc_value*(CGameNetwork& session, xmlrpc_env* fault, xmlrpc_value* values);

template <auto Method> struct SToolMethodOf;
template <class... T, CFastString (*Method)(CGameNetwork&, T...)> struct SToolMethodOf<Method> {
    static xmlrpc_value* Run(CGameNetwork& session, xmlrpc_env* fault, xmlrpc_value* values)
    {
        std::tuple<SToolParameter<std::remove_cvref_t<T>>...> parameters;
        if (!ReadToolParameters(fault, values, parameters)) return nullptr;
        return AnswerTool(fault, std::apply([&](auto&... each) { return Method(session, each.Get()...); }, parameters));
    }
};
template <class... T, xmlrpc_value* (*Method)(CGameNetwork&, xmlrpc_env*, T...)> struct SToolMethodOf<Method> {
    static xmlrpc_value* Run(CGameNetwork& session, xmlrpc_env* fault, xmlrpc_value* values)
    {
        std::tuple<SToolParameter<std::remove_cvref_t<T>>...> parameters;
        if (!ReadToolParameters(fault, values, parameters)) return nullptr;
        return std::apply([&](auto&... each) { return Method(session, fault, each.Get()...); }, parameters);
    }
};
