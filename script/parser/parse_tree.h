#pragma once

#include "script/compilation.h"

#include <array>
#include <deque>
#include <memory>

// The kinds of nodes. The comments name the parts of a node, from node[0] on, or members such as Name. Parts that the
// text leaves out are null. Lists have their items in the order of the text.
enum class EScriptNode : u8 {
    Program,        // directives, chunks, labels, body of main
    Chunk,          // declarations, labels, function
    EnumValue,      // class, name of the enumeration, name of the value
    List,           // any number of items
    Identifier,     // Name
    RequireContext, // class, version
    Setting,        // name, value, description
    Const,          // name, value
    Include,        // file, alias
    Section,        // the section's name is in Text, its content in Name
    Extends,        // file
    Integer,
    Real,
    True,
    False,
    Vec2, // components
    Vec3,
    Null,
    This,
    Text,
    Array,    // list of values or pairs
    KeyValue, // key, value
    NullId,
    TypeVoid,
    TypeBoolean,
    TypeInteger,
    TypeReal,
    TypeText,
    TypeVec2,
    TypeVec3,
    TypeInt3,
    TypeIso4,
    TypeArray, // type of the values, type of the keys (TypeVoid for a list)
    TypeClass,
    TypeEnum, // the class that has the enumeration, the name of the enumeration
    TypeIdent,
    If,      // condition, body, body of "else"
    For,     // name, first number, last number, body
    ForEach, // name, array, body, name of the key
    While,   // condition, body
    Break,
    Continue,
    Return,     // the returned value
    Switch,     // value, cases, default
    Case,       // value, body
    SwitchType, // value, cases, default, alias
    CaseType,   // class, body
    Or,         // left and right operand, as for all operators that have two, except Is
    And,
    Not,
    Negate,
    Add,
    Sub,
    Mul,
    Div,
    Mod,
    Concat,
    Cast,       // class, value
    Is,         // class, value
    ArrayCount, // array, argument if the method takes one; the same down to ArrayClear
    ArrayAdd,
    ArrayRemove,
    ArrayRemoveKey,
    ArrayExists,
    ArrayExistsKey,
    ArraySort,
    ArraySortKey,
    ArrayKeyOf,
    ArrayClear,
    Lower,
    LowerEqual,
    Equal,
    Greater,
    GreaterEqual,
    NotEqual,
    Declare, // parts: name, type, first value as an Assign or AssignRef, alias, owner; Integer: an EScriptTraitKind
    Assign,  // target, value
    AssignRef,
    Function, // type, name, parameters, body
    Param,    // type, name
    Call,     // name, arguments, object or name space; Integer: 1 if the third is a name space
    Member,   // object or vector, name
    Index,    // array or vector, index or key
    Exec,     // two texts; the command does nothing
    Sleep,    // duration in milliseconds
    Wait,     // condition, longest time in milliseconds
    Yield,
    Meanwhile, // condition, body
    Log,       // the value that is logged
    Assert,    // condition, message
    LabelCall, // name; an integer: 1 inserts only the last text of this label, 0 all of them
    LabelText, // name, statements
};

struct SScriptNode {
    EScriptNode Kind;
    bool HasEffects = false; // evaluating this node may change variables that were read earlier in the same expression
    u16 SubtreeHeight = 1;
    u32 SubtreeNodeCount = 1; // the node itself included
    s32 MessageLine = 0, MessageColumn = 0;
    union {
        s32 Integer = 0;
        float Real;
    };
    std::array<SScriptNode*, 5> Parts = {};
    const CMwClassInfo* Class = nullptr;
    const CFastStringInt* Text = nullptr;
    std::string_view Name;
    std::vector<SScriptNode*> Items;

    const SScriptNode* operator[](u32 part) const { return Parts[part]; }
};

// The parse tree of a text. Nodes live as long as their tree.
class CScriptParseTree {
public:
    static constexpr u32 kMaxDepth = 2000;

    CFastStringInt FileName;
    const SScriptNode* Root = nullptr; // null after an error from which the parser cannot recover

    CFastString Source; // the text of the script; names refer to parts of it
    std::deque<SScriptNode> Nodes;
    std::deque<CFastStringInt> Texts;
    std::deque<CFastString> Sections;
};

// Parses a text. Messages go to the log; after errors, the tree is of no use.
std::unique_ptr<CScriptParseTree> ParseScriptText(std::string_view text, std::span<const SScriptClassAlias> aliases,
                                                  const CFastStringInt& fileName, SScriptCompilationLog& log);
