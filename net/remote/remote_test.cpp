/*
 * Plays both sides of the remote control in one process: tools connect over loopback TCP to a
 * listening game, and the waiting functions of the tools run the game's frames. The game therefore
 * makes progress only while a tool sends or reads, or when a test runs a frame itself. Each test
 * starts with fresh passwords and a fresh listener, and clears the global hooks at its end. Some
 * tests skip the connection and pass a request straight to the method layer, which shows what is
 * decided there and what the connection adds, such as holding back an answer.
 */
#include "core/commands/clock.h"
#include "core/commands/cmd_buffer_core.h"
#include "core/log.h"
#include "net/remote/ipc.h"
#include "net/remote/message_check.h"
#include "net/remote/rpc_text.h"
#include "net/remote/server_calls.h"
#include "net/socket/address.h"
#include "platform/processor_time.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <thread>

namespace {

// The handle of a tool's own calls. The calls that the game makes in these tests have small
// handles, such as 2 and 4, so an answer cannot be taken for such a call.
constexpr u32 kCall = 0x80000001;

// The values go into the XML unescaped. A plain word is thus a string, as XML-RPC takes a value
// without a type, while markup such as kTrue gives a typed value. Text with "&" or "<" has to be
// escaped by whoever passes it.
CFastString Call(const char* method, std::initializer_list<const char*> values = {})
{
    CFastString xml = CFastString("<?xml version=\"1.0\"?><methodCall><methodName>") + method + "</methodName><params>";
    for (const char* value : values) xml += CFastString("<param><value>") + value + "</value></param>";
    return xml + "</params></methodCall>";
}
// The size in front counts the text alone, not the eight bytes of the header. Both numbers are in
// the byte order of this machine.
CFastString Framed(u32 handle, const CFastString& text)
{
    const u32 header[] = { u32(text.size()), handle };
    return CFastString(reinterpret_cast<const char*>(header), sizeof header) + text;
}
bool Has(const CFastString& text, std::string_view part) { return text.find(part) != text.npos; }

constexpr const char* kTrue = "<boolean>1</boolean>";

// Handle 0 means that no message came, because a message with this handle is refused by the game
// too.
struct SMessage {
    u32 Handle = 0;
    CFastString Text;
};

// A tool that connects to the game by TCP. The frames of the game run while the tool waits.
class CTool {
public:
    // The game must be listening already, as its port is read here. The greeting has a size but no
    // handle, so it has to be taken out before Receive() looks for a header of eight bytes.
    CTool(CMwCmdBufferCore& core, const CNetIPC& ipc) : m_Core(core)
    {
        u16 port = 0;
        CNetTcpUnconnectedClientSocket socket;
        EXPECT_TRUE(socket.Open(true, &port, { kLoopbackAddress }));
        m_Socket = socket.Connect({ kLoopbackAddress, u16(ipc.Port) });
        Greeting = Read(15);
    }

    // Runs a frame after each part that the socket takes. Game and tool share a thread, so without
    // these frames nobody would empty the connection while a large message is sent.
    void Send(std::string_view bytes)
    {
        while (!bytes.empty()) {
            bytes.remove_prefix(m_Socket.Send({ reinterpret_cast<const u8*>(bytes.data()), bytes.size() }));
            m_Core.Frame();
        }
    }
    // Returns an empty message if the header does not arrive in full. The text may be shorter than
    // announced if the connection ends within it.
    SMessage Receive()
    {
        const CFastString header = Read(8);
        if (header.size() < 8) return {};
        u32 numbers[2];
        std::memcpy(numbers, header.data(), sizeof numbers);
        return { numbers[1], Read(numbers[0]) };
    }
    CFastString Ask(const CFastString& call)
    {
        Send(Framed(kCall, call));
        const SMessage answer = Receive();
        EXPECT_EQ(answer.Handle, kCall);
        return answer.Text;
    }
    // Receive() has to come first, because m_IsClosed changes only while reading. A message that
    // still arrives makes the result false, even if the connection ends after it.
    bool IsClosed() { return Receive().Handle == 0 && m_IsClosed; }

    CFastString Greeting;

private:
    // Returns `size` bytes, or fewer if the connection closes or 2000 frames have passed. The
    // limit lets a test fail after some seconds, rather than hang, when an answer is missing.
    CFastString Read(size_t size)
    {
        for (int frame = 0; frame < 2000 && m_Received.size() < size && !m_IsClosed; ++frame) {
            // Waits for small packets, which the system may hold back.
            if (frame > 10) std::this_thread::sleep_for(std::chrono::milliseconds(1));
            m_Core.Frame();
            u8 room[65536];
            try {
                const std::span<const u8> bytes = m_Socket.Receive(room);
                m_Received.append(bytes.begin(), bytes.end());
            } catch (const CNetSystemError&) {
                // Bytes that came before the end stay in m_Received, so a last answer can still be
                // read after the game has closed the connection.
                m_IsClosed = true;
            }
        }
        const CFastString bytes = m_Received.substr(0, size);
        m_Received.erase(0, size);
        return bytes;
    }

    CMwCmdBufferCore& m_Core;
    CNetTcpConnectedSocket m_Socket;
    // What has arrived but was not yet asked for. One read from the socket may bring several
    // messages, or the start of the next one.
    CFastString m_Received;
    bool m_IsClosed = false;
};

// Gives each test a listening game whose clock moves by 10 ms a frame.
class Remote : public testing::Test {
protected:
    Remote()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        // The password of "User" is left out and keeps its default, so tools have the rights of a
        // user from the start. Tests that call EnableCallbacks without a login depend on this.
        g_RpcOwnersPasswords = { "root", "secret" };
        RpcInit();
        EXPECT_TRUE(Ipc.Listen({}, 0, { kLoopbackAddress }));
    }
    // The hooks are global and would otherwise reach into the next test. The members are destroyed
    // after this body, so Ipc still exists during RpcShutdown.
    ~Remote() override
    {
        Ipc.OnConnection = {}; // the callback may refer to local variables of the test
        g_RpcHooks = {};
        RpcShutdown();
    }

    // Lets `ms` pass in a single frame, then returns to the usual step.
    void Pass(u32 ms)
    {
        Core->SetFixedStep(true, ms);
        Core->Frame();
        Core->SetFixedStep(true, 10);
    }
    // The version "2012" gets index 1, and any other is unknown. Tools that choose no version stay
    // at index 0.
    void AllowCallbacks()
    {
        g_RpcHooks.EnableCallbacks = [](bool, SRpcUser&) { return true; };
        g_RpcHooks.FindApiIndex = [](const CFastString& version, SRpcUser&) { return version == "2012" ? 1 : -1; };
    }

    // Declared before Ipc, so that it is created first and destroyed last.
    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CNetIPC Ipc;
};

TEST_F(Remote, ToolsLogIn)
{
    CTool tool(*Core, Ipc);
    // The size 0x0B is 11, the length of "KVZRemote 2", and with its four bytes this makes 15. The
    // length is given because the text would otherwise end at its first zero byte.
    EXPECT_EQ(tool.Greeting, CFastString("\x0B\0\0\0KVZRemote 2", 15));
    const CFastString methods = tool.Ask(Call("system.listMethods"));
    for (const char* name : { "Authenticate", "ChangeAuthPassword", "EnableCallbacks", "SetApiVersion" })
        EXPECT_TRUE(Has(methods, name)) << name;

    // Logins ignore upper and lower case, but passwords do not.
    EXPECT_TRUE(Has(tool.Ask(Call("Authenticate", { "superadmin", "root" })), kTrue));
    EXPECT_TRUE(Has(tool.Ask(Call("Authenticate", { "Admin", "Secret" })), "Password incorrect."));
    // Waits until logins from this address are accepted again, since the wrong password above
    // delays the second login below.
    Pass(1000);
    // the wrong password has not taken away the rights of a super administrator
    EXPECT_TRUE(Has(tool.Ask(Call("ChangeAuthPassword", { "Admin", "new" })), kTrue));
    // This login replaces the rights of the super administrator by the lower ones of Admin, which
    // is why the next call is refused.
    EXPECT_TRUE(Has(tool.Ask(Call("Authenticate", { "Admin", "new" })), kTrue));
    EXPECT_TRUE(Has(tool.Ask(Call("ChangeAuthPassword", { "Admin", "newer" })), "Permission denied."));
}

// A tool may write its calls in Latin-1, if the XML header says so. Older tools use the encoding of their system.
TEST_F(Remote, ToolsMayWriteInLatin1)
{
    // The bytes F6, FC and FF cannot occur in UTF-8, so this text can only be read by the encoding
    // that the header declares.
    CFastString call = Call("Authenticate", { "SuperAdmin", "K\xF6ln f\xFCr \xFF" });
    call.insert(call.find("?>"), " encoding=\"ISO-8859-1\"");
    // Set in UTF-8, so the login succeeds only if the password was converted before it was
    // compared.
    RpcFindUser("SuperAdmin")->Password = "Köln für ÿ";
    CTool tool(*Core, Ipc);
    EXPECT_TRUE(Has(tool.Ask(call), kTrue));
}

// Packs calls into one system.multicall, whose only parameter is an array with a struct for each
// call. As in Call(), values are not escaped.
static CFastString Several(std::initializer_list<std::pair<const char*, std::initializer_list<const char*>>> calls)
{
    CFastString all;
    for (const auto& [method, values] : calls) {
        all += CFastString("<value><struct><member><name>methodName</name><value>") + method +
               "</value></member><member><name>params</name><value><array><data>";
        for (const char* value : values) all += CFastString("<value>") + value + "</value>";
        all += "</data></array></value></member></struct></value>";
    }
    return "<methodCall><methodName>system.multicall</methodName><params><param><value><array><data>" + all +
           "</data></array></value></param></params></methodCall>";
}

TEST_F(Remote, WrongPasswordDelaysLoginsFromTheSameAddress)
{
    const CLogCapture log;
    CTool tool(*Core, Ipc);
    // The login must succeed, but only after 500 ms or more: the connection holds the request back
    // instead of answering that the tool should wait.
    const auto logsInLater = [&](CTool& each, const CFastString& call) {
        const u32 start = MwGetTime(EMwClock::Computer);
        return Has(each.Ask(call), kTrue) && MwGetTime(EMwClock::Computer) - start >= 500;
    };
    const CFastString request =
        Several({ { "Authenticate", { "Admin", "a" } }, { "Authenticate", { "Admin", "secret" } } });
    // The second password is right, but it comes in the same request as the wrong one and must
    // wait like any later login. Several passwords thus cannot be tried at once.
    EXPECT_FALSE(Has(tool.Ask(request), kTrue));
    const CFastString right = Call("Authenticate", { "Admin", "secret" });
    // The port of `same` differs from that of the tool, which shows that only the address counts.
    SRpcUser same{ .Origin = "127.0.0.1:4000" }, other{ .Origin = "10.0.0.1:4000" };
    CFastString answer;
    // Called directly, the request is refused at once, as only the connection can hold it back.
    RpcProcessRequest(right, &answer, same);
    EXPECT_TRUE(Has(answer, "Wait a moment and try again."));
    RpcProcessRequest(right, &answer, other);
    EXPECT_TRUE(Has(answer, kTrue)) << "others need not wait";
    EXPECT_TRUE(log.Text.starts_with("Remote control: wrong password for Admin from 127.0.0.1:")) << log.Text;
    CTool next(*Core, Ipc);
    EXPECT_TRUE(logsInLater(next, right)) << "who connects anew is no other";
    // Logins that were refused or delayed for waiting add no lines of their own to the log.
    EXPECT_EQ(std::ranges::count(log.Text, '\n'), 1);

    // One tool still has an old password, and never stops trying. The other tools of its machine log in all the same.
    const CFastString wrong = Framed(kCall, Call("Authenticate", { "Admin", "old" }));
    // Each round queues two wrong logins before the right one of the other tool. That one has to
    // get its turn, and the wrong ones still get their answers afterwards.
    for (int i = 0; i < 3; ++i) {
        tool.Send(wrong + wrong);
        EXPECT_TRUE(logsInLater(next, right)) << i;
        for (int k = 0; k < 2; ++k) EXPECT_TRUE(Has(tool.Receive().Text, "Password incorrect."));
    }
}

// Two answers of 3,000,000 characters fit into one response, but a third does not. The size is
// added up after each call, so the third method still runs and the fourth does not.
TEST_F(Remote, MulticallStopsWhenItsAnswersGetTooLong)
{
    int calls = 0;
    const auto tell = [&](xmlrpc_env* fault, xmlrpc_value*, SRpcUser&) {
        ++calls;
        return xmlrpc_string_new(fault, CFastString(3'000'000, 'x').c_str());
    };
    // The mask 255 sets bits 0 to 7, so the method exists in the first eight versions.
    ASSERT_TRUE(RpcRegisterMethod("Tell", tell, 255, "s:", "Tells much."));
    SRpcUser caller{ .Level = kRpcUser };
    CFastString response;
    EXPECT_TRUE(RpcProcessRequest(Several({ { "Tell", {} }, { "Tell", {} } }), &response, caller));
    calls = 0;
    EXPECT_FALSE(RpcProcessRequest(Several({ { "Tell", {} }, { "Tell", {} }, { "Tell", {} }, { "Tell", {} } }),
                                   &response, caller));
    EXPECT_TRUE(Has(response, "Too many calls in one request"));
    EXPECT_EQ(calls, 3);
}

TEST_F(Remote, RefusedCallsReturnAFaultCode)
{
    // The code -1000 comes with refusals by the game's own methods. The others are codes of the
    // XML-RPC library, here for a missing parameter and an unknown method.
    const struct {
        const char* Method;
        std::initializer_list<const char*> Values;
        const char *Code, *Text;
    } cases[] = {
        { "ChangeAuthPassword", { "Admin", "x" }, "-1000", "Permission denied." },
        { "EnableCallbacks", { kTrue }, "-1000", "This application doesn't support callbacks." },
        { "SetApiVersion", { "2012" }, "-1000", "Unknown or unsupported API version." },
        { "Authenticate", { "Nobody", "x" }, "-1000", "User unknown." },
        { "Authenticate", { "Admin" }, "-502", "" },
        { "Missing", {}, "-506", "" },
    };
    CTool tool(*Core, Ipc);
    for (const auto& [method, values, code, text] : cases) {
        SCOPED_TRACE(method);
        const CFastString answer = tool.Ask(Call(method, values));
        EXPECT_TRUE(Has(answer, code) && Has(answer, text)) << answer;
    }
    // With another password, "User" is no longer open to everyone, so a tool that connects now has
    // no rights. The greeting merely lends its text as a place for the message.
    RpcChangePassword("User", "x", *RpcFindUser("SuperAdmin"), &tool.Greeting);
    EXPECT_TRUE(Has(CTool(*Core, Ipc).Ask(Call("EnableCallbacks", { kTrue })), "Permission denied."));
}

TEST_F(Remote, ReadsMessagesThatArriveInPieces)
{
    CTool tool(*Core, Ipc);
    const CFastString call = Call("Authenticate", { "User", "User" });
    // A frame runs after each byte, so even the header arrives in eight pieces.
    for (const char byte : Framed(kCall, call)) tool.Send({ &byte, 1 });
    EXPECT_EQ(tool.Receive().Handle, kCall);
    // Three messages in one go must all be answered, and in their order.
    tool.Send(Framed(kCall + 1, call) + Framed(kCall + 2, call) + Framed(kCall + 3, call));
    for (u32 i = 1; i <= 3; ++i) EXPECT_EQ(tool.Receive().Handle, kCall + i);

    // Spaces after the XML bring the message to exactly the largest size that is accepted.
    EXPECT_TRUE(Has(tool.Ask(call + CFastString(Ipc.MaxPacketSize - call.size(), ' ')), kTrue));
    // The first message announces one byte too many and sends only its header, so it must be
    // refused before any text arrives.
    for (const CFastString& damaged :
         { Framed(kCall, CFastString(Ipc.MaxPacketSize + 1, ' ')).substr(0, 8), Framed(kCall, ""), Framed(0, call) }) {
        CTool other(*Core, Ipc);
        other.Send(damaged);
        EXPECT_TRUE(other.IsClosed());
    }
    EXPECT_TRUE(Has(tool.Ask(call), kTrue));
}

// Messages like these could crash the game, or take too much of its time or memory.
TEST_F(Remote, HarmfulMessagesAreRefused)
{
    // Makes a text of `count` copies, as most of these messages do harm by their number of tags,
    // attributes or members.
    const auto repeat = [](std::string_view text, int count) {
        CFastString all;
        while (count--) all += text;
        return all;
    };
    const CFastString levels = repeat("<a>", 200000), entities = "<!DOCTYPE a [<!ENTITY b \"cccccccc\">]><a>&b;</a>";
    // FF FE marks little-endian UTF-16, where a zero byte follows each of these letters. A search
    // for the bytes of "<!DOCTYPE" would not find it in this form of the message.
    CFastString wide = "\xFF\xFE";
    for (const char c : entities) wide += { c, '\0' };
    CTool tool(*Core, Ipc);
    // In three of these, "<!--" stands inside an instruction, an attribute or an end tag, where it
    // starts no comment. A check that took it for one would skip the deep nesting behind it.
    for (const CFastString& message : { levels, "<?x <!-- ?>" + levels, "<a b='<!--'>" + levels,
                                        "<a></a <!-- >" + levels, "<a" + repeat(" b='c'", 40000) + "/>",
                                        "<struct>" + repeat("<member><name/><value><struct/></value></member>", 20000),
                                        entities, wide, Call("Echo", { "<i8>x</i8>" }) }) {
        // Names the message by its start only, as some of them have hundreds of thousands of
        // characters.
        SCOPED_TRACE(message.substr(0, 40));
        EXPECT_FALSE(IsSafeMessage(message));
        const CFastString answer = tool.Ask(message);
        // XML-RPC has two names for the same type of number, and either will do.
        EXPECT_TRUE(Has(answer, "<int>-503</int>") || Has(answer, "<i4>-503</i4>")) << answer;
    }
    for (const char* const message : { "hello", "<a><b></a>" })
        EXPECT_TRUE(Has(tool.Ask(message), "<string>XML parsing failed</string>")) << message;
    // Within a comment or CDATA, "<!DOCTYPE" is mere text, and a ">" in quotes does not end the
    // tag. None of this may be refused.
    EXPECT_TRUE(IsSafeMessage("<?xml version='1.0'?><!-- <!DOCTYPE --><a b='>'><![CDATA[<!DOCTYPE]]></a>"));
    EXPECT_TRUE(Has(tool.Ask(Call("Authenticate", { "User", "User" })), kTrue));
}

TEST_F(Remote, FaultResponseEscapesItsText)
{
    EXPECT_EQ(RpcFaultResponse(-509, "Request too big").size(), 275u);
    // Unescaped, "<a>" would be read as a tag and would break the response.
    EXPECT_TRUE(Has(RpcFaultResponse(-1, "<a> & b"), "<string>&lt;a&gt; &amp; b</string>"));
}

TEST_F(Remote, ARequestHoldsAtMostFiveHundredCalls)
{
    CTool tool(*Core, Ipc);
    CFastString calls;
    for (u32 i = 0; i < 3000; ++i)
        calls += "<value><struct><member><name>methodName</name><value>system.listMethods</value></member>"
                 "<member><name>params</name><value><array><data/></array></value></member></struct></value>";
    const CFastString answer = tool.Ask("<methodCall><methodName>system.multicall</methodName><params><param><value>"
                                        "<array><data>" +
                                        calls + "</data></array></value></param></params></methodCall>");
    // Moving on by one character after each hit keeps the search from finding the same place
    // again.
    const auto count = [&answer](std::string_view text) {
        u32 found = 0;
        for (size_t at = 0; (at = answer.find(text, at)) != answer.npos; ++at) ++found;
        return found;
    };
    EXPECT_EQ(count("<string>Authenticate</string>"), 499u); // the request itself counts as one of the 500 calls
    // 499 and 2501 make up the 3000 calls: those above the limit each get a fault, while the
    // answers to the earlier ones are kept.
    EXPECT_EQ(count("Too many calls in one request"), 2501u);
}

TEST_F(Remote, CallsReachToolsThatEnabledCallbacks)
{
    AllowCallbacks();
    CTool first(*Core, Ipc), second(*Core, Ipc), uninterested(*Core, Ipc);
    for (CTool* tool : { &first, &second }) EXPECT_TRUE(Has(tool->Ask(Call("EnableCallbacks", { kTrue })), kTrue));
    EXPECT_TRUE(Has(second.Ask(Call("SetApiVersion", { "2012" })), kTrue));
    const CFastString answer =
        "<methodResponse><params><param><value><boolean>1</boolean></value></param></params></methodResponse>";
    const CFastString refusal = RpcFaultResponse(-1, "no & no");

    bool result = false;
    CFastString fault;
    RpcPushTarget("kvz://remote");
    // The routine keeps references to `result` and `fault`, which must outlive it. The call is
    // sent at the first Resume(), which returns true for as long as an answer is awaited.
    CMwRoutine call = RpcCallString("Greet", "you", &result, &fault);
    ASSERT_TRUE(call.Resume());
    EXPECT_EQ(first.Receive().Handle, 2u);
    EXPECT_EQ(second.Receive().Handle, 2u);
    uninterested.Send(Framed(2, answer)); // this tool was not asked, so its answer does not count
    Core->Frame();
    ASSERT_TRUE(call.Resume());
    // The second tool has not answered yet, but one answer is enough to end the call.
    first.Send(Framed(2, answer));
    Core->Frame();
    EXPECT_FALSE(call.Resume());
    EXPECT_TRUE(result) << fault;

    // Only the second tool gets the next call, because it has chosen the second version of the methods. It still
    // answers the first call, which must not count as its answer to this one.
    RpcPushTarget("kvz://remote?api=2");
    call = RpcCallString("Greet", "you", &result, &fault);
    ASSERT_TRUE(call.Resume());
    second.Send(Framed(2, answer));
    Core->Frame();
    ASSERT_TRUE(call.Resume());
    EXPECT_EQ(second.Receive().Handle, 4u);
    // The first tool has not got this call, so the next message to it is the answer to its own call.
    EXPECT_TRUE(Has(first.Ask(Call("Authenticate", { "User", "User" })), kTrue));
    // While `call` still waits, another one fails at its first Resume(). Both write to the same
    // `fault`, so it is checked before `call` goes on.
    CMwRoutine other = RpcCallString("Greet", "me", &result, &fault);
    EXPECT_FALSE(other.Resume());
    EXPECT_EQ(fault, "Another call already in progress.");
    // A refusal by the tool ends the call as well, and its text arrives without the escapes that
    // it was sent with.
    second.Send(Framed(4, refusal));
    Core->Frame();
    EXPECT_FALSE(call.Resume());
    EXPECT_EQ(fault, "no & no");

    call = RpcCallString("Greet", "you", &result, &fault);
    ASSERT_TRUE(call.Resume());
    // After two steps of 15 seconds the call still waits for its answer, and after a third it has
    // given up.
    Core->SetFixedStep(true, 15000);
    Core->Frame();
    Core->Frame();
    EXPECT_TRUE(call.Resume());
    Core->Frame();
    EXPECT_FALSE(call.Resume());
    EXPECT_EQ(fault, "Timeout");

    RpcPushTarget("kvz://remote?api=4"); // no connected tool uses this version of the methods
    // With nobody to ask, the call ends at once instead of waiting for the timeout.
    call = RpcCallString("Greet", "you", &result, &fault);
    EXPECT_FALSE(call.Resume());
    EXPECT_EQ(fault, "No working delivery method");
}

TEST_F(Remote, CallsGoToTheStringifierOrTheLoopbackTarget)
{
    CFastString text, fault;
    // Starts as true, so that the check below shows that the call has set it to false.
    bool result = true;
    // From here on, calls are written to `text` as XML instead of being sent, so they end at their
    // first Resume().
    RpcPushStringifier(&text);
    EXPECT_FALSE(RpcCallTwoStrings("Authenticate", "Admin", "pw", &result, &fault).Resume());
    EXPECT_EQ(text.size(), 234u) << text;
    EXPECT_EQ(fault, "");
    EXPECT_FALSE(result);
    // After both pops no way of delivery is left, as the next call shows.
    EXPECT_TRUE(RpcPopStringifier() && RpcPopStringifier());
    EXPECT_FALSE(RpcCallString("Authenticate", "Admin", &result, &fault).Resume());
    EXPECT_EQ(fault, "No working delivery method");

    RpcPushTarget("kvz://loopback");
    // The target on top is no stringifier, so it stays in place and serves the next call.
    EXPECT_FALSE(RpcPopStringifier());
    // The loopback target runs the method in this process, with enough rights to change a
    // password.
    EXPECT_FALSE(RpcCallTwoStrings("ChangeAuthPassword", "Admin", "pw", &result, &fault).Resume());
    EXPECT_TRUE(result) << fault;
    EXPECT_EQ(RpcFindUser("Admin")->Password, "pw");
}

TEST_F(Remote, CanBeShutDownDuringAMethodCall)
{
    // A listener of its own, because the method destroys it. The one of the fixture has to last
    // until the end of the test.
    auto ipc = std::make_unique<CNetIPC>();
    ASSERT_TRUE(ipc->Listen({}, 0, { kLoopbackAddress }));
    CTool tool(*Core, *ipc);
    const auto end = [&](xmlrpc_env* fault, xmlrpc_value*, SRpcUser&) {
        ipc.reset();
        RpcShutdown();
        return xmlrpc_bool_new(fault, true);
    };
    ASSERT_TRUE(RpcRegisterMethod("End", end, 255, "b:", "Ends the server."));
    // The second call arrives together with the first, so it may still be waiting when the first
    // one destroys the listener and its connections. The fixture later calls RpcShutdown again,
    // which has to work too.
    tool.Send(Framed(kCall, Call("End")) + Framed(kCall, Call("End")));
    EXPECT_TRUE(tool.IsClosed());
    EXPECT_FALSE(RpcIsInitialized());
}

// Messages with many character references, such as "&#127937;", are read quickly, because tools may send them before
// they have logged in.
TEST(RpcText, ReadsManyCharacterReferencesQuickly)
{
    CFastString message;
    while (message.size() < 4'000'000) message += "&#127937;";
    // Measures the processor time of this thread, so that other work on the machine does not
    // count.
    const u64 start = GetThreadProcessorNs();
    // The number 127937 is above 0xFFFD. Its reference has nine characters, and so has the
    // replacement with one zero in front, so the rest of the text keeps its place.
    EXPECT_TRUE(ReplaceUnsupportedCharacters(message).starts_with("&#x0FFFD;&#x0FFFD;"));
    EXPECT_LT(GetThreadProcessorNs() - start, 2'000'000'000u) << "it used to take 20 s";
}

// A tool that stops reading is disconnected when the queue of messages to it overflows. If the call of another tool
// makes the queue overflow, this call is answered all the same.
TEST_F(Remote, ToolsThatStopReadingAreDisconnected)
{
    AllowCallbacks();
    CTool silent(*Core, Ipc), active(*Core, Ipc);
    silent.Ask(Call("EnableCallbacks", { kTrue }));
    int closed = 0;
    // Counts closed connections only. It refers to a local variable, so the fixture removes it
    // before anything is shut down.
    Ipc.OnConnection = [&](SRpcUser&, bool isClosed) { closed += isClosed; };
    RpcPushTarget("kvz://remote");
    // Sends a message and drops the routine without waiting for an answer. The call therefore does
    // not count as in progress when the next one starts.
    const auto tell = [](size_t size) {
        bool result;
        CFastString fault;
        RpcCallString("Note", CFastString(size, 'x'), &result, &fault).Resume();
    };
    tell(1 << 24); // more than the system takes for a tool that does not read, so this message stays in the queue
    // Together with the large message these are 514, which the queue still holds. The next one,
    // sent by Notify below, is one too many.
    for (int i = 0; i < 513; ++i) tell(1);
    Core->Frame();
    EXPECT_EQ(closed, 0);

    // Sends from within a method, so the silent tool is disconnected while the call of the active
    // one is being handled.
    const auto notify = [&](xmlrpc_env* fault, xmlrpc_value*, SRpcUser&) {
        tell(1);
        return xmlrpc_bool_new(fault, true);
    };
    ASSERT_TRUE(RpcRegisterMethod("Notify", notify, 255, "b:", "Tells all tools."));
    EXPECT_TRUE(Has(active.Ask(Call("Notify")), kTrue));
    EXPECT_EQ(closed, 1);
    // With the silent tool gone, nobody is left to notify, and the method still succeeds.
    EXPECT_TRUE(Has(active.Ask(Call("Notify")), kTrue));
}

} // namespace
