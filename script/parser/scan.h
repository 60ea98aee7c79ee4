#pragma once

#include "script/parser/parse_tree.h"

// The state that scanner and grammar share while a text is parsed.
class CScriptTreeBuilder {
public:
    CScriptTreeBuilder(CScriptParseTree& tree, std::span<const SScriptClassAlias> aliases, SScriptCompilationLog& log)
        : m_Tree(tree), m_Aliases(aliases), m_Log(log)
    {
    }

    // The scanner calls these functions: see scanner.l.
    void Advance(std::string_view matched);
    int Fail(std::string_view message); // returns the token for errors
    bool IsTooDeep() const { return m_IsTooDeep; }
    SScriptNode* ClassOrIdentifier(std::string_view word, int* token);
    SScriptNode* Natural(std::string_view digits);
    SScriptNode* Float(std::string_view digits);
    SScriptNode* TakeText();
    SScriptNode* TakeSectionDirective();
    bool Append(std::string_view bytes); // returns false, and adds nothing, if the text would get too long
    void KeepSectionName();

    void* Scanner = nullptr;
    u32 InnerSectionDepth = 0;

    // Functions for the grammar. A new node gets the position of the node `place` or `key`, if there is one, and
    // otherwise the position that the scanner has reached.
    SScriptNode* New(EScriptNode kind, std::initializer_list<SScriptNode*> parts = {}, s32 integer = 0);
    SScriptNode* NewAt(const SScriptNode* place, EScriptNode kind, std::initializer_list<SScriptNode*> parts,
                       s32 integer = 0);
    SScriptNode* Append(SScriptNode* list, SScriptNode* item); // makes a new list if `list` is null
    SScriptNode* AppendPair(SScriptNode* list, SScriptNode* key, SScriptNode* value);
    SScriptNode* SetPosition(SScriptNode* node) const;
    SScriptNode* NegateNumber(SScriptNode* number) const;
    void AddMessage(std::string_view message, bool isError = true);
    void SetRoot(const SScriptNode* root) { m_Tree.Root = root; }

private:
    void UpdateFromPart(SScriptNode& node, const SScriptNode* part);

    CScriptParseTree& m_Tree;
    const std::span<const SScriptClassAlias> m_Aliases;
    SScriptCompilationLog& m_Log;
    s32 m_Line = 1, m_Column = 1;
    char m_LineBreak = 0; // the first half of what may be a line break of two characters
    bool m_IsTooDeep = false;
    CFastString m_Bytes, m_SectionName; // what has been read of a text or section; the section's name
};
