#pragma once

#include "core/text/text.h"
#include "net/remote/remote_control.h"
#include "net/remote/rpc_text.h"

#include <cstdlib>
#include <optional>
#include <tuple>

class CGameNetwork;

// Each method that a session has for tools is a plain function. Its first parameter is the session, and the other
// parameters are those of the call. The last parameters may be std::optional. The function returns why it has refused,
// or an empty text when its work is done. A function that returns anything else, or needs to know its caller, takes an
// SToolCall behind the session and builds the answer itself.
//
// Methods for one subject share a table, and methods.cpp lists the tables.

struct SToolMethod;
struct SToolCall {
    operator xmlrpc_env*() const { return Fault; }
    xmlrpc_env* Fault;
    const SRpcUser& Caller;
    const SToolMethod& Method;
};
using FToolHandler = xmlrpc_value*(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values);

// `kServersOnly` methods refuse while the player is on another server. `kWithoutServer` methods also work while the
// session has no record of a server.
enum EToolSession { kAnySession, kServersOnly, kWithoutServer };
enum EToolVersions : u32 { kFirstVersion = 1, kLaterVersions = 6, kEveryVersion = 255 };
struct SToolMethod {
    u16 Place; // tools get the list of all methods in the order of this number
    const char *Name, *Signature;
    ERpcLevel Level;
    EToolSession RequiredSession;
    FToolHandler* Run;
    const char* Help;
    EToolVersions Versions = kEveryVersion;
};

inline xmlrpc_value* AnswerTool(xmlrpc_env* fault, const CFastString& refusal)
{
    if (refusal.empty()) return xmlrpc_bool_new(fault, true);
    return RpcSetFault(fault, refusal), nullptr;
}

// Builds an array of what `make` returns for each element.
template <class T, class F> xmlrpc_value* BuildToolList(const SToolCall& call, const T& all, const F& make)
{
    CRpcValue list(xmlrpc_array_new(call));
    size_t size = 0;
    for (const auto& each : all) {
        const CRpcValue item(make(each));
        if (item && RpcAddPartSize(call, item.get(), &size)) xmlrpc_array_append_item(call, list.get(), item.get());
        if (call.Fault->fault_occurred) return nullptr;
    }
    return list.release();
}

// The part of a long list that a tool asks for: at most `Max` elements, from the index `Start` on.
struct SToolPage {
    s32 Max, Start;
};
template <class T, class F>
xmlrpc_value* BuildToolList(const SToolCall& call, const std::vector<T>& all, const SToolPage& page, const F& make)
{
    const size_t start = u32(page.Start), rest = all.size() - start;
    if (!all.empty() && start >= all.size()) return AnswerTool(call, "Start index out of bound.");
    return BuildToolList(
        call, all.empty() ? std::span(all) : std::span(all).subspan(start, std::min<size_t>(u32(page.Max), rest)),
        make);
}

// How the parameters of a function are read from a call

template <class T, class Stored, char Letter> struct SToolNumber {
    static constexpr char kFormat = Letter;
    auto GetReadTargets() { return std::tuple(&Value); }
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
template <> struct SToolParameter<float> : SToolNumber<float, double, 'd'> {
};
template <> struct SToolParameter<CFastString> {
    static constexpr char kFormat = 's';
    ~SToolParameter() { std::free(Text); }
    auto GetReadTargets() { return std::tuple(&Text); }
    CFastString Get() const { return Text; }
    char* Text = nullptr;
};
template <> struct SToolParameter<CFastStringInt> : SToolParameter<CFastString> {
    CFastStringInt Get() const { return FromUtf8(Text); }
};
template <> struct SToolParameter<std::vector<u8>> {
    static constexpr char kFormat = '6';
    ~SToolParameter() { std::free(Bytes); }
    auto GetReadTargets() { return std::tuple(&Bytes, &Size); }
    std::vector<u8> Get() const { return { Bytes, Bytes + Size }; }
    unsigned char* Bytes = nullptr;
    size_t Size = 0;
};
template <class T, char Letter> struct SToolValue {
    static constexpr char kFormat = Letter;
    ~SToolValue()
    {
        if (Value) xmlrpc_DECREF(Value);
    }
    auto GetReadTargets() { return std::tuple(&Value); }
    T Get() const { return { Value }; }
    xmlrpc_value* Value = nullptr;
};
template <> struct SToolParameter<xmlrpc_value*> : SToolValue<xmlrpc_value*, 'A'> { // 'A' stands for an array
};
struct SToolStruct {
    xmlrpc_value* Members;
};
template <> struct SToolParameter<SToolStruct> : SToolValue<SToolStruct, 'S'> {
};
template <> struct SToolParameter<SToolPage> {
    static constexpr const char* kFormat = "ii*"; // two numbers; further values are ignored
    auto GetReadTargets() { return std::tuple(&Max, &Start); }
    SToolPage Get() const { return { Max, Start }; }
    xmlrpc_int32 Max = 0, Start = 0;
};
template <class T> struct SToolParameter<std::optional<T>> : SToolParameter<T> {
    std::optional<T> Get() const { return IsThere ? std::optional(SToolParameter<T>::Get()) : std::nullopt; }
    bool IsThere = false;
};

template <class T> bool IsToolParameterExpected(SToolParameter<T>&, bool) { return true; }
template <class T> bool IsToolParameterExpected(SToolParameter<std::optional<T>>& parameter, bool isThere)
{
    return parameter.IsThere = isThere;
}

// Reads the parameters of a call. Returns false and sets `fault` if the call has other parameters than the function
// expects. A function without parameters ignores all parameters of the call.
template <class... T> bool ReadToolParameters(xmlrpc_env* fault, xmlrpc_value* values, std::tuple<T...>& parameters)
{
    if constexpr (sizeof...(T) != 0) {
        int left = xmlrpc_array_size(fault, values);
        CFastString format = "(";
        const auto expect = [&](auto& each) {
            if (IsToolParameterExpected(each, left-- > 0)) format += each.kFormat;
        };
        std::apply([&](T&... each) { (expect(each), ...); }, parameters);
        format += ')';
        const auto pointers =
            std::apply([](T&... each) { return std::tuple_cat(each.GetReadTargets()...); }, parameters);
        const auto decompose = [&](auto*... each) {
            xmlrpc_decompose_value(fault, values, format.c_str(), each...);
            // Forgets the values that were read, because the library has already released them.
            if (fault->fault_occurred) ((*each = {}), ...);
        };
        std::apply(decompose, pointers);
    }
    return !fault->fault_occurred;
}

template <class... T, class F> xmlrpc_value* RunToolMethod(const SToolCall& call, xmlrpc_value* values, const F& method)
{
    std::tuple<SToolParameter<std::remove_cvref_t<T>>...> parameters;
    if (!ReadToolParameters(call, values, parameters)) return nullptr;
    return std::apply([&](auto&... each) { return method(each.Get()...); }, parameters);
}

// A member of a struct. ReadToolMembers reads all of `members`. If one of them is missing or wrong, the function reads
// none and sets `fault`. Other members of the struct are ignored.
template <class T> struct SToolMember {
    const char* Name;
    T* Value;
};
template <class T> SToolMember(const char*, T*) -> SToolMember<T>;
template <class... T> bool ReadToolMembers(xmlrpc_env* fault, xmlrpc_value* values, const SToolMember<T>&... members)
{
    std::tuple<SToolParameter<T>...> read;
    const auto decompose = [&](auto&... each) {
        CFastString format = "{";
        ((format += CFastString("s:") + each.kFormat + ','), ...);
        format += "*}";
        const auto pointers = std::tuple_cat(std::tuple_cat(std::tuple(members.Name), each.GetReadTargets())...);
        std::apply([&](auto... pointer) { xmlrpc_decompose_value(fault, values, format.c_str(), pointer...); },
                   pointers);
        if (!fault->fault_occurred) return ((*members.Value = each.Get()), ..., true);
        // Forgets the pointers that were read, because the library has already released the values behind them.
        (std::apply([](auto*... pointer) { ((*pointer = {}), ...); }, each.GetReadTargets()), ...);
        return false;
    };
    return std::apply(decompose, read);
}

// Calls `read` for each element of a list, until a fault occurs. Returns false if a fault has occurred.
template <class F> bool ForEachToolElement(const SToolCall& call, xmlrpc_value* list, const F& read)
{
    const int count = xmlrpc_array_size(call, list);
    for (int i = 0; i < count && !call.Fault->fault_occurred; ++i) {
        xmlrpc_value* element = nullptr;
        xmlrpc_array_read_item(call, list, u32(i), &element);
        const CRpcValue held(element);
        if (element) read(element);
    }
    return !call.Fault->fault_occurred;
}

// Makes an FToolHandler of a function. The session can be cast to the class that the function takes, because every
// session is a CGameCtnNetwork.
template <auto Method> struct SToolMethodOf;
template <class Session, class... T, CFastString (*Method)(Session&, T...)> struct SToolMethodOf<Method> {
    static xmlrpc_value* Run(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values)
    {
        return RunToolMethod<T...>(call, values, [&](auto&&... each) {
            return AnswerTool(call, Method(static_cast<Session&>(session), std::move(each)...));
        });
    }
};
template <class Session, class... T, xmlrpc_value* (*Method)(Session&, const SToolCall&, T...)>
struct SToolMethodOf<Method> {
    static xmlrpc_value* Run(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values)
    {
        return RunToolMethod<T...>(call, values, [&](auto&&... each) {
            return Method(static_cast<Session&>(session), call, std::move(each)...);
        });
    }
};
template <auto Method> constexpr FToolHandler* kRun = SToolMethodOf<Method>::Run;
