#pragma once

#include "script/parser/parse_tree.h"
#include "script/script.h"

#include <map>
#include <set>
#include <unordered_map>

// Checks a parsed text and writes its program. After most errors, the compiler goes on, so that the log can tell
// several errors at once. The program is of no use then.
class CScriptCompiler {
public:
    CScriptCompiler(CScript& script, SScriptCompilationLog& log) : m_Script(script), m_CurrentLog(&log) {}
    void Compile(std::unique_ptr<CScriptParseTree> tree);
    void ListDependencies(std::unique_ptr<CScriptParseTree> tree, std::vector<SScriptDependency>& dependencies);

private:
    using EOp = EScriptOperation;
    using SNode = SScriptNode;
    static constexpr u32 kNone = 0xFFFFFFFF;

    struct SSlotDeleter {
        u32 Slot;
        std::vector<u32>* FreeSlots; // the list of free slots to which `Slot` returns
        void operator()(CScriptCompiler* compiler) const { compiler->FreeSlot(Slot, *FreeSlots); }
    };
    // The slot of a value that has been computed. A passing (temporary) value owns its slot, and frees it at the end of
    // its life.
    struct SValue {
        const SScriptType* Type = nullptr;
        u32 Slot = 0;
        std::unique_ptr<CScriptCompiler, SSlotDeleter> Owner = {};
        bool OwnsSlot() const { return Owner != nullptr; }
        SValue WithoutOwner() const { return { Type, Slot }; } // the same value for code that must not free the slot
    };

    struct SVariable {
        std::string_view Name;
        SValue Value;
        bool IsReadOnly;
        u32 HiddenVariable; // the outer variable that this one hides, or kNone
        // For a variable that belongs to an object: the index of the variable in CScript::Traits. The slot of `Value`
        // then holds this object.
        u32 Trait = kNone;
    };

    // What an assignment or a method changes. The operands of the target have been evaluated already, so that they run
    // only once.
    struct STarget {
        enum EKind { Value, Variable, Global, Trait, Component, ComponentAt, Item, Member, ListItem } Kind = Value;
        const SScriptType* Type = nullptr;
        bool IsWritable = false;
        // The target that this one is a part of, such as the list that an item belongs to. Null if there is none.
        std::unique_ptr<STarget> Whole = {};
        // For the kinds Value and Variable, the target itself. For Trait, Member and ListItem, the engine's object or
        // list that holds the target.
        SValue ValueOrHolder = {};
        SValue Index = {};         // the index or the key of an item
        u32 Number = 0;            // the number of a component, member, trait or global variable
        SValue BorrowedWhole = {}; // the value that was borrowed from Whole while an item of it changes
    };

    struct SLoop {
        std::vector<u32> Breaks, Continues; // the jumps that leave the loop, and those that only leave its body
    };

    // The text of a label, and the label whose text it was inserted into.
    struct SLabel {
        const SNode* InsertedText;
        u32 File;
        const SLabel* Outer;
    };
    struct SStatement {
        const SNode* Node;
        const SLabel* Label;
    };

    struct SConstant {
        const SScriptType* Type;
        SScriptSlot Value;
    };
    // What a text offers to calls and expressions. The script itself is one library with all that it extends, and each
    // text or library that is included is another.
    struct SLibrary {
        std::unordered_map<std::string_view, std::vector<u32>> Functions;
        // The name and the parameter types of each function that the text itself has. A second function with the same
        // name and parameter types is not in `Functions`.
        std::set<std::pair<std::string_view, std::vector<const SScriptType*>>> Signatures;
        std::unordered_map<std::string_view, u32> Globals;
        std::unordered_map<std::string_view, SConstant> Constants;
        std::unordered_map<CFastStringInt, std::string_view> SectionTexts;
        std::vector<std::pair<std::string_view, SLibrary*>> Includes; // the included libraries, with their name spaces
    };
    struct SText { // the parsed text of a file or label
        const SNode* Root;
        u32 File;
    };

    // The following functions are in texts.cpp.
    std::vector<SText> ReadExtendedTexts(std::unique_ptr<CScriptParseTree> tree);
    SText AddParsedText(std::unique_ptr<CScriptParseTree> tree);
    void AddDependency(const CFastStringInt& name, const SScriptSource& source);
    bool AddExtendedText(std::vector<SText>& texts);
    std::unique_ptr<CScriptParseTree> Parse(std::string_view source, const CFastStringInt& name);
    void AddLabels(const SNode* labels, u32 file);
    void CompileGlobalsAndFunctions(const SText& text);
    void Global(const SNode* node);
    void Directive(const SNode* node);
    void Setting(const SNode* node);
    u32 FindSetting(std::string_view name) const;
    void Include(const SNode* node);
    SLibrary* FindNative(const CFastStringInt& name);
    SLibrary* FindText(const SNode* node);
    SLibrary* CompileLibrary(const SNode* node, const SScriptSource& source);
    const SScriptType* ReadLiteralOrVoid(const SNode* node, SScriptSlot& value);

    // The following functions are in compiler.cpp.
    void Function(const SNode* node);
    void BeginFunction(u32 index);
    SScriptFunction& CurrentFunction() { return m_Script.Functions[m_Function]; }
    // Runs `compile` and returns its messages instead of adding them to the log. The caller can add them later, or
    // leave them out.
    template <class F> std::vector<SScriptCompilationMessage> CollectMessages(F&& compile)
    {
        SScriptCompilationLog collectedLog;
        SScriptCompilationLog* const formerLog = std::exchange(m_CurrentLog, &collectedLog);
        compile();
        m_CurrentLog = formerLog;
        return std::move(collectedLog.Messages);
    }
    void Add(const std::vector<SScriptCompilationMessage>& messages);
    void AddMessage(const SNode* node, CFastString text, bool isError);
    void AddError(const SNode* node, CFastString text) { AddMessage(node, std::move(text), true); }
    void AddWarning(const SNode* node, CFastString text) { AddMessage(node, std::move(text), false); }
    const SScriptType* TypeOf(EScriptType kind) { return m_Script.Types.Get(kind); }
    const SScriptType* ReadTypeOrVoid(const SNode* node);
    const CMwClassInfo* ContextClass() const;
    const char* ScriptName(const CMwClassInfo& info) const;

    u32 GetNextOperation() const { return u32(m_Script.Code.size()); }
    u32 Emit(EOp code, u32 to = 0, u32 a = 0, u32 b = 0, u32 detail = 0);
    u32 Emit(EOp code, u32 to, u32 a, u32 b, const SScriptType* type) { return Emit(code, to, a, b, TypeIndex(type)); }
    // Returns `payload` if values of the type have a payload, `vector` for vectors, and `word` for all others. The
    // three are operations that copy a value, or constants that tell an operation how to copy it. Values of one word
    // are copied in their own way, because reading a whole slot is slow right after a single word of it was written.
    template <class T> static T Fitting(const SScriptType* type, T word, T vector, T payload)
    {
        return type->HasPayload() ? payload : type->IsVector() ? vector : word;
    }
    u32 TypeIndex(const SScriptType* type);
    u32 MemberIndex(const SMwMemberInfo& member);
    void SetJump(u32 operation) { m_Script.Code[operation].To = m_LastJumpDestination = GetNextOperation(); }
    void SetJumps(const std::vector<u32>& operations);
    // Begins an element. If the script fails in the operations that follow, the error names the position of `node`.
    void AddPlace(const SNode* node);
    // Adds an operation that records which element ran last. To be called where another path of the program joins this
    // one, because from there on, the compiler cannot tell it.
    void EmitPlaceMark();

    SValue NewSlot(const SScriptType* type, std::vector<u32>& freeSlots, u32 size = 1);
    SValue NewLoopRange() { return NewSlot(TypeOf(EScriptType::Integer), m_FreeLoopRanges, 2); }
    void FreeSlot(u32 slot, std::vector<u32>& freeSlots);
    SValue NewTemporary(const SScriptType* type, u32 into = kNone);
    void MoveTo(const SScriptType* type, u32 slot, const SValue& value);

    const SVariable* FindVariable(std::string_view name) const;
    void AddVariable(std::string_view name, SValue value, bool isReadOnly);
    void CloseScope(size_t variableCount);

    // The following functions are defined in statements.cpp.
    struct SDeclared {
        const SNode* Name;
        const SScriptType* Type;
        u32 Slot;
    };
    void Body(const SNode* list, const std::vector<SDeclared>& variables = {});
    bool InsertLabelTexts(const SNode& list, const SLabel* label, std::vector<SStatement>& statements);
    bool TryToCompileStatement(const SNode* node);
    void Declare(const SNode* node);
    bool CheckOwner(const SNode* node, const SScriptType& owner);
    void Assign(const SNode* node);
    void If(const SNode* node);
    void While(const SNode* node);
    void For(const SNode* node);
    void ForEach(const SNode* node);
    void Switch(const SNode* node);
    void SwitchType(const SNode* node);
    void Return(const SNode* node);
    void Sleep(const SNode* node);
    void Wait(const SNode* node);
    void Meanwhile(const SNode* node);
    void Exec(const SNode* node);
    void Assert(const SNode* node);
    template <class F, class G> void EmitCountingLoop(u32 range, F&& body, G&& next);
    void LeaveLoop(const SNode* node, bool isBreak);
    void EndLoop(u32 exit, u32 exitPlace);
    u32 JumpUnless(SValue condition);

    // The following functions are in expressions.cpp.
    SValue Expression(const SNode* node, u32 into = kNone);
    SValue WithOwnSlot(SValue value); // returns a copy if the value does not own its slot
    // Compiles `node`. Copies its value if `next`, which is evaluated later, could change it.
    SValue ExpressionSafeFrom(const SNode* node, const SNode* next);
    SValue AsText(SValue value);
    void SetDefault(const SScriptType* type, u32 slot);
    SValue Word(EScriptType kind, u32 word, u32 into);
    SValue Vector(const SNode* node, u32 into);
    SValue Array(const SNode* node);
    SScriptPayload* Keep(SScriptPayload* payload); // keeps the payload as long as the script exists
    SValue Constant(const SScriptType* type, SScriptPayload* payload, u32 into);
    SValue EnumValue(const SNode* node, u32 into);
    SValue Arithmetic(const SNode* node, u32 into);
    SValue UnaryMinus(const SNode* node, u32 into);
    SValue Logic(const SNode* node);
    SValue Comparison(const SNode* node, u32 into);
    SValue Concatenation(const SNode* node, u32 into);
    SValue Cast(const SNode* node);
    SValue Is(const SNode* node, u32 into);

    // The next three functions are in calls.cpp, those after them in expressions.cpp.
    SValue Call(const SNode* node, u32 into);
    const SMwMemberInfo* FindMethod(const SNode* node, const SValue& object);
    u32 FindFunction(const SNode* node, const std::vector<SValue>& arguments, bool* isKnown);
    SValue Binary(EOp code, EScriptType type, const SValue& a, const SValue& b, u32 into, u32 detail = 0);
    SValue ToReal(SValue value);
    // If the last operation has set `value` to a number, removes this operation and gives the number.
    bool TakeNumber(SValue& value, u32* number);
    SValue ExpressionByKind(const SNode* node, u32 into);
    SValue None() { return { TypeOf(EScriptType::Void) }; }

    // Functions that are defined in targets.cpp.
    SValue Identifier(const SNode* node, u32 into);
    SValue ReadConstant(const SConstant& constant, u32 into);
    SValue ReadSetting(u32 index, u32 into);
    SValue ReadGlobal(u32 index, u32 into);
    SValue ReadTrait(u32 owner, u32 trait, u32 into);
    SValue Member(const SNode* node, u32 into);
    SValue Item(const SNode* node, u32 into);
    const SScriptType* FindMember(const SNode* node, std::string_view name, const CMwClassInfo* info, u32* member);
    const SScriptType* FindComponentOrMember(const SNode* node, const SScriptType* whole, u32* part);
    const SScriptType* FindItemType(const SNode* node, const SScriptType* array, const SScriptType* index);
    SValue ReadMember(u32 object, u32 member, const SScriptType* type, u32 into);
    SValue ReadItem(const SValue& array, const SValue& index, const SScriptType* type, u32 into);
    // Returns the index of an item in the array that `slot` holds. In a list, an integer `index` is returned as it is.
    // Otherwise, the operation `find` looks for `index` in the array.
    SValue FindItemIndex(const SValue& index, const SScriptType* array, u32 slot, EOp find);
    // If `isIndexStable` is set, no variable can change between the evaluation of an index and the change of the
    // target. So the index need not be copied.
    STarget Target(const SNode* node, bool isOfAssignment, bool isIndexStable);
    STarget MemberTarget(const SNode* node, bool isIndexStable);
    STarget ItemTarget(const SNode* node, bool isIndexStable);
    SValue Load(const STarget& target);
    SValue Borrow(STarget& target); // gives access to the target's value until GiveBack()
    void GiveBack(STarget& target, SValue value);
    void Store(STarget& target, const SValue& value);

    // The following functions are in arrays.cpp.
    const SScriptType* ElementOf(const SScriptType* array); // null also if `array` is no array
    SValue ReadArray(const SNode* node, u32 into);
    SValue ChangeArray(const SNode* node, u32 into);
    SValue SortArray(const SNode* node);

    CScript& m_Script;
    SScriptCompilationLog* m_CurrentLog;
    std::vector<std::unique_ptr<CScriptParseTree>> m_Trees;
    const SNode* m_OwnTextRoot = nullptr;
    u32 m_File = 0; // an index in CScript::Files: the file that the current element stands in
    std::deque<SLibrary> m_Libraries;
    SLibrary* m_Library = nullptr; // the library that is being compiled
    std::vector<CFastStringInt> m_OpenIncludes;
    u32 m_IncludeCount = 0;
    // If this list is given, the compiler does nothing but list the texts that the script needs.
    std::vector<SScriptDependency>* m_Dependencies = nullptr;
    const CMwClassInfo* m_RequiredContext = nullptr; // the class that #RequireContext names
    std::map<std::pair<std::string_view, const SScriptType*>, u32> m_GlobalIndices;
    std::unordered_map<const SScriptType*, u32> m_TypeIndices;
    std::unordered_map<const SMwMemberInfo*, u32> m_MemberIndices;
    std::unordered_map<std::string_view, std::vector<SText>> m_Labels;
    std::unordered_map<std::string_view, u32> m_Settings;
    std::deque<SLabel> m_InsertedLabels;
    const SLabel* m_Label = nullptr; // the label that the current statement comes from
    u32 m_InsertedStatements = 0;    // counts the texts that labels have inserted, and their statements
    u32 m_ComparedFunctionCount = 0; // how many functions were compared with calls; too many are an error
    u32 m_InsertedNodes = 0;
    bool m_IsExhausted = false;
    bool m_HasErrors = false;

    u32 m_Function = 0; // the function that is being compiled
    bool m_HasReturnWithValue = false;

    // the index of the newest variable of each name; kNone if none is left
    std::unordered_map<std::string_view, u32> m_NewestVariables;
    size_t m_ScopeBegin = 0;
    std::vector<SLoop> m_Loops;
    u32 m_LoopDepth = 0; // how many loops are open, without those of "meanwhile"; 0: "break" and "continue" are errors

    std::vector<u32> m_FreePlain, m_FreePayload, m_FreeLoopRanges;
    u32 m_NestingLevel = 0;
    u32 m_LastJumpDestination = kNone; // the destination of the jump that SetJump has set last
    // GetNextOperation() minus this value is the number of operations of this statement that no EOp::CountWork has
    // counted yet.
    u32 m_UncountedWorkBegin = 0;
    // An index in CScript::Places: the element that has begun last before the next operation. 0 if this depends on the
    // path that the script takes, kNone if no path leads to this operation.
    u32 m_Place = 0;

    std::vector<SVariable> m_Variables; // destroyed first, because their slots go back to the lists above
};
