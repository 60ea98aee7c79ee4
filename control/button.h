#pragma once

#include "control/text.h"

class CMwCmdBlockMain;

// Runs an action when it is pressed, or switches a member on and off. Shows a text, an icon or both, or the part of its
// solid that is named after its state: On, Off, OnFocus, OffFocus, OnGrayed, OffGrayed.
class CControlButton : public CControlText {
    MW_CLASS(CControlButton, CControlText)

    CControlButton();
    ~CControlButton() override;
    void OnCreate() override;
    void Draw() override;
    void Clean() override;
    void SetSolid(CPlugSolid* solid) override;
    bool SetText(const CFastStringInt& text) override;
    CFastStringInt GetText() const override { return Label; }
    void ApplyStyleSheet(CControlStyleSheet& sheet) override;
    void ReleaseStyle() override;

    bool AcceptsMemberBinding() const override;
    bool BindMemberPath(CMwNod* owner, const SMwMemberPath& path) override;
    void UpdateFromBoundValue() override;
    void UpdateHover() override;
    void OnAction() override;

    CFuncEnum* GetIcons() const; // null: the style's icons are used
    void SetIcons(CFuncEnum* iconsByState);
    void SetDisplayType(EControlDisplayType type);

    EControlDisplayType DisplayType = EControlDisplayType::Text;
    bool IsIconGrayed = false; // the icon looks read-only, but the button still works
    CMwNodRef<CPlugSound> ActionSound;
    CFastStringInt Label; // if empty, the button shows "Yes" or "No", unless NoTextTranslation is set
    u32 SubIconIndexOff = 0, SubIconIndexOn = 0;
    CMwId IconId;

private:
    enum EStateTree { kOn, kOff, kOnFocus, kOffFocus, kOnGrayed, kOffGrayed, kStateTreeCount };

    void FindStateTrees();
    bool ShowStateTree();
    void ShowNod(CMwNod* nod);
    void PlayActionSound();
    void SetLabel(const CFastStringInt& text);
    CFastString GetIconIdText() const { return IconId.GetText(); }
    void SetIconIdText(const CFastString& text);
    void ArchiveIcons(CClassicArchive& archive);
    void ReadOldStyle(CClassicArchive& archive);
    void ReadOldIcons(CClassicArchive& archive);

    SControlIconRef Icons;
    CMwNodRef<CMwCmdBlockMain> ActionScript; // only saved and loaded, never run
    CMwNodRef<CPlugTree> m_StateTrees[kStateTreeCount];
    bool m_AreStateTreesKnown = false;
    std::optional<CMwNodRef<CMwNod>> m_LastBoundValue;
};
