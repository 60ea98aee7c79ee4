/*
 * Compiles a script function from its header to its closing return, and provides the shared steps
 * for messages, types, operations, slots and variables. Function enters the new function in the
 * script, gives the parameters the first slots, compiles the body and appends a default return.
 * Emit appends to one list of operations for the whole script and stores m_Place with each, so
 * m_Place must be right before the call. A value that owns its slot gives it back through FreeSlot
 * when it is destroyed, which can emit code, so the lifetime of values in the compiler shapes the
 * program.
 */
#include "script/compiler/compiler.h"

#include "core/class_registry.h"

#include <algorithm>

CScript::~CScript()
{
    // The list holds plain pointers, so each payload must be released by hand.
    for (SScriptPayload* constant : Constants) Release(constant);
}

void CScriptCompiler::BeginFunction(u32 index)
{
    m_Function = index;
    CurrentFunction().FirstOperation = GetNextOperation();
    CurrentFunction().FrameSize = 1; // at least 1, because the values of None() refer to slot 0
    // The free slots belong to the frame of the previous function and mean nothing in the new one.
    m_FreePlain.clear();
    m_FreePayload.clear();
    m_FreeLoopRanges.clear();
    m_Place = 0;
    m_UncountedWorkBegin = GetNextOperation();
    m_HasReturnWithValue = false;
}

void CScriptCompiler::Function(const SNode* node)
{
    const CFastString name((*node)[1]->Name);
    if (m_RequiredContext && m_RequiredContext->FindMember(name))
        AddWarning(node, "Overriding " + name + ", which is a system variable or function.");
    const SScriptType* const type = ReadTypeOrVoid((*node)[0]);
    const u32 index = u32(m_Script.Functions.size());
    m_Script.Functions.push_back({ .Name = name, .ResultType = type, .IsIncluded = m_Library != &m_Libraries.front() });
    BeginFunction(index);
    std::vector<SDeclared> parameters;
    if ((*node)[2])
        for (const SNode* parameter : (*node)[2]->Items) {
            const SScriptType* const one = ReadTypeOrVoid((*parameter)[0]);
            const u32 slot = u32(parameters.size());
            CurrentFunction().Parameters.push_back(one);
            // NewSlot records such slots by itself, but parameters do not come from it.
            if (one->HasPayload()) CurrentFunction().PayloadSlots.push_back(slot);
            parameters.push_back({ (*parameter)[1], one, slot });
        }
    // A function with the name and the parameters of an earlier one is never called.
    if (m_Library->Signatures.emplace((*node)[1]->Name, CurrentFunction().Parameters).second)
        m_Library->Functions[(*node)[1]->Name].push_back(index);
    // Two parameters take slots 0 and 1 and make the frame size 3, so the first new slot is 3.
    CurrentFunction().FrameSize = u32(parameters.size()) + 1;
    // The function is registered by now, so its body can call it.
    Body((*node)[3], parameters);
    // One return with a value is enough here. Paths that reach the end of the body return the
    // default value below.
    if (type->Kind != EScriptType::Void && !m_HasReturnWithValue)
        AddError(node, "The function " + name + " must return a value");
    const SValue value = NewTemporary(type);
    SetDefault(type, value.Slot);
    Emit(EOp::Return, 0, value.Slot, 0, Fitting(type, kCopyWord, kCopySlot, kCopyPayload));
}

void CScriptCompiler::AddMessage(const SNode* node, CFastString text, bool isError)
{
    m_CurrentLog->Messages.push_back(
        { m_Script.Files[m_File], node->MessageLine, node->MessageColumn, std::move(text), isError });
    // This is set even while CollectMessages holds the message back, so an error counts even if
    // the caller leaves its message out.
    m_HasErrors |= isError;
}

void CScriptCompiler::Add(const std::vector<SScriptCompilationMessage>& messages)
{
    m_CurrentLog->Messages.insert(m_CurrentLog->Messages.end(), messages.begin(), messages.end());
}

const CMwClassInfo* CScriptCompiler::ContextClass() const
{
    return m_Script.Params.ContextClassId ? GetClassInfoById(m_Script.Params.ContextClassId) : nullptr;
}

const char* CScriptCompiler::ScriptName(const CMwClassInfo& info) const
{
    for (const SScriptClassAlias& alias : m_Script.Params.ClassAliases)
        if (std::string_view(alias.ClassName) == info.Name) return alias.ScriptName;
    return info.Name;
}

const SScriptType* CScriptCompiler::ReadTypeOrVoid(const SNode* node)
{
    CScriptTypes& types = m_Script.Types;
    switch (node->Kind) {
    case EScriptNode::TypeVoid:
        return types.Get(EScriptType::Void);
    case EScriptNode::TypeBoolean:
        return types.Get(EScriptType::Boolean);
    case EScriptNode::TypeInteger:
        return types.Get(EScriptType::Integer);
    case EScriptNode::TypeReal:
        return types.Get(EScriptType::Real);
    case EScriptNode::TypeText:
        return types.Get(EScriptType::Text);
    case EScriptNode::TypeVec2:
        return types.Get(EScriptType::Vec2);
    case EScriptNode::TypeVec3:
        return types.Get(EScriptType::Vec3);
    case EScriptNode::TypeInt3:
        return types.Get(EScriptType::Int3);
    case EScriptNode::TypeIso4:
        return types.Get(EScriptType::Iso4);
    case EScriptNode::TypeIdent:
        return types.Get(EScriptType::Ident);
    case EScriptNode::TypeClass:
        return types.Class(node->Class->ClassId);
    case EScriptNode::TypeArray: {
        // The value type is read in a statement of its own, because C++ does not fix the order in
        // which arguments are evaluated, and the order of messages would depend on it.
        const SScriptType* value = ReadTypeOrVoid((*node)[0]);
        return types.Array(value, ReadTypeOrVoid((*node)[1]));
    }
    case EScriptNode::TypeEnum: {
        const CMwClassInfo* info = (*node)[0] ? (*node)[0]->Class : ContextClass();
        const SMwEnum* found = info ? info->FindEnum((*node)[1]->Name) : nullptr;
        if (found) return types.Get({ .Kind = EScriptType::Enum, .Enum = found });
        AddError(node, "Enum type unknown");
        return types.Get(EScriptType::Void);
    }
    default:
        AddError(node, "Type unknown");
        return types.Get(EScriptType::Void);
    }
}

u32 CScriptCompiler::Emit(EOp code, u32 to, u32 a, u32 b, u32 detail)
{
    m_Script.Code.push_back({ code, u16(detail), to, a, b });
    // Both lists run in parallel, so code that removes an operation must shorten both.
    m_Script.CodePlaces.push_back(m_Place == kNone ? 0 : m_Place);
    return GetNextOperation() - 1;
}

u32 CScriptCompiler::TypeIndex(const SScriptType* type)
{
    const auto [detail, isNew] = m_TypeIndices.try_emplace(type, u32(m_Script.DetailTypes.size()));
    if (isNew) m_Script.DetailTypes.push_back(type);
    // Emit keeps only 16 bits of the index: 65535 still fits, but 65536 would become 0. Indices
    // grow by one, so this value comes up before any larger one.
    if (detail->second == 0x10000) AddError(m_OwnTextRoot, "memory exhausted");
    return detail->second;
}

u32 CScriptCompiler::MemberIndex(const SMwMemberInfo& member)
{
    const auto [index, isNew] = m_MemberIndices.try_emplace(&member, u32(m_Script.Members.size()));
    if (isNew) m_Script.Members.push_back(&member);
    return index->second;
}

void CScriptCompiler::SetJumps(const std::vector<u32>& operations)
{
    // All these jumps lead to the operation that is emitted next.
    for (const u32 operation : operations) SetJump(operation);
}

void CScriptCompiler::AddPlace(const SNode* node)
{
    // Index 0 stands for an unknown element, so a real place needs a higher one.
    m_Place = u32(m_Script.Places.size());
    m_Script.Places.push_back({ node->MessageLine, node->MessageColumn, m_File, m_NestingLevel, GetNextOperation() });
    CurrentFunction().DeepestNestingLevel = std::max(CurrentFunction().DeepestNestingLevel, m_NestingLevel);
}

void CScriptCompiler::EmitPlaceMark()
{
    // There is nothing to record if the element is already unknown or no path leads here.
    if (m_Place != 0 && m_Place != kNone) Emit(EOp::Mark, 0, m_Place);
    m_Place = 0;
}

// Returns a free slot. A slot that held a counted object is only used for such objects again, because the function
// releases what is in these slots when it ends.
CScriptCompiler::SValue CScriptCompiler::NewSlot(const SScriptType* type, std::vector<u32>& freeSlots, u32 size)
{
    SScriptFunction& function = CurrentFunction();
    u32 slot = function.FrameSize;
    // Only a fresh slot uses `size`, so a list must hold slots of one size. A loop range takes two
    // slots, but only the first is listed. A reused slot was recorded in PayloadSlots when it was
    // new.
    if (freeSlots.empty()) {
        function.FrameSize += size;
        if (type->HasPayload()) function.PayloadSlots.push_back(slot);
    } else {
        slot = freeSlots.back();
        freeSlots.pop_back();
    }
    return { type, slot, { this, { slot, &freeSlots } } };
}

void CScriptCompiler::FreeSlot(u32 slot, std::vector<u32>& freeSlots)
{
    // The object is released where its value ends, before the slot is used again. Plain slots need
    // no operation.
    if (&freeSlots == &m_FreePayload) Emit(EOp::Drop, slot);
    freeSlots.push_back(slot);
}

CScriptCompiler::SValue CScriptCompiler::NewTemporary(const SScriptType* type, u32 into)
{
    // The destination belongs to someone else, so this value gets no owner and does not free it.
    if (into != kNone) return { type, into };
    return NewSlot(type, type->HasPayload() ? m_FreePayload : m_FreePlain);
}

void CScriptCompiler::MoveTo(const SScriptType* type, u32 slot, const SValue& value)
{
    if (value.Slot != slot) Emit(Fitting(type, EOp::Move, EOp::MoveVector, EOp::MoveHeld), slot, value.Slot);
}

const CScriptCompiler::SVariable* CScriptCompiler::FindVariable(std::string_view name) const
{
    const auto found = m_NewestVariables.find(name);
    // The entry of a name stays after its last variable is gone, with kNone. The pointer is valid
    // only until m_Variables changes.
    return found == m_NewestVariables.end() || found->second == kNone ? nullptr : &m_Variables[found->second];
}

void CScriptCompiler::AddVariable(std::string_view name, SValue value, bool isReadOnly)
{
    u32& newest = m_NewestVariables.try_emplace(name, kNone).first->second;
    // If A is variable 2 and an inner A becomes variable 5, the new one keeps 2 as its hidden
    // variable, and CloseScope makes 2 the newest again.
    m_Variables.push_back({ name, std::move(value), isReadOnly, newest });
    newest = u32(m_Variables.size() - 1);
}

void CScriptCompiler::CloseScope(size_t variableCount)
{
    // Going backwards uncovers hidden variables in the right order. Removing a variable can emit a
    // Drop, so this must run while code is still added to the scope's function.
    for (; m_Variables.size() > variableCount; m_Variables.pop_back())
        m_NewestVariables[m_Variables.back().Name] = m_Variables.back().HiddenVariable;
}
