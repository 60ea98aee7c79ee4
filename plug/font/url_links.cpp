/*
 * Gathers the areas that links cover while a text is laid out, one for each line that a link
 * reaches. Begin sets the owner for new areas, OnCharacter opens an area or widens the last one,
 * and End sorts out the areas without a tree. Characters must come in the order of the text, with
 * OnLineEnd between lines.
 */
#include "plug/font/url_links.h"

#include "plug/geometry/tree.h"

void CUrlLinks::Begin(CMwNod* owner)
{
    m_Owner = owner;
    m_IsChanged = m_HasLineEndedInLink = false;
}

bool CUrlLinks::End()
{
    m_Owner = nullptr;
    // Removes the areas of lines that are not shown. If the first area of a link is removed, the next one takes over
    // the target.
    for (size_t i = 1; i < m_LinkAreas.size(); ++i) {
        // Going forward carries a target over several hidden lines: if the first two of three
        // areas have no tree, the second takes the target from the first, and the third from the
        // second.
        if (!m_LinkAreas[i].IsContinuation || m_LinkAreas[i - 1].Tree) continue;
        m_LinkAreas[i].Target = m_LinkAreas[i - 1].Target;
        m_LinkAreas[i].IsContinuation = false;
    }
    std::erase_if(m_LinkAreas, [](const SUrlLink& link) { return !link.Tree; });
    return std::exchange(m_IsChanged, false);
}

void CUrlLinks::OnCharacter(char16_t character, const GmRect& rect, CPlugTree* tree, SPlugFontTextState& state)
{
    if (!state.Link) return;
    SPlugFontTextState::SLink& link = *state.Link;
    const bool isOnNewLine = std::exchange(m_HasLineEndedInLink, false);
    const bool goesOn = std::exchange(link.HasArea, true) && !m_LinkAreas.empty();
    if (!goesOn || isOnNewLine) {
        if (tree && !std::ranges::count(m_Trees, tree, &SWatchedTree::Tree))
            m_Trees.push_back({ tree, CMwNodWatch<CPlugTree>(MwBind<&CUrlLinks::OnTreeEnds, CMwNod*>(*this), tree) });
        m_LinkAreas.push_back({ rect, tree, m_Owner, goesOn ? u"" : link.ExplicitTarget, link.Kind, goesOn });
        m_IsChanged = true;
    }
    GmRect& area = m_LinkAreas.back().Rect;
    area = { std::min(area.XMin, rect.XMin), std::min(area.YMin, rect.YMin), std::max(area.XMax, rect.XMax),
             std::max(area.YMax, rect.YMax) };
    // Without an explicit target, the text of the link becomes its target, gathered in its first
    // area even when the link has gone on to later lines.
    if (!link.ExplicitTarget.empty()) return;
    const auto first =
        std::find_if(m_LinkAreas.rbegin(), m_LinkAreas.rend(), [](auto& each) { return !each.IsContinuation; });
    if (first != m_LinkAreas.rend()) first->Target += character;
}

bool CUrlLinks::RemoveLinksOf(const CPlugTree* tree)
{
    const auto isGoing = [tree](const SUrlLink& link) {
        return !tree || link.Tree == tree || (link.Tree && link.Tree->GetParent() == tree);
    };
    const bool anyWent = std::erase_if(m_LinkAreas, isGoing) > 0;
    m_IsChanged |= anyWent;
    return anyWent;
}

void CUrlLinks::OnTreeEnds(CMwNod*)
{
    // The entry that ended is the one whose watch now reads as empty; the argument is not needed.
    const auto ended = std::ranges::find_if(m_Trees, [](const SWatchedTree& shown) { return !shown.Watch; });
    m_IsChanged |= std::erase_if(m_LinkAreas, [&](const SUrlLink& link) { return link.Tree == ended->Tree; }) > 0;
    m_Trees.erase(ended);
}
