/*
 * Shows one value of a bound member by its name or icon, and steps to the next or former value on
 * keys and clicks. Reading the member yields an index and a name, which are stored and drawn
 * together. A step reads the member again, writes the neighbouring value, plays a sound and reads
 * once more, so what is shown comes from the member and not from the step. Names given from
 * outside go before those of a bound list, and these before the member's own. Setting `EnumIndex`
 * to `kNone` before reading makes the control forget what it shows.
 */
#include "control/values/enum.h"

#include "control/style/effect_master.h"
#include "control/style/style.h"
#include "core/chunk_rows.h"
#include "core/members/member_kind.h"
#include "input/desc.h"
#include "plug/font/font.h"
#include "plug/shading/shader.h"
#include "plug/sound/sound.h"

#include <algorithm>

// clang-format off
MW_CLASS_TABLE(CControlEnum) = {
    .ClassId = 0x0700A000,
    .Factory = MwNew<CControlEnum>,
    .Members = {
        NODE(FuncEnum, CFuncEnum),
        FIELD(IsLooping),
        FIELD(DisplayType, SET(SetDisplayType)),
        ACTION(Incr),
        ACTION(Decr),
        FIELD(EnumIndex, SET(SetEnumIndex)),
        FIELD(EnumString, .Access = kRead),
    },
    .Chunks = {
        {0x000, kReadOnly, RUNS(it.ReadOldStyle(archive))},
        {0x001, kReadOnly, RUNS(DoFields(archive, it.m_ListKind, it.DisplayType); DoUnusedNods(archive, ReadField<u32>(archive)))},
        {0x002, kReadOnly, RUNS(DoFields(archive, it.DisplayType); DoUnusedNods(archive, ReadField<u32>(archive)))},
        {0x003, kReadOnly, RUNS(it.ReadOldListStyle(archive, 0, false))},
        {0x004, kReadOnly, RUNS(it.ReadOldListStyle(archive, 2, false))},
        {0x005, kReadOnly, RUNS(it.ReadOldListStyle(archive, 2, true))},
        {0x006, kReadOnly, STORES(it.IsLooping, it.m_ListKind)},
        {0x007, kReadOnly, STORES(it.IsLooping, it.m_ListKind, it.DisplayType, it.FuncEnum)},
        {0x008, kReadOnly, STORES(it.IsLooping, it.m_ListKind, it.DisplayType, it.TextMode, it.FuncEnum)},
        {0x009, kSaved, STORES(it.IsLooping, it.m_ListKind, it.DisplayType, it.TextMode, it.FuncEnum, it.ClipLength)},
        {0x00A, kSaved, RUNS(DoList(archive, it.ValueIds))},
    },
};
// clang-format on

void CControlEnum::OnCreate()
{
    IsLooping = true;
    // Kind 0 is the one that `Draw` shows as text or icon and that a click steps on; the other
    // kinds leave both to the base class.
    m_ListKind = 0;
    DisplayType = EControlDisplayType::Text;
    CControlText::OnCreate();
}

void CControlEnum::ReadOldStyle(CClassicArchive& archive)
{
    // The old chunk stores style values in the control. They are read into the style, so the
    // control first needs one of its own, or it would change the style of others.
    MakeStyleUnique();
    CControlStyle& style = GetStyleOrDefault();
    DoFields(archive, style.Font, style.FontHeight, style.FontRatioXY, style.Editable.Color, style.Editable.ColorAlpha,
             IsLooping, style.EnumSound);
}

void CControlEnum::ReadOldListStyle(CClassicArchive& archive, u32 realCount, bool alwaysHasStyle)
{
    DoFields(archive, m_ListKind);
    // Without a style in the chunk, reading must end here, or it would take the data that follows
    // for style values.
    if (m_ListKind != 1 && !alwaysHasStyle) return;
    MakeStyleUnique();
    CControlStyle& style = GetStyleOrDefault();
    // The two shaders go into the same field, so the second one stays. The unnamed values here and
    // below are read only to move on in the archive.
    DoFields(archive, style.EnumListShader, style.EnumListShader, u32(), style.EnumIconWidth);
    for (; realCount > 0; --realCount) DoFields(archive, float());
}

// The values that the control offers, and their names. For a bound CMwId, the values are the ids in `ValueIds`, because
// an index alone does not tell which id to store.

static std::span<const char* const> GetMemberNames(const SMwMemberPath::STargetInfo& target)
{
    return target.Type == EMwParam::Enum ? target.Member->ValueNames() : std::span<const char* const>();
}

// Returns how many values can be chosen; 0 means that stepping does nothing, as for a text without
// names. The order of the tests matters: for an id, the ids count even if names are given, because
// an id is what gets written.
u32 CControlEnum::GetValueCount() const
{
    const SMwMemberPath::STargetInfo target = GetMemberPath().GetTargetInfo();
    if (!target.Member) return 0;
    if (target.Type == EMwParam::MwId) return u32(ValueIds.size());
    if (!ValueNames.empty()) return u32(ValueNames.size());
    if (!m_ValuesPath.Entries.empty()) return GetBoundStringList(m_ValuesPath).GetCount();
    if (target.Type == EMwParam::Bool) return 2;
    if (target.Type == EMwParam::Enum) return u32(GetMemberNames(target).size());
    if (target.Type != EMwParam::Natural) return 0;
    // The range belongs to the member, so it is only used if the target has the member's own type.
    // Without a range there is no last value, and stepping does not begin again.
    const bool hasRange = target.Type == target.Member->Type && target.Member->Min < target.Member->Max;
    return hasRange ? u32(target.Member->Max) : kEndless;
}

// Returns the name of a value. In a list of names, an `index` behind the last begins again at the first one, and -1
// stands for the last.
CFastString CControlEnum::GetValueName(u32 index) const
{
    // Read as a signed number, -1 in a list of 3 gives a rest of -1 and so index 2, while 4 gives
    // 1. The count must not be 0, so each use checks for an empty list first.
    const auto wrap = [index](size_t count) {
        const s64 rest = s32(index) % s64(count);
        return u32(rest < 0 ? rest + s64(count) : rest);
    };
    const SMwMemberPath::STargetInfo target = GetMemberPath().GetTargetInfo();
    if (!target.Member) return {};
    if (!ValueNames.empty()) return ValueNames[wrap(ValueNames.size())];
    if (!m_ValuesPath.Entries.empty()) {
        const SControlBoundList list = GetBoundStringList(m_ValuesPath);
        return list.GetCount() ? ToStoredText(list.GetString(wrap(list.GetCount()))) : CFastString();
    }
    if (const auto names = GetMemberNames(target); !names.empty()) return names[wrap(names.size())];
    if (target.Type == EMwParam::Bool) return index ? "True" : "False";
    if (target.Type == EMwParam::MwId && index < ValueIds.size()) return ValueIds[index].GetText();
    return {};
}

// Searches only the names given from outside or those of the bound list, and returns `kNone` if
// there are neither.
u32 CControlEnum::FindValueIndex(const CFastString& name) const
{
    const auto find = [&](const auto& names) {
        const auto found = std::ranges::find(names, name);
        return found == names.end() ? kNone : u32(found - names.begin());
    };
    if (!ValueNames.empty()) return find(ValueNames);
    if (!m_ValuesPath.Entries.empty()) return GetBoundStringList(m_ValuesPath).FindString(Widen(name));
    return kNone;
}

// The bound member.

bool CControlEnum::AcceptsMemberBinding() const
{
    constexpr EMwParam kTypes[] = { EMwParam::Bool,    EMwParam::Enum,   EMwParam::MwId,
                                    EMwParam::Natural, EMwParam::String, EMwParam::StringInt };
    return std::ranges::find(kTypes, GetMemberPath().GetTargetInfo().Type) != std::end(kTypes);
}

// A member such as "EnumDynSkin" has its names in "EnumDynSkinValues".
bool CControlEnum::BindMemberPath(CMwNod* owner, const SMwMemberPath& path)
{
    const bool isBound = CControlText::BindMemberPath(owner, path);
    // The old list and index are dropped even if binding failed, because they belong to the former
    // member.
    m_ValuesPath = {};
    EnumIndex = kNone;
    if (!isBound || !std::string_view(path.GetTargetInfo().Member->Name).starts_with("EnumDyn")) return isBound;
    SMwMemberPath values;
    // If there is no such member, the control stays bound and just has no list of names. Below, a
    // member that is not a list of strings is ignored as well.
    if (values.SetFromText(*owner, GetStackText() + "Values") != 0) return true;
    const EMwParam type = values.GetTargetInfo().Type;
    if (IsList(type) && ElementKind(type) == EMwParam::String) m_ValuesPath = values;
    return true;
}

void CControlEnum::Show(u32 index, const CFastString& name)
{
    EnumIndex = index;
    EnumString = name;
    Draw();
}

void CControlEnum::UpdateFromBoundValue()
{
    const EMwParam type = GetMemberPath().GetTargetInfo().Type;
    SMwParamValue value;
    // If nothing is bound or the value cannot be read, the control keeps what it shows.
    if (GetMemberPath().Entries.empty() || !ReadBoundValue(&value)) return;
    if (type == EMwParam::String || type == EMwParam::StringInt) {
        const CFastString text = type == EMwParam::String
                                     ? *static_cast<const CFastString*>(value.Ptr)
                                     : ToStoredText(*static_cast<const CFastStringInt*>(value.Ptr));
        // An unchanged text is not drawn again, unless the index was reset to `kNone` to force it.
        if (EnumIndex != kNone && text == EnumString) return;
        const u32 index = FindValueIndex(text);
        // A text that is not among the names is still shown as it is, with index 0. A step forward
        // then leads to index 1.
        return Show(index == kNone ? 0 : index, text);
    }
    u32 index = kNone;
    if (type == EMwParam::MwId) {
        const auto found = std::ranges::find(ValueIds, *static_cast<const CMwId*>(value.Ptr));
        if (found != ValueIds.end()) index = u32(found - ValueIds.begin());
    } else
        index = type == EMwParam::Bool ? *static_cast<const bool*>(value.Ptr) : *static_cast<const u32*>(value.Ptr);
    // Drawing only on a change matters, because this runs again and again while the value mostly
    // stays the same.
    if (index != EnumIndex) Show(index, GetValueName(index));
}

// Converts the index to the type of the member, because the value is handed over by its address.
// For an id, the index must be below the number of `ValueIds`; the steps keep to this, as they
// take that number as their count.
void CControlEnum::WriteValue(u32 index)
{
    const EMwParam type = GetMemberPath().GetTargetInfo().Type;
    if (type == EMwParam::String) {
        const CFastString name = GetValueName(index);
        WriteBoundValue(&name);
    } else if (type == EMwParam::StringInt) {
        const CFastStringInt name = Widen(GetValueName(index));
        WriteBoundValue(&name);
    } else if (type == EMwParam::MwId) {
        const CMwId id = ValueIds[index];
        WriteBoundValue(&id);
    } else if (type == EMwParam::Bool) {
        const bool isOn = index != 0;
        WriteBoundValue(&isOn);
    } else
        WriteBoundValue(&index);
}

// Reads the bound member again, because a control with the focus is not updated, and because names may have changed.
void CControlEnum::Reread()
{
    EnumIndex = kNone;
    UpdateFromBoundValue();
}

void CControlEnum::SetValueNames(std::span<const char* const> names)
{
    ValueNames.clear();
    for (const char* name : names) ValueNames.push_back(name ? name : "");
    // The same value may have another name or index now, so it must be read again.
    Reread();
}

void CControlEnum::ChooseValue(u32 index)
{
    WriteValue(index);
    PlaySound(GetStyleOrDefault().EnumSound.Get());
    Reread();
}

// Goes one value on. With 3 values, 1 leads to 2, and 2 leads to 0 if the control loops. Otherwise
// the last value stays, without a write or a sound.
void CControlEnum::Incr()
{
    const u32 count = GetValueCount();
    if (IsReadOnly || count == 0) return;
    const auto held = Hold(this);
    Reread();
    if (EnumIndex < count - 1)
        ChooseValue(EnumIndex + 1);
    else if (IsLooping && count != kEndless)
        ChooseValue(0);
}

void CControlEnum::Decr()
{
    const u32 count = GetValueCount();
    if (IsReadOnly || count == 0) return;
    const auto held = Hold(this);
    Reread();
    // From the first value, or from one that is not known, looping leads to the last one. Values
    // without an end have no last one, so the control then stays where it is.
    if (EnumIndex != 0 && EnumIndex != kNone)
        ChooseValue(EnumIndex - 1);
    else if (IsLooping && count != kEndless)
        ChooseValue(count - 1);
}

bool CControlEnum::OnInputEvent(const SInputValue& event)
{
    const auto held = Hold(this);
    const bool isNext = event.Input == Input("_Return") || event.Input == Input("_Right");
    // A value of 0 is the release of a key. It goes to the base class, or each key would step
    // twice.
    if (event.Value == 0 || (!isNext && event.Input != Input("_Left"))) return CControlText::OnInputEvent(event);
    isNext ? Incr() : Decr();
    return true;
}

void CControlEnum::OnAction()
{
    // An action while no tree is hovered is dropped, and the base class does not see it either.
    if (!HoveredTree) return;
    const auto held = Hold(this);
    if (m_ListKind == 0) Incr();
    CControlText::OnAction();
}

// Drawing.

void CControlEnum::SetEnumIndex(u32 iconIndex)
{
    // This changes only what is shown: the bound member is not written, and `EnumString` keeps its
    // text.
    if (std::exchange(EnumIndex, iconIndex) != iconIndex) Draw();
}

void CControlEnum::SetDisplayType(EControlDisplayType type)
{
    DisplayType = type;
    Draw();
}

// While `EnumIndex` is 2 to 5, the control plays the special effect that the style has for this value.
u32 CControlEnum::GetIdleEffectEvent() const
{
    constexpr u32 kFirst = 2, kLast = 5;
    const bool isSpecial = EffectState && EnumIndex >= kFirst && EnumIndex <= kLast;
    // Index 2 plays the first special effect and index 5 the fourth. Without an effect state, or
    // with another index, the base class decides.
    return isSpecial ? EnumIndex - kFirst + kEffectSpecial : CControlText::GetIdleEffectEvent();
}

void CControlEnum::Draw()
{
    if (HasDesignedSolid()) SetBoxFromVisual(false);
    if (m_ListKind == 0) {
        SControlText text =
            MakeText(Translate(Widen(EnumString)), IsReadOnly ? ETextMode::GrayedOut : ETextMode::Editable);
        text.Box = Box;
        // With an id for this index, the icon is looked up by the id and the state stays 0.
        // Otherwise the index itself is the state of the icon.
        const bool hasId = EnumIndex < ValueIds.size();
        const SControlTextIcon icon = { .DisplayType = DisplayType,
                                        .Icons = FuncEnum.Get(),
                                        .State = hasId ? 0 : EnumIndex,
                                        .IconId = hasId ? ValueIds[EnumIndex] : CMwId(),
                                        .UsesButtonStyle = false };
        ShowText(text, &icon);
    }
    CControlText::Draw();
}

void BindEnumAndState(CControlEnum* control, CMwNod* owner, std::string_view path, std::span<const char* const> names,
                      SControlAvailability state)
{
    // The member is bound before the names are set, because setting them reads the bound value at
    // once.
    BindControlMemberAndState(control, owner, path, state);
    if (control) control->SetValueNames(names);
}
