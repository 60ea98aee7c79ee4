#include "game/application/remote_control.h"

#include "core/log.h"
#include "core/text/format.h"
#include "game/application/ctn_app.h"
#include "net/remote/ipc.h"
#include "net/socket/address.h"
#include "tests/application.h"

#include <gtest/gtest.h>

static CFastString Call(const char* method, const CFastString& argument, SRpcUser& caller)
{
    CFastString response;
    const CFastString value = argument.empty() ? "" : "<param><value><string>" + argument + "</string></value></param>";
    RpcProcessRequest(CFastString("<?xml version=\"1.0\"?><methodCall><methodName>") + method +
                          "</methodName><params>" + value + "</params></methodCall>",
                      &response, caller);
    return response;
}

TEST(RemoteControl, TellsTheVersion)
{
    const CMwNodRef<CGameCtnApp> app = new CGameCtnApp;
    SRpcUser user = { .Level = kRpcUser }, stranger;
    EXPECT_NE(Call("GetVersion", "", stranger).find("Permission denied."), CFastString::npos);
    const auto getTexts = [&] {
        std::vector<CFastString> texts;
        const CFastString answer = Call("GetVersion", "", user);
        for (size_t at = 0; (at = answer.find("<string>", at)) != answer.npos;) {
            at += 8;
            texts.push_back(answer.substr(at, answer.find('<', at) - at));
        }
        return texts;
    };
    EXPECT_EQ(getTexts(),
              (std::vector<CFastString>{ "DrovaSphere", "Unassigned", "3.3.0", "2012-12-20-xx_xx", "2011-08-01" }));
    Call("SetApiVersion", "2011-10-06", user);
    EXPECT_EQ(getTexts().back(), "2011-10-06");
    Call("SetApiVersion", "2011-10-07", user);
    EXPECT_EQ(getTexts().back(), "2011-10-06");
}

TEST(RemoteControl, SaysWhereItListens)
{
    SGameProgram program;
    CMwNodRef<CGameCtnApp> first = new CGameCtnApp, second = new CGameCtnApp;
    const SSockAddr loopback = { kLoopbackAddress };
    CLogCapture log;
    first->RemoteControl->StartRemoteControl(loopback, 0, loopback);
    const u32 port = first->RemoteControl->GetListener()->Port;
    second->RemoteControl->StartRemoteControl(loopback, u16(port), loopback);
    EXPECT_EQ(log.Text, Format("Listening for xml-rpc commands on port %u.\n"
                               "Port %u is taken: listening for xml-rpc commands on port %u.\n",
                               port, port, second->RemoteControl->GetListener()->Port));

    // Anybody may come, and nobody has chosen the passwords.
    log.Text.clear();
    second->RemoteControl->StartRemoteControl({}, 0, loopback);
    EXPECT_NE(log.Text.find("Anybody can remotely control the server."), CFastString::npos);
}
