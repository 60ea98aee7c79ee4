#pragma once

#include "core/text/text.h"
#include "net/remote/remote_control.h"
#include "net/remote/rpc_text.h"

#include <cstdlib>
#include <optional>
#include <tuple>

class CGameNetwork;

// A method that tools may call is a plain function of the session. Its parameters say what a call has to bring; those
// at the end may be optional. It answers why it has refused, and nothing when its work is done; one that has more to
// tell, or to ask, takes the call behind the session, and makes the value itself.
//
// The functions of one matter share a file. Behind them stands their table, and methods.cpp lists the tables.

struct SToolCall {
    operator xmlrpc_env*() const { return Fault; }
    xmlrpc_env* Fault;
    const SRpcUser& Caller;
};
using FToolHandler = xmlrpc_value*(CGameNetwork& session, const SToolCall& call, xmlrpc_value* values);

// Those of servers refuse while another one is played on; some do without any record of one.
enum EToolScope { kAnySession, kServersOnly, kWithoutServer };
enum EToolVersions : u32 { kFirstVersion = 1, kLaterVersions = 6, kEveryVersion = 255 };
struct SToolMethod {
    u16 Place; // in the list of all methods, as tools are shown it
    const char *Name, *Signature;
    ERpcLevel Level;
    EToolScope Scope;
    FToolHandler* Run;
    const char* Help;
    EToolVersions Versions = kEveryVersion;
};

inline xmlrpc_value* AnswerTool(xmlrpc_env* fault, const CFastString& refusal)
{
    if (refusal.empty()) return xmlrpc_bool_new(fault, true);
    return RpcSetFault(fault, refusal), nullptr;
}

// An array of what is made of each element.
template <class T, class F> xmlrpc_value* BuildToolList(const SToolCall& call, const T& all, const F& make)
{
    CRpcValue list(xmlrpc_array_new(call));
    size_t size = 0;
    for (const auto& each : all) {
        const CRpcValue item(make(each));
        if (item && RpcFits(call, item.get(), &size)) xmlrpc_array_append_item(call, list.get(), item.get());
        if (call.Fault->fault_occurred) return nullptr;
    }
    return list.release();
}

// Lists may be long. A tool asks for so many elements at most, from a place on.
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

// What a parameter of a function takes from a call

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
template <> struct SToolParameter<CFastStringInt> : SToolParameter<CFastString> {
    CFastStringInt Get() const { return FromUtf8(Text); }
};
template <> struct SToolParameter<std::vector<u8>> {
    static constexpr char kLetter = '6';
    ~SToolParameter() { std::free(Bytes); }
    auto Places() { return std::tuple(&Bytes, &Size); }
    std::vector<u8> Get() const { return { Bytes, Bytes + Size }; }
    unsigned char* Bytes = nullptr;
    size_t Size = 0;
};
template <class T, char Letter> struct SToolValue {
    static constexpr char kLetter = Letter;
    ~SToolValue()
    {
        if (Value) xmlrpc_DECREF(Value);
    }
    auto Places() { return std::tuple(&Value); }
    T Get() const { return { Value }; }
    xmlrpc_value* Value = nullptr;
};
template <> struct SToolParameter<xmlrpc_value*> : SToolValue<xmlrpc_value*, 'A'> { // an array
};
struct SToolStruct {
    xmlrpc_value* Members;
};
template <> struct SToolParameter<SToolStruct> : SToolValue<SToolStruct, 'S'> {
};
template <> struct SToolParameter<SToolPage> {
    static constexpr const char* kLetter = "ii*"; // what comes behind is ignored
    auto Places() { return std::tuple(&Max, &Start); }
    SToolPage Get() const { return { Max, Start }; }
    xmlrpc_int32 Max = 0, Start = 0;
};
template <class T> struct SToolParameter<std::optional<T>> : SToolParameter<T> {
    std::optional<T> Get() const { return IsThere ? std::optional(SToolParameter<T>::Get()) : std::nullopt; }
    bool IsThere = false;
};

template <class T> bool IsToolParameterRead(SToolParameter<T>&, bool) { return true; }
template <class T> bool IsToolParameterRead(SToolParameter<std::optional<T>>& parameter, bool isThere)
{
    return parameter.IsThere = isThere;
}

// Without parameters whatever comes is ignored. False: they are others, which is the fault of the call.
template <class... T> bool ReadToolParameters(xmlrpc_env* fault, xmlrpc_value* values, std::tuple<T...>& parameters)
{
    if constexpr (sizeof...(T) != 0) {
        int left = xmlrpc_array_size(fault, values);
        CFastString format = "(";
        const auto expect = [&](auto& each) {
            if (IsToolParameterRead(each, left-- > 0)) format += each.kLetter;
        };
        std::apply([&](T&... each) { (expect(each), ...); }, parameters);
        format += ')';
        const auto places = std::apply([](T&... each) { return std::tuple_cat(each.Places()...); }, parameters);
        const auto decompose = [&](auto*... each) {
            xmlrpc_decompose_value(fault, values, format.c_str(), each...);
            if (fault->fault_occurred) ((*each = {}), ...); // the library has released what it had read
        };
        std::apply(decompose, places);
    }
    return !fault->fault_occurred;
}

template <class... T, class F> xmlrpc_value* RunToolMethod(const SToolCall& call, xmlrpc_value* values, const F& method)
{
    std::tuple<SToolParameter<std::remove_cvref_t<T>>...> parameters;
    if (!ReadToolParameters(call, values, parameters)) return nullptr;
    return std::apply([&](auto&... each) { return method(each.Get()...); }, parameters);
}

// Members of a struct, of which others are ignored: all of these, or none and a fault.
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
        ((format += CFastString("s:") + each.kLetter + ','), ...);
        format += "*}";
        const auto places = std::tuple_cat(std::tuple_cat(std::tuple(members.Name), each.Places())...);
        std::apply([&](auto... place) { xmlrpc_decompose_value(fault, values, format.c_str(), place...); }, places);
        if (!fault->fault_occurred) return ((*members.Value = each.Get()), ..., true);
        (std::apply([](auto*... place) { ((*place = {}), ...); }, each.Places()), ...); // the library has released it
        return false;
    };
    return std::apply(decompose, read);
}

// The elements of a list, each a struct that is read by itself. False: one of them is at fault.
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

// The session of the moment is one of the kind that the function takes.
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
