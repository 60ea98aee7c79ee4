#pragma once

#include "core/commands/routine.h"
#include "net/remote/rpc_value.h"
#include "platform/types.h"

#include <functional>
#include <string>
#include <string_view>

// Calls that the game itself makes: to methods of the tools, of its server, or its own. Only one call runs at a time,
// and a second one fails. A call goes to the target on top of a stack, or to "kvz://server" if the stack is empty.

// Sends a call. Returns false if it cannot be delivered. Otherwise the answer comes back by RpcDeliverAnswer, at once
// or later.
using FRpcSend = std::function<bool(u32 handle, const std::string& target, const std::string& request)>;
// from now on, `send` gets the calls to targets that begin with `name`
void RpcRegisterTransport(const std::string& name, FRpcSend send);
void RpcUnregisterTransport(std::string_view name);
void RpcRegisterBuiltInTransports();
void RpcUnregisterBuiltInTransports();

void RpcPushTarget(std::string target);
bool RpcPopTargetWithPrefix(std::string_view prefix); // returns false, and removes nothing, if another target is on top
// Pushes a target that passes calls on to nobody: the XML of each call replaces `text`.
void RpcPushStringifier(std::string* text);
bool RpcPopStringifier();

// Makes a call. If it fails, `fault` says why. If the routine is destroyed before the answer comes, the answer is
// ignored.
CMwRoutine RpcCall(std::string method, CRpcValue parameters, CRpcValue* result, std::string* fault);
CMwRoutine RpcCallString(std::string method, std::string text, bool* result, std::string* fault);
CMwRoutine RpcCallTwoStrings(std::string method, std::string text1, std::string text2, bool* result,
                             std::string* fault);
// An FRpcSend that runs the request in this program, with the rights of "SuperAdmin".
bool RpcRunAsSuperAdmin(u32 handle, const std::string& target, const std::string& request);
void RpcDeliverAnswer(u32 handle, bool isAnswered, const std::string& text);
// Reads an answer, which holds a result or a fault. If `text` is no answer, returns false, and `fault` says why.
bool RpcTryToReadAnswer(const std::string& text, CRpcValue* result, std::string* fault);
