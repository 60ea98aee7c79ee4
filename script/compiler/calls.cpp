// Compiles calls of the script's own functions, of library functions, and of methods of engine objects.
#include "script/compiler/compiler.h"

#include "core/class_registry.h"

#include <algorithm>

using Type = EScriptType;

// Returns the method or action that a call names, if the script may see it.
const SMwMemberInfo* CScriptCompiler::FindMethod(const SNode* node, const SValue& object)
{
    // An object whose type has ClassId 0 gives no class, and so no method.
    const CMwClassInfo* const info = !(*node)[2]            ? ContextClass()
                                     : object.Type->ClassId ? GetClassInfoById(object.Type->ClassId)
                                                            : nullptr;
    const SMwMemberInfo* const member = info ? info->FindMember((*node)[0]->Name) : nullptr;
    const bool isCall = member && (member->Type == EMwParam::Proc || member->Type == EMwParam::Action);
    // One common bit of tags and mask is enough. A method that the script may not see gives null,
    // like a missing one.
    return isCall && member->GetTags() & m_Script.Params.AccessMask ? member : nullptr;
}

// Returns the first function that takes the arguments, from the text itself or else from the texts that it includes
// without a namespace. For a call with a namespace, searches only the texts that are included under it. Returns 0 if
// there is no such function. `isKnown` becomes true if any of the searched texts has a function of this name.
u32 CScriptCompiler::FindFunction(const SNode* node, const std::vector<SValue>& arguments, bool* isKnown)
{
    constexpr u32 kMaxComparedFunctions = 50'000'000;
    const std::string_view name = (*node)[0]->Name, space = node->Integer ? (*node)[2]->Name : std::string_view();
    const auto fits = [](const SValue& value, const SScriptType* type) { return value.Type->IsAssignableTo(*type); };
    const auto search = [&](const SLibrary& library) -> u32 {
        const auto found = library.Functions.find(name);
        if (found == library.Functions.end()) return 0;
        *isKnown = true;
        // The whole list of candidates counts before the first comparison. Clamping keeps the sum
        // from wrapping around, so once the limit is reached, later searches that find the name
        // end here too, without a second message.
        m_ComparedFunctionCount = std::min(m_ComparedFunctionCount + u32(found->second.size()), kMaxComparedFunctions);
        if (m_ComparedFunctionCount == kMaxComparedFunctions) {
            if (!std::exchange(m_IsExhausted, true)) AddError(node, "memory exhausted");
            return 0;
        }
        // The order of the list decides: the first function that fits wins, even if a later one
        // matches the types more exactly. A different number of arguments never fits.
        for (const u32 index : found->second)
            if (std::ranges::equal(arguments, m_Script.Functions[index].Parameters, fits)) return index;
        return 0;
    };
    if (const u32 own = node->Integer ? 0 : search(*m_Library)) return own;
    // Only direct includes are searched, not what an included library includes itself.
    for (const auto& [includedAs, library] : m_Library->Includes)
        if (const u32 index = includedAs == space ? search(*library) : 0) return index;
    return 0;
}

// Arguments are evaluated from the last to the first.
CScriptCompiler::SValue CScriptCompiler::Call(const SNode* node, u32 into)
{
    const CFastString name((*node)[0]->Name);
    SValue object{ TypeOf(Type::Class), kThis };
    // The object is evaluated before the arguments, but its messages wait until theirs are in the
    // log.
    const auto ofObject = CollectMessages([&] {
        if ((*node)[2] && !node->Integer) object = ExpressionSafeFrom((*node)[2], (*node)[1]);
    });
    // The method is needed before the arguments are compiled, because its types tell which of them
    // are out-arguments.
    const SMwMemberInfo* const method = node->Integer ? nullptr : FindMethod(node, object);
    const std::span<const SMwArgType> types = method ? method->Call.Types : std::span<const SMwArgType>();
    // A leading out type is the result and shifts the rest: with the types out, in, out, written
    // argument 0 belongs to types[1] and argument 1 to types[2].
    const bool hasResult = !types.empty() && types[0].IsOut;

    const std::vector<SNode*> none, &written = (*node)[1] ? (*node)[1]->Items : none;
    std::vector<SValue> values(written.size());
    std::vector<STarget> outs(written.size());
    std::vector<std::vector<SScriptCompilationMessage>> messages(written.size());
    // Later arguments run earlier, so an effect could still change a variable whose slot they
    // refer to. In F(A, G(), B), where only G() has effects, this finds index 1: B is copied
    // before G() runs, while A is read after it and needs no copy.
    const auto firstEffect = std::ranges::find_if(written, &SNode::HasEffects);
    for (size_t i = written.size(); i-- > 0;)
        messages[i] = CollectMessages([&] {
            const size_t type = i + hasResult;
            if (type < types.size() && types[type].IsOut) {
                // The method gets a slot of its own instead of the target. It holds the current
                // value first, and Store writes it back after the call.
                outs[i] = Target(written[i], false, false);
                values[i] = WithOwnSlot(Load(outs[i]));
            } else
                values[i] = Expression(written[i]);
            if (written.begin() + i > firstEffect) values[i] = WithOwnSlot(std::move(values[i]));
        });
    for (const auto& ofArgument : messages) Add(ofArgument);
    Add(ofObject);
    const auto& includes = m_Library->Includes;
    // FindFunction returns 0 for a missing namespace as well as for a missing function, so the
    // namespace needs its own check.
    if (node->Integer &&
        std::ranges::count(includes, (*node)[2]->Name, &std::pair<std::string_view, SLibrary*>::first) == 0) {
        AddError(node, "Namespace " + CFastString((*node)[2]->Name) + " was not found ");
        return None();
    }
    if (object.Type->Kind != Type::Class) {
        AddError(node, name + " is not a valid method call.");
        return None();
    }

    bool isKnown = false;
    // A fitting function of the script or its includes wins over a method of the context class. A
    // call on an object skips this search.
    if (const u32 index = object.Slot == kThis ? FindFunction(node, values, &isKnown) : 0) {
        SValue result = NewTemporary(m_Script.Functions[index].ResultType, into);
        const bool isNative = m_Script.Functions[index].Native;
        Emit(isNative ? EOp::CallLibrary : EOp::Call, result.Slot, index, m_NestingLevel);
        for (const SValue& value : values)
            Emit(EOp::Argument, 0, value.Slot, 0, Fitting(value.Type, kCopyWord, kCopySlot, kCopyPayload));
        // The called function runs elements of its own, so the element that began last is no
        // longer known here.
        if (!isNative) m_Place = 0;
        return result;
    }
    if (method && method->Type == EMwParam::Action && !written.empty()) {
        AddError(node, "The function " + name + " takes no arguments");
        return None();
    }
    bool fits = method && written.size() + hasResult == types.size(), isWritable = true;
    for (size_t i = 0; fits && isWritable && i < written.size(); ++i) {
        const SMwArgType& argument = types[i + hasResult];
        const SScriptType* const type = m_Script.Types.OfArgument(argument);
        fits = type && values[i].Type->IsAssignableTo(*type);
        isWritable = !argument.IsOut || outs[i].IsWritable;
    }
    const SScriptType* const type = hasResult ? m_Script.Types.OfArgument(types[0]) : TypeOf(Type::Void);
    if (!fits || !isWritable || !type) {
        // The order of these tests matters: if a function of this name is known, the message
        // blames the arguments, even when the real obstacle is an out-argument that is not
        // writable.
        AddError(node, isKnown || (method && !fits) ? "Incorrect arguments to call the function " + name
                       : method && !isWritable
                           ? "Some out-arguments used when calling the function " + name + " are not writable"
                           : "Function " + name + " not found");
        return None();
    }
    SValue result = NewTemporary(type, into);
    Emit(EOp::CallMethod, result.Slot, object.Slot, MemberIndex(*method));
    if (hasResult) Emit(EOp::Argument, 0, result.Slot, 0, type);
    for (size_t i = 0; i < values.size(); ++i) Emit(EOp::Argument, 0, values[i].Slot, 0, values[i].Type);
    // The results can be stored only after the last Argument operation. If one variable is passed
    // to two out-arguments, the later one is stored last.
    for (size_t i = 0; i < values.size(); ++i)
        if (types[i + hasResult].IsOut) Store(outs[i], values[i]);
    return result;
}
