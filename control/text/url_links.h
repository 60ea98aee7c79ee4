#pragma once

#include "control/text.h"
#include "control/text/links_owner.h"
#include "plug/font/url_links.h"

#include <functional>
#include <optional>

// Tells the application about a link that is opened, or that is under the pointer now. If the pointer is on no link any
// more, `Owner` is null.
struct SUrlLinkInfo {
    CFastStringInt Url;
    u32 Kind = 0;
    CControlBase* Owner = nullptr;
    u32 PageContext = 0; // the EPageContext of the page that holds the link
    bool IsPost = false; // the link sends `PostData`; with `IsPostDataFile`, the content of the file of that name
    CFastStringInt PostData = {};
    bool IsPostDataFile = false;
    // Only set if a script opens the link by itself, without a click or key of the user: the host of the page that the
    // script belongs to. Such a link can only lead on to another page.
    std::optional<CFastString> OpenerWebHost = {};
};

// Makes the links in the texts of its frame work: marks them, follows the pointer over them, and opens them.
class CControlUrlLinks : public CControlBase, public SControlLinksOwner {
    MW_CLASS(CControlUrlLinks, CControlBase)

    static constexpr u32 kNoLink = 0xFFFFFFFF;

    CControlUrlLinks() { AddFocusArea = false; }

    void GenerateText(CControlBase& control, CPlugTree& text) override;
    void ShowLinks(CControlText& control) override;
    bool OpenLinkUnderPointer() override;
    void ForceDirty();                                     // marks the links in all texts anew
    void SetMarksInhibited(CMwNod& by, bool areInhibited); // no link is marked as long as any object inhibits them
    u32 GetFocusedLink() const;

    void UpdateFromBoundValue() override { UpdateFocusedLink(); } // called in each frame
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
    // The tree of `CurFocusedLink`. Once the tree is gone, `CurFocusedLink` is out of date.
    CMwNodLink<CPlugTree> m_FocusedTree;
    std::vector<CMwNodLink<CMwNod>> m_LinkInhibitors;
};
