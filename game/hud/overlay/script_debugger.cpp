/*
 * Collects the running scripts, the failures and the output of the script engine, and shows them
 * in the controls that Attach has found. Update first matches its lists with the engine, then
 * takes the output, and draws only while the debugger is open. Two flags carry work to the drawing
 * part: m_IsDirty after a change of mode, selection or script state, and m_HasOutput after new
 * text. Both stay set while the debugger is hidden, so the next opening shows what was missed. A
 * script error can open the debugger and select the script at fault.
 */
#include "game/hud/overlay/script_debugger.h"

#include "control/editors/script_console.h"
#include "control/editors/script_editor.h"
#include "control/lists/list_card.h"
#include "control/lookup.h"
#include "game/menus/list_rows.h"
#include "script/engine.h"

#include <algorithm>

MW_CLASS_TABLE(CGameScriptDebugger) = {
    .ClassId = 0x0308D000,
    .Factory = MwNew<CGameScriptDebugger>,
    .Members = { FIELD(Visibility, SET(SetVisibility)) },
};

void CGameScriptDebugger::Attach(CControlContainer* frame)
{
    m_Frame = frame;
    m_FullFrame = FindNamed<CControlContainer>(frame, "FrameFullMode");
    m_Background = FindControlByName(frame, "QuadBG");
    m_Console = FindNamed<CControlScriptConsole>(frame, "ScriptConsole");
    m_Code = FindNamed<CControlScriptEditor>(frame, "ScriptCode");
    m_InstanceList = FindNamed<CControlListCard>(frame, "ListDebugInstances");
    m_FailureList = FindNamed<CControlListCard>(frame, "ListDebugCompils");
    if (m_Code) m_Code->SetTextReadOnly(true);
    SetVisibility(EVisibility::Hidden);
}

// Reduced shows the frame with a read-only console; Full adds the lists and the source, and lets
// the player type in the console. The contents differ between the modes too, so each change asks
// for a new drawing.
void CGameScriptDebugger::SetVisibility(const EVisibility& visibility)
{
    Visibility = visibility;
    SetControlVisible(m_Frame.Get(), IsOpen());
    SetControlVisible(m_Console.Get(), IsOpen());
    SetControlVisible(m_FullFrame.Get(), visibility == EVisibility::Full);
    SetControlReadOnly(m_Console.Get(), visibility != EVisibility::Full);
    m_IsDirty = true;
}

// Opens the debugger at once, but closes it only with its next Update, because a press of Escape is several events, and
// all of them are meant for the debugger.
void CGameScriptDebugger::SetOpen(bool isOpen)
{
    // Opening also cancels a close that still waits for Update.
    m_IsClosing = !isOpen;
    if (isOpen) SetVisibility(EVisibility::Reduced);
}

// Does not check the index. ShowSource and GetLogOfSelectedScript do so when they read the lists,
// and UpdateLists moves an index past the end back to the last row.
void CGameScriptDebugger::Select(bool isFailure, u32 index)
{
    m_IsFailureSelected = isFailure;
    m_Selected = index;
    m_IsDirty = true;
}

void CGameScriptDebugger::Update(u32)
{
    if (std::exchange(m_IsClosing, false)) SetVisibility(EVisibility::Hidden);
    // If one control is missing, nothing is collected or drawn, but a pending close has already
    // been carried out.
    if (!m_FullFrame || !m_Background || !m_Console || !m_Code || !m_InstanceList || !m_FailureList) return;
    if (!CScriptEngine::Get()) return;
    // Must run before CollectOutput, which follows the Context pointers: this call removes those
    // that the engine no longer lists. Both run while the debugger is hidden too, because they
    // decide whether it opens.
    const bool hasNewLists = UpdateLists();
    CollectOutput();
    if (!IsOpen()) return;
    const bool isFull = Visibility == EVisibility::Full, isDirty = std::exchange(m_IsDirty, false);
    if (isFull && (isDirty || hasNewLists)) ShowLists();
    if (isDirty) isFull ? ShowSource() : void(m_Code->SetText({}));
    // The exchange stands first so that the flag is cleared even when isDirty is set. The other
    // way round, it would stay set and cause a second, needless refresh.
    if (std::exchange(m_HasOutput, false) || isDirty)
        m_Console->SetHistory(isFull ? GetLogOfSelectedScript() : m_AllConsoles);
}

// The scripts that run, those that have failed, and what they write.

bool CGameScriptDebugger::UpdateLists()
{
    CScriptEngine& engine = *CScriptEngine::Get();
    const std::vector<CScriptExecutionContext*> contexts = engine.ListDebuggableContexts(0xFFFFFFFF);
    // Remembered as a pointer before the list shrinks. It is only compared afterwards, because the
    // context may no longer exist.
    const CScriptExecutionContext* const selected =
        !m_IsFailureSelected && m_Selected < m_Instances.size() ? m_Instances[m_Selected].Context : nullptr;
    bool isChanged = std::erase_if(m_Instances, [&](const SInstance& instance) {
        return std::ranges::find(contexts, instance.Context) == contexts.end();
    });
    if (selected && isChanged) { // finds the selected script again, because its index may have changed
        const auto place = std::ranges::find(m_Instances, selected, &SInstance::Context);
        // If the first of three scripts ends while the third is selected, the index goes from 2 to
        // 1 and the source shown stays right. If the selected script itself has ended, another may
        // now have its index, so everything is drawn again.
        place == m_Instances.end() ? void(m_IsDirty = true) : void(m_Selected = u32(place - m_Instances.begin()));
    }
    for (CScriptExecutionContext* context : contexts) {
        if (std::ranges::find(m_Instances, context, &SInstance::Context) != m_Instances.end()) continue;
        // New scripts go to the end, so the indices of the others stay valid.
        m_Instances.push_back({ context, context->Name, {} });
        isChanged = true;
    }
    for (const CScriptEngine::SFailedCompilation& failure : engine.TakeFailedCompilations()) {
        const SScriptCompilationMessage* const error = failure.Log.FirstError();
        const bool isInText = error && error->FileName.empty();
        const CFastStringInt log = FromUtf8(failure.Log.GetText());
        isChanged |= AddFailure({ failure.SourceText, log, isInText ? error->Line : 0, failure.ClassAliases },
                                u"Script compilation failed: " + log + u'\n');
    }
    for (const CScriptEngine::SEndedContextReport& last : engine.TakeEndedReports()) {
        // The script is no longer among the instances, so its last output goes to the common
        // console alone.
        AppendConsole(nullptr, last.Log);
        if (last.Error.empty() ||
            !AddFailure({ last.SourceText, last.Error, last.Line, last.ClassAliases }, last.Error + u'\n'))
            continue;
        isChanged = true;
        // If the debugger is already open, the player's selection is left alone.
        if (IsOpen() || !last.OpensDebuggerOnRunError) continue;
        SetVisibility(EVisibility::Full);
        // AddFailure has just put the failure at the end of the list.
        SelectFailure(u32(m_Failures.size() - 1));
    }
    const u32 count = u32(m_IsFailureSelected ? m_Failures.size() : m_Instances.size());
    // With row 3 selected and 3 rows left, row 2 becomes the selected one. An empty list has no
    // row to select; the next line then has the old source and log cleared.
    if (count != 0 && m_Selected >= count) Select(m_IsFailureSelected, count - 1);
    m_IsDirty |= isChanged && count == 0;
    return isChanged;
}

// Adds a failure, unless the list has an equal one, because a script that fails is often tried again. Returns whether
// the failure was added.
bool CGameScriptDebugger::AddFailure(SFailure failure, const CFastStringInt& text)
{
    constexpr size_t kMaxFailures = 100;
    if (std::ranges::any_of(m_Failures, [&](const SFailure& known) { return known.IsAs(failure); })) return false;
    // The oldest failure makes room for the new one, so the list stays at 100 entries.
    if (m_Failures.size() == kMaxFailures) m_Failures.erase(m_Failures.begin());
    m_Failures.push_back(std::move(failure));
    AppendConsole(nullptr, text);
    return true;
}

// Takes over what the scripts write. An error is reported once, and ends its script.
void CGameScriptDebugger::CollectOutput()
{
    for (u32 i = 0; i < m_Instances.size(); ++i) {
        CScriptExecutionContext& context = *m_Instances[i].Context;
        AppendConsole(&m_Instances[i], context.TakeLog());
        if (context.GetState() != EScriptExecState::Error) continue;
        // Follows the log, so that the error stands after what the script wrote before it.
        AppendConsole(&m_Instances[i], context.GetErrorText() + u'\n');
        CScriptEngine::Get()->StopContext(context);
        // Shows the new state of the script in its row, and the line where it stopped.
        m_IsDirty = true;
        // The debugger opens only once for each error, because a script may fail again and again.
        const CFastStringInt scriptError = context.GetScript().KeptSource + context.GetErrorText();
        // The error is recorded before the other tests, so one that occurs while the debugger is
        // open does not open it later.
        if (!m_KnownErrors.insert(std::hash<CFastStringInt>()(scriptError)).second || IsOpen()) continue;
        if (!context.GetScript().Params.OpensDebuggerOnRunError) continue;
        SetVisibility(EVisibility::Full);
        // If several scripts fail in one pass, the first that opens the debugger stays selected,
        // because IsOpen is then true for the rest.
        Select(false, i);
    }
}

static void Append(CFastStringInt& console, const CFastStringInt& text)
{
    constexpr size_t kMax = 0x20000;
    const size_t size = console.size() + text.size();
    // Drops the oldest text. With the limit of 131072, a console of 131000 and a text of 100 lose
    // the first 28 characters. A text that reaches the limit by itself replaces the whole console
    // and is kept uncut.
    if (size > kMax) console.erase(0, text.size() < kMax ? size - kMax : console.npos);
    console += text;
}

void CGameScriptDebugger::AppendConsole(SInstance* instance, const CFastStringInt& text)
{
    // Without this, a script that writes nothing would still set m_HasOutput and have the console
    // filled again in each frame.
    if (text.empty()) return;
    if (instance) Append(instance->Console, text);
    Append(m_AllConsoles, text);
    m_HasOutput = true;
}

// The lists, and what is shown of the selected script

void CGameScriptDebugger::ShowLists()
{
    const auto fill = [this](CControlListCard& list, const std::vector<CFastStringInt>& names, bool isSelected,
                             const CRowCall& select) {
        CControlListItems rows;
        for (const CFastStringInt& name : names) rows.emplace_back(new CControlListItem)->StrInt1 = name;
        // Rows have the same order as the vector behind them, so the index that a row reports can
        // go straight into m_Selected. The list without the selection gets kNoPlace, so that just
        // one row in both lists is marked.
        FillStrInt1Rows(list, rows, select, isSelected ? m_Selected : kNoPlace);
        if (isSelected) list.ShowCard(m_Selected);
    };
    std::vector<CFastStringInt> names;
    for (const SInstance& instance : m_Instances) {
        const EScriptExecState state = instance.Context->GetState();
        // Stopped counts as failed too, because CollectOutput stops a script as soon as it finds
        // it in the Error state.
        const bool hasFailed = state == EScriptExecState::Error || state == EScriptExecState::Stopped;
        names.push_back((hasFailed ? u"$F33" : u"$3F3") + instance.Name);
    }
    fill(*m_InstanceList, names, !m_IsFailureSelected, { *this, &CGameScriptDebugger::SelectInstance });
    names.assign(m_Failures.size(), u"$FF3 Compilation Failed");
    fill(*m_FailureList, names, m_IsFailureSelected, { *this, &CGameScriptDebugger::SelectFailure });
}

// If the selected index is in neither list, source and line keep their empty values, which clears
// the editor.
void CGameScriptDebugger::ShowSource()
{
    CFastStringInt source;
    s32 line = 0;
    if (m_IsFailureSelected && m_Selected < m_Failures.size()) {
        source = m_Failures[m_Selected].Source;
        line = m_Failures[m_Selected].Line;
        m_Code->SyntaxColoring.ClassAliases = m_Failures[m_Selected].ClassAliases;
    } else if (!m_IsFailureSelected && m_Selected < m_Instances.size()) {
        const CScriptExecutionContext& context = *m_Instances[m_Selected].Context;
        const SScriptPosition position = context.GetPosition();
        source = context.GetScript().KeptSource;
        m_Code->SyntaxColoring.ClassAliases = context.GetScript().Params.ClassAliases;
        // A position in another file has no line in this source, so no line is selected.
        if (position.FileName.empty()) line = position.Line;
    }
    m_Code->SetText(source);
    if (line > 0) m_Code->SelectLine(u32(line));
}

const CFastStringInt& CGameScriptDebugger::GetLogOfSelectedScript() const
{
    // The method returns a reference, so the empty text must outlive the call.
    static const CFastStringInt s_Empty;
    if (m_IsFailureSelected) return m_Selected < m_Failures.size() ? m_Failures[m_Selected].Log : s_Empty;
    return m_Selected < m_Instances.size() ? m_Instances[m_Selected].Console : s_Empty;
}
