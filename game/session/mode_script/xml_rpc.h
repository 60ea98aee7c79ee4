#pragma once

#include "core/buffer.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "net/remote/rpc_value.h"
#include "script/traits/storage.h"

class CGameNetwork;

// What a tool has told a mode's script.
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

// Between a mode's script and the tools that control the server: events one way, callbacks the other, and variables
// that both read and write. The script declares them for this object.
class CGamePlaygroundScriptXmlRpc : public CMwNod {
    MW_CLASS(CGamePlaygroundScriptXmlRpc, CMwNod)

    explicit CGamePlaygroundScriptXmlRpc(CGameNetwork* session) : m_Session(session) {}

    bool PushEvent(CFastStringInt param1, CFastStringInt param2); // for the next run; false: too many wait for it
    void EndRun() { PendingEvents.clear(); }
    void ForgetVariables() { m_Variables.Local.Clear(); } // those of another script

    // The caller releases the values. One that does not fit is a fault, and none is set.
    xmlrpc_value* GetSettings(xmlrpc_env* fault) const;
    bool SetSettings(xmlrpc_env* fault, xmlrpc_value* values);
    SScriptTraitsSet* GetScriptTraits() override { return &m_Variables; }

private:
    void SendCallback(const CFastStringInt& param1, const CFastStringInt& param2);

    const CMwNodLink<CGameNetwork> m_Session;
    CFastBuffer<CMwNodRef<CGamePlaygroundScriptXmlRpcEvent>> PendingEvents;
    SScriptTraitsSet m_Variables;
};
