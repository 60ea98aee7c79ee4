/*
 * Stores what the menus remember and looks up tip counts and pages by linear search in two
 * vectors. The member table shows only the simple numbers and flags. The recent types and styles,
 * the colours, the tips and the pages pass through ArchiveSettings alone.
 */
#include "game/profile/chunks/interface_settings.h"

#include "core/chunk_rows.h"

#include <algorithm>

MW_CLASS_TABLE(CGamePlayerProfileChunk_InterfaceSettings) = {
    .ClassId = 0x0312E000,
    .Factory = MwNew<CGamePlayerProfileChunk_InterfaceSettings>,
    .Members = {
        FIELD(MenuLeagueFilter),
        FIELD(MenuInternetView),
        FIELD(DynamicLoadScreenIndex),
        FIELD(ClickedOnShare),
        FIELD(WarnUserForAvatars),
        FIELD(EditorHelp),
    },
    .Chunks = {
        {0x000, kSaved | kSkippable, VERSIONED(0, it.ArchiveSettings(archive))},
    },
};

void CGamePlayerProfileChunk_InterfaceSettings::STips::Archive(CClassicArchive& archive)
{
    DoFields(archive, Id, Count);
}

void CGamePlayerProfileChunk_InterfaceSettings::SPage::Archive(CClassicArchive& archive)
{
    DoFields(archive, Campaign, Group, Page);
}

void CGamePlayerProfileChunk_InterfaceSettings::ArchiveSettings(CClassicArchive& archive)
{
    DoFields(archive, MenuLeagueFilter, MenuInternetView, DynamicLoadScreenIndex, ClickedOnShare, WarnUserForAvatars,
             EditorHelp, RecentMapTypes, RecentMapStyles, PainterColors);
    DoList(archive, m_TipCounts, 8);
    DoList(archive, m_Pages, 12);
}

u32& CGamePlayerProfileChunk_InterfaceSettings::GetTipCount(CMwId tips)
{
    const auto found = std::ranges::find(m_TipCounts, tips, &STips::Id);
    // Unknown tips get an entry with count 0, so callers can increment the result directly. The
    // reference points into the vector, and a later call that adds an entry can invalidate it.
    return (found == m_TipCounts.end() ? m_TipCounts.emplace_back(STips{ .Id = tips }) : *found).Count;
}

u32 CGamePlayerProfileChunk_InterfaceSettings::GetPage(CMwId campaign, u32 group) const
{
    const auto found = std::ranges::find_if(
        m_Pages, [&](const SPage& page) { return page.Campaign == campaign && page.Group == group; });
    // A page that was never set and a stored page 0 look the same to the caller.
    return found == m_Pages.end() ? 0 : found->Page;
}

void CGamePlayerProfileChunk_InterfaceSettings::SetPage(CMwId campaign, u32 group, u32 page)
{
    // Removing the old entry first leaves one per campaign and group, with the latest at the end.
    std::erase_if(m_Pages, [&](const SPage& each) { return each.Campaign == campaign && each.Group == group; });
    m_Pages.push_back({ campaign, group, page });
}
