#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "net/remote/rpc_value.h"
#include "script/traits/storage.h"

class CGameNetwork;

// A message from a tool to the script of a game mode.
class CGamePlaygroundScriptXmlRpcEvent : public CMwNod {
    MW_CLASS(CGamePlaygroundScriptXmlRpcEvent, CMwNod)

    enum class EType : u32 { Unknown, Callback };

    void SetCallback(CFastStringInt param1, CFastStringInt param2);

    EType Type = EType::Unknown;

private:
    CFastStringInt Param1, Param2;
};
template <>
inline constexpr SMwEnum EnumOf<CGamePlaygroundScriptXmlRpcEvent::EType> = { "EType", { "Unknown", "Callback" } };

// Connects the script of a mode with the tools that control the server. Tools send events, the script sends callbacks,
// and both read and write the variables that the script declares for this object.
class CGamePlaygroundScriptXmlRpc : public CMwNod {
    MW_CLASS(CGamePlaygroundScriptXmlRpc, CMwNod)

    explicit CGamePlaygroundScriptXmlRpc(CGameNetwork* session) : m_Session(session) {}

    // Keeps an event until the script goes on. Returns false if too many events wait already.
    bool PushEvent(CFastStringInt param1, CFastStringInt param2);
    void EndRun() { PendingEvents.clear(); }
    void ForgetVariables() { m_Variables.Local.Clear(); } // called for a new script, which declares its own variables

    // The caller releases the values that `GetSettings` returns. If one value has a wrong type, `SetSettings` reports a
    // fault and sets none.
    xmlrpc_value* GetSettings(xmlrpc_env* fault) const;
    bool SetSettings(xmlrpc_env* fault, xmlrpc_value* variableValues);
    SScriptTraitsSet* GetScriptTraits() override { return &m_Variables; }

private:
    void SendCallback(const CFastStringInt& param1, const CFastStringInt& param2);

    const CMwNodLink<CGameNetwork> m_Session;
    CFastBuffer<CMwNodRef<CGamePlaygroundScriptXmlRpcEvent>> PendingEvents;
    SScriptTraitsSet m_Variables;
};
