/*
 * Lets a player's machine ask the server for a vote on a remote call. WriteCall first turns the
 * call into text instead of making it, and CallVoteOn sends this text to the server with
 * "InternalCallVote". The resulting text is empty if the vote is open and otherwise tells why not;
 * FormatCallVoteError makes a message for the player from such a reason.
 */
#include "core/text/format.h"
#include "core/text/i18n.h"
#include "game/players/net_player_info.h"
#include "game/session/network.h"
#include "game/session/tools/votes.h"
#include "net/remote/server_calls.h"

namespace {

// As long as an object of this type lives, remote calls are written into `text` instead of being made.
struct SWrittenCalls {
    explicit SWrittenCalls(CFastString* text) { RpcPushStringifier(text); }
    // The destructor of a copy would pop a second time.
    SWrittenCalls(const SWrittenCalls&) = delete;
    ~SWrittenCalls() { RpcPopStringifier(); }
};

CMwRoutine WriteCall(CFastString method, CRpcValue parameters, CFastString* request, CFastString* whyNot)
{
    const SWrittenCalls written(request);
    CRpcValue answer;
    co_await RpcCall(std::move(method), std::move(parameters), &answer, whyNot);
}

} // namespace

CMwRoutineOf<CFastString> CallVoteOn(CMwNodRef<CGameNetwork> session, CFastString method, CRpcValue parameters)
{
    CFastString request, refusal;
    co_await WriteCall(std::move(method), std::move(parameters), &request, &refusal);
    // Without a text there is nothing to vote on, and `refusal` holds what RpcCall reported.
    if (request.empty()) co_return refusal;
    bool isOpen = false;
    co_await RpcCallTwoStrings("InternalCallVote", session->LocalPlayer->GetLogin(), request, &isOpen, &refusal);
    co_return isOpen ? CFastString() : refusal;
}

static CMwRoutineOf<CFastString> CallVoteOnPlayer(CMwNodRef<CGameNetwork> session, const char* method,
                                                  CFastString login)
{
    CRpcEnv fault;
    // The login becomes the only element of the parameter array. CallVoteOn takes its arguments by
    // value, so the routine can go on after this function has returned.
    return CallVoteOn(std::move(session), method, CRpcValue(BuildRpcValue(fault, "(s)", login)));
}

CMwRoutineOf<CFastString> CallVoteKick(CMwNodRef<CGameNetwork> session, CFastString login)
{
    return CallVoteOnPlayer(std::move(session), "Kick", std::move(login));
}

CMwRoutineOf<CFastString> CallVoteBan(CMwNodRef<CGameNetwork> session, CFastString login)
{
    return CallVoteOnPlayer(std::move(session), "Ban", std::move(login));
}

CFastStringInt GetCallVoteQuestion(const CGameNetwork& session)
{
    return FormatArgs(CClassicI18n::s_Instance.Translate(u"$0F0$<%1$> asks: %2?"),
                      { session.CallVote.CallerName, session.CallVote.Text });
}

CFastStringInt FormatCallVoteError(const CFastString& reason)
{
    const CClassicI18n& i18n = CClassicI18n::s_Instance;
    // The English reason itself is the key for its translation.
    return FormatArgs(i18n.Translate(u"Unable to call for a vote.\n Reason: %1"),
                      { i18n.Translate(WidenLatin1(reason)) });
}
