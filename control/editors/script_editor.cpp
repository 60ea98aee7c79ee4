/*
 * Edits a script in a text edition that Draw makes and Clean destroys; m_TextWithoutEdition
 * carries the text across the gap. The edition calls the formatter, which turns scanner tokens
 * into coloured runs. With a bound member, UpdateFromBoundValue brings in changes from outside,
 * and OnFocusLost writes the user's changes back; m_BoundText is what both compare with. The focus
 * methods and the destructor together keep the shared count of edited controls balanced.
 */
#include "control/editors/script_editor.h"

#include "control/editors/script_edition.h"
#include "control/editors/script_scanner.h"
#include "control/entry.h"
#include "core/chunk_rows.h"
#include "core/members/member_path.h"

#include <algorithm>
#include <cstring>

// clang-format off
MW_CLASS_TABLE(CControlScriptEditor) = {
    .ClassId = 0x07034000,
    .Factory = MwNew<CControlScriptEditor>,
    .Members = {
        VALUE(CFastStringInt, Text, GET(GetText), SET(SetTextMember)),
        FIELD(ShowLineNumbers, SET(SetShowLineNumbers)),
        VALUE(GmVec4, ShowLineNuKeywordColormbers, GET(GetColor<0>), SET(SetColor<0>)),
        VALUE(GmVec4, OperatorColor, GET(GetColor<1>), SET(SetColor<1>)),
        VALUE(GmVec4, ConstantColor, GET(GetColor<2>), SET(SetColor<2>)),
        VALUE(GmVec4, CommentColor, GET(GetColor<3>), SET(SetColor<3>)),
        VALUE(GmVec4, ClassNameColor, GET(GetColor<4>), SET(SetColor<4>)),
        VALUE(GmVec4, IdentColor, GET(GetColor<5>), SET(SetColor<5>)),
        VALUE(GmVec4, OthersColor, GET(GetColor<6>), SET(SetColor<6>)),
        VALUE(GmVec4, DirectiveColor, GET(GetColor<7>), SET(SetColor<7>)),
        VALUE(GmVec4, UnexpectedColor, GET(GetColor<9>), SET(SetColor<9>)),
        VALUE(CFastString, Colors, GET(GetColorBytes), SET(SetColorBytes)),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(
            for (u32 i = 0; i < 10; ++i)
                if (i != 8) DoFields(archive, it.SyntaxColoring.Colors[i]))},
        {0x001, kSaved, STORES(it.ShowLineNumbers)},
        {0x002, kSaved, VERSIONED(0, DoFields(archive, it.SyntaxColoring.Colors))},
    },
};
// clang-format on

void CControlScriptEditor::CTextFormatter::Format(std::u32string_view text, std::u32string*,
                                                  std::vector<CControlTextEdition::SRun>* runs) const
{
    // Puts exactly one byte in place of each character, so that token positions in `ascii` are
    // also positions in `text`. Everything beyond ASCII becomes an underscore.
    std::string ascii(text.size(), '_');
    std::ranges::transform(text, ascii.begin(), [](char32_t c) { return c < 128 ? char(c) : '_'; });
    CScriptScanner scanner(ascii, ClassAliases);
    runs->clear();
    for (CScriptScanner::SToken token = scanner.Next(); token.Kind != EScriptToken::End; token = scanner.Next()) {
        // Kinds count from 1 here, so kind 1 takes colour 0. Kinds beyond the table share the last
        // colour: with ten colours, kind 12 becomes min(12, 10) - 1 = 9. A kind of 0 would index
        // out of range.
        const GmVec4& color = Colors[std::min<size_t>(u32(token.Kind), Colors.size()) - 1];
        // A run has a start but no end, so it lasts until the next one. Neighbouring tokens of the
        // same colour therefore need only one run.
        if (runs->empty() || !(runs->back().Color == color)) runs->push_back({ token.Start, color });
    }
}

// An editor destroyed while it has the focus gives back what OnFocusGained added to the count.
CControlScriptEditor::~CControlScriptEditor() { CControlEntry::s_EditedCount -= HasCapturedFocus() ? 1 : 0; }

void CControlScriptEditor::OnCreate()
{
    CControlBase::OnCreate();
    // Must be set before the first Draw, because NewScriptEdition copies it into the parameters of
    // the edition.
    IsDynamic = true;
}

// Drawing.

void CControlScriptEditor::Draw()
{
    if (!m_Edition) {
        // The edition keeps a pointer to SyntaxColoring. That member is declared before m_Edition,
        // so it is destroyed after it.
        m_Edition = NewScriptEdition(*this, { .HasLineNumbers = ShowLineNumbers, .Formatter = &SyntaxColoring });
        // Comes before SetText, so that a read-only edition keeps no undo steps for the text.
        m_Edition->SetReadOnly(m_IsTextReadOnly);
        m_Edition->SetText(m_TextWithoutEdition);
    }
    if (const CMwNodRef<CPlugTree> drawTree = GetDrawTree()) m_Edition->Draw(*drawTree);
    CControlBase::Draw();
}

void CControlScriptEditor::Clean()
{
    if (m_Edition) {
        m_Edition->ReleaseTrees();
        // Saves the user's changes before the edition goes. GetText returns this copy until Draw
        // makes a new edition from it.
        m_TextWithoutEdition = m_Edition->GetText();
        m_Edition = nullptr;
    }
    CControlBase::Clean();
}

void CControlScriptEditor::SetSize(GmVec2 size)
{
    CControlBase::SetSize(size);
    if (!m_Edition) return;
    // Fits the existing edition instead of making a new one, which would lose the cursor, the
    // selection and the undo steps.
    FitScriptEdition(*this, *m_Edition);
    Draw();
}

// Applies settings that an existing edition would not pick up by itself. Without an edition there
// is nothing to do, because the next Draw uses the current settings. Only the text survives a
// rebuild.
void CControlScriptEditor::Rebuild()
{
    if (!m_Edition) return;
    Clean();
    Draw();
}

void CControlScriptEditor::DrawIfChanged()
{
    if (m_Edition && m_Edition->IsDirty()) Draw();
}

void CControlScriptEditor::SetShowLineNumbers(bool isShown)
{
    ShowLineNumbers = isShown;
    Rebuild();
}

template <u32 kind> void CControlScriptEditor::SetColor(const GmVec4& color)
{
    SyntaxColoring.Colors[kind] = color;
    Rebuild();
}

// All colours in one text, as the chunk stores them: a version, then the numbers.
constexpr size_t kVersionSize = sizeof(u32);

// The version is four zero bytes and each of the ten colours has four floats, which makes 4 + 10 *
// 16 = 164 bytes.
CFastString CControlScriptEditor::GetColorBytes() const
{
    return CFastString(kVersionSize, '\0') +
           CFastString(reinterpret_cast<const char*>(&SyntaxColoring.Colors), sizeof SyntaxColoring.Colors);
}

void CControlScriptEditor::SetColorBytes(const CFastString& bytes)
{
    // Text that is too short or has another version leaves the colours unchanged. Bytes after the
    // last colour are ignored.
    if (bytes.size() < kVersionSize + sizeof SyntaxColoring.Colors) return;
    if (bytes.substr(0, kVersionSize) != CFastString(kVersionSize, '\0')) return;
    std::memcpy(&SyntaxColoring.Colors, bytes.data() + kVersionSize, sizeof SyntaxColoring.Colors);
    Rebuild();
}

// The text.

bool CControlScriptEditor::SetText(const CFastStringInt& text)
{
    // Setting m_BoundText as well keeps UpdateFromBoundValue from setting the same text again.
    // m_TextWithoutEdition is what Draw below fills a new edition with.
    m_TextWithoutEdition = m_BoundText = text;
    if (m_Edition) m_Edition->SetText(text);
    Draw();
    return true;
}

void CControlScriptEditor::SetTextReadOnly(bool isReadOnly)
{
    m_IsTextReadOnly = isReadOnly;
    if (m_Edition) m_Edition->SetReadOnly(isReadOnly);
}

bool CControlScriptEditor::GoToLine(u32 line, u32 column)
{
    if (!m_Edition) return false;
    m_Edition->MoveToStart();
    return m_Edition->GoToLine(line, column);
}

void CControlScriptEditor::SelectLine(u32 line)
{
    if (!m_Edition) return;
    // Lines are counted from the start of the text, so the cursor goes there first.
    m_Edition->MoveToStart();
    m_Edition->SelectLine(line, true);
}

bool CControlScriptEditor::Find(std::u16string_view text, bool backwards, bool ignoreCase)
{
    return m_Edition && m_Edition->FindText(text, backwards, ignoreCase);
}

CControlTextEdition::SPlace CControlScriptEditor::GetCursorPosition() const
{
    return m_Edition ? m_Edition->GetCursorPlace() : CControlTextEdition::SPlace();
}

// The bound member.

bool CControlScriptEditor::AcceptsMemberBinding() const
{
    // UpdateFromBoundValue and OnFocusLost treat the bound value as a CFastStringInt without
    // checking, and rely on this test.
    return GetMemberPath().GetTargetInfo().Type == EMwParam::StringInt;
}

void CControlScriptEditor::UpdateFromBoundValue()
{
    SMwParamValue value;
    const bool isRead = !GetMemberPath().Entries.empty() && ReadBoundValue(&value);
    // Compares with the text last exchanged, not with the edited one. If the member still holds
    // "a" while the user has typed "ab", nothing is set and the typing stays; only a change of the
    // member itself replaces it.
    if (isRead && *static_cast<const CFastStringInt*>(value.Ptr) != m_BoundText)
        SetText(CFastStringInt(*static_cast<const CFastStringInt*>(value.Ptr)));
    else
        // Also draws changes while the editor has no focus, because code can call GoToLine or SelectLine then.
        DrawIfChanged();
}

// Writes the text to the bound member if the user has changed it. An unchanged text keeps its carriage returns, which
// the edition drops.
void CControlScriptEditor::OnFocusLost()
{
    // Keeps the editor alive until the method ends, even if a call below drops the last other
    // reference to it.
    const auto held = Hold(this);
    CControlEntry::s_EditedCount -= HasCapturedFocus() ? 1 : 0;
    if (!IsReadOnly && !GetMemberPath().Entries.empty()) {
        const CFastStringInt text = GetText();
        // The edition's text has no carriage returns, so they must go from this side too. A bound
        // "a\r\nb" then equals an untouched "a\nb", and nothing is written.
        std::erase(m_BoundText, u'\r');
        if (text != m_BoundText) WriteBoundValue(&text);
        m_BoundText = text;
    }
    CControlBase::OnFocusLost();
}

// Input.

void CControlScriptEditor::OnFocusGained()
{
    if (m_Edition) m_Edition->MoveToStart();
    // Asked before the base class handles the event, so that an editor which already has the focus
    // is not counted twice. OnFocusLost and the destructor subtract under the same condition.
    if (!HasCapturedFocus()) ++CControlEntry::s_EditedCount, ++CControlEntry::s_EditionsSoFar;
    CControlBase::OnFocusGained();
}

void CControlScriptEditor::UpdateHover()
{
    DrawIfChanged();
    CControlBase::UpdateHover();
}

bool CControlScriptEditor::OnInputEvent(const SInputValue& event)
{
    const GmVec3 pointer = GetPointerPosition().InverseTransform(GetLocation());
    bool isEditRefused = false;
    // The base class gets only the events that the edition does not take, or all of them before
    // the first Draw.
    if (!m_Edition || !m_Edition->OnInputEvent(event, CControlTextEdition::SHeld::Now(), pointer, &isEditRefused))
        return CControlBase::OnInputEvent(event);
    // Adds to the flag rather than assigning it, so that a later accepted event does not hide an
    // earlier refusal. Nothing is drawn here: UpdateHover and UpdateFromBoundValue draw once the
    // edition is dirty.
    EditRefused |= isEditRefused;
    return true;
}
