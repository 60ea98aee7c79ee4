/*
 * Compiles statements into operations and the jumps between them. Body opens a scope, replaces
 * label calls by their texts and gives the statements to TryToCompileStatement, whose methods call
 * Expression for values and Body for nested lists. A forward jump is emitted without a
 * destination, which SetJump fills in once the code it leads to is next; breaks and continues wait
 * for that in m_Loops. The methods share m_Place, the place in the text that control has reached.
 * It is kNone behind a statement that does not go on, such as a return, and branches then leave
 * out their closing jump.
 */
#include "script/compiler/compiler.h"

#include "core/class_registry.h"

#include <algorithm>

using Node = EScriptNode;

// Compiles a list of statements. Each run of the list counts as one more instruction, even if `list` is null.
void CScriptCompiler::Body(const SNode* list, const std::vector<SDeclared>& variables)
{
    Emit(EOp::Step);
    if (!list) return;
    AddPlace(list);
    ++m_NestingLevel;
    // A scope is the part of m_Variables from m_ScopeBegin on. It opens before the given variables
    // are added, so a loop variable belongs to the body, and declaring its name again there is an
    // error.
    const size_t outerScope = std::exchange(m_ScopeBegin, m_Variables.size());
    for (const SDeclared& variable : variables)
        AddVariable(variable.Name->Name, { variable.Type, variable.Slot }, true);
    std::vector<SStatement> statements;
    if (InsertLabelTexts(*list, m_Label, statements)) {
        const SLabel* const label = m_Label;
        const u32 file = m_File;
        for (const SStatement& statement : statements) {
            m_Label = statement.Label;
            m_File = m_Label ? m_Label->File : file;
            if (TryToCompileStatement(statement.Node)) continue;
            AddError(list, "Instruction invalide");
            break;
        }
        m_Label = label;
        m_File = file;
    }
    CloseScope(m_ScopeBegin);
    m_ScopeBegin = outerScope;
    --m_NestingLevel;
}

// Adds the statements of a list, with the texts of labels in place of their names. Returns false after an error.
bool CScriptCompiler::InsertLabelTexts(const SNode& list, const SLabel* label, std::vector<SStatement>& statements)
{
    // `kBytesOfNode` is roughly what an inserted node takes in the compiled program.
    constexpr u32 kMaxStatements = 1'000'000, kMaxNodes = 2'000'000, kBytesOfNode = 96;
    for (const SNode* node : list.Items) {
        if (node->Kind != Node::LabelCall) {
            statements.push_back({ node, label });
            continue;
        }
        const auto found = m_Labels.find((*node)[0]->Name);
        // A label without a text inserts nothing and is no error.
        if (found == m_Labels.end()) continue;
        std::span<const SText> texts = found->second;
        // With Integer set, just the last of the texts is inserted; otherwise all of them are, in
        // their order.
        if (node->Integer) texts = texts.last(1);
        for (const auto& [text, file] : texts) {
            u32 depth = m_NestingLevel + text->SubtreeHeight;
            // Walks outward through the labels that are being inserted. If A inserts B and B
            // inserts A, the text of A is found open and refused, which ends the recursion. Each
            // open label also adds one to the depth.
            for (const SLabel* open = label; open; open = open->Outer, ++depth) {
                if (open->InsertedText != text) continue;
                AddError(node, "Recursive Label '" + CFastString((*node)[0]->Name) + "' is not allowed");
                return false;
            }
            const SNode& inserted = *(*text)[1];
            const u64 bytes = u64(inserted.SubtreeNodeCount) * kBytesOfNode;
            // The totals are members, so they add up over the calls. Without a limit a few lines
            // could grow without measure: twenty labels that each insert the next one twice give
            // 1,048,576 copies of the last text.
            m_InsertedStatements += 1 + u32(inserted.Items.size());
            m_InsertedNodes += inserted.SubtreeNodeCount;
            if (m_InsertedStatements > kMaxStatements || m_InsertedNodes > kMaxNodes ||
                depth > CScriptParseTree::kMaxDepth || !SScriptMemoryCounter::HasRoomFor(bytes)) {
                // The error is added once. m_IsExhausted stays set, so later label calls fail here
                // without a further message.
                if (!m_IsExhausted) AddError(node, "memory exhausted");
                m_IsExhausted = true;
            }
            if (m_IsExhausted) return false;
            m_Script.InsertedLabelTextMemory.Take(bytes);
            // Statements and inner labels keep pointers to this entry, so m_InsertedLabels must
            // not move its elements when it grows.
            if (!InsertLabelTexts(inserted, &m_InsertedLabels.emplace_back(SLabel{ text, file, label }), statements))
                return false;
        }
    }
    return true;
}

// Compiles a statement. Returns false for a lone text and for a lone ".sortkey()", which are no statements.
bool CScriptCompiler::TryToCompileStatement(const SNode* node)
{
    // A Step counts one instruction, an Enter two. If the last operation is a Step, such as that of a body, it becomes
    // an Enter, which also counts this statement. But a jump to this statement would skip the Enter, so the statement
    // then gets a Step of its own.
    if (m_Script.Code.back().Code == EOp::Step && m_LastJumpDestination != GetNextOperation())
        m_Script.Code.back() = { EOp::Enter, 0, 0, m_Place == kNone ? 0 : m_Place };
    else
        Emit(EOp::Step);
    AddPlace(node);
    ++m_NestingLevel;
    // The statement counts its own work from 0, and the work that was open before is put back at
    // the end. With 40 operations open before, the beginning ends up 40 operations back, so those
    // of the statement are not charged to the surrounding code.
    const u32 before = GetNextOperation() - std::exchange(m_UncountedWorkBegin, GetNextOperation());
    bool isKnown = true;
    switch (node->Kind) {
    case Node::List:
        Body(node);
        break;
    case Node::If:
        If(node);
        break;
    case Node::For:
        For(node);
        break;
    case Node::ForEach:
        ForEach(node);
        break;
    case Node::While:
        While(node);
        break;
    case Node::Break:
        LeaveLoop(node, true);
        break;
    case Node::Continue:
        LeaveLoop(node, false);
        break;
    case Node::Return:
        Return(node);
        break;
    case Node::Switch:
        Switch(node);
        break;
    case Node::SwitchType:
        SwitchType(node);
        break;
    case Node::Declare:
        Declare(node);
        break;
    case Node::Assign:
    case Node::AssignRef:
        Assign(node);
        break;
    case Node::Exec:
        Exec(node);
        break;
    case Node::Sleep:
        Sleep(node);
        break;
    case Node::Wait:
        Wait(node);
        break;
    case Node::Meanwhile:
        Meanwhile(node);
        break;
    case Node::Assert:
        Assert(node);
        break;
    case Node::Yield:
        if (!m_Script.Params.AllowSuspension) AddError(node, "'yield'is not allowed in this script.");
        // The destination is computed before the Pause is emitted, so + 1 makes the script resume
        // at the operation after it.
        Emit(EOp::Pause, GetNextOperation() + 1);
        break;
    case Node::Log: {
        const SValue value = Expression((*node)[0]);
        Emit(EOp::Log, 0, value.Slot, 0, value.Type);
        break;
    }
    case Node::Text:
    case Node::ArraySortKey:
        isKnown = false;
        break;
    default:
        const SValue value = Expression(node);
        if (value.Type->Kind != EScriptType::Void) AddWarning(node, "This value will be discarded");
    }
    --m_NestingLevel;
    m_UncountedWorkBegin = GetNextOperation() - before;
    return isKnown;
}

// Compiles the initial value first, then makes the remaining checks, and adds the variable last.
// So in `declare A = A` the value comes from an A declared further out. A local variable owns the
// slot of its value. A variable declared for an object gets an entry in m_Script.Traits instead,
// and its slot holds the object.
void CScriptCompiler::Declare(const SNode* node)
{
    const SNode *name = (*node)[0], *alias = (*node)[3], *owner = (*node)[4];
    if (m_RequiredContext && m_RequiredContext->FindMember(name->Name))
        AddWarning(node, "Overriding " + CFastString(name->Name) + ", which is a system variable or function.");
    if (m_Library->Constants.contains(name->Name))
        AddWarning(node, "Overriding " + CFastString(name->Name) + ", which is a #Const.");
    if (FindSetting(name->Name) != kNone)
        AddWarning(node, "Overriding " + CFastString(name->Name) + ", which is a #Setting.");
    const SNode* const initial = (*node)[2] ? (*(*node)[2])[1] : nullptr;
    const SScriptType* type = nullptr;
    SValue value;
    if (const SNode* written = (*node)[1]) {
        type = ReadTypeOrVoid(written);
        if (initial) {
            value = Expression(initial);
            if (!value.Type->IsAssignableTo(*type))
                return AddError(node, "Initial value is incompatible with the type of the declaration.");
        }
    } else {
        if (!initial) return AddError(node, "Declaration must specify either a type or an initial value.");
        value = Expression(initial);
        type = value.Type;
    }
    if (type->Kind == EScriptType::ParamArray) return AddError(node, "ParamArrays can not be put in variables.");
    SValue object;
    if (owner) {
        // The object needs a slot of its own, because the new variable goes on using it even if
        // the variable named as owner changes.
        object = WithOwnSlot(Expression(owner));
        if (!CheckOwner(node, *object.Type)) return;
    } else if (node->Integer)
        return AddError(node, "You can not use special modes for local declarations.");
    if (initial) {
        const bool isClass = type->Kind == EScriptType::Class, isRef = (*node)[2]->Kind == Node::AssignRef;
        if (isRef && !isClass)
            return AddError(node,
                            "The declared value has to be directly affected. You should use \"=\" instead of \"<=>\"");
        if (!isRef && isClass)
            AddWarning(node, "The declared value is a class. You should use \"<=>\" instead of \"=\"");
    }
    if (alias && !owner) return AddError(node, "You can not use an alias for local variables.");
    const std::string_view known = alias ? alias->Name : name->Name;
    // With an alias, both names must be free in this block. Inner scopes lie behind outer ones in
    // m_Variables, so a variable at or behind m_ScopeBegin is in the same block, while an outer
    // one may be hidden.
    for (const std::string_view taken : { known, std::string_view(name->Name) })
        if (const SVariable* other = FindVariable(taken); other && other >= m_Variables.data() + m_ScopeBegin)
            return AddError(node,
                            "The variable " + CFastString(taken) + " has already been declared in the same bloc.");
    const EScriptTraitKind kind{ u8(node->Integer) };
    if (kind != EScriptTraitKind::Local && type->Kind == EScriptType::Class)
        return AddError(node, "You cannot declare classes with persitence or network");
    // The copy keeps `declare B = A` from making B share the slot of A.
    value = initial ? WithOwnSlot(std::move(value)) : NewTemporary(type);
    value.Type = type;
    if (!initial) SetDefault(type, value.Slot);
    if (!owner) return AddVariable(name->Name, std::move(value), false);
    const bool isReadOnly =
        kind == EScriptTraitKind::NetRead || (kind == EScriptTraitKind::Metadata && !m_Script.Params.MetadataWritable);
    const u32 trait = u32(m_Script.Traits.size());
    m_Script.Traits.push_back({ CFastString(name->Name), CFastString(known), type, kind, isReadOnly });
    Emit(EOp::DeclareTrait, object.Slot, value.Slot, trait);
    // From here on `object` stands for the variable: its slot holds the object, its type is that
    // of the value, and Trait tells Assign not to compute a value straight into the slot.
    object.Type = type;
    AddVariable(known, std::move(object), isReadOnly);
    m_Variables.back().Trait = trait;
}

// Returns true if scripts may declare the variable of `node` for objects of the type `owner`. Otherwise adds an error.
bool CScriptCompiler::CheckOwner(const SNode* node, const SScriptType& owner)
{
    const CMwClassInfo* const info =
        owner.Kind == EScriptType::Class && owner.ClassId ? GetClassInfoById(owner.ClassId) : nullptr;
    if (!info) {
        AddError(node, owner.Kind != EScriptType::Class ? "Declare requires an object"
                                                        : "Null object does not support attribute declaration.");
        return false;
    }
    constexpr std::pair<u32, const char*> kKinds[] = {
        { 0x01, "attribute declaration" },   { 0x02, "persistent variables" }, { 0x08, "network read variables" },
        { 0x04, "network write variables" }, { 0x10, "metadata variables" },
    };
    const u32 flags = info->GetScriptDeclareFlags();
    // node->Integer is the kind of declaration, 0 to 4, and picks the row. Flag 0x01 is required
    // for every kind; without it the error names row 0. A class with the flags 0x03 accepts kinds
    // 0 and 1, but kind 2 needs 0x08 and is refused.
    const auto& [flag, name] = kKinds[flags & 0x01 ? node->Integer : 0];
    if (flags & 0x01 && flags & flag) return true;
    AddError(node, CFastString("This object does not support ") + name + ".");
    return false;
}

void CScriptCompiler::Assign(const SNode* node)
{
    const SNode *place = (*node)[0], *source = (*node)[1];
    const SVariable* const variable = place->Kind == Node::Identifier ? FindVariable(place->Name) : nullptr;
    // The value may be computed straight into the slot of a plain writable variable, which saves a
    // copy. The slot of a trait holds its object and must not be overwritten.
    const bool isOwn = variable && !variable->IsReadOnly && variable->Trait == kNone;
    const SValue value = Expression(source, isOwn ? variable->Value.Slot : kNone);
    // The target is compiled after the source, so in `A[I] = F()` the index is read after F has
    // run.
    STarget target = Target(place, true, !place->HasEffects);
    if (m_HasErrors) return;
    if (!target.IsWritable) return AddError(node, "Trying to set a read-only value");
    const bool fits = value.Type->IsAssignableTo(*target.Type), isClass = target.Type->Kind == EScriptType::Class;
    const bool isVariable =
        target.Kind == STarget::Variable || target.Kind == STarget::Global || target.Kind == STarget::Trait;
    // With "=", a class variable as the target gets just a warning. With "<=>", the target must be
    // a class and a variable, and anything else is an error.
    if (node->Kind == Node::Assign) {
        if (!fits) return AddError(node, "Trying to set a value with an incompatible type");
        if (isClass && isVariable)
            AddWarning(node, "You can not set class variables. Did you mean to use \"<=>\" instead ?");
    } else {
        if (!fits) AddError(node, "Trying to set a value with an incompatible class type");
        if (!isClass)
            AddError(node, "Dynamic equivalence only applies to objects. Did you mean to use \"=\" instead ?");
        else if (!isVariable)
            AddError(node, "Dynamic equivalence only applies to a local class variable. Did you mean to use \"=\" "
                           "instead ?");
    }
    Store(target, value);
}

void CScriptCompiler::Exec(const SNode* node)
{
    if (m_Script.Params.AccessMask != 0x80) return AddError(node, "Command not allowed");
    // The second text of "exec" is evaluated before the first one.
    SValue second{ TypeOf(EScriptType::Text) };
    // The messages wait until the first text is compiled, so that they appear in the order of the
    // text. If the first parameter is no text, they are dropped.
    const auto messages = CollectMessages([&] {
        if ((*node)[1]) second = Expression((*node)[1]);
    });
    const SValue first = Expression((*node)[0]);
    if (first.Type->Kind != EScriptType::Text)
        return AddError((*node)[0], "The first parameter of 'exec' must be a text");
    Add(messages);
    if (second.Type->Kind != EScriptType::Text) AddError((*node)[1], "The second parameter of 'exec' must be a text");
}

void CScriptCompiler::Assert(const SNode* node)
{
    const SNode* const written = (*node)[0];
    const SValue condition = ExpressionSafeFrom(written, (*node)[1]);
    const EScriptType kind = condition.Type->Kind;
    if (kind != EScriptType::Boolean) AddWarning(written, "Asserted value must be Boolean");
    const SValue message = (*node)[1] ? AsText(Expression((*node)[1])) : SValue{ TypeOf(EScriptType::Text), kThis };
    // An assertion holds if its value is True, a number other than 0, or an object other than Null.
    SValue holds = condition.WithoutOwner();
    // A Boolean or Integer is tested in its own slot. A Real or Class is compared with its default
    // and the result is negated: 2.5 equals 0.0 is False, and Not makes it True. Other kinds get
    // the word 0, so the assertion fails.
    if (kind != EScriptType::Boolean && kind != EScriptType::Integer) {
        holds = NewTemporary(TypeOf(EScriptType::Boolean));
        const SValue none = NewTemporary(condition.Type);
        const bool canHold = kind == EScriptType::Real || kind == EScriptType::Class;
        SetDefault(condition.Type, none.Slot);
        if (canHold) Emit(EOp::Equal, holds.Slot, condition.Slot, none.Slot, condition.Type);
        Emit(canHold ? EOp::Not : EOp::SetWord, holds.Slot, canHold ? holds.Slot : 0);
    }
    Emit(EOp::Assert, 0, holds.Slot, message.Slot);
}

void CScriptCompiler::Return(const SNode* node)
{
    const SScriptType* const type = CurrentFunction().ResultType;
    if (m_Function == 0) {
        if ((*node)[0]) AddError(node, "Invalid return in main() : must return nothing");
        Emit(EOp::End);
    } else if (!(*node)[0]) {
        if (type->Kind != EScriptType::Void)
            AddError(node, "Invalid return : the function is not of type Void, thus awaiting a returned expression");
        Emit(EOp::Return);
    } else {
        const SValue value = Expression((*node)[0]);
        if (!value.Type->IsAssignableTo(*type)) AddError(node, "Return is not matching the function type");
        m_HasReturnWithValue = true;
        Emit(EOp::Return, 0, value.Slot, 0, Fitting(type, kCopyWord, kCopySlot, kCopyPayload));
    }
    // Nothing goes on from a return. kNone tells If and the switches not to emit a jump behind it.
    m_Place = kNone;
}

// Emits a jump that is taken if the condition is false, and returns its index, for SetJump. If a comparison of integers
// or a Not has just computed the condition, that operation becomes the jump.
u32 CScriptCompiler::JumpUnless(SValue condition)
{
    static constexpr std::pair<EOp, EOp> kJumps[] = {
        { EOp::LessInteger, EOp::JumpUnlessLess },
        { EOp::LessEqualInteger, EOp::JumpUnlessLessEqual },
        { EOp::EqualInteger, EOp::JumpUnlessEqual },
        { EOp::NotEqualInteger, EOp::JumpUnlessNotEqual },
        { EOp::LessIntegerBy, EOp::JumpUnlessLessBy },
        { EOp::LessEqualIntegerBy, EOp::JumpUnlessLessEqualBy },
        { EOp::EqualIntegerBy, EOp::JumpUnlessEqualBy },
        { EOp::NotEqualIntegerBy, EOp::JumpUnlessNotEqualBy },
        { EOp::GreaterIntegerBy, EOp::JumpUnlessGreaterBy },
        { EOp::GreaterEqualIntegerBy, EOp::JumpUnlessGreaterEqualBy },
        { EOp::Not, EOp::JumpIf },
    };
    SScriptOperation& last = m_Script.Code.back();
    const auto jump = std::ranges::find(kJumps, last.Code, &std::pair<EOp, EOp>::first);
    // The merged operation no longer stores its result, so the slot must be a temporary. Nor may a
    // jump lead right behind it, as after `A && B < C`, where the ShortAnd lands here: that path
    // would pass the merged jump by.
    if (jump != std::end(kJumps) && condition.OwnsSlot() && last.To == condition.Slot &&
        m_LastJumpDestination != GetNextOperation()) {
        // The operands stay where they are. Only `To` changes its meaning, from the slot of the
        // result to the destination, which is filled in later.
        last.Code = jump->second;
        return GetNextOperation() - 1;
    }
    return Emit(EOp::JumpUnless, 0, condition.Slot);
}

void CScriptCompiler::If(const SNode* node)
{
    SValue condition = Expression((*node)[0]);
    if (condition.Type->Kind != EScriptType::Boolean) AddError(node, "if statement condition has to be boolean");
    // `decided` is the place of the branch itself. The else part starts from there, not from the
    // end of the first body.
    const u32 otherwise = JumpUnless(std::move(condition)), decided = m_Place;
    Body((*node)[1]);
    // If the first body ends in a return or break, control cannot reach its end. Then no jump over
    // the else part is needed, and m_Place stays as the else part leaves it.
    const bool goesOn = m_Place != kNone;
    const u32 end = goesOn ? Emit(EOp::Jump, 0, 0, m_Place) : 0;
    SetJump(otherwise);
    m_Place = decided;
    Body((*node)[2]);
    if (!goesOn) return;
    // The mark lies before the destination of `end`, so it serves the path through the else part;
    // the jump carries its own place.
    EmitPlaceMark();
    SetJump(end);
}

void CScriptCompiler::LeaveLoop(const SNode* node, bool isBreak)
{
    if (m_LoopDepth == 0)
        return AddError(node, CFastString(isBreak ? "break" : "continue") + " instruction outside any loop structure");
    SLoop& loop = m_Loops.back();
    (isBreak ? loop.Breaks : loop.Continues).push_back(Emit(EOp::Jump, 0, 0, m_Place));
    m_Place = kNone;
}

// Ends a loop: makes each "break", and the jump `exit` unless `exit` is kNone, lead to the code after the loop.
void CScriptCompiler::EndLoop(u32 exit, u32 exitPlace)
{
    if (exit != kNone) SetJump(exit);
    // Without an exit, as in `while (True)`, the code behind the loop is reached by a break or not
    // at all.
    m_Place = exit != kNone ? exitPlace : kNone;
    if (!m_Loops.back().Breaks.empty()) {
        EmitPlaceMark();
        SetJumps(m_Loops.back().Breaks);
    }
    // Every loop method adds one entry to m_Loops and must end here, so that break and continue
    // find the enclosing loop again.
    m_Loops.pop_back();
}

void CScriptCompiler::While(const SNode* node)
{
    const SNode* const written = (*node)[0];
    const u32 head = GetNextOperation();
    u32 exit = kNone;
    if (written->Kind == Node::True)
        AddPlace(written);
    else {
        SValue condition = Expression(written);
        if (condition.Type->Kind != EScriptType::Boolean) AddError(node, "while loop condition has to be boolean");
        exit = JumpUnless(std::move(condition));
    }
    const u32 decided = m_Place;
    m_Loops.emplace_back();
    ++m_LoopDepth;
    Body((*node)[1]);
    --m_LoopDepth;
    Emit(EOp::Jump, head);
    // The head is already known, so a continue gets its destination directly; SetJump would lead
    // it to the next operation instead.
    for (const u32 jump : m_Loops.back().Continues) m_Script.Code[jump].To = head;
    EndLoop(exit, decided);
}

// Writes a loop that pauses the script after each pass, so that each run of the script checks the condition and runs
// the body once. After a "continue", the next pass begins without a pause.
void CScriptCompiler::Meanwhile(const SNode* node)
{
    const u32 head = GetNextOperation();
    SValue condition;
    const auto messages = CollectMessages([&] { condition = Expression((*node)[0]); });
    const u32 exit = JumpUnless(std::move(condition)), decided = m_Place;
    m_Loops.emplace_back();
    Body((*node)[1]);
    Add(messages);
    if (condition.Type->Kind != EScriptType::Boolean) AddError(node, "meanwhile loop condition has to be boolean");
    Emit(EOp::Pause, head);
    for (const u32 jump : m_Loops.back().Continues) m_Script.Code[jump].To = head;
    EndLoop(exit, decided);
}

// Writes a loop that runs the body for each number from the one in the slot `range` to the one in the next slot, both
// included.
template <class F, class G> void CScriptCompiler::EmitCountingLoop(u32 range, F&& body, G&& next)
{
    EmitPlaceMark();
    // ForBegin is also the exit of the loop, taken at once if the range is empty, such as 0 to -1
    // for an array without items. `head` is the first operation of the body, which must emit at
    // least one.
    const u32 begin = Emit(EOp::ForBegin, 0, range), head = GetNextOperation();
    m_Loops.emplace_back();
    ++m_LoopDepth;
    body();
    --m_LoopDepth;
    SLoop& loop = m_Loops.back();
    // A continue leads to the end of the pass, so that `next` and ForNext still run for it.
    if (!loop.Continues.empty()) {
        EmitPlaceMark();
        SetJumps(loop.Continues);
    }
    next();
    // In a For, the head is the Step of Body, which the first statement may have turned into an
    // Enter. In a ForEach, the head reads an item or a count, so ForNext is used.
    Emit(m_Script.Code[head].Code == EOp::Enter ? EOp::ForNextEnter : EOp::ForNext, head, range,
         m_Place == kNone ? 0 : m_Place);
    EndLoop(begin, 0);
}

void CScriptCompiler::For(const SNode* node)
{
    const SScriptType* const integer = TypeOf(EScriptType::Integer);
    const SNode *first = (*node)[1], *last = (*node)[2];
    const SValue range = NewLoopRange();
    const auto isInteger = [&](const SNode* written, u32 slot) {
        // Both ends are evaluated once, before the loop. Each is computed into its slot of the
        // range, and moved there if Expression has put it elsewhere.
        const SValue value = Expression(written, slot);
        MoveTo(integer, slot, value);
        return value.Type == integer;
    };
    const bool canBegin = isInteger(first, range.Slot), canEnd = isInteger(last, range.Slot + 1);
    if (!canBegin) AddError(first, "for loop begin has to be integer");
    if (!canEnd) AddError(last, "for loop end has to be integer");
    const auto body = [&] { Body((*node)[3], { { (*node)[0], integer, range.Slot } }); };
    EmitCountingLoop(range.Slot, body, [] {});
}

void CScriptCompiler::ForEach(const SNode* node)
{
    const SNode *written = (*node)[1], *key = (*node)[3];
    const SScriptType* const integer = TypeOf(EScriptType::Integer);
    const SValue array = WithOwnSlot(Expression(written)); // a copy, because the loop may change the variable
    const bool isScripts = array.Type->Kind == EScriptType::Array;
    if (!isScripts && array.Type->Kind != EScriptType::ParamArray)
        return AddError(written, "foreach loop requires an array");
    const SScriptType* const type = ElementOf(array.Type);
    if (!type) return AddError(written, "Unable to loop on this kind of param array ");
    const bool isList = !isScripts || array.Type->IsList();
    const SScriptType* const keyType = isList ? integer : array.Type->Key;
    const SValue range = NewLoopRange(), value = NewTemporary(type),
                 count = isScripts ? SValue{} : NewTemporary(integer);
    // In a list the key of an item is its position, so `key` can name the running number.
    // Otherwise the key needs a slot of its own, which KeyAt fills in each pass.
    const SValue keyValue = key && !isList ? NewTemporary(keyType) : range.WithoutOwner();
    Emit(EOp::SetWord, range.Slot, 0);
    Emit(isScripts ? EOp::Count : EOp::CountList, range.Slot + 1, array.Slot);
    // The range goes from 0 to the count minus 1. Three items give 0 to 2; no items give 0 to -1,
    // and ForBegin then skips the body.
    Emit(EOp::AddIntegerBy, range.Slot + 1, range.Slot + 1, u32(-1));
    const u32 begin = GetNextOperation();
    const auto body = [&] {
        if (isScripts)
            Emit(Fitting(type, EOp::GetItem, EOp::GetItemVector, EOp::GetItemHeld), value.Slot, array.Slot, range.Slot);
        else {
            // The count is taken again in each pass, and CheckListCount receives it at the end of
            // the pass.
            Emit(EOp::CountList, count.Slot, array.Slot);
            Emit(type->Kind == EScriptType::Class ? EOp::GetItemPath : EOp::GetListItem, value.Slot, array.Slot,
                 range.Slot, integer);
        }
        if (keyValue.OwnsSlot()) Emit(EOp::KeyAt, keyValue.Slot, array.Slot, range.Slot);
        const SDeclared variable{ (*node)[0], type, value.Slot };
        if (key)
            Body((*node)[2], { variable, { key, keyType, keyValue.Slot } });
        else
            Body((*node)[2], { variable });
    };
    EmitCountingLoop(range.Slot, body, [&] {
        // `begin` and the index of the CheckListCount record where the loop starts and ends in the
        // code. A continue reaches this operation too.
        if (!isScripts)
            m_Script.EngineListLoops.push_back(
                { begin, Emit(EOp::CheckListCount, range.Slot, array.Slot, count.Slot) });
    });
}

void CScriptCompiler::Switch(const SNode* node)
{
    const SNode& cases = *(*node)[1];
    const SValue value = ExpressionSafeFrom((*node)[0], &cases);
    const SValue isIt = NewTemporary(TypeOf(EScriptType::Boolean));
    std::vector<u32> ends;
    for (const SNode* one : cases.Items) {
        {
            const SValue other = Expression((*one)[0]);
            if (!other.Type->IsAssignableTo(*value.Type)) AddError((*one)[0], "switch case value has a different type");
            Emit(EOp::Equal, isIt.Slot, value.Slot, other.Slot, value.Type);
        }
        // The cases are tested in turn. The first match runs its body and jumps to the end, so
        // control does not fall into the next case.
        const u32 next = Emit(EOp::JumpUnless, 0, isIt.Slot), decided = m_Place;
        Body((*one)[1]);
        if (m_Place != kNone) ends.push_back(Emit(EOp::Jump, 0, 0, m_Place));
        SetJump(next);
        // The next test is reached from the failed one, not from the end of this body, so
        // compilation goes on from that place.
        m_Place = decided;
    }
    Body((*node)[2]);
    if (!ends.empty()) EmitPlaceMark();
    SetJumps(ends);
}

void CScriptCompiler::SwitchType(const SNode* node)
{
    const SNode* const alias = (*node)[3];
    // The alias names this slot, and the bodies may change the variable that the value came from,
    // so the value needs its own slot.
    const SValue value = WithOwnSlot(Expression((*node)[0]));
    if (value.Type->Kind != EScriptType::Class) AddError(node, "switchtype requires a Class object");
    const auto body = [&](const SNode* list, const SScriptType* type) {
        if (alias)
            Body(list, { { alias, type, value.Slot } });
        else
            Body(list);
    };
    const SValue isIt = NewTemporary(TypeOf(EScriptType::Boolean));
    std::vector<u32> ends;
    // One place serves all cases, because a class test compiles no expression that could move it.
    const u32 decided = m_Place;
    for (const SNode* one : (*node)[1]->Items) {
        const u32 classId = (*one)[0]->Class->ClassId;
        Emit(EOp::IsOfClass, isIt.Slot, value.Slot, classId);
        const u32 next = Emit(EOp::JumpUnless, 0, isIt.Slot);
        body((*one)[1], m_Script.Types.Class(classId));
        if (m_Place != kNone) ends.push_back(Emit(EOp::Jump, 0, 0, m_Place));
        SetJump(next);
        m_Place = decided;
    }
    body((*node)[2], value.Type);
    if (!ends.empty()) EmitPlaceMark();
    SetJumps(ends);
}

void CScriptCompiler::Sleep(const SNode* node)
{
    const SValue duration = Expression((*node)[0]);
    if (!m_Script.Params.AllowSuspension) AddError(node, "'sleep' and 'wait' are not allowed in this script.");
    if (duration.Type->Kind != EScriptType::Integer) AddError(node, "sleep duration has to be integer");
    const SValue alarm = NewTemporary(TypeOf(EScriptType::Integer));
    Emit(EOp::SetAlarm, alarm.Slot, duration.Slot);
    // If the Pause is operation 10, it resumes at 11, where JumpIfDue leaves for 13 once the time
    // has come; otherwise the Jump at 12 leads back to 10. The Pause comes before the test, so
    // even a sleep of 0 pauses once.
    const u32 pause = Emit(EOp::Pause, GetNextOperation() + 1);
    Emit(EOp::JumpIfDue, GetNextOperation() + 2, alarm.Slot);
    Emit(EOp::Jump, pause);
}

void CScriptCompiler::Wait(const SNode* node)
{
    const SNode *awaited = (*node)[0], *limit = (*node)[1];
    // The time limit is evaluated only once, before the loop that tests the condition.
    const SScriptType *const integer = TypeOf(EScriptType::Integer), *timeType = integer;
    const SValue alarm = NewTemporary(integer);
    // The limit is compiled first, but its messages are added after those of the condition, in the
    // order of the text.
    const auto messages = CollectMessages([&] {
        if (!limit) return;
        const SValue time = Expression(limit);
        timeType = time.Type;
        Emit(EOp::SetAlarm, alarm.Slot, time.Slot);
    });
    const u32 head = GetNextOperation();
    const SValue condition = Expression(awaited);
    if (!m_Script.Params.AllowSuspension) AddError(node, "'sleep' and 'wait' are not allowed in this script.");
    if (condition.Type->Kind != EScriptType::Boolean) AddError(awaited, "wait condition has to be Boolean");
    Add(messages);
    if (timeType != integer) AddError(limit, "wait timeout has to be Integer");
    // The test comes before the Pause, so a condition that already holds does not interrupt the
    // script.
    const u32 isMet = Emit(EOp::JumpIf, 0, condition.Slot);
    const u32 isLate = limit ? Emit(EOp::JumpIfDue, 0, alarm.Slot) : isMet;
    Emit(EOp::Pause, head);
    SetJump(isMet);
    SetJump(isLate);
}
