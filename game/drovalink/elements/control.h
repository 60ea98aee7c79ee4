#pragma once

#include "control/text/url_links.h"
#include "core/buffer.h"
#include "core/id.h"
#include "game/drovalink/elements/attributes.h"
#include "game/drovalink/elements/format.h"
#include "game/drovalink/page_params.h"

#include <optional>

class CControlText;
enum class EDrovalinkEvent : u32;

// An element of a page: a control inside the control of its frame, and what a click on it does. Scripts can move, show
// and unload it. An element that was unloaded belongs to no page and does nothing any more, even if something still
// holds it.
class CGameDrovalinkControl : public CMwNod {
    MW_CLASS(CGameDrovalinkControl, CMwNod)

    CGameDrovalinkControl(CGameDrovalinkPage& page, const TiXmlElement* node, CGameDrovalinkFrame* parent);
    ~CGameDrovalinkControl() override;
    CMwId* GetIdPtr() override { return &m_GeneratedId; }
    SScriptTraitsSet* GetScriptTraits() override;

    virtual void DetachFromPage(); // takes the element, and all below it, out of the page
    CGameDrovalinkPage* GetPage() const { return m_Page; }
    u32 GetElementIndex() const { return m_ElementIndex; }                  // the index in the page's `Elements`
    s32 GetActionKey() const { return m_Action ? m_Action->ActionKey : 0; } // 0 if the element has no action

    bool HasClass(const CFastString& name) const;
    void Show();
    void Hide();
    void Unload();

    CMwNodRef<CControlBase> Control;
    CFastString ControlId;
    CFastBuffer<CFastString> ControlClasses;
    // Whether the page tells its script when the pointer or the focus reaches or leaves this element.
    bool WantsPointerEvents = false;

protected:
    friend CGameDrovalinkFrame;
    CGameDrovalinkPage& Page() const { return *m_Page; } // to be called only if the element belongs to a page

    // Returns the size in the attributes of `node`, or `size` if they have none. Pages of version 0 use another unit,
    // except in their tables, so the result is converted for them.
    GmVec2 ReadSize(const TiXmlElement& node, GmVec2 size, bool isOldTable = false) const;
    void LayOutText(CControlText& text, const TiXmlElement& node);
    // Reserves room on the page for the lines of `text`. Returns false if there is none: `text` must not be shown then.
    bool ReserveLines(const CFastStringInt& text);
    CFastString ReadAttributeOrText(const TiXmlElement& node, const char* name, const char* keyAttribute) const;

    // kOldText and kOldIcon are elements in the table of a page of version 0. They know fewer attributes for links. If
    // an element has both an action and a link, a click runs the action. Only a click on a kOldIcon follows the link
    // instead.
    enum EElementKind { kElement, kOldText, kOldIcon };
    void BindActivation(const TiXmlElement& node, EElementKind kind = kElement);
    bool IsActive(const TiXmlElement& node, EElementKind kind) const;
    static bool HasScriptEvents(const TiXmlElement& node)
    {
        return HasAnyAttribute(node, { "scriptevents", "ScriptEvents" });
    }
    void SetCommand(u32 index, const CMwNodCall<>& call);
    void BindSubmitEvent(const TiXmlElement& node);

private:
    bool TakesEvents(const TiXmlElement& node) const;
    bool BindAction(const TiXmlElement& node);
    bool BindLink(const TiXmlElement& node, EElementKind kind);
    template <EDrovalinkEvent Type> void OnEvent();
    void OnActionClick();
    void OnLinkClick();
    void OnLinkEnter();
    void OnLinkLeave();

    CControlFrame* GetParentControl(u32* index) const;
    struct SPlacement {
        std::optional<float> X, Y, Z, Scale;
    };
    void SetPlacement(const SPlacement& placement);
    GmVec3 GetRelativePosition() const;
    void SetRelativePosition(const GmVec3& position) { SetPlacement({ position.x, position.y, position.z, {} }); }
    float GetRelativeScale() const;
    void SetRelativeScale(const float& scale) { SetPlacement({ .Scale = scale }); }
    float GetPosnX() const { return GetRelativePosition().x; }
    float GetPosnY() const { return GetRelativePosition().y; }
    float GetPosnZ() const { return GetRelativePosition().z; }
    void SetPosnX(const float& x) { SetPlacement({ .X = x }); }
    void SetPosnY(const float& y) { SetPlacement({ .Y = y }); }
    void SetPosnZ(const float& z) { SetPlacement({ .Z = z }); }
    bool GetPageLocation(GmIso4* location) const;
    GmVec3 GetAbsolutePosition() const;
    float GetAbsoluteScale() const;
    bool IsVisible() const;
    void SetVisible(const bool& isVisible);
    EAlignHorizontal GetHorizontalAlign() const;
    void SetHorizontalAlign(const EAlignHorizontal& align);
    EAlignVertical GetVerticalAlign() const;
    void SetVerticalAlign(const EAlignVertical& align);

    CMwId m_GeneratedId;
    CGameDrovalinkPage* m_Page;
    CGameDrovalinkFrame* m_Parent;
    u32 m_ElementIndex = 0, m_ReservedLineCount = 0;
    mutable u32 m_IndexInFrame = 0; // the index among the controls of the frame at which this one was last found
    std::optional<SDrovalinkAction> m_Action;
    std::optional<SUrlLinkInfo> m_Link;
    std::unique_ptr<SScriptTraitsSet> m_Traits; // null until a script asks for it
};

void SetPageCommand(CControlBase* control, u32 index, const CMwNodCall<>& call); // replaces the former command
