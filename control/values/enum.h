#pragma once

#include "control/lookup.h"
#include "control/text.h"

// Shows one of several named values as a text, an icon or both. Clicks and the Return and Right keys go to the next
// value, the Left key goes back.
class CControlEnum : public CControlText {
    MW_CLASS(CControlEnum, CControlText)

    static constexpr u32 kNone = 0xFFFFFFFF;

    void OnCreate() override;
    void Draw() override;
    CFastStringInt GetText() const override { return Widen(EnumString); }
    u32 GetIdleEffectEvent() const override;

    bool AcceptsMemberBinding() const override;
    bool BindMemberPath(CMwNod* owner, const SMwMemberPath& path) override;
    void UpdateFromBoundValue() override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnAction() override;
    void Incr();
    void Decr();
    void SetEnumIndex(u32 iconIndex); // changes the icon that is shown, but not the text or the bound member
    u32 GetEnumIndex() const { return EnumIndex; }
    void SetValueNames(std::span<const char* const> names); // also shows the present value by its new name at once

    CMwNodRef<CFuncEnum> FuncEnum; // the icon of each value
    bool IsLooping = false;
    EControlDisplayType DisplayType = EControlDisplayType::Text;
    CFastArray<CFastString> ValueNames; // if given, used instead of all other names
    CFastArray<CMwId> ValueIds;         // the values that a bound identifier can have

private:
    static constexpr u32 kEndless = 0xFFFFFFFF;

    u32 GetValueCount() const; // kEndless for a number without names and range
    CFastString GetValueName(u32 index) const;
    u32 FindValueIndex(const CFastString& name) const;
    void Reread();
    void ChooseValue(u32 index);
    void WriteValue(u32 index);
    void Show(u32 index, const CFastString& name);
    void SetDisplayType(EControlDisplayType type);
    void ReadOldStyle(CClassicArchive& archive);
    void ReadOldListStyle(CClassicArchive& archive, u32 realCount, bool alwaysHasStyle);

    u32 EnumIndex = kNone;
    CFastString EnumString;
    u32 m_ListKind = 0; // from old files; if not 0, the control neither draws its value nor changes it on a click
    SMwMemberPath m_ValuesPath; // leads to the list of value names, a member such as "EnumDynSkinValues"
};

// Binds a control to a member, names the member's values, such as those of an enumeration, and hides or disables the
// control as `state` says.
void BindEnumAndState(CControlEnum* control, CMwNod* owner, std::string_view path, std::span<const char* const> names,
                      SControlAvailability state);
