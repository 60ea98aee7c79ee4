#pragma once

#include "core/engine.h"
#include "script/execution_context.h"
#include "script/library.h"

// The way to all scripts of the program. What a script does to scripts and contexts, its own among them, happens when
// its slice has returned.
class CScriptEngine : public CMwEngine {
public:
    CScriptEngine();
    static CScriptEngine* Get(); // of the program; null while it has none

    CScript* CompileScript(std::string_view text, SScriptCompilationParams params, SScriptCompilationLog* log);
    // The text without a file is "Main".
    std::vector<SScriptDependency> GetScriptDependencies(std::string_view text, CSystemFid* file,
                                                         SScriptCompilationParams params) const;
    int DestroyScript(CScript* script); // with its contexts; -1 when there is none like it

    CScriptExecutionContext* CreateContext(CScript& script, CMwNod* thisObject);
    // Null when no function of the name takes the values.
    CScriptExecutionContext* CreateContextForFunction(CScript& script, std::string_view function,
                                                      std::vector<CScriptSetting::SValue> startValues,
                                                      CMwNod* thisObject);
    int DestroyContext(CScriptExecutionContext* context);
    void DestroyContextsOfScript(CScript& script);
    void ExecuteContext(CScriptExecutionContext& context, u32 nowMs);
    void StopContext(CScriptExecutionContext& context);
    // Those that a debugger may show, of scripts that see no members but those of the mask.
    std::vector<CScriptExecutionContext*> ListDebuggableContexts(u32 accessMask) const;
    CScriptExecutionContext* GetRunningContext() const { return m_Running.empty() ? nullptr : m_Running.back(); }

    // Libraries belong to whoever registers them. Only the first of a name counts; the index is its.
    u32 RegisterLibrary(const CScriptLibraryDefined& library);
    void UnregisterLibrary(const CScriptLibraryDefined& library); // stops the scripts that include it
    const CScriptLibraryDefined* GetLibrary(std::string_view name) const;

    struct SFailure {
        CFastStringInt Source;
        SScriptCompilationLog Log;
        std::span<const SScriptClassAlias> ClassAliases;
    };
    std::vector<SFailure> TakeFailedCompilations() { return std::exchange(m_Failures, {}); } // the newest 100

    // What a debugger would still have heard of a context that is gone: many last for no frame.
    struct SLastWords {
        CFastStringInt Source, Log, Error; // no error: it did not fail
        s32 Line;                          // of the error in the source; 0: in another text
        bool OpensDebugger;
        std::span<const SScriptClassAlias> ClassAliases;
    };
    std::vector<SLastWords> TakeLastWords() { return std::exchange(m_LastWords, {}); } // the newest 100

private:
    void Later(std::function<void()> action);
    void KeepLastWords(CScriptExecutionContext& context);

    std::vector<std::unique_ptr<CScript>> m_Scripts;
    std::vector<std::unique_ptr<CScriptExecutionContext>> m_Contexts; // end before their scripts
    std::vector<const CScriptLibraryDefined*> m_Libraries;
    std::vector<SFailure> m_Failures;
    std::vector<SLastWords> m_LastWords;
    std::vector<CScriptExecutionContext*> m_Running;
    std::vector<std::function<void()>> m_Pending;
};
