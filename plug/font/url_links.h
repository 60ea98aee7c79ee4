#pragma once

#include "core/gm/gm_2d.h"
#include "core/nod_link.h"
#include "plug/font/text_state.h"

// The area that a link covers on one line.
struct SUrlLink {
    GmRect Rect;     // in the space of the tree
    CPlugTree* Tree; // null on a line that is not shown, until End
    CMwNodLink<CMwNod> Owner;
    CFastStringInt Target;
    u32 Kind;
    bool IsContinuation; // of the area before, which has the target
};

// Collects the links of the texts that fonts build, in their order. Those of a tree go with the tree.
class CUrlLinks {
public:
    CUrlLinks() = default;
    CUrlLinks(const CUrlLinks&) = delete;

    void Begin(CMwNod* owner);
    bool End();                                // whether areas came or went since Begin
    bool RemoveLinksOf(const CPlugTree* tree); // and of its children; null: all. False when there are none

    void OnCharacter(char16_t character, const GmRect& rect, CPlugTree* tree, SPlugFontTextState& state);
    void OnLineEnd(const SPlugFontTextState& state) { m_IsLineEnded = state.Link.has_value(); }

    std::span<SUrlLink> GetLinks() { return m_Links; }

private:
    struct SShown {
        const CPlugTree* Tree; // also when it has ended
        CMwNodWatch<CPlugTree> Watch;
    };
    void OnTreeEnds(CMwNod*);

    std::vector<SUrlLink> m_Links;
    std::vector<SShown> m_Trees;
    CMwNod* m_Owner = nullptr;
    bool m_IsChanged = false, m_IsLineEnded = false;
};
