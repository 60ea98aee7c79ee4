#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod_link.h"
#include "plug/font/text_state.h"

// The area that a link covers on one line.
struct SUrlLink {
    GmRect Rect;     // in the space of `Tree`
    CPlugTree* Tree; // null if the line is not shown; End then removes the area
    CMwNodLink<CMwNod> Owner;
    CFastStringInt Target;
    u32 Kind;
    bool IsContinuation; // continues the link of the area before; only the first area of a link has the target
};

// Collects the links of the texts that fonts build, in their order. The links of a tree are removed when the tree is
// destroyed.
class CUrlLinks {
public:
    CUrlLinks() = default;
    CUrlLinks(const CUrlLinks&) = delete;

    void Begin(CMwNod* owner);
    bool End(); // returns whether links came or went since Begin
    // Removes the links of a tree and of its children, or all links if `tree` is null. Returns false if there were
    // none.
    bool RemoveLinksOf(const CPlugTree* tree);

    void OnCharacter(char16_t character, const GmRect& rect, CPlugTree* tree, SPlugFontTextState& state);
    void OnLineEnd(const SPlugFontTextState& state) { m_HasLineEndedInLink = state.Link.has_value(); }

    std::span<SUrlLink> GetLinkAreas() { return m_LinkAreas; }

private:
    struct SWatchedTree {
        const CPlugTree* Tree; // only compared, because the tree may be gone
        CMwNodWatch<CPlugTree> Watch;
    };
    void OnTreeEnds(CMwNod*);

    std::vector<SUrlLink> m_LinkAreas;
    std::vector<SWatchedTree> m_Trees;
    CMwNod* m_Owner = nullptr;
    bool m_IsChanged = false, m_HasLineEndedInLink = false;
};
