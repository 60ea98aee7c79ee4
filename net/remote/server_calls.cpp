/*
 * Runs the calls that the game makes as a routine that waits across frames for the answer. RpcCall
 * keeps a CPendingCall in its own frame, Send turns the call into XML and hands it to the
 * transport whose name begins the target, and RpcDeliverAnswer completes the call if the number
 * fits. The answer may arrive while Send is still running. Transports, targets and stringifier
 * texts are shared lists, and targets are popped in the reverse order of pushing.
 */
#include "net/remote/server_calls.h"

#include "core/commands/cmd_buffer_core.h"
#include "core/text/format.h"
#include "net/remote/message_check.h"
#include "net/remote/remote_control.h"
#include "net/remote/rpc_text.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr u32 kCallTimeoutMs = 30000, kMaxHandle = 0xFFFFFF;
constexpr int kNotRun = -1001;
constexpr std::string_view kStringifier = "kvz://stringifier/", kLoopback = "kvz://loopback";
constexpr std::string_view kStringifierName = kStringifier.substr(0, kStringifier.size() - 1);

struct STransport {
    CFastString Name;
    FRpcSend Send;
};
std::vector<STransport> s_Transports;
std::vector<CFastString> s_Targets; // calls go to the last one, or to "kvz://server" if there is none
// The texts that RpcPushStringifier() was given. A call to the target "kvz://stringifier/1" is not sent to anybody: its
// XML is written into the first of these texts.
std::vector<CFastString*> s_Stringifiers;

// the number of the last call; each call has its own number, so that a late answer does not reach the next call
u32 s_LastHandle = 0;

// The call that is being made. It lives in the routine of RpcCall.
class CPendingCall {
public:
    CPendingCall() { s_Instance = this; }
    CPendingCall(const CPendingCall&) = delete;
    ~CPendingCall() { s_Instance = nullptr; }

    void Send(const CFastString& method, xmlrpc_value* parameters);
    void Complete(bool isAnswered, const CFastString& text);
    bool IsWaiting() const { return m_IsWaiting; }
    u32 GetHandle() const { return m_Handle; }

    CRpcValue Result;
    CFastString Fault;

    static inline CPendingCall* s_Instance = nullptr;

private:
    u32 m_Handle = 0;
    bool m_IsWaiting = false;
};

// The name just has to be a prefix of the target. If several fit, the one registered first wins.
std::vector<STransport>::iterator FindTransport(std::string_view target)
{
    return std::ranges::find_if(s_Transports, [&](const STransport& each) { return target.starts_with(each.Name); });
}

void CPendingCall::Send(const CFastString& method, xmlrpc_value* parameters)
{
    CRpcEnv error;
    const CRpcBlock request(xmlrpc_mem_block_new(error, 0));
    if (!error.IsFault()) xmlrpc_serialize_call(error, request.get(), method.c_str(), parameters);
    if (error.IsFault()) {
        // The call is not waiting yet, so RpcCall skips its loop and returns this fault.
        Fault = error.Text();
        return;
    }
    // Numbers are even and start at 2. After 0xFFFFFE the next would be 0x1000000, which is above
    // kMaxHandle, so counting starts again at 2.
    m_Handle = s_LastHandle = s_LastHandle + 2 > kMaxHandle ? 2 : s_LastHandle + 2;
    // Must be set before sending, because a transport may answer from inside `send`, and
    // RpcDeliverAnswer drops answers to a call that is not waiting.
    m_IsWaiting = true;
    const CFastString target = s_Targets.empty() ? "kvz://server" : s_Targets.back();
    const auto transport = FindTransport(target);
    // A copy, so the function stays alive if the list of transports changes while it runs.
    const FRpcSend send = transport == s_Transports.end() ? FRpcSend() : transport->Send;
    if (!send || !send(m_Handle, target, ToText(request)))
        RpcDeliverAnswer(m_Handle, false, "No working delivery method");
}

// `text` is the response, which may hold a fault. If `isAnswered` is false, `text` can also be the bare reason, such as
// "Timeout".
void CPendingCall::Complete(bool isAnswered, const CFastString& text)
{
    m_IsWaiting = false;
    // A readable response counts even if `isAnswered` is false. For an unreadable one, the
    // parser's fault stays if it was an answer, and gives way to the bare reason otherwise.
    if (!RpcTryToReadAnswer(text, &Result, &Fault) && !isAnswered) Fault = text;
}

bool Stringify(u32 handle, const CFastString& target, const CFastString& request)
{
    u32 number = 0;
    if (!ParseNatural(std::string_view(target).substr(kStringifier.size()), &number) || number == 0 ||
        number > s_Stringifiers.size())
        return false;
    *s_Stringifiers[number - 1] = request;
    // Nobody runs the call, so a fault response ends the wait at once.
    RpcDeliverAnswer(handle, true, RpcFaultResponse(kNotRun, {}));
    return true;
}

CMwRoutine CallWithTexts(CFastString method, std::vector<CFastString> texts, bool* result, CFastString* fault)
{
    *result = false;
    CRpcEnv error;
    CRpcValue parameters(xmlrpc_array_new(error));
    for (const CFastString& text : texts) {
        const CRpcValue value(error.IsFault() ? nullptr : BuildRpcValue(error, "s", text));
        if (!error.IsFault()) xmlrpc_array_append_item(error, parameters.get(), value.get());
    }
    CRpcValue answer;
    if (!error.IsFault()) {
        co_await RpcCall(std::move(method), std::move(parameters), &answer, fault);
        if (!answer) co_return;
        xmlrpc_bool value = false;
        // Sets a fault if the answer is not a boolean, which is then reported below.
        xmlrpc_read_bool(error, answer.get(), &value);
        *result = value;
    }
    if (error.IsFault()) *fault = error.Text();
}

} // namespace

bool RpcTryToReadAnswer(const CFastString& text, CRpcValue* result, CFastString* fault)
{
    CRpcEnv error;
    xmlrpc_value* value = nullptr;
    int code;
    const char* refusal = nullptr;
    if (IsSafeMessage(text))
        xmlrpc_parse_response2(error, text.data(), text.size(), &value, &code, &refusal);
    else
        xmlrpc_env_set_fault(error, XMLRPC_PARSE_ERROR, kRpcBrokenXml);
    if (error.IsFault())
        *fault = IsLibraryXmlFault(error.Text()) ? kRpcBrokenXml : error.Text();
    else if (refusal) {
        *fault = refusal;
        // The library leaves this text to the caller to free, so it is copied first.
        std::free(const_cast<char*>(refusal));
    } else
        result->reset(value);
    // True also for a well-formed fault response: the text was an answer, although `fault` is set.
    return !error.IsFault();
}

bool RpcRunAsSuperAdmin(u32 handle, const CFastString&, const CFastString& request)
{
    CFastString response;
    // The request is finished before Send returns. A user named SuperAdmin must exist, because the
    // result of the search is dereferenced.
    const bool isAnswered = RpcProcessRequest(request, &response, *RpcFindUser("SuperAdmin"));
    RpcDeliverAnswer(handle, isAnswered, response);
    return true;
}

void RpcRegisterTransport(const CFastString& name, FRpcSend send)
{
    const auto replaced = FindTransport(name);
    (replaced == s_Transports.end() ? s_Transports.emplace_back() : *replaced) = { name, std::move(send) };
}

void RpcUnregisterTransport(std::string_view name)
{
    const auto transport = FindTransport(name);
    if (transport != s_Transports.end()) s_Transports.erase(transport);
}

void RpcRegisterBuiltInTransports()
{
    // The next call gets the number 2 again.
    s_LastHandle = 0;
    RpcRegisterTransport(CFastString(kStringifierName), Stringify);
    RpcRegisterTransport(CFastString(kLoopback), RpcRunAsSuperAdmin);
}

void RpcUnregisterBuiltInTransports()
{
    RpcUnregisterTransport(kStringifierName);
    RpcUnregisterTransport(kLoopback);
    s_Targets.clear();
    s_Stringifiers.clear();
}

void RpcPushTarget(CFastString target) { s_Targets.push_back(std::move(target)); }

bool RpcPopTargetWithPrefix(std::string_view prefix)
{
    if (s_Targets.empty()) return true;
    if (!s_Targets.back().starts_with(prefix)) return false;
    s_Targets.pop_back();
    return true;
}

void RpcPushStringifier(CFastString* text)
{
    // The text stays the caller's and must live until it is popped. Its number is the size after
    // the push, so the first text gets 1.
    s_Stringifiers.push_back(text);
    RpcPushTarget(CFastString(kStringifier) + std::to_string(s_Stringifiers.size()));
}

bool RpcPopStringifier()
{
    const size_t count = s_Targets.size();
    const bool isPopped = RpcPopTargetWithPrefix(kStringifier);
    // Popping also returns true for an empty stack, so the size tells whether a target was really
    // removed.
    if (s_Targets.size() < count && !s_Stringifiers.empty()) s_Stringifiers.pop_back();
    return isPopped;
}

CMwRoutine RpcCall(CFastString method, CRpcValue parameters, CRpcValue* result, CFastString* fault)
{
    result->reset();
    *fault = !RpcIsInitialized()        ? "Internal error."
             : CPendingCall::s_Instance ? "Another call already in progress."
                                        : "";
    if (!fault->empty()) co_return;

    const CMwTimer& timer = CMwCmdBufferCore::s_Instance->Timer;
    const u32 start = timer.NowMs;
    // Lives in the routine, so destroying the routine also clears s_Instance, and a late answer
    // finds no call.
    CPendingCall call;
    call.Send(method, parameters.get());
    while (call.IsWaiting()) {
        // Unsigned subtraction survives the wrap of the clock: from 0xFFFFFF00 to 0x100 it gives
        // 512 ms.
        if (timer.NowMs - start > kCallTimeoutMs)
            call.Complete(false, "Timeout");
        else
            co_await NextFrame();
    }
    *result = std::move(call.Result);
    *fault = call.Fault;
}

CMwRoutine RpcCallString(CFastString method, CFastString text, bool* result, CFastString* fault)
{
    std::vector<CFastString> texts{ std::move(text) };
    return CallWithTexts(std::move(method), std::move(texts), result, fault);
}

CMwRoutine RpcCallTwoStrings(CFastString method, CFastString text1, CFastString text2, bool* result, CFastString* fault)
{
    std::vector<CFastString> texts{ std::move(text1), std::move(text2) };
    return CallWithTexts(std::move(method), std::move(texts), result, fault);
}

void RpcDeliverAnswer(u32 handle, bool isAnswered, const CFastString& text)
{
    CPendingCall* const call = CPendingCall::s_Instance;
    // If call 2 has timed out and call 4 is waiting, a late answer to 2 is dropped here.
    if (call && call->IsWaiting() && call->GetHandle() == handle) call->Complete(isAnswered, text);
}
