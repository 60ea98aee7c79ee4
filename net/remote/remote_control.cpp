/*
 * Runs the XML-RPC requests of tools against one of three method registries, chosen by the
 * ApiIndex of the caller. RpcInit() must come before RpcRegisterMethod(), which otherwise returns
 * false. RpcProcessRequest() checks the text and hands it to the library, which calls
 * CRpcRequest::Count() before a method runs and Dispatch() to reach a registered handler; both
 * charge the limits of the current request. The login of a tool is kept in its own SRpcUser, while
 * the accounts with their passwords belong to the server.
 */
#include "net/remote/remote_control.h"

#include "core/commands/clock.h"
#include "core/log.h"
#include "core/text/encode.h"
#include "net/remote/message_check.h"
#include "net/remote/rpc_text.h"
#include "net/remote/server_calls.h"
#include "net/session/password_throttle.h"
#include "system/crypto/digest.h"
#include "xml/writer.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <map>
#include <xmlrpc-c/server.h>

namespace {

struct SRpcServer {
    std::array<xmlrpc_registry*, 3> Registries; // the methods that tools can call, for each version of the interface
    // Indexed by ERpcLevel, like MadePasswords, so the order of the accounts in RpcInit() must
    // match the enum.
    std::array<SRpcUser, 3> Users;
    std::array<CFastString, 2> MadePasswords; // random passwords for the administrators for whom the owner has set none
    std::vector<std::unique_ptr<FRpcHandler>> Handlers;

    // The registries hold raw pointers to the handlers. These outlive them, because members are
    // destroyed after this body has run.
    ~SRpcServer() { std::ranges::for_each(Registries, xmlrpc_registry_free); }
};

std::shared_ptr<SRpcServer> s_Server; // a method may end the server, so each call holds the server while it runs

// The limits of one request. A request may hold many calls, and each call may have a long answer, which takes the
// game's time.
class CRpcRequest {
public:
    explicit CRpcRequest(const SRpcUser& caller) : m_Caller(caller) {}
    CRpcRequest(const CRpcRequest&) = delete;
    ~CRpcRequest() { s_Current = m_Outer; }

    // The library calls this before it runs a method, and a fault set here keeps the method from
    // running.
    static void Count(xmlrpc_env* fault, const char* method, xmlrpc_value*, void*)
    {
        // The assumed size of an answer to system.listMethods or system.methodHelp. The XML-RPC library makes these
        // answers itself, so Dispatch() cannot measure them.
        constexpr size_t kList = 8192;
        CRpcRequest& request = *s_Current;
        const std::string_view name = method;
        if (name.starts_with("system.") && !RpcRequireLevel(request.m_Caller, fault, kRpcNoRights)) return;
        // Only the first Authenticate of a request passes, because RpcMustLoginWait() is asked
        // once per request and not before each call in it. The && keeps other methods from setting
        // the flag.
        const bool isSecondLogin = name == "Authenticate" && std::exchange(request.m_HasLogin, true);
        if (request.m_CallsLeft == 0 || request.m_IsTooLong || isSecondLogin) return Refuse(fault);
        --request.m_CallsLeft;
        if (name == "system.listMethods" || name == "system.methodHelp") request.Take(kList);
    }
    void Take(size_t size)
    {
        // With 100 bytes left and a size of 150, the flag is set and the room becomes 0 instead of
        // wrapping around. The flag then stays set, so Count() refuses the remaining calls.
        m_IsTooLong |= size > m_Room;
        m_Room -= std::min(size, m_Room);
    }
    size_t GetRoom() const { return m_Room; }
    bool IsTooLong() const { return m_IsTooLong; }

    static constexpr const char* kRefusal = "Too many calls in one request";
    static void Refuse(xmlrpc_env* fault) { xmlrpc_env_set_fault(fault, XMLRPC_LIMIT_EXCEEDED_ERROR, kRefusal); }

    static inline CRpcRequest* s_Current = nullptr;

private:
    const SRpcUser& m_Caller; // a reference, because the caller may log in while the request runs
    // Makes this the current request and remembers the one around it, for a method that processes
    // a request itself. The destructor restores the outer one, so these objects must end in the
    // reverse order of their creation.
    CRpcRequest* const m_Outer = std::exchange(s_Current, this);
    // A system.multicall counts as a call itself, which leaves 499 for the calls in it.
    u32 m_CallsLeft = 500;
    size_t m_Room = 0x800000; // how many more bytes the answers to this request may take
    bool m_HasLogin = false, m_IsTooLong = false;
};

// `handler` is the pointer that RpcRegisterMethod() gave to the registry, and `caller` the one
// that RpcProcessRequest() passes along. The answer is charged only after the handler has
// succeeded.
xmlrpc_value* Dispatch(xmlrpc_env* fault, xmlrpc_value* parameters, void* handler, void* caller)
{
    xmlrpc_value* const answer =
        (*static_cast<FRpcHandler*>(handler))(fault, parameters, *static_cast<SRpcUser*>(caller));
    if (fault->fault_occurred || !answer) return answer;
    size_t size = 0;
    // The fault is already set here. The answer still belongs to this function, so it must be
    // released before null is returned.
    if (!RpcAddPartSize(fault, answer, &size)) return xmlrpc_DECREF(answer), nullptr;
    CRpcRequest::s_Current->Take(size);
    return answer;
}

bool ReadTexts(xmlrpc_env* fault, xmlrpc_value* parameters, CFastString* first, CFastString* second = nullptr)
{
    char* texts[2] = {};
    // The library allocates a copy for each "s", which std::free() releases below. Without
    // `second` the format reads one text and texts[1] stays null, which std::free() accepts.
    xmlrpc_decompose_value(fault, parameters, second ? "(ss)" : "(s)", &texts[0], &texts[1]);
    if (fault->fault_occurred) return false;
    *first = texts[0];
    if (second) *second = texts[1];
    for (char* text : texts) std::free(text);
    return true;
}

// Ends a method that has no other result: an empty refusal gives true, anything else becomes a
// fault with a null answer.
xmlrpc_value* Answer(xmlrpc_env* fault, const CFastString& refusal)
{
    if (refusal.empty()) return xmlrpc_bool_new(fault, true);
    RpcSetFault(fault, refusal);
    return nullptr;
}

xmlrpc_value* Authenticate(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)
{
    CFastString login, password, refusal;
    if (!RpcRequireLevel(caller, fault, kRpcNoRights) || !ReadTexts(fault, parameters, &login, &password))
        return nullptr;
    const SRpcUser* const user = RpcFindUser(login); // an unknown login is not logged, because it may be a password
    const CFastString what = "Remote control: wrong password for " + (user ? user->Login : "an unknown user");
    const auto isRight = [&] { return RpcCheckLogin(login, password, caller, &refusal); };
    // Unless it is too early, `refusal` holds what RpcCheckLogin() wrote: nothing after a right
    // password, otherwise the reason.
    if (g_PasswordThrottle.Try(caller.Origin, what, isRight) == CNetPasswordThrottle::TooEarly)
        refusal = CNetPasswordThrottle::kTooEarly;
    return Answer(fault, refusal);
}

xmlrpc_value* ChangeAuthPassword(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)
{
    CFastString login, password, refusal;
    if (!ReadTexts(fault, parameters, &login, &password)) return nullptr;
    RpcChangePassword(login, password, caller, &refusal);
    return Answer(fault, refusal);
}

xmlrpc_value* EnableCallbacks(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)
{
    xmlrpc_bool isEnabled;
    if (!RpcRequireLevel(caller, fault, kRpcUser)) return nullptr;
    xmlrpc_decompose_value(fault, parameters, "(b)", &isEnabled);
    if (fault->fault_occurred) return nullptr;
    if (!g_RpcHooks.EnableCallbacks) return Answer(fault, "This application doesn't support callbacks.");
    // The application is asked before the flag changes, also when callbacks are switched off, so a
    // refusal leaves the previous state in place.
    if (!g_RpcHooks.EnableCallbacks(isEnabled, caller))
        return Answer(fault, "The application refused to enable callbacks.");
    caller.CallbacksEnabled = isEnabled;
    return Answer(fault, {});
}

xmlrpc_value* SetApiVersion(xmlrpc_env* fault, xmlrpc_value* parameters, SRpcUser& caller)
{
    CFastString version;
    if (!RpcRequireLevel(caller, fault, kRpcUser) || !ReadTexts(fault, parameters, &version)) return nullptr;
    // Without a hook the index is -1 and any version is refused. The range check matters because
    // RpcProcessRequest() uses ApiIndex to pick a registry without checking it again.
    const int index = g_RpcHooks.FindApiIndex ? g_RpcHooks.FindApiIndex(version, caller) : -1;
    if (index < 0 || index >= int(s_Server->Registries.size()))
        return Answer(fault, "Unknown or unsupported API version.");
    caller.ApiIndex = u32(index);
    return Answer(fault, {});
}

// The 8 random bytes become 16 hexadecimal digits.
CFastString RandomPassword()
{
    u8 bytes[8];
    RandomBytes(bytes);
    return BytesToHex({ reinterpret_cast<const char*>(bytes), sizeof bytes });
}

} // namespace

void RpcInit(bool hasIntrospection)
{
    // A second call starts afresh: methods registered earlier and passwords changed since then are
    // lost.
    RpcShutdown();
    s_Server = std::make_shared<SRpcServer>();
    CRpcEnv fault;
    for (xmlrpc_registry*& registry : s_Server->Registries) {
        registry = xmlrpc_registry_new(fault);
        if (!hasIntrospection) xmlrpc_registry_disable_introspection(registry);
        xmlrpc_registry_set_preinvoke_method(fault, registry, CRpcRequest::Count, nullptr);
    }
    const SRpcPasswords& given = g_RpcOwnersPasswords;
    s_Server->Users = { { { "SuperAdmin", given.SuperAdmin, kRpcSuperAdmin },
                          { "Admin", given.Admin, kRpcAdmin },
                          { "User", given.User, kRpcUser } } };
    // The User account is left out, so it keeps exactly the password that the owner gave. The copy
    // in MadePasswords lets RpcDefaultPasswordsInUse() recognize a made password later.
    for (const ERpcLevel level : { kRpcSuperAdmin, kRpcAdmin })
        if (CFastString& password = s_Server->Users[level].Password; password.empty())
            password = s_Server->MadePasswords[level] = RandomPassword();

    constexpr u32 kEveryVersion = 255;
    RpcRegisterMethod("Authenticate", Authenticate, kEveryVersion, "b:ss",
                      "Allow user authentication by specifying a login and a password, to gain access to the set of "
                      "functionalities corresponding to this authorization level.");
    RpcRegisterMethod("ChangeAuthPassword", ChangeAuthPassword, kEveryVersion, "b:ss",
                      "Change the password for the specified login/user. Only available to SuperAdmin.");
    RpcRegisterMethod("EnableCallbacks", EnableCallbacks, kEveryVersion, "b:b",
                      "Allow the GameServer to call you back.");
    RpcRegisterMethod("SetApiVersion", SetApiVersion, kEveryVersion, "b:s", "Define the wanted api.");
    RpcRegisterBuiltInTransports();
}

void RpcShutdown()
{
    if (!s_Server) return;
    RpcUnregisterBuiltInTransports();
    s_Server.reset();
}

bool RpcIsInitialized() { return s_Server != nullptr; }

bool RpcRegisterMethod(const char* name, FRpcHandler handler, u32 apiMask, const char* signature, const char* help)
{
    if (!s_Server) return false;
    // Each handler has its own allocation, so its address stays valid when the vector grows. It is
    // kept even if the registration fails, because an earlier registry of the loop may already
    // point to it.
    const auto& kept = s_Server->Handlers.emplace_back(std::make_unique<FRpcHandler>(std::move(handler)));
    CRpcEnv fault;
    // Bit i selects registry i: a mask of 5 adds the method to registries 0 and 2, and bits from 3
    // upwards have no effect. The first failure ends the loop without removing the method from
    // earlier registries.
    for (u32 i = 0; i < s_Server->Registries.size() && !fault.IsFault(); ++i)
        if (apiMask >> i & 1)
            xmlrpc_registry_add_method2(fault, s_Server->Registries[i], name, Dispatch, signature, help, kept.get());
    return !fault.IsFault();
}

// `response` gets a message for the tool even if the result is false. A fault that a method sets
// is an ordinary answer here, written by the library, and gives true.
bool RpcProcessRequest(const CFastString& given, CFastString* response, SRpcUser& caller)
{
    // The checks of size and content look at the replaced text, because that is what the library
    // parses.
    const CFastString request = ReplaceUnsupportedCharacters(given);
    const auto refuse = [response](int code, const char* message) {
        *response = RpcFaultResponse(code, message);
        return false;
    };
    const std::shared_ptr<SRpcServer> server = s_Server;
    if (!server) return refuse(XMLRPC_REQUEST_REFUSED_ERROR, "RemoteControl not initialized");
    if (request.size() > xmlrpc_limit_get(XMLRPC_XML_SIZE_LIMIT_ID))
        return refuse(XMLRPC_LIMIT_EXCEEDED_ERROR, "Request too big");
    if (!IsSafeMessage(request)) return refuse(XMLRPC_PARSE_ERROR, kRpcBrokenXml);
    CRpcEnv fault;
    xmlrpc_mem_block* output = nullptr;
    const CRpcRequest limits(caller);
    xmlrpc_registry_process_call2(fault, server->Registries[caller.ApiIndex], request.data(), request.size(), &caller,
                                  &output);
    if (fault.IsFault()) return refuse(fault.Code(), fault.Text());
    const CRpcBlock answer(output);
    // The last call may have used up the room, with no later call for Count() to refuse. The
    // methods have run by then, so their effects remain although the answers are dropped.
    if (limits.IsTooLong()) return refuse(XMLRPC_LIMIT_EXCEEDED_ERROR, CRpcRequest::kRefusal);
    *response = ToText(answer);
    // The library can report a request that it cannot parse as a normal fault response without
    // setting `fault`, so the text itself is examined. Answers without a fault skip the second
    // check.
    const bool isBroken = response->find("<fault>") != response->npos && IsLibraryXmlFault(*response);
    return !isBroken || refuse(XMLRPC_PARSE_ERROR, kRpcBrokenXml);
}

// Searches the whole text, so a login within a system.multicall counts as well, and so does a call
// that merely mentions the word in a parameter.
bool RpcMustLoginWait(const CFastString& request, const SRpcUser& caller)
{
    return s_Server && request.find("Authenticate") != request.npos && g_PasswordThrottle.MustWait(caller.Origin);
}

// Lets a method that builds a long answer stop early. `size` is the running sum of its parts: with
// room for 1000 bytes, parts of 600 and 500 fail at the second one. Parts that fit are not charged
// here, because Dispatch() charges the finished answer and they would count twice. Outside a
// request there is no limit.
bool RpcAddPartSize(xmlrpc_env* fault, xmlrpc_value* part, size_t* size)
{
    CRpcRequest* const request = CRpcRequest::s_Current;
    if (!request) return true;
    CRpcEnv ignored;
    const CRpcBlock text(xmlrpc_mem_block_new(ignored, 0));
    xmlrpc_serialize_value2(ignored, text.get(), part, xmlrpc_dialect_i8);
    *size += xmlrpc_mem_block_size(text.get());
    if (*size <= request->GetRoom()) return true;
    // The sum exceeds the room, so this marks the request as too long. RpcProcessRequest() then
    // refuses it as a whole, even if other calls in it succeeded.
    request->Take(*size);
    CRpcRequest::Refuse(fault);
    return false;
}

bool RpcRequireLevel(const SRpcUser& caller, xmlrpc_env* fault, u32 level)
{
    // A lower level has more rights, so kRpcSuperAdmin passes a check for kRpcAdmin.
    if (caller.Level <= level) return true;
    RpcSetFault(fault, "Permission denied.");
    return false;
}

void RpcSetFault(xmlrpc_env* fault, const CFastString& message)
{
    constexpr int kRefused = -1000;
    xmlrpc_env_set_fault(fault, kRefused, message.c_str());
}

// Builds the text without the library, so it also works when there is no server. The message must
// be escaped, since a "<" in it would break the XML.
CFastString RpcFaultResponse(int code, std::string_view message)
{
    CFastString response = "<?xml version=\"1.0\" encoding=\"UTF-8\"?><methodResponse><fault><value><struct><member>"
                           "<name>faultCode</name><value><int>" +
                           std::to_string(code) +
                           "</int></value></member><member><name>faultString</name><value><string>";
    XmlAppendEscaped(response, message);
    return response + "</string></value></member></struct></value></fault></methodResponse>";
}

// Ignores case, so "admin" finds "Admin". The pointer leads into the server and must not be kept
// beyond RpcShutdown() or another RpcInit().
SRpcUser* RpcFindUser(std::string_view login)
{
    if (!s_Server) return nullptr;
    const auto user =
        std::ranges::find_if(s_Server->Users, [&](auto& each) { return EqualsNoCase(each.Login, login); });
    return user == s_Server->Users.end() ? nullptr : &*user;
}

bool RpcCheckLogin(const CFastString& login, const CFastString& password, SRpcUser& caller, CFastString* message)
{
    const SRpcUser* const user = RpcFindUser(login);
    *message = !user ? "User unknown." : user->Password != password ? "Password incorrect." : "";
    // After a failed attempt the caller keeps the login and level it had before.
    if (!message->empty()) return false;
    caller.Login = login;
    caller.Password = password;
    caller.Level = user->Level;
    return true;
}

bool RpcChangePassword(const CFastString& login, const CFastString& password, const SRpcUser& caller,
                       CFastString* message)
{
    SRpcUser* const user = RpcFindUser(login);
    *message = caller.Level != kRpcSuperAdmin ? "Permission denied." : !user ? "User unknown." : "";
    if (!message->empty()) return false;
    // Tools that are already logged in keep their level, and the password stored in their SRpcUser
    // does not change; the new one counts from the next login.
    user->Password = password;
    return true;
}

// True while at least one administrator account still has the password made by RpcInit(). isMade
// uses s_Server unchecked, so the test for null in the return statement must come first.
bool RpcDefaultPasswordsInUse()
{
    const auto isMade = [](ERpcLevel level) {
        const CFastString& made = s_Server->MadePasswords[level];
        return !made.empty() && s_Server->Users[level].Password == made;
    };
    return s_Server && (isMade(kRpcSuperAdmin) || isMade(kRpcAdmin));
}
