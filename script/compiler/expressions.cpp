/*
 * Turns expression nodes of the syntax tree into operations appended to m_Script.Code, in the
 * order in which the script evaluates them. Expression is the way in: it passes a node to
 * ExpressionByKind, which calls the method for that kind, and these call Expression again for
 * their operands. The result is an SValue, a type and a slot that it may or may not own. A caller
 * can ask for a slot with `into`, but some kinds ignore it. After a type error compilation goes
 * on, so that later errors are reported too.
 */
#include "script/compiler/compiler.h"

#include "core/class_registry.h"

#include <algorithm>
#include <cmath>

using Node = EScriptNode;
using Type = EScriptType;

CScriptCompiler::SValue CScriptCompiler::Expression(const SNode* node, u32 into)
{
    AddPlace(node);
    ++m_NestingLevel;
    SValue value = ExpressionByKind(node, into);
    --m_NestingLevel;
    // When a script runs, a statement counts as one instruction, however long it is. So the operations of a statement
    // also count as work if there are more than `kUsual`.
    constexpr u32 kUsual = 256;
    // The test runs after each nested expression, so a long one is charged in pieces. With 300
    // operations since m_UncountedWorkBegin, a CountWork of 300 is emitted and the count restarts
    // behind it. The CountWork is then the last operation, so TakeNumber and JumpUnless find
    // nothing to merge.
    if (const u32 length = GetNextOperation() - m_UncountedWorkBegin; length > kUsual) {
        Emit(EOp::CountWork, 0, length);
        m_UncountedWorkBegin = GetNextOperation();
    }
    return value;
}

CScriptCompiler::SValue CScriptCompiler::ExpressionByKind(const SNode* node, u32 into)
{
    switch (node->Kind) {
    case Node::True:
        return Word(Type::Boolean, 1, into);
    case Node::False:
        return Word(Type::Boolean, 0, into);
    case Node::Integer:
        return Word(Type::Integer, u32(node->Integer), into);
    case Node::Real: {
        SValue real = Word(Type::Real, u32(node->Integer), into);
        if (!std::isfinite(node->Real)) Emit(EOp::CheckReals, real.Slot, 0, 0, 1);
        return real;
    }
    case Node::NullId:
        return Word(Type::Ident, CMwId::kUnassigned, into);
    case Node::Text:
        return Constant(TypeOf(Type::Text), new SScriptText(*node->Text), into);
    case Node::This:
        return Constant(m_Script.Types.Class(m_Script.Params.ContextClassId), new SScriptPath({}), into);
    case Node::Null: {
        // Class id 0 is the type of Null. Cast lets it become another class without a message, and
        // SetDefault makes the value by dropping the slot.
        SValue null = NewTemporary(m_Script.Types.Class(0), into);
        SetDefault(null.Type, null.Slot);
        return null;
    }
    case Node::EnumValue:
        return EnumValue(node, into);
    case Node::Vec2:
    case Node::Vec3:
        return Vector(node, into);
    case Node::Array:
        return Array(node);
    case Node::Identifier:
        return Identifier(node, into);
    case Node::Member:
        return Member(node, into);
    case Node::Index:
        return Item(node, into);
    case Node::Add:
    case Node::Sub:
    case Node::Mul:
    case Node::Div:
    case Node::Mod:
        return Arithmetic(node, into);
    case Node::Negate:
        return UnaryMinus(node, into);
    case Node::And:
    case Node::Or:
        return Logic(node);
    case Node::Not: {
        const SValue value = Expression((*node)[0]);
        if (value.Type->Kind != Type::Boolean) AddError((*node)[0], "Boolean operation requires a boolean.");
        return Binary(EOp::Not, Type::Boolean, value, {}, into);
    }
    case Node::Concat:
        return Concatenation(node, into);
    case Node::Cast:
        return Cast(node);
    case Node::Is:
        return Is(node, into);
    case Node::ArrayCount:
    case Node::ArrayExists:
    case Node::ArrayExistsKey:
    case Node::ArrayKeyOf:
        return ReadArray(node, into);
    case Node::ArrayAdd:
    case Node::ArrayRemove:
    case Node::ArrayRemoveKey:
    case Node::ArrayClear:
        return ChangeArray(node, into);
    case Node::ArraySort:
    case Node::ArraySortKey:
        return SortArray(node);
    case Node::Lower:
    case Node::LowerEqual:
    case Node::Equal:
    case Node::Greater:
    case Node::GreaterEqual:
    case Node::NotEqual:
        return Comparison(node, into);
    case Node::Call:
        return Call(node, into);
    default:
        break; // the name of a type, as a value, stands for the type's default value
    }
    const SScriptType* const type = ReadTypeOrVoid(node);
    if (type->Kind == Type::Void || type->Kind == Type::Enum) {
        AddError(node, type->Kind == Type::Void ? "Void is not a valid variable type."
                                                : "You can not create an Enum from a type.");
        return None();
    }
    SValue value = NewTemporary(type, into);
    SetDefault(type, value.Slot);
    return value;
}

// Emits the operation that puts the default of `type` into `slot`. Dropping the slot of a Class
// makes it Null, while an array needs a NewArray with its own type. The word 0 of the last case is
// False, 0, 0.0 or the first value of an enum, because EnumValue stores an index.
void CScriptCompiler::SetDefault(const SScriptType* type, u32 slot)
{
    switch (type->Kind) {
    case Type::Text:
    case Type::Class:
    case Type::ParamArray:
        Emit(EOp::Drop, slot);
        break;
    case Type::Array:
        Emit(EOp::NewArray, slot, 0, 0, type);
        break;
    case Type::Vec2:
    case Type::Vec3:
    case Type::Int3:
        Emit(EOp::SetZero, slot);
        break;
    case Type::Ident:
        Emit(EOp::SetWord, slot, CMwId::kUnassigned);
        break;
    default:
        Emit(EOp::SetWord, slot, 0);
        break;
    }
}

// Returns the value in a temporary that the caller owns, with a copy only if the slot belongs to
// something else, such as a variable. ForEach and Declare need this, because their value must
// outlast a change of that variable.
CScriptCompiler::SValue CScriptCompiler::WithOwnSlot(SValue value)
{
    if (value.OwnsSlot()) return value;
    SValue copy = NewTemporary(value.Type);
    MoveTo(value.Type, copy.Slot, value);
    return copy;
}

// Compiles `node` so that its value survives the evaluation of `next`, which may be null. In `A +
// F()`, where F changes A, the addition would otherwise read the variable's slot after the call.
// The copy is left out if `next` has no effects.
CScriptCompiler::SValue CScriptCompiler::ExpressionSafeFrom(const SNode* node, const SNode* next)
{
    SValue value = Expression(node);
    return next && next->HasEffects ? WithOwnSlot(std::move(value)) : std::move(value);
}

CScriptCompiler::SValue CScriptCompiler::Word(Type kind, u32 word, u32 into)
{
    SValue value = NewTemporary(TypeOf(kind), into);
    Emit(EOp::SetWord, value.Slot, word);
    return value;
}

SScriptPayload* CScriptCompiler::Keep(SScriptPayload* payload)
{
    Retain(payload);
    return m_Script.Constants.emplace_back(payload);
}

CScriptCompiler::SValue CScriptCompiler::Constant(const SScriptType* type, SScriptPayload* payload, u32 into)
{
    Keep(payload);
    SValue value = NewTemporary(type, into);
    Emit(EOp::Constant, value.Slot, u32(m_Script.Constants.size() - 1));
    return value;
}

// Takes back the SetWord that has just loaded `value` and hands out its number, so that the caller
// can put it into the next operation. On success `value` has no slot any more, and the caller must
// use the number or load it again with Word. On failure nothing changes.
bool CScriptCompiler::TakeNumber(SValue& value, u32* number)
{
    const SScriptOperation& last = m_Script.Code.back();
    // The slot must be a temporary, since a variable needs its word stored. A jump destination
    // right behind the SetWord also forbids the removal: a jump to operation 20 would skip the one
    // emitted at 19 in its place.
    if (last.Code != EOp::SetWord || !value.OwnsSlot() || last.To != value.Slot ||
        m_LastJumpDestination == GetNextOperation())
        return false;
    *number = last.A;
    m_Script.Code.pop_back();
    m_Script.CodePlaces.pop_back();
    value.Owner.reset();
    return true;
}

// Emits one operation with its result in a temporary or in `into`. `b.Slot` may also carry a plain
// number or a class id. With `into`, the result can go to an operand's own slot: `A = A + 1`
// becomes an AddIntegerBy that reads and writes the slot of A.
CScriptCompiler::SValue CScriptCompiler::Binary(EOp code, Type type, const SValue& a, const SValue& b, u32 into,
                                                u32 detail)
{
    SValue to = NewTemporary(TypeOf(type), into);
    Emit(code, to.Slot, a.Slot, b.Slot, detail);
    return to;
}

CScriptCompiler::SValue CScriptCompiler::ToReal(SValue value)
{
    return value.Type->Kind == Type::Integer ? Binary(EOp::ToReal, Type::Real, value, {}, kNone) : std::move(value);
}

// An enum value is stored as its position in the list of names, so the third name is the word 2.
// Without a class in the text, the enum is looked up in ContextClass(); if that is null, the name
// counts as unknown.
CScriptCompiler::SValue CScriptCompiler::EnumValue(const SNode* node, u32 into)
{
    const CMwClassInfo* const info = (*node)[0] ? (*node)[0]->Class : ContextClass();
    const CFastString name((*node)[1]->Name), value((*node)[2]->Name);
    if (const SMwEnum* found = info ? info->FindEnum(name) : nullptr) {
        const auto at =
            std::ranges::find(found->Values, value, [](const char* text) { return std::string_view(text); });
        if (at != found->Values.end()) {
            SValue index = NewTemporary(m_Script.Types.Get({ .Kind = Type::Enum, .Enum = found }), into);
            Emit(EOp::SetWord, index.Slot, u32(at - found->Values.begin()));
            return index;
        }
    }
    AddError(node, CFastString("Unknown enum ") + (info ? ScriptName(*info) : "") + "::" + name + "::" + value);
    return None();
}

CScriptCompiler::SValue CScriptCompiler::Vector(const SNode* node, u32 into)
{
    const bool isFlat = node->Kind == Node::Vec2;
    const SNode *x = (*node)[0], *y = (*node)[1], *z = (*node)[2];
    const u32 count = isFlat ? 2 : 3;
    SValue parts[3];
    // `x` must survive both later components, so it is guarded against whichever of them has
    // effects. For a Vec2 `z` is null, which ExpressionSafeFrom accepts.
    parts[0] = ExpressionSafeFrom(x, y->HasEffects ? y : z);
    parts[1] = ExpressionSafeFrom(y, z);
    if (z) parts[2] = Expression(z);
    const auto areAll = [&](Type kind) {
        return std::all_of(parts, parts + count, [&](const SValue& part) { return part.Type->Kind == kind; });
    };
    // Integers are not converted here, unlike in Arithmetic. <1, 2, 3> is an Int3, <1., 2., 3.> is
    // a Vec3, and a mix such as <1, 2., 3> is an error. A Vec2 takes Reals only.
    if (isFlat) {
        if (parts[0].Type->Kind != Type::Real) AddError(x, "The first component of a Vec2 must be a Real number ");
        if (parts[1].Type->Kind != Type::Real) AddError(y, "The second component of a Vec2 must be a Real number");
    } else if (!areAll(Type::Real) && !areAll(Type::Integer))
        AddError(x, "Incorrect vector component types. Must be Real or Integer.");
    SValue vector = NewTemporary(TypeOf(isFlat ? Type::Vec2 : areAll(Type::Real) ? Type::Vec3 : Type::Int3), into);
    for (u32 i = 0; i < count; ++i) Emit(EOp::SetComponent, vector.Slot, parts[i].Slot, i);
    return vector;
}

// The compiled code computes the items of an array from the last to the first. Errors are still reported in the order
// of the text.
CScriptCompiler::SValue CScriptCompiler::Array(const SNode* node)
{
    struct SItem {
        const SScriptType *Value, *Key;
        std::vector<SScriptCompilationMessage> ValueMessages, KeyMessages;
    };
    const std::vector<SNode*>& written = (*node)[0]->Items;
    // The first item decides for the whole array. So the parser must supply at least one item, and
    // either all items with a key or none.
    const bool hasKeys = written[0]->Kind == Node::KeyValue;
    // The type follows from the items, which are not compiled yet. So the array starts as Text,
    // and both this value and its NewArray get their final type at the end.
    SValue array = NewTemporary(TypeOf(Type::Text));
    const u32 create = Emit(EOp::NewArray, array.Slot);
    std::vector<SItem> items(written.size());
    for (size_t i = written.size(); i-- > 0;) {
        SItem& item = items[i];
        SValue value, key{ TypeOf(Type::Void) };
        // Within an item the value is evaluated before its key, but the messages of the key are
        // added first. In a list the key keeps the type Void.
        item.ValueMessages = CollectMessages([&] { value = Expression(hasKeys ? (*written[i])[1] : written[i]); });
        if (hasKeys) item.KeyMessages = CollectMessages([&] { key = Expression((*written[i])[0]); });
        item.Value = value.Type;
        item.Key = key.Type;
        Emit(EOp::Append, array.Slot, value.Slot, key.Slot);
    }
    // [1, 2, 3] has been appended as 3, 2, 1 and is turned round here.
    if (items.size() > 1) Emit(EOp::Reverse, array.Slot);
    for (const SItem& item : items) {
        Add(item.KeyMessages);
        Add(item.ValueMessages);
        // Types are compared by address, which relies on m_Script.Types giving out one object per
        // type. The first item that differs ends the check, so the messages of the items after it
        // are dropped.
        const bool fits = item.Value == items[0].Value;
        if (fits && item.Key == items[0].Key) continue;
        AddError(node, CFastString("Every ") + (fits ? "key" : "value") + " of an array has to be of same type");
        return None();
    }
    const SScriptType* const type = m_Script.Types.Array(items[0].Value, items[0].Key);
    // The parser limits how deeply a text nests. Arrays can still nest more deeply, if each variable holds the one
    // before it. So their types are limited here.
    if (type->ArrayTypeCount > CScriptParseTree::kMaxDepth) {
        AddError(node, "memory exhausted");
        return None();
    }
    // `create` is an index rather than a pointer, because Code has grown since then and may have
    // moved.
    m_Script.Code[create].Detail = u16(TypeIndex(type));
    array.Type = type;
    return array;
}

namespace {

// Holds one accepted pair of types for an operator. A pair without a row is an error, such as a
// Vec3 divided by a Real. Detail is the number of components for vectors and 0 otherwise.
struct SArithmetic {
    Node Operator;
    Type Left, Right;
    EScriptOperation Code;
    Type Result;
    u32 Detail = 0;
};
using EOp = EScriptOperation;
// Before this table is used, a vector moves to the left of its factor, and integers beside reals become reals, except
// for Mod.
constexpr SArithmetic kArithmetic[] = {
    { Node::Add, Type::Integer, Type::Integer, EOp::AddInteger, Type::Integer },
    { Node::Add, Type::Real, Type::Real, EOp::AddReal, Type::Real },
    { Node::Add, Type::Vec2, Type::Vec2, EOp::AddReals, Type::Vec2, 2 },
    { Node::Add, Type::Vec3, Type::Vec3, EOp::AddReals, Type::Vec3, 3 },
    { Node::Add, Type::Int3, Type::Int3, EOp::AddIntegers, Type::Int3, 3 },
    { Node::Sub, Type::Integer, Type::Integer, EOp::SubInteger, Type::Integer },
    { Node::Sub, Type::Real, Type::Real, EOp::SubReal, Type::Real },
    { Node::Sub, Type::Vec2, Type::Vec2, EOp::SubReals, Type::Vec2, 2 },
    { Node::Sub, Type::Vec3, Type::Vec3, EOp::SubReals, Type::Vec3, 3 },
    { Node::Sub, Type::Int3, Type::Int3, EOp::SubIntegers, Type::Int3, 3 },
    { Node::Mul, Type::Integer, Type::Integer, EOp::MulInteger, Type::Integer },
    { Node::Mul, Type::Real, Type::Real, EOp::MulReal, Type::Real },
    { Node::Mul, Type::Vec2, Type::Real, EOp::ScaleReals, Type::Vec2, 2 },
    { Node::Mul, Type::Vec3, Type::Real, EOp::ScaleReals, Type::Vec3, 3 },
    { Node::Mul, Type::Int3, Type::Integer, EOp::ScaleIntegers, Type::Int3, 3 },
    { Node::Div, Type::Integer, Type::Integer, EOp::DivInteger, Type::Integer },
    { Node::Div, Type::Real, Type::Real, EOp::DivReal, Type::Real },
    { Node::Mod, Type::Integer, Type::Integer, EOp::ModInteger, Type::Integer },
};

} // namespace

CScriptCompiler::SValue CScriptCompiler::Arithmetic(const SNode* node, u32 into)
{
    const Node sign = node->Kind;
    SValue a = ExpressionSafeFrom((*node)[0], (*node)[1]), b = Expression((*node)[1]);
    const auto is = [](const SValue& value, Type kind) { return value.Type->Kind == kind; };
    u32 number;
    // A number on the right goes into the operation itself: `A - 5` becomes AddIntegerBy with -5,
    // which is 4294967291 as a u32. In `5 + A` the number is on the left, so it stays in a slot.
    if (is(a, Type::Integer) && is(b, Type::Integer) && TakeNumber(b, &number)) {
        // The operations whose names end with "By" take the number itself in place of a slot.
        const bool canDivide = number + 1 > 1; // not 0 or -1, which DivIntegerBy and ModIntegerBy cannot handle
        if (sign == Node::Add) return Binary(EOp::AddIntegerBy, Type::Integer, a, { .Slot = number }, into);
        if (sign == Node::Sub) return Binary(EOp::AddIntegerBy, Type::Integer, a, { .Slot = -number }, into);
        if (sign == Node::Mul) return Binary(EOp::MulIntegerBy, Type::Integer, a, { .Slot = number }, into);
        // The sign is Div or Mod here. 7 gives 8 > 1 and passes; 0 gives 1, and -1 wraps round to
        // 0, so both fail. Their number is then loaded again, because TakeNumber has removed its
        // SetWord.
        if (canDivide)
            return Binary(sign == Node::Div ? EOp::DivIntegerBy : EOp::ModIntegerBy, Type::Integer, a,
                          { .Slot = number }, into);
        b = Word(Type::Integer, number, kNone);
    }
    // Both operands are already evaluated, so the exchange leaves the order of evaluation alone.
    // It makes 2.0 * V match the rows that have the vector on the left.
    if (sign == Node::Mul && b.Type->IsVector() && !a.Type->IsVector()) std::swap(a, b);
    if (sign == Node::Mul && is(a, Type::Int3) && is(b, Type::Real))
        a = Binary(EOp::ToReals, Type::Vec3, a, {}, kNone, 3);
    const bool isScaled = sign == Node::Mul && (is(a, Type::Vec2) || is(a, Type::Vec3));
    // For 2.5 + 1, or a Vec3 times 2, this line converts the right operand; for 1 + 2.5 the next
    // line converts the left one. Mod is left out, so 5 % 2.0 finds no row and is an error.
    if (sign != Node::Mod && (is(a, Type::Real) || isScaled)) b = ToReal(std::move(b));
    if (sign != Node::Mod && is(b, Type::Real)) a = ToReal(std::move(a));
    for (const SArithmetic& row : kArithmetic)
        if (row.Operator == sign && is(a, row.Left) && is(b, row.Right))
            return Binary(row.Code, row.Result, a, b, into, row.Detail);
    if (sign == Node::Mod)
        AddError((*node)[0], "Types are not compatible with modulo");
    else
        AddError(node, CFastString(sign == Node::Add   ? "Addition"
                                   : sign == Node::Sub ? "Substraction"
                                   : sign == Node::Mul ? "Multiplication"
                                                       : "Division") +
                           " of incompatible types");
    return None();
}

CScriptCompiler::SValue CScriptCompiler::UnaryMinus(const SNode* node, u32 into)
{
    const SValue value = Expression((*node)[0]);
    switch (value.Type->Kind) {
    case Type::Integer:
        return Binary(EOp::NegateInteger, Type::Integer, value, {}, into);
    case Type::Real:
        return Binary(EOp::NegateReal, Type::Real, value, {}, into);
    case Type::Vec2:
    case Type::Vec3: {
        // A vector is negated by scaling it with -1. The last argument is its number of
        // components. An Int3 is not accepted.
        const SValue minusOne = Word(Type::Real, std::bit_cast<u32>(-1.0f), kNone);
        return Binary(EOp::ScaleReals, value.Type->Kind, value, minusOne, into, value.Type->Kind == Type::Vec2 ? 2 : 3);
    }
    default:
        AddError((*node)[0], "Type is not compatible with negation (unary minus)");
        return None();
    }
}

CScriptCompiler::SValue CScriptCompiler::Logic(const SNode* node)
{
    SValue result = NewTemporary(TypeOf(Type::Boolean));
    const auto compute = [&](const SNode* written) {
        const SValue value = Expression(written, result.Slot);
        // Both operands must end up in the one slot that ShortAnd or ShortOr tests. Expression may
        // have ignored the wanted slot, as it does for a nested And or Or, and the value is then
        // moved.
        MoveTo(result.Type, result.Slot, value);
        return value.Type->Kind;
    };
    const Type a = compute((*node)[0]);
    const u32 end = Emit(node->Kind == Node::And ? EOp::ShortAnd : EOp::ShortOr, 0, result.Slot, m_Place);
    // If the first operand decides the result, the script skips the operations of the second one, with any CountWork
    // among them. So the operations of the two operands are counted separately.
    const u32 before = GetNextOperation() - std::exchange(m_UncountedWorkBegin, GetNextOperation());
    const Type b = compute((*node)[1]);
    // If the first operand left 100 uncounted operations, the beginning moves back by 100, so that
    // they are counted with what follows.
    m_UncountedWorkBegin -= before;
    // The order matters: the short jump carries its own place and leads behind the mark, which
    // serves the path through the second operand.
    EmitPlaceMark();
    SetJump(end);
    if (a != Type::Boolean) AddError((*node)[0], "Boolean operation requires a boolean.");
    if (b != Type::Boolean) AddError((*node)[1], "Boolean operation requires a boolean.");
    return result;
}

CScriptCompiler::SValue CScriptCompiler::Comparison(const SNode* node, u32 into)
{
    // `a > b` is computed as `b < a`, and `!=` as an equality followed by Not, except that
    // integers have their own NotEqual. Numbers is for a literal on the right, which cannot change
    // sides, so > and >= have operations of their own there.
    struct SSign {
        Node Kind;
        const char* Text;
        EOp Integers, Numbers, Reals, Texts;
        bool IsSwapped = false, IsNegated = false;
    };
    static constexpr SSign kSigns[] = {
        { Node::Lower, "<", EOp::LessInteger, EOp::LessIntegerBy, EOp::LessReal, EOp::LessText },
        { Node::LowerEqual, "<=", EOp::LessEqualInteger, EOp::LessEqualIntegerBy, EOp::LessEqualReal,
          EOp::LessEqualText },
        { Node::Greater, ">", EOp::LessInteger, EOp::GreaterIntegerBy, EOp::LessReal, EOp::LessText, true },
        { Node::GreaterEqual, ">=", EOp::LessEqualInteger, EOp::GreaterEqualIntegerBy, EOp::LessEqualReal,
          EOp::LessEqualText, true },
        { Node::Equal, "==", EOp::EqualInteger, EOp::EqualIntegerBy, EOp::EqualReal, EOp::Equal },
        { Node::NotEqual, "!=", EOp::NotEqualInteger, EOp::NotEqualIntegerBy, EOp::EqualReal, EOp::Equal, false, true },
    };
    const SSign& sign = *std::ranges::find(kSigns, node->Kind, &SSign::Kind);
    SValue a = ExpressionSafeFrom((*node)[0], (*node)[1]), b = Expression((*node)[1]);
    const auto are = [&](Type kind) { return a.Type->Kind == kind && b.Type->Kind == kind; };
    const auto compare = [&](EOp code, u32 detail = 0) {
        SValue is = Binary(code, Type::Boolean, sign.IsSwapped ? b : a, sign.IsSwapped ? a : b, into, detail);
        // JumpUnless can only turn the Not into a jump if the Not is the last operation. So the operands are freed
        // before it, because freeing may add an operation.
        b = {};
        a = {};
        if (sign.IsNegated && code != sign.Integers) Emit(EOp::Not, is.Slot, is.Slot);
        return is;
    };
    u32 number;
    // TakeNumber comes last in the condition, since it removes an operation as soon as it
    // succeeds. `A > 5` becomes GreaterIntegerBy with the number 5.
    if (are(Type::Integer) && TakeNumber(b, &number))
        return Binary(sign.Numbers, Type::Boolean, a, { .Slot = number }, into);
    if (are(Type::Integer)) return compare(sign.Integers);
    if (a.Type->Kind == Type::Real) b = ToReal(std::move(b));
    if (b.Type->Kind == Type::Real) a = ToReal(std::move(a));
    if (are(Type::Real)) return compare(sign.Reals);
    if (are(Type::Text)) return compare(sign.Texts, TypeIndex(a.Type));
    // EqualReal marks the rows of == and !=. The kinds below have no order, so a sign such as <
    // leads to the error.
    if (sign.Reals == EOp::EqualReal) {
        if (are(Type::Enum) || are(Type::Boolean) || are(Type::Ident)) return compare(sign.Integers);
        if (are(Type::Vec2) || are(Type::Vec3) || are(Type::Int3) || are(Type::Class))
            return compare(EOp::Equal, TypeIndex(a.Type));
    }
    AddError(node, CFastString("Comparison '") + sign.Text + "' of incompatible types");
    // The type is Boolean despite the error, so an `if` or a Not around the comparison adds no
    // second message.
    return { TypeOf(Type::Boolean) };
}

CScriptCompiler::SValue CScriptCompiler::AsText(SValue value)
{
    if (value.Type->Kind == Type::Text) return value;
    SValue text = NewTemporary(TypeOf(Type::Text));
    Emit(EOp::ToText, text.Slot, value.Slot, 0, value.Type);
    return text;
}

CScriptCompiler::SValue CScriptCompiler::Concatenation(const SNode* node, u32 into)
{
    SValue a = ExpressionSafeFrom((*node)[0], (*node)[1]), b = Expression((*node)[1]);
    a = AsText(std::move(a));
    b = AsText(std::move(b));
    return Binary(EOp::Concat, Type::Text, a, b, into);
}

// A cast emits no operation of its own; it changes the type that the compiler gives to the value,
// which stays in its slot. A conversion to a derived class gets no message, one to the same class
// or a parent gets a warning, and one between unrelated classes is an error.
CScriptCompiler::SValue CScriptCompiler::Cast(const SNode* node)
{
    const u32 classId = (*node)[0]->Class->ClassId;
    SValue value = Expression((*node)[1]);
    const u32 former = value.Type->ClassId;
    if (value.Type->Kind != Type::Class)
        AddError((*node)[1], "Cannot convert something that's not a class");
    else if (former == 0)
        ;
    else if (former == classId)
        AddWarning(node, "Useless conversion (source & destination types are the same)");
    else if (IsClassIdKindOf(former, classId))
        AddWarning(node, "Useless conversion (destination type is parent of source type)");
    else if (!IsClassIdKindOf(classId, former))
        AddError(node, "Unable to convert (the 2 classes are too different)");
    value.Type = m_Script.Types.Class(classId);
    return value;
}

CScriptCompiler::SValue CScriptCompiler::Is(const SNode* node, u32 into)
{
    const SValue value = Expression((*node)[1]);
    if (value.Type->Kind != Type::Class) {
        AddError((*node)[1], "The 'is' operator only applies to classes");
        return None();
    }
    return Binary(EOp::IsOfClass, Type::Boolean, value, { .Slot = (*node)[0]->Class->ClassId }, into, true);
}
