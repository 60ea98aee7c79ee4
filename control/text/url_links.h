#pragma once

#include "control/text.h"
#include "control/text/links_owner.h"
#include "plug/font/url_links.h"

#include <functional>
#include <optional>

// A link as the application gets it. The control is null when the pointer has left the last one.
struct SUrlLinkInfo {
    CFastStringInt Url;
    u32 Kind = 0;
    CControlBase* Owner = nullptr;
    u32 PageContext = 0; // of the page that it stands on: where the program goes on from
    bool IsPost = false; // with a text, or with the file of that name
    CFastStringInt PostData = {};
    bool IsPostDataFile = false;
    // The host of a page whose script leads there. Nobody has clicked: it only leads on, to pages.
    std::optional<CFastString> Author = {};
};

// Makes the links work that stand in the texts of a styled frame: it marks them, and follows the pointer over them. It
// shows nothing itself.
class CControlUrlLinks : public CControlBase, public SControlLinksOwner {
    MW_CLASS(CControlUrlLinks, CControlBase)

    static constexpr u32 kNoLink = 0xFFFFFFFF;

    CControlUrlLinks() { AddFocusArea = false; }

    void GenerateText(CControlBase& control, CPlugTree& text) override;
    void ShowLinks(CControlText& control) override;
    bool OpenSelectedLink() override;
    void ForceDirty();                               // marks all anew
    void SetInhibited(CMwNod& by, bool isInhibited); // nothing is marked as long as anybody wants that
    u32 GetFocusedLink() const;

    void UpdateFromBoundValue() override { UpdateFocusedLink(); } // which happens each frame
    void UpdateHover() override;
    void OnAction() override;
    void Clean() override;
    bool UpdateVisibility(bool force) override;
    GmBoxAligned ComputeBox(bool) override { return {}; }

    static inline std::function<void(const SUrlLinkInfo&)> s_UrlLinkHoverHook, s_UrlLinkOpenHook;

private:
    void UpdateFocusedLink();
    u32 FindLinkUnderPointer();
    SUrlLinkInfo GetLinkInfo(u32 index);
    void SetFocusedLink(u32 index);
    void LeaveLink();

    CUrlLinks m_Links;
    u32 CurFocusedLink = kNoLink;
    CMwNodLink<CPlugTree> m_FocusedTree; // without it the number says nothing any more
    std::vector<CMwNodLink<CMwNod>> m_LinkInhibitors;
};
