/*
 * Carries messages and settings between the script of a mode and the tools. Events from tools wait
 * in PendingEvents, where the script reads them, until EndRun empties the list; callbacks go
 * straight to the listener of the session and are not stored. Settings are the local variables in
 * m_Variables, which GetSettings turns into an XML-RPC struct and SetSettings writes from one.
 */
#include "game/session/mode_script/xml_rpc.h"

#include "game/session/listener.h"
#include "game/session/network.h"
#include "net/remote/remote_control.h"
#include "net/remote/script_values.h"

MW_CLASS_TABLE(CGamePlaygroundScriptXmlRpcEvent) = {
    .ClassId = 0x03174000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Type, .Access = kRead),
        FIELD(Param1, .Access = kRead),
        FIELD(Param2, .Access = kRead),
    },
};

MW_CLASS_TABLE(CGamePlaygroundScriptXmlRpc) = {
    .ClassId = 0x0316B000,
    .ScriptDeclareFlags = 0x01, // scripts may declare plain variables for an object of this class
    .MemberTags = kForScripts,
    .Members = {
        NODE(PendingEvents, CGamePlaygroundScriptXmlRpcEvent, .Access = kRead),
        METHOD(SendCallback, "Param1", "Param2"),
    },
};

void CGamePlaygroundScriptXmlRpcEvent::SetCallback(CFastStringInt param1, CFastStringInt param2)
{
    Type = EType::Callback;
    Param1 = std::move(param1);
    Param2 = std::move(param2);
}

bool CGamePlaygroundScriptXmlRpc::PushEvent(CFastStringInt param1, CFastStringInt param2)
{
    constexpr size_t kMax = 1000;
    // With 1000 events waiting, the next one is refused and its texts are lost. This bounds the
    // memory when the script does not reach EndRun.
    if (PendingEvents.size() >= kMax) return false;
    PendingEvents.emplace_back(new CGamePlaygroundScriptXmlRpcEvent)->SetCallback(std::move(param1), std::move(param2));
    return true;
}

void CGamePlaygroundScriptXmlRpc::SendCallback(const CFastStringInt& param1, const CFastStringInt& param2)
{
    // Without a session or a listener, the callback is dropped and the script is not told.
    if (m_Session && m_Session->EventListener) m_Session->EventListener->OnModeScriptCallback(param1, param2);
}

xmlrpc_value* CGamePlaygroundScriptXmlRpc::GetSettings(xmlrpc_env* fault) const
{
    CRpcValue values(xmlrpc_struct_new(fault));
    for (const auto& [name, type, value, size] : m_Variables.Local.GetVariables()) {
        // Ends the loop after a fault of the previous round, or of xmlrpc_struct_new before the
        // first one.
        if (fault->fault_occurred) return nullptr;
        const CRpcValue plain(ScriptValueToXmlRpc(fault, *type, value));
        // The struct takes its own reference to the value, so `plain` may drop its reference after
        // each round. A variable without a converted value is left out.
        if (plain) xmlrpc_struct_set_value_n(fault, values.get(), name.data(), name.size(), plain.get());
    }
    return fault->fault_occurred ? nullptr : values.release();
}

bool CGamePlaygroundScriptXmlRpc::SetSettings(xmlrpc_env* fault, xmlrpc_value* variableValues)
{
    // Gathers the values first: if the third has a wrong type, the first two must not have reached
    // the script.
    CScriptTraitStorage told;
    for (const auto& [name, value] : ReadScriptSettingValues(fault, variableValues)) {
        const CScriptTraitStorage::SVariable* const known = m_Variables.Local.Find(name);
        // Only a known name has a type to compare. An unknown name passes and becomes a variable
        // of the type that was sent.
        if (known && known->Type->Kind != value.Type) return RpcSetFault(fault, "Wrong setting type."), false;
        try {
            const SScriptType type{ .Kind = value.Type };
            SScriptSlot slot{ .Integers = {} };
            const CScriptSlotGuard guard(slot, type);
            if (type.HasPayload())
                SetPayload(slot, new SScriptText(value.Text));
            else
                slot.Word = value.Word;
            told.Set(name, type, slot);
        } catch (const SScriptFailure& failure) { // there is no memory for the value
            return RpcSetFault(fault, failure.Text), false;
        }
    }
    for (const auto& variable : told.GetVariables())
        m_Variables.Local.Set(variable.Name, *variable.Type, variable.Value);
    return !fault->fault_occurred;
}
