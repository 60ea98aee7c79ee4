/*
 * Builds the nodes of a parse tree from what scanner and grammar report. Matched text moves the
 * current line and column, which new nodes and messages then take. The bytes of a text or section
 * gather in one shared buffer, which is emptied when they are taken. As nodes are joined, size,
 * height and effects pass from part to whole, so a part must be complete before it is joined.
 * Nodes refer to each other by address, so the tree's containers must not move their elements.
 */
#include "script/parser/scan.h"

#include "core/class_registry.h"
#include "script/parser/grammar.h"

#include <algorithm>
#include <charconv>
#include <limits>

constexpr size_t kMaxText = 65535, kMaxSectionName = 1023;

// Counts \r\n or \n\r as one line break: the first character starts the new line and is
// remembered, the second, being different, just clears that memory. Two equal characters are two
// breaks. The memory outlasts the call, so a pair split between two matches still counts once.
// Columns count bytes, not letters.
void CScriptTreeBuilder::Advance(std::string_view matched)
{
    for (const char c : matched) {
        if (c != '\n' && c != '\r') {
            ++m_Column;
            m_LineBreak = 0;
        } else if (m_LineBreak != 0 && c != m_LineBreak)
            m_LineBreak = 0;
        else {
            ++m_Line;
            m_Column = 1;
            m_LineBreak = c;
        }
    }
}

void CScriptTreeBuilder::AddMessage(std::string_view message, bool isError)
{
    if (m_IsTooDeep) return;
    m_Log.Messages.push_back({ m_Tree.FileName, m_Line, m_Column, CFastString(message), isError });
}

int CScriptTreeBuilder::Fail(std::string_view message)
{
    AddMessage(message);
    return TAVOK_LEX_ERROR;
}

bool CScriptTreeBuilder::Append(std::string_view bytes)
{
    // Counts bytes before their conversion from UTF-8; exactly 65535 still fit.
    if (m_Bytes.size() + bytes.size() > kMaxText) return false;
    m_Bytes += bytes;
    return true;
}

SScriptNode* CScriptTreeBuilder::ClassOrIdentifier(std::string_view word, int* token)
{
    const CMwClassInfo* info = nullptr;
    if (word.size() > 3 && (word[0] == 'C' || word.starts_with("Gx"))) {
        const auto known = std::ranges::find(m_Aliases, word, &SScriptClassAlias::ScriptName);
        info = FindClassInfoByName(known == m_Aliases.end() ? word : known->ClassName);
        // The second search is by ClassName: a word that has a newer ScriptName still works, and
        // the message about it is no error.
        const auto former = std::ranges::find(m_Aliases, word, &SScriptClassAlias::ClassName);
        if (former != m_Aliases.end())
            AddMessage(CFastString("This class name is deprecated, please use ") + former->ScriptName + " instead",
                       false);
    }
    *token = info ? DROVASCRIPT_TYPE_CLASS : DROVASCRIPT_IDENT;
    SScriptNode* node = New(info ? EScriptNode::TypeClass : EScriptNode::Identifier);
    node->Class = info;
    node->Name = word;
    return node;
}

// Also accepts the number after the largest integer, because the smallest integer is written as its negation. Any
// number beyond that counts as the largest integer.
SScriptNode* CScriptTreeBuilder::Natural(std::string_view digits)
{
    constexpr u32 kSmallest = 0x80000000;
    u32 value = 0;
    const bool fits = std::from_chars(digits.begin(), digits.end(), value).ec == std::errc();
    // from_chars leaves `value` at 0 if the digits exceed 32 bits, hence `fits`. 2147483648
    // becomes -2147483648, which NegateNumber leaves unchanged; 2147483649 becomes 2147483647.
    return New(EScriptNode::Integer, {}, fits && value <= kSmallest ? s32(value) : s32(kSmallest - 1));
}

SScriptNode* CScriptTreeBuilder::Float(std::string_view digits)
{
    SScriptNode* node = New(EScriptNode::Real);
    if (std::from_chars(digits.begin(), digits.end(), node->Real).ec == std::errc::result_out_of_range) {
        // Out of range can mean too small or too large, and from_chars stores nothing in either
        // case. If the first digit other than 0 comes after the point, the number is too small and
        // becomes 0. Without a point, the end of the digits stands in for it.
        const bool isSmall = digits.find_first_not_of('0') >= std::min(digits.find('.'), digits.size());
        node->Real = isSmall ? 0 : std::numeric_limits<float>::infinity();
    }
    return node;
}

SScriptNode* CScriptTreeBuilder::TakeText()
{
    SScriptNode* node = New(EScriptNode::Text);
    node->Text = &m_Tree.Texts.emplace_back(FromUtf8(m_Bytes));
    m_Bytes.clear();
    return node;
}

void CScriptTreeBuilder::KeepSectionName()
{
    m_SectionName = m_Bytes.substr(0, kMaxSectionName);
    m_Bytes.clear();
    InnerSectionDepth = 0;
}

SScriptNode* CScriptTreeBuilder::TakeSectionDirective()
{
    SScriptNode* node = New(EScriptNode::Section);
    node->Text = &m_Tree.Texts.emplace_back(FromUtf8(m_SectionName));
    node->Name = m_Tree.Sections.emplace_back(std::exchange(m_Bytes, {}));
    return node;
}

SScriptNode* CScriptTreeBuilder::New(EScriptNode kind, std::initializer_list<SScriptNode*> parts, s32 integer)
{
    SScriptNode& node = m_Tree.Nodes.emplace_back();
    node.Kind = kind;
    node.MessageLine = m_Line;
    node.MessageColumn = m_Column;
    node.Integer = integer;
    node.HasEffects = kind == EScriptNode::Call || kind == EScriptNode::ArrayAdd || kind == EScriptNode::ArrayRemove ||
                      kind == EScriptNode::ArrayRemoveKey || kind == EScriptNode::ArrayClear;
    std::ranges::copy(parts, node.Parts.begin());
    for (const SScriptNode* part : parts) UpdateFromPart(node, part);
    return &node;
}

SScriptNode* CScriptTreeBuilder::NewAt(const SScriptNode* place, EScriptNode kind,
                                       std::initializer_list<SScriptNode*> parts, s32 integer)
{
    SScriptNode* node = New(kind, parts, integer);
    if (place) {
        node->MessageLine = place->MessageLine;
        node->MessageColumn = place->MessageColumn;
    }
    return node;
}

// Adds the size and the effects of `part` to those of `node`, which becomes at least one level deeper than `part`. Too
// many levels are an error, because code that walks the tree calls itself for each level.
void CScriptTreeBuilder::UpdateFromPart(SScriptNode& node, const SScriptNode* part)
{
    if (!part) return;
    node.HasEffects |= part->HasEffects;
    node.SubtreeNodeCount += part->SubtreeNodeCount;
    node.SubtreeHeight = std::max(node.SubtreeHeight, u16(part->SubtreeHeight + 1));
    if (node.SubtreeHeight <= CScriptParseTree::kMaxDepth || m_IsTooDeep) return;
    // The message names the deep part, not the scanner's position. The flag is set last, since
    // AddMessage drops everything once it is set.
    m_Line = part->MessageLine;
    m_Column = part->MessageColumn;
    AddMessage("memory exhausted");
    m_IsTooDeep = true;
}

SScriptNode* CScriptTreeBuilder::Append(SScriptNode* list, SScriptNode* item)
{
    if (!list) list = New(EScriptNode::List);
    list->Items.push_back(item);
    UpdateFromPart(*list, item);
    // The list moves to the scanner's position with each item, whereas AppendPair leaves it at its
    // first key.
    return SetPosition(list);
}

SScriptNode* CScriptTreeBuilder::AppendPair(SScriptNode* list, SScriptNode* key, SScriptNode* value)
{
    SScriptNode* pair = NewAt(key, EScriptNode::KeyValue, { key, value });
    if (!list) list = NewAt(key, EScriptNode::List, {});
    list->Items.push_back(pair);
    UpdateFromPart(*list, pair);
    return list;
}

SScriptNode* CScriptTreeBuilder::SetPosition(SScriptNode* node) const
{
    if (!node) return node;
    node->MessageLine = m_Line;
    node->MessageColumn = m_Column;
    return node;
}

// Changes the node in place. The integer is negated as unsigned because -2147483648 has no
// positive counterpart in s32: 0x80000000 negated is 0x80000000 again.
SScriptNode* CScriptTreeBuilder::NegateNumber(SScriptNode* number) const
{
    if (number->Kind == EScriptNode::Real)
        number->Real = -number->Real;
    else
        number->Integer = s32(-u32(number->Integer));
    return number;
}
