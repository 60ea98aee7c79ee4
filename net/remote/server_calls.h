#pragma once

#include "core/commands/routine.h"
#include "net/remote/rpc_value.h"
#include "platform/types.h"

#include <functional>
#include <string>
#include <string_view>

// The game calls methods itself: those of the tools, of its server, or its own. One call at a time; the target on top
// of a stack says where it goes. At the bottom stands "kvz://server".

// False when it cannot deliver. Otherwise the answer comes back by RpcDeliverAnswer, at once or later.
using FRpcSend = std::function<bool(u32 handle, const std::string& target, const std::string& request)>;
void RpcRegisterTransport(const std::string& name, FRpcSend send); // for targets that begin with that name
void RpcUnregisterTransport(std::string_view name);
void RpcOpenOwnTransports();
void RpcCloseOwnTransports();

void RpcPushTarget(std::string target);
bool RpcPopTargetWithPrefix(std::string_view prefix); // false when another one is on top, which stays
// Until it is popped, calls are not made but written into the text.
void RpcPushStringifier(std::string* text);
bool RpcPopStringifier();

// Destroying the routine cancels the call. Without a result the fault says why.
CMwRoutine RpcCall(std::string method, CRpcValue parameters, CRpcValue* result, std::string* fault);
CMwRoutine RpcCallString(std::string method, std::string text, bool* result, std::string* fault);
CMwRoutine RpcCallTwoStrings(std::string method, std::string text1, std::string text2, bool* result,
                             std::string* fault);
bool RpcRunHere(u32 handle, const std::string& target, const std::string& request); // as "SuperAdmin"
void RpcDeliverAnswer(u32 handle, bool isSuccess, const std::string& text);
// Takes the result from it, or the fault. False: it is no answer, which is a fault too.
bool RpcReadAnswer(const std::string& text, CRpcValue* result, std::string* fault);
