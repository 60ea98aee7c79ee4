/*
 * Shows a bound member as text and lets the user edit a copy of it. While `m_Edition` is null,
 * UpdateFromBoundValue reads the member, formats it into `String` and draws it. Gaining the focus
 * makes StartEdition put the formatted value into a new edition, which then takes the input events
 * and is drawn in place of `String`. Return, or by default the loss of focus, lets Commit parse
 * the edited text and write it to the member; Escape restores the member's text first. Commit
 * needs the edition, so it has to run before DiscardEdition.
 */
#include "control/entry.h"

#include "control/text/text_edition.h"
#include "core/chunk_rows.h"
#include "hms/zone.h"
#include "input/clicks.h"
#include "input/desc.h"
#include "input/engine.h"
#include "input/held_inputs.h"
#include "input/keys.h"
#include "plug/font/font.h"

// clang-format off
MW_CLASS_TABLE(CControlEntry) = {
    .ClassId = 0x07009000,
    .Factory = MwNew<CControlEntry>,
    .Members = {
        FIELD(Type),
        FIELD(ValidateOnLostFocus),
        FIELD(SelectAllOnFocusGained),
        FIELD(IsPassword),
        FIELD(IsNewPassword),
        FIELD(String, SET(SetStringMember)),
        FIELD(MaxLength),
    },
    .Chunks = {
        {0x000, kReadOnly}, {0x001, kReadOnly}, {0x002, kReadOnly},
        {0x003, kReadOnly, RUNS(
            it.MakeStyleUnique();
            CControlStyle& style = it.GetStyleOrDefault();
            DoFields(archive, style.Font, style.FontHeight, style.FontRatioXY, style.Editable.Color,
                style.Editable.ColorAlpha, OldNod(), it.ValidateOnLostFocus, it.IsPassword, it.MaxLength))},
        {0x004, kReadOnly, STORES(it.ValidateOnLostFocus, it.IsPassword, it.MaxLength)},
        {0x005, kReadOnly, STORES(it.ValidateOnLostFocus, it.IsPassword, it.MaxLength, it.Type)},
        {0x006, kReadOnly, STORES(it.ValidateOnLostFocus, it.IsPassword, it.MaxLength, it.Type, it.ClipLength)},
        {0x007, kReadOnly, STORES(it.MaxLine)},
        {0x008, kReadOnly, STORES(it.ValidateOnLostFocus, it.IsPassword, it.Type, it.TextMode, it.MaxLength, it.ClipLength,
            it.MaxLine)},
        {0x009, kReadOnly, STORES(it.ValidateOnLostFocus, it.IsPassword, it.SelectAllOnFocusGained)},
        {0x00A, kSaved, STORES(it.Type, it.MaxLength)},
        {0x00B, kSaved, VERSIONED(0,
            DoFields(archive, it.ValidateOnLostFocus, it.IsPassword, it.IsNewPassword, it.SelectAllOnFocusGained))},
    },
};
// clang-format on

CControlEntry::CControlEntry() { IsFocusCaptured = true; }
// An entry can be destroyed while it is edited. StartEdition has then added one to the shared
// count and DiscardEdition has not taken it off, so it is taken off here. OnEditionEnds is not
// called in this case.
CControlEntry::~CControlEntry() { s_EditedCount -= m_Edition ? 1 : 0; }

void SetEntryText(CControlEntry* entry, const CFastStringInt& text, u32 cursor)
{
    if (entry) entry->SetText(text, cursor);
}

bool CControlEntry::SetText(const CFastStringInt& text)
{
    // The result tells whether `String` changed, and UpdateFromBoundValue draws only if it did. An
    // equal text also leaves `m_ShownValue` as it is.
    if (text == String) return false;
    String = text;
    m_ShownValue.reset(); // so that the next frame shows the value of the bound member again
    return true;
}

// Setter of the `String` field in the class table. It draws even if the text is the same.
void CControlEntry::SetStringMember(const CFastStringInt& text)
{
    SetText(text);
    Draw();
}

void CControlEntry::SetText(const CFastStringInt& text, u32 cursor)
{
    // Keeps the entry alive until the end of the method, because handlers that run when the focus
    // moves may remove it from its parent.
    const auto held = Hold(this);
    FocusControl(*this);
    if (m_Edition) {
        // Unlike the edition's SetText, this counts as a change, so a later Commit writes the text
        // to the member.
        m_Edition->ReplaceWholeText(text);
        m_Edition->SetCursor(cursor);
        Draw();
        return;
    }
    // Reached if the focus did not lead to an edition. A text that cannot be parsed for the
    // member's kind leaves the member as it is.
    SMwParamValue value;
    if (ParseEntryValue(GetMemberPath().GetTargetInfo().Type, Type, text, &value)) WriteBoundValue(value.Ptr);
}

void CControlEntry::SetReadOnly(bool isReadOnly)
{
    // An entry without a bound member has an empty path. The check for access is skipped then, and
    // the argument alone decides.
    const bool isFixed = !GetMemberPath().Entries.empty() && !CanAccessBoundMember(true);
    CControlText::SetReadOnly(isReadOnly || isFixed);
}

// Showing the value.

CFastStringInt CControlEntry::FormatBoundValue()
{
    // FormatEntryValue gets the address of `Type` and may change it, so a call can alter how later
    // texts are formatted and parsed. The result is empty if the member cannot be read.
    SMwParamValue value;
    return ReadBoundValue(&value) ? FormatEntryValue(GetMemberPath().GetTargetInfo(), value.Ptr, &Type)
                                  : CFastStringInt();
}

// Views the value as raw bytes, so that values of different kinds can be compared and kept in the
// same way. A StringInt has two bytes per character, so u"abcd" gives 8; a Vec3 gives 12, and
// kinds that are not strings otherwise 4. The view owns nothing and must not outlive the value.
static std::string_view GetBytes(EMwParam kind, const void* value)
{
    if (kind == EMwParam::String) return *static_cast<const CFastString*>(value);
    if (kind != EMwParam::StringInt) return { static_cast<const char*>(value), kind == EMwParam::Vec3 ? 12u : 4u };
    const auto& text = *static_cast<const CFastStringInt*>(value);
    return { reinterpret_cast<const char*>(text.data()), 2 * text.size() };
}

// Shows the value of the member. Does not format it again while the same value is shown in the same form.
void CControlEntry::UpdateFromBoundValue()
{
    SMwParamValue value;
    // During an edit the edition holds the visible text, so a change of the member must not touch
    // it.
    if (m_Edition || !ReadBoundValue(&value)) return;
    const SMwMemberPath::STargetInfo target = GetMemberPath().GetTargetInfo();
    const std::string_view bytes = GetBytes(target.Type, value.Ptr);
    // Packs what else decides the form of the text: bit 0 is IsReadOnly, bit 1 IsPassword, and the
    // type lies above. Type 4 with IsPassword gives 4 * 4 + 2 = 18.
    const u32 settings = u32(Type) << 2 | u32(IsPassword) << 1 | u32(IsReadOnly);
    if (m_ShownValue && m_ShownSettings == settings && *m_ShownValue == bytes) return;
    CFastStringInt text = FormatEntryValue(target, value.Ptr, &Type);
    // Computed again, because FormatEntryValue may have changed `Type`. With the earlier number,
    // the next call would find a difference and format the same value once more.
    m_ShownSettings = u32(Type) << 2 | u32(IsPassword) << 1 | u32(IsReadOnly);
    // Must come before the padding, so that the stars match the length of the value: a password of
    // two letters shows as two stars and a blank, an empty one as three dots.
    if (IsPassword) text.assign(text.size(), u'*');
    if (!IsReadOnly && text.size() < 3) text.resize(3, text.empty() ? u'.' : u' '); // pads the text for easier clicks
    const bool isNew = SetText(text);
    // Must follow SetText, which resets `m_ShownValue` when the text changes. Set earlier, it
    // would be lost and the value formatted again at the next call.
    m_ShownValue = bytes;
    if (isNew) Draw();
}

void CControlEntry::Draw()
{
    const CMwNodRef<CPlugTree> drawTree = GetDrawTree();
    if (HasDesignedSolid()) SetBoxFromVisual(false);
    if (m_Edition) {
        const SControlTextLook look = GetStyleOrDefault().GetTextLook(ETextMode::Editable);
        // Set at each drawing, so that a change of the style also reaches an edition that is
        // already open.
        m_Edition->SetFont(look.Font, { look.Height, look.RatioXY });
        if (drawTree) m_Edition->Draw(*drawTree);
        ShowInputMethodAtCursor();
    } else {
        AddFocusArea = !IsReadOnly;
        SControlText text = MakeText(String, IsReadOnly ? ETextMode::GrayedOut : ETextMode::Editable);
        if (HasDesignedSolid()) text.Box = Box;
        ShowText(text);
    }
    CControlText::Draw();
}

void CControlEntry::ShowInputMethodAtCursor() const
{
    CInputPort* const port = CInputEngine::GetPort();
    const CPlugTree* const cursor = m_Edition->GetCursorTree();
    const CHmsZone* const zone = GetZone();
    // The ones are turned into the scale of the zone, by which the corners are divided below.
    GmVec3 halfView{ 1, 1, 1 };
    if (!port || !cursor || !zone || !zone->ApplyZoneScale(halfView)) return;
    const GmBoxAligned box = GmBoxAligned(cursor->BBox).Transform(GetLocation());
    // The x axis points to the left and the y axis up, so the largest coordinates are the top left
    // corner and the smallest the bottom right one.
    const GmVec3 from = box.Max(), to = box.Min();
    port->SetTextPlace({ from.x / halfView.x, from.y / halfView.y }, { to.x / halfView.x, to.y / halfView.y });
}

// Keeps the text that the user is typing, because menus are drawn anew at any time.
void CControlEntry::Clean()
{
    if (m_Edition) m_Edition->ReleaseTrees();
    CControlText::Clean();
}

std::vector<CPlugTree*> CControlEntry::GetTreesForEffects() const
{
    if (m_Edition) return { m_Edition->GetTextTree(), m_Edition->GetCursorTree() };
    return CControlText::GetTreesForEffects();
}

// Editing.

void CControlEntry::OnFocusGained()
{
    const auto held = Hold(this);
    CControlText::OnFocusGained();
    // The focus is checked again after the base class has handled the event. The flag is set while
    // FocusWithoutEditing moves the focus here, which keeps the edition from starting.
    if (HasFocus() && !m_IsFocusedWithoutEditing) StartEdition();
}

void CControlEntry::FocusWithoutEditing()
{
    if (HasFocus()) return;
    const auto held = Hold(this);
    // Set before the focus moves, because OnFocusGained runs during the call and reads it. The
    // next line clears it again if the entry did not get the focus.
    m_IsFocusedWithoutEditing = true;
    m_IsFocusedWithoutEditing = FocusControl(*this) && HasFocus();
}

void CControlEntry::StartEdition()
{
    const CFastStringInt text = FormatBoundValue(); // must come first, because it also sets Type
    const SControlTextLook look = GetStyleOrDefault().GetTextLook(ETextMode::Editable);
    const GmBoxAligned box = ComputeBox(true);
    // An entry without an alignment is edited from the left and top edges of its box.
    const bool isLeft = AlignHorizontal == EAlignHorizontal::None, isTop = AlignVertical == EAlignVertical::None;
    CControlTextEdition::SParams params = {
        .AllowedCharacters = GetEntryCharacters(Type),
        .IsAscii = Type == EEntryType::Ascii7bit,
        .MaxLength = MaxLength,
        .MaxLineFeeds = MaxLine,
        .Font = look.Font,
        .Size = { look.Height, look.RatioXY },
        .Wrap = MaxLine == -1 ? CControlTextEdition::EWrap::None : CControlTextEdition::EWrap::AtBlanks,
        .IsDynamic = IsDynamic,
        .NoCopy = IsPassword,
        .MaxVisibleRows = CControlTextEdition::CountFittingRows(box, look.Height),
        .Formatter = !IsPassword     ? nullptr
                     : IsNewPassword ? &CControlTextEdition::NewPasswordFormatter()
                                     : &CControlTextEdition::PasswordFormatter(),
        .AlignHorizontal = isLeft ? EAlignHorizontal::Left : AlignHorizontal,
        .AlignVertical = isTop ? EAlignVertical::Top : AlignVertical,
    };
    DiscardEdition();
    // DiscardEdition leaves the edition in place if OnEditionEnds itself has led here. That
    // edition is already counted, so only its replacement follows.
    if (!m_Edition) ++s_EditedCount;
    ++s_EditionsSoFar;
    m_Edition = std::make_unique<CControlTextEdition>(std::move(params));
    m_Edition->SetArea(box);
    // Marks the text as unchanged, so an entry that is left without typing does not write its
    // member.
    m_Edition->SetText(text);
    m_Edition->MoveToEnd();
    if (SelectAllOnFocusGained) m_Edition->SelectAll();
    m_Edition->EnsureCursorVisible();
    Draw();
}

void CControlEntry::DiscardEdition()
{
    // The edition stays until OnEditionEnds has returned, so the handler can read the text. A
    // nested call skips this block and only cleans.
    if (m_Edition && !m_IsEditionEnding) {
        m_IsEditionEnding = true; // because OnEditionEnds may call DiscardEdition, too
        if (OnEditionEnds.Function) OnEditionEnds(this);
        m_IsEditionEnding = false;
        m_Edition->ReleaseTrees();
        m_Edition = nullptr;
        --s_EditedCount;
    }
    Clean();
}

// Writes the text to the member if the user has changed it. An unchanged text is not written, because it may show the
// value rounded. With `isForced`, the member's own value is written back in this case, because its setter may do more
// than store it.
void CControlEntry::Commit(bool isForced)
{
    // Without an edition there is nothing to write, so a call after the edit has ended does
    // nothing.
    if (!m_Edition || IsReadOnly) return;
    SMwParamValue value;
    const EMwParam kind = GetMemberPath().GetTargetInfo().Type;
    if (m_Edition->HasChanges()) {
        // If the typed text cannot be parsed, for example because a number is too large, nothing
        // is written and the member keeps its value.
        if (ParseEntryValue(kind, Type, m_Edition->GetText(), &value)) WriteBoundValue(value.Ptr);
    } else if (isForced && ReadBoundValue(&value)) {
        // Strings are copied first, so that the setter gets a text of its own and not a pointer
        // that may lead into the member it is about to change.
        if (kind == EMwParam::String) value.Store(CFastString(*static_cast<const CFastString*>(value.Ptr)));
        if (kind == EMwParam::StringInt) value.Store(CFastStringInt(*static_cast<const CFastStringInt*>(value.Ptr)));
        WriteBoundValue(value.Ptr);
    }
}

void CControlEntry::OnFocusLost()
{
    const auto held = Hold(this);
    // The order matters: Commit reads the edition, DiscardEdition removes it, and
    // UpdateFromBoundValue does nothing until it is gone. If ValidateOnLostFocus is false, the
    // typed text is dropped here.
    if (ValidateOnLostFocus) Commit(false);
    m_IsFocusedWithoutEditing = false;
    SetHoveredTree(nullptr);
    DiscardEdition();
    UpdateFromBoundValue();
    CControlText::OnFocusLost();
}

void CControlEntry::UpdateHover()
{
    // The pointer's new position is only known after the events of its move.
    if (m_Edition && m_Edition->IsDragging() && IsInputHeld(Input("_MouseButLeft"))) OnInputEvent({ Input("_MouseX") });
    // Changes since the last call share this one drawing.
    if (m_Edition && m_Edition->IsDirty()) Draw();
    CControlText::UpdateHover();
}

void CControlEntry::OnAction()
{
    // Handlers of the action may remove the entry, which is still needed for the check below.
    const auto held = Hold(this);
    CControlText::OnAction();
    if (LosesFocusAfterAction) Unfocus(this);
}

bool CControlEntry::OnInputEvent(const SInputValue& event)
{
    const auto self = Hold(this);
    const bool isReturn = event.Input == Input("_Return"), isPressed = event.Value != 0;
    // Without an edition, the entry takes part only while it has the focus without editing.
    // Otherwise it returns false and leaves the event to others.
    if (!m_Edition) {
        const bool isClick = AsSingleClick(event).Input == Input("_MouseButLeft") && IsUnderPointer();
        if (m_IsFocusedWithoutEditing && isPressed && (isReturn || isClick)) return FocusControl(*this);
        return m_IsFocusedWithoutEditing && CControlText::OnInputEvent(event);
    }
    // Return ends the edit only in an entry with a single line, for which MaxLine is -1.
    if (isReturn && MaxLine != -1) return false;
    if (isPressed && (isReturn || event.Input == Input("_Escape"))) {
        if (isReturn) {
            // May already end the edition, for example if LosesFocusAfterAction is set. Commit
            // then returns at once, and OnFocusLost has written the text if ValidateOnLostFocus is
            // set.
            OnAction();
            Commit(true);
        }
        // SetText marks the text as unchanged. Otherwise, Unfocus could write it to the member: a second time after
        // Return, and against the user's will after Escape.
        if (m_Edition) m_Edition->SetText(isReturn ? m_Edition->GetText() : FormatBoundValue());
        Unfocus(this);
        Draw();
        return true;
    }
    // The entry leaves keys that lead to another control or page to other code: the Tab key and, if the entry has a
    // single line, the page keys and the arrows up and down.
    constexpr u32 kTab = SInputKey("TAB") << 16, kNext = SInputKey("NEXT") << 16, kPrior = SInputKey("PRIOR") << 16;
    // Keys such as Tab have their code in the upper 16 bits of the value, and typed characters lie
    // in the lower 16, so the two cannot be confused.
    if (event.Input == Input("_TextChar"))
        if (event.Value == kTab || (MaxLine == -1 && (event.Value == kNext || event.Value == kPrior))) return false;
    if (MaxLine == -1 && isPressed && (event.Input == Input("_Up") || event.Input == Input("_Down"))) return false;
    // the pointer is converted into the entry's own space, because the entry may be scaled
    GmIso4 toField = GetLocation();
    // A location that cannot be inverted, such as one scaled to 0, gives a default position
    // instead.
    const GmVec3 pointer = toField.InvertAffine() ? GetPointerPosition().MultIso4(toField) : GmVec3();
    CControlTextEdition::SHeld held = CControlTextEdition::SHeld::Now();
    held.IsClickOnControl = isPressed && event.Input == Input("_MouseButLeft") && IsUnderPointer();
    // If the entry is read-only or not editable, the edition gets no events. What it does not take
    // goes on to the base class.
    if (!IsReadOnly && IsEditable && m_Edition->OnInputEvent(event, held, pointer)) return true;
    return CControlText::OnInputEvent(event);
}
