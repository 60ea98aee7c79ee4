#pragma once

#include <memory>
#include <xmlrpc-c/base.h>

struct SRpcRelease {
    void operator()(xmlrpc_value* value) const { xmlrpc_DECREF(value); }
};
using CRpcValue = std::unique_ptr<xmlrpc_value, SRpcRelease>;

// The error report of the XML-RPC library: whether a call has failed, and why.
class CRpcEnv {
public:
    CRpcEnv() { xmlrpc_env_init(&m_Env); }
    CRpcEnv(const CRpcEnv&) = delete;
    ~CRpcEnv() { xmlrpc_env_clean(&m_Env); }

    operator xmlrpc_env*() { return &m_Env; }
    bool IsFault() const { return m_Env.fault_occurred; }
    int Code() const { return m_Env.fault_code; }
    const char* Text() const { return m_Env.fault_string; }

private:
    xmlrpc_env m_Env;
};

// The fault for a message that is no XML, or that IsSafeMessage refuses. It replaces the library's own texts, which are
// "Not valid XML" for answers and "Call is not valid XML" for requests.
inline constexpr const char* kRpcBrokenXml = "XML parsing failed";
inline bool IsLibraryXmlFault(std::string_view fault) { return fault.find("ot valid XML") != fault.npos; }

struct SRpcFreeBlock {
    void operator()(xmlrpc_mem_block* block) const { xmlrpc_mem_block_free(block); }
};
using CRpcBlock = std::unique_ptr<xmlrpc_mem_block, SRpcFreeBlock>;

inline std::string ToText(const CRpcBlock& block)
{
    const char* const bytes = static_cast<const char*>(xmlrpc_mem_block_contents(block.get()));
    return { bytes, xmlrpc_mem_block_size(block.get()) };
}
