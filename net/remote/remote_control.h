#pragma once

#include "core/text/text.h"
#include "net/remote/rpc_value.h"

#include <functional>

// Tools outside the game call its methods by XML-RPC, each with the rights of the user that it logged in as.

// The rights of a caller, from the most to the least. Each level may do all that the levels after it may, except for
// InternalCallVote, which only players can use.
enum ERpcLevel : u32 {
    kRpcSuperAdmin, // the highest administrator, and the program itself
    kRpcAdmin,
    kRpcUser,
    kRpcNoRights, // a tool that has not logged in
    kRpcPlayer,   // the game of a player on this server, which may only ask for a vote
};

struct SRpcUser {
    CFastString Login, Password;
    u32 Level = kRpcNoRights;
    bool CallbacksEnabled = false;
    u32 ApiIndex = 0; // the version of the methods that are called
    // Who calls: the address of a tool, or words for another caller. The log names this text when a password was wrong.
    // Further logins from the same address then have to wait.
    CFastString Origin = "the program";
};

// The password of "User", unless the owner's settings have another one. While kRpcOpenPassword is valid, every tool is
// logged in as "User" as soon as it connects.
inline constexpr const char* kRpcOpenPassword = "User";
// The passwords from the owner's settings, to be set before RpcInit. Administrators without one get a password that
// nobody can guess.
struct SRpcPasswords {
    CFastString SuperAdmin, Admin, User = kRpcOpenPassword;
};
inline SRpcPasswords g_RpcOwnersPasswords;

// Functions that are set by an application that calls tools, or has several versions of its methods.
struct SRpcHooks {
    std::function<bool(bool isEnabled, SRpcUser& caller)> EnableCallbacks;         // returns false if this is refused
    std::function<int(const CFastString& version, SRpcUser& caller)> FindApiIndex; // returns -1 for an unknown version
};
inline SRpcHooks g_RpcHooks;

// Returns a value, or null and a fault.
using FRpcHandler = std::function<xmlrpc_value*(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)>;

void RpcInit(bool hasIntrospection = true);
void RpcShutdown();
bool RpcIsInitialized();

// Adds a method to each version i whose bit i is set in `apiMask`. `signature` names the types of the result and of the
// parameters, as "b:ss".
bool RpcRegisterMethod(const char* name, FRpcHandler handler, u32 apiMask, const char* signature, const char* help);
// Returns false if the whole request is refused, for example because it is no XML, or because its answer would be too
// long. `response` then is a fault, as it also is when the method itself fails.
bool RpcProcessRequest(const CFastString& request, CFastString* response, SRpcUser& caller);
// Returns true if the request seems to hold a login that would now be refused, because somebody at the caller's address
// has just used a wrong password.
bool RpcMustLoginWait(const CFastString& request, const SRpcUser& caller);

bool RpcRequireLevel(const SRpcUser& caller, xmlrpc_env* fault, u32 level);
void RpcSetFault(xmlrpc_env* fault, const CFastString& message);
// Adds the size of `part` to that of an answer. Returns false, and sets a fault, if the answer gets longer than the
// request allows.
bool RpcAddPartSize(xmlrpc_env* fault, xmlrpc_value* part, size_t* size);
CFastString RpcFaultResponse(int code, std::string_view message);

SRpcUser* RpcFindUser(std::string_view login);
bool RpcCheckLogin(const CFastString& login, const CFastString& password, SRpcUser& caller, CFastString* message);
bool RpcChangePassword(const CFastString& login, const CFastString& password, const SRpcUser& caller,
                       CFastString* message);
bool RpcDefaultPasswordsInUse(); // whether an administrator still has the password that RpcInit has made
