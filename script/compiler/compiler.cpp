#include "script/compiler/compiler.h"

#include "core/class_registry.h"

#include <algorithm>

CScript::~CScript()
{
    for (SScriptPayload* constant : Constants) Release(constant);
}

std::unique_ptr<CScript> CompileScript(std::string_view text, const SScriptCompilationParams& params,
                                       SScriptCompilationLog* log)
{
    if (text.starts_with(kUtf8Mark)) text.remove_prefix(kUtf8Mark.size());
    const std::unique_ptr<CScriptParseTree> tree = ParseScriptText(text, params.ClassAliases, {}, *log);
    if (log->HasErrors()) return nullptr;
    auto script = std::make_unique<CScript>(params);
    CScriptCompiler(*script, *log).Compile(*tree);
    return log->HasErrors() ? nullptr : std::move(script);
}

void CScriptCompiler::Compile(const CScriptParseTree& tree)
{
    m_Tree = &tree;
    m_Script.Files.push_back(tree.FileName);
    const size_t enough = tree.Nodes.size() / 2; // for most texts
    m_Script.Code.reserve(enough);
    m_Script.CodePlaces.reserve(enough);
    m_Script.Places.reserve(enough);
    const SNode& root = *tree.Root;
    if (const SNode* labels = root[2])
        for (const SNode* label : labels->Items) m_Labels[(*label)[0]->Name].push_back(label);
    if (const SNode* chunks = root[1]) AddError(chunks->Items[0], "Functions are not supported yet.");
    if (const SNode* directives = root[0]) AddError(directives->Items[0], "Directives are not supported yet.");
    if (root[3]) Body(root[3]);
    Emit(EOp::End);
}

void CScriptCompiler::AddMessage(const SNode* node, CFastString text, bool isError)
{
    m_Log->Messages.push_back({ m_Tree->FileName, node->Line, node->Column, std::move(text), isError });
    m_HasErrors |= isError;
}

void CScriptCompiler::Add(const std::vector<SScriptCompilationMessage>& messages)
{
    m_Log->Messages.insert(m_Log->Messages.end(), messages.begin(), messages.end());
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

const SScriptType* CScriptCompiler::ReadType(const SNode* node)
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
        const SScriptType* value = ReadType((*node)[0]);
        return types.Array(value, ReadType((*node)[1]));
    }
    case EScriptNode::TypeEnum: {
        const CMwClassInfo* info = (*node)[0] ? (*node)[0]->Class : ContextClass();
        const SMwEnum* found = info ? FindScriptEnum(*info, (*node)[1]->Name) : nullptr;
        if (found) return types.Get({ .Kind = EScriptType::Enum, .Enum = found });
        AddError(node, "Enum type unknown");
        return types.Get(EScriptType::Void);
    }
    default:
        AddError(node, "Type unknown");
        return types.Get(EScriptType::Void);
    }
}

// Numbers move by themselves: the processor waits where it reads more than was just written.
CScriptCompiler::EOp CScriptCompiler::Fitting(const SScriptType* type, EOp word, EOp vector, EOp held)
{
    if (type->IsHeld()) return held;
    const bool isVector =
        type->Kind == EScriptType::Vec2 || type->Kind == EScriptType::Vec3 || type->Kind == EScriptType::Int3;
    return isVector ? vector : word;
}

u32 CScriptCompiler::Emit(EOp code, u32 to, u32 a, u32 b, u32 detail)
{
    m_Script.Code.push_back({ code, u16(detail), to, a, b });
    m_Script.CodePlaces.push_back(m_Place == kAny ? 0 : m_Place);
    return Here() - 1;
}

u32 CScriptCompiler::Detail(const SScriptType* type)
{
    const auto [detail, isNew] = m_Details.try_emplace(type, u32(m_Script.DetailTypes.size()));
    if (isNew) m_Script.DetailTypes.push_back(type);
    if (detail->second == 0x10000) AddError(m_Tree->Root, "memory exhausted");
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
    for (const u32 operation : operations) SetJump(operation);
}

void CScriptCompiler::Begin(const SNode* node)
{
    m_Place = u32(m_Script.Places.size());
    m_Script.Places.push_back({ node->Line, node->Column, u32(m_Script.Files.size() - 1), m_Level, Here() });
    m_Script.DeepestLevel = std::max(m_Script.DeepestLevel, m_Level);
}

void CScriptCompiler::KeepPlace()
{
    if (m_Place != 0 && m_Place != kAny) Emit(EOp::Mark, 0, m_Place);
    m_Place = 0;
}

// A slot that once was held stays one of these: whoever leaves the frame releases them all.
u32 CScriptCompiler::NewSlot(const SScriptType* type)
{
    std::vector<u32>& free = type->IsHeld() ? m_FreeHeld : m_FreePlain;
    if (!free.empty()) {
        const u32 slot = free.back();
        free.pop_back();
        return slot;
    }
    if (type->IsHeld()) m_Script.HeldSlots.push_back(m_Script.FrameSize);
    return m_Script.FrameSize++;
}

u32 CScriptCompiler::NewPair()
{
    if (!m_FreePairs.empty()) {
        const u32 slot = m_FreePairs.back();
        m_FreePairs.pop_back();
        return slot;
    }
    return std::exchange(m_Script.FrameSize, m_Script.FrameSize + 2);
}

void CScriptCompiler::FreeSlot(const SScriptType* type, u32 slot)
{
    if (type->IsHeld()) Emit(EOp::Drop, slot);
    (type->IsHeld() ? m_FreeHeld : m_FreePlain).push_back(slot);
}

void CScriptCompiler::Free(const SValue& value)
{
    if (value.IsPassing) FreeSlot(value.Type, value.Slot);
}

CScriptCompiler::SValue CScriptCompiler::Passing(const SScriptType* type, u32 into)
{
    if (into != kAny) return { type, into };
    return { type, NewSlot(type), true };
}

void CScriptCompiler::MoveTo(const SScriptType* type, u32 slot, const SValue& value)
{
    if (value.Slot != slot) Emit(Fitting(type, EOp::Move, EOp::MoveVector, EOp::MoveHeld), slot, value.Slot);
}

const CScriptCompiler::SVariable* CScriptCompiler::FindVariable(std::string_view name) const
{
    const auto found = m_Newest.find(name);
    return found == m_Newest.end() || found->second == kAny ? nullptr : &m_Variables[found->second];
}

void CScriptCompiler::AddVariable(std::string_view name, const SScriptType* type, u32 slot, bool isReadOnly)
{
    u32& newest = m_Newest.try_emplace(name, kAny).first->second;
    m_Variables.push_back({ name, type, slot, isReadOnly, newest });
    newest = u32(m_Variables.size() - 1);
}

void CScriptCompiler::CloseScope(size_t variableCount)
{
    for (; m_Variables.size() > variableCount; m_Variables.pop_back()) {
        const SVariable& variable = m_Variables.back();
        m_Newest[variable.Name] = variable.Hidden;
        if (variable.Slot != kAny) FreeSlot(variable.Type, variable.Slot);
    }
}
