/*
 * Owns the compiled scripts and the contexts that execute them, and hands out raw pointers that
 * last until their destruction takes effect. A script is compiled first, then gets contexts, which
 * ExecuteContext runs. One context can be executed while another runs, so m_Running is a stack,
 * and destroying or stopping waits in m_Pending until it is empty. Failed compilations and ended
 * contexts can leave reports for later display.
 */
#include "script/engine.h"

#include "core/scoped_value.h"

#include <algorithm>

namespace {

template <class T> bool Has(const std::vector<std::unique_ptr<T>>& list, const T* wanted)
{
    // Compares addresses and does not touch the object, so the pointer may be to something already
    // destroyed.
    return std::ranges::count(list, wanted, &std::unique_ptr<T>::get) != 0;
}

template <class T> void AddNewest(std::vector<T>& list, T one)
{
    constexpr size_t kMax = 100;
    if (list.size() == kMax) list.erase(list.begin());
    list.push_back(std::move(one));
}

// Removes an element from a list of owners, and destroys it. The last element takes its place.
template <class T> void Take(std::vector<std::unique_ptr<T>>& list, const T* wanted)
{
    const auto found = std::ranges::find(list, wanted, &std::unique_ptr<T>::get);
    if (found == list.end()) return;
    // Holding the object here delays its destruction until the list is whole again. If it was the
    // last element, its slot is already null and is just popped.
    const std::unique_ptr<T> taken = std::move(*found);
    *found = std::move(list.back());
    list.pop_back();
}

} // namespace

CScriptEngine* CScriptEngine::Get()
{
    // Has to be the id that the constructor passes to CMwEngine.
    constexpr u8 kScriptEngine = 0x11;
    const CMwEngineMain* const engines = CMwEngineMain::s_Instance;
    return engines ? static_cast<CScriptEngine*>(engines->GetEngine(kScriptEngine)) : nullptr;
}

CScriptEngine::CScriptEngine() : CMwEngine(0x11)
{
    // A script can include these only if its parameters also name them in EngineLibraries.
    for (const char* name : { "MathLib", "TextLib" }) RegisterLibrary(*FindCommonScriptLibrary(name));
}

CScript* CScriptEngine::CompileScript(std::string_view text, SScriptCompilationParams params,
                                      SScriptCompilationLog* log)
{
    params.FindLibrary = [this](std::string_view name) { return GetLibrary(name); };
    // Old errors in the log would make the new compilation count as failed.
    log->Messages.clear();
    if (std::unique_ptr<CScript> script = ::CompileScript(text, params, log))
        return m_Scripts.emplace_back(std::move(script)).get();
    AddNewest(m_FailedCompilations, { FromUtf8(text), *log, params.ClassAliases });
    return nullptr;
}

std::vector<SScriptDependency> CScriptEngine::GetScriptDependencies(std::string_view text, CSystemFid* file,
                                                                    SScriptCompilationParams params) const
{
    params.FindLibrary = [this](std::string_view name) { return GetLibrary(name); };
    return ListScriptDependencies(text, file, params);
}

int CScriptEngine::DestroyScript(CScript* script)
{
    if (!Has(m_Scripts, script)) return -1;
    // The result is 0 even if this has to wait. Contexts go before the script that they refer to;
    // the nested call runs at once, as nothing is running by then.
    RunWhenNoScriptRuns([this, script] {
        DestroyContextsOfScript(*script);
        Take(m_Scripts, script);
    });
    return 0;
}

CScriptExecutionContext* CScriptEngine::CreateContext(CScript& script, CMwNod* thisObject)
{
    return m_Contexts.emplace_back(std::make_unique<CScriptExecutionContext>(script, thisObject)).get();
}

CScriptExecutionContext* CScriptEngine::CreateContextForFunction(CScript& script, std::string_view function,
                                                                 std::vector<CScriptSetting::SValue> functionArguments,
                                                                 CMwNod* thisObject)
{
    const auto takes = [](const CScriptSetting::SValue& value, const SScriptType* type) {
        return value.Type == type->Kind;
    };
    // Index 0 is main, so the search starts at 1. Overloads are told apart by the exact kinds of
    // the arguments: an Integer does not match a Real parameter.
    for (u32 i = 1; i < script.Functions.size(); ++i) {
        const SScriptFunction& one = script.Functions[i];
        if (one.Name != function || one.IsIncluded || !std::ranges::equal(functionArguments, one.Parameters, takes))
            continue;
        m_Contexts.push_back(
            std::make_unique<CScriptExecutionContext>(script, thisObject, i, std::move(functionArguments)));
        return m_Contexts.back().get();
    }
    return nullptr;
}

int CScriptEngine::DestroyContext(CScriptExecutionContext* context)
{
    if (!Has(m_Contexts, context)) return -1;
    RunWhenNoScriptRuns([this, context] {
        // Checked again, because an action queued earlier may have destroyed the context.
        if (!Has(m_Contexts, context)) return;
        KeepEndedReport(*context);
        Take(m_Contexts, context);
    });
    return 0;
}

void CScriptEngine::DestroyContextsOfScript(CScript& script)
{
    RunWhenNoScriptRuns([this, &script] {
        std::erase_if(m_Contexts, [&](const auto& context) {
            if (&context->GetScript() != &script) return false;
            KeepEndedReport(*context);
            return true;
        });
    });
}

void CScriptEngine::KeepEndedReport(CScriptExecutionContext& context)
{
    constexpr size_t kMaxLog = 0x20000;
    if (!context.GetScript().Params.DebuggerVisible) return;
    const bool hasFailed = context.GetState() == EScriptExecState::Error;
    CFastStringInt log = context.TakeLog();
    // Drops the start of a long log and keeps the last 131072 characters.
    if (log.size() > kMaxLog) log.erase(0, log.size() - kMaxLog);
    if (!hasFailed && log.empty()) return;
    const SScriptPosition position = context.GetPosition();
    const SScriptCompilationParams& params = context.GetScript().Params;
    // KeptSource is the script's own text, so a line is given just for a failure there. In an
    // included text the position has a file name, and the line becomes 0.
    AddNewest(m_EndedReports,
              { context.GetScript().KeptSource, std::move(log), hasFailed ? context.GetErrorText() : CFastStringInt(),
                hasFailed && position.FileName.empty() ? position.Line : 0, params.OpensDebuggerOnRunError,
                params.ClassAliases });
}

std::vector<CScriptExecutionContext*> CScriptEngine::ListDebuggableContexts(u32 accessMask) const
{
    std::vector<CScriptExecutionContext*> contexts;
    for (const auto& context : m_Contexts) {
        const SScriptCompilationParams& params = context->GetScript().Params;
        // The caller's mask must contain every access bit of the script: with 6 for the script and
        // 2 for the caller, 6 & ~2 leaves 4, and the context is left out.
        if (params.DebuggerVisible && (params.AccessMask & ~accessMask) == 0) contexts.push_back(context.get());
    }
    return contexts;
}

void CScriptEngine::StopContext(CScriptExecutionContext& context)
{
    RunWhenNoScriptRuns([this, &context] { // the context may have been destroyed in the meantime
        if (Has(m_Contexts, &context)) context.Stop();
    });
}

void CScriptEngine::ExecuteContext(CScriptExecutionContext& context, u32 nowMs)
{
    // A context that is already on the stack is not entered again; the call does nothing.
    if (std::ranges::count(m_Running, &context) != 0) return;
    m_Running.push_back(&context);
    {
        // Removes the entry even if Execute throws. The block ends before m_Running is tested, so
        // the test no longer sees this context.
        struct SGuard {
            std::vector<CScriptExecutionContext*>& Running;
            ~SGuard() { Running.pop_back(); }
        } const guard{ m_Running };
        const CScopedValue reserved(SScriptMemoryCounter::s_Reserved,
                                    context.GetScript().Params.IsGameMode ? 0 : SScriptMemoryCounter::s_Limit / 4);
        context.Execute(nowMs);
    }
    if (!m_Running.empty()) return;
    // The list is emptied first, so an action that leads to new entries does not change the list
    // being walked.
    for (const std::function<void()>& action : std::exchange(m_Pending, {})) action();
}

// The action may run after the caller has returned, so it must not refer to the caller's locals.
void CScriptEngine::RunWhenNoScriptRuns(std::function<void()> action)
{
    if (m_Running.empty())
        action();
    else
        m_Pending.push_back(std::move(action));
}

// A name that is taken keeps its library, and its index is returned. Indices last until
// UnregisterLibrary moves the last library into a gap. The library must outlive its registration,
// since its address is stored.
u32 CScriptEngine::RegisterLibrary(const CScriptLibraryDefined& library)
{
    const auto found = std::ranges::find(m_Libraries, library.Name, &CScriptLibraryDefined::Name);
    const u32 index = u32(found - m_Libraries.begin());
    if (found == m_Libraries.end()) m_Libraries.push_back(&library);
    return index;
}

void CScriptEngine::UnregisterLibrary(const CScriptLibraryDefined& library)
{
    const auto found = std::ranges::find(m_Libraries, &library);
    if (found == m_Libraries.end()) return;
    *found = m_Libraries.back();
    m_Libraries.pop_back();
    // Compiled scripts point to the library's functions, so these pointers are cleared and
    // contexts that are not over are stopped. Including the library is enough for that, even
    // without a call, as FindNative adds its whole list of functions.
    for (const auto& script : m_Scripts) {
        const auto isGone = [&](const SScriptFunction& one) { return Has(library.Functions, one.Native); };
        if (std::ranges::none_of(script->Functions, isGone)) continue;
        for (SScriptFunction& function : script->Functions)
            if (isGone(function)) function.Native = nullptr;
        for (const auto& context : m_Contexts)
            if (&context->GetScript() == script.get() && !context->IsOver()) StopContext(*context);
    }
}

const CScriptLibraryDefined* CScriptEngine::GetLibrary(std::string_view name) const
{
    // Null makes the compiler look for a section or text of this name instead.
    const auto found = std::ranges::find(m_Libraries, name, &CScriptLibraryDefined::Name);
    return found == m_Libraries.end() ? nullptr : *found;
}
