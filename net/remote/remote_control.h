#pragma once

#include "core/text/text.h"
#include "net/remote/rpc_value.h"

#include <functional>

// Tools outside the game call its methods by XML-RPC, each with the rights of the user that it logged in as.

// Who calls. Each may do all that the next one may.
enum ERpcLevel : u32 {
    kRpcSuperAdmin, // also the program itself
    kRpcAdmin,
    kRpcUser,
    kRpcNoRights, // a tool that may still log in
    kRpcPlayer,   // of the session, by his own game; who has no place in it calls nothing
};

struct SRpcUser {
    CFastString Login, Password;
    u32 Level = kRpcNoRights;
    bool CallbacksEnabled = false;
    u32 ApiIndex = 0;                   // the version that its calls go to
    CFastString Origin = "the program"; // for the log: an address
};

// As the owner has written them down, before RpcInit. Administrators without one get a password that nobody can guess.
// Whoever connects is "User" at once, unless that has a password of its own.
inline constexpr const char* kRpcOpenPassword = "User";
struct SRpcPasswords {
    CFastString SuperAdmin, Admin, User = kRpcOpenPassword;
};
inline SRpcPasswords RpcDefaultPasswords;

// Given by an application that calls tools back, or has several versions of its methods.
struct SRpcHooks {
    std::function<bool(bool isEnabled, SRpcUser& caller)> EnableCallbacks;         // false: refused
    std::function<int(const CFastString& version, SRpcUser& caller)> FindApiIndex; // -1: unknown
};
inline SRpcHooks RpcHooks;

// Answers a value, or null and a fault.
using FRpcHandler = std::function<xmlrpc_value*(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)>;

void RpcInit(bool hasIntrospection = true);
void RpcShutdown();
bool RpcIsInitialized();

// Bit i of the mask: in version i. A signature names the types of the result and of the parameters, as "b:ss".
bool RpcRegisterMethod(const char* name, FRpcHandler handler, u32 apiMask, const char* signature, const char* help);
// False when the request could not be processed, or answers too much. The response says so too.
bool RpcProcessRequest(const CFastString& request, CFastString* response, SRpcUser& caller);
// He wants to log in, and somebody at his address has just used a wrong password: now he would be refused.
bool RpcMustWait(const CFastString& request, const SRpcUser& caller);

bool RpcRequireLevel(const SRpcUser& caller, xmlrpc_env* fault, u32 level);
void RpcSetFault(xmlrpc_env* fault, const CFastString& message);
// An answer grows by a part, and its size with it. False, and a fault: that is more than the request may bring.
bool RpcFits(xmlrpc_env* fault, xmlrpc_value* part, size_t* size);
CFastString RpcFaultResponse(int code, std::string_view message);

SRpcUser* RpcFindUser(std::string_view login);
bool RpcCheckLogin(const CFastString& login, const CFastString& password, SRpcUser& caller, CFastString* message);
bool RpcChangePassword(const CFastString& login, const CFastString& password, const SRpcUser& caller,
                       CFastString* message);
bool RpcDefaultPasswordsInUse(); // an administrator's, which nobody has chosen
