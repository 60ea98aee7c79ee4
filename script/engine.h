#pragma once

#include "core/engine.h"
#include "script/execution_context.h"
#include "script/library.h"

// Owns the scripts that it compiles, and their contexts. When a running script stops or destroys scripts or contexts,
// its own among them, this only happens after the current run.
class CScriptEngine : public CMwEngine {
public:
    CScriptEngine();
    static CScriptEngine* Get(); // the engine of the program; null if it has none

    CScript* CompileScript(std::string_view text, SScriptCompilationParams params, SScriptCompilationLog* log);
    // Lists the text itself and the texts that it extends or includes, as ListScriptDependencies does. The text itself
    // is called "Main" if it has no file.
    std::vector<SScriptDependency> GetScriptDependencies(std::string_view text, CSystemFid* file,
                                                         SScriptCompilationParams params) const;
    // Destroys the script and its contexts. Returns -1 if there is no such script.
    int DestroyScript(CScript* script);

    CScriptExecutionContext* CreateContext(CScript& script, CMwNod* thisObject);
    // Returns null if no function of that name takes these values. Functions that the script includes do not count.
    CScriptExecutionContext* CreateContextForFunction(CScript& script, std::string_view function,
                                                      std::vector<CScriptSetting::SValue> functionArguments,
                                                      CMwNod* thisObject);
    int DestroyContext(CScriptExecutionContext* context);
    void DestroyContextsOfScript(CScript& script);
    void ExecuteContext(CScriptExecutionContext& context, u32 nowMs);
    void StopContext(CScriptExecutionContext& context);
    // Returns the contexts that a debugger may show. Leaves out those whose scripts see members that `accessMask`
    // excludes.
    std::vector<CScriptExecutionContext*> ListDebuggableContexts(u32 accessMask) const;
    CScriptExecutionContext* GetRunningContext() const { return m_Running.empty() ? nullptr : m_Running.back(); }

    // Registers a library, which still belongs to the caller, and returns its index. If there is already one with the
    // same name, nothing changes, and the index of that one is returned.
    u32 RegisterLibrary(const CScriptLibraryDefined& library);
    // removes a library, and stops the scripts that include it
    void UnregisterLibrary(const CScriptLibraryDefined& library);
    const CScriptLibraryDefined* GetLibrary(std::string_view name) const;

    struct SFailedCompilation {
        CFastStringInt SourceText;
        SScriptCompilationLog Log;
        std::span<const SScriptClassAlias> ClassAliases;
    };
    // returns the newest 100 failures
    std::vector<SFailedCompilation> TakeFailedCompilations() { return std::exchange(m_FailedCompilations, {}); }

    // What a debugger has not yet seen of a context that is gone. The engine keeps such reports because many contexts
    // do not last for a frame.
    struct SEndedContextReport {
        CFastStringInt SourceText, Log, Error; // `Error` is empty if the context did not fail
        s32 Line;                              // the line of the error in `SourceText`; 0 if there is none in this text
        bool OpensDebuggerOnRunError;
        std::span<const SScriptClassAlias> ClassAliases;
    };
    // Returns the reports on contexts that were destroyed since the last call, but not more than the newest 100.
    std::vector<SEndedContextReport> TakeEndedReports() { return std::exchange(m_EndedReports, {}); }

private:
    void RunWhenNoScriptRuns(std::function<void()> action);
    void KeepEndedReport(CScriptExecutionContext& context);

    std::vector<std::unique_ptr<CScript>> m_Scripts;
    // the contexts are declared after m_Scripts, so that they are destroyed before their scripts
    std::vector<std::unique_ptr<CScriptExecutionContext>> m_Contexts;
    std::vector<const CScriptLibraryDefined*> m_Libraries;
    std::vector<SFailedCompilation> m_FailedCompilations;
    std::vector<SEndedContextReport> m_EndedReports;
    std::vector<CScriptExecutionContext*> m_Running;
    std::vector<std::function<void()>> m_Pending;
};
