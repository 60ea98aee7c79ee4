/*
 * Declares the state that the menus of a title keep. Simple values are open to callers, while tip
 * counts and pages are private, because they have to be found by key.
 */
#pragma once

#include "core/gm/gm.h"
#include "core/id.h"
#include "game/profile/chunk.h"

// What the menus of a title remember.
class CGamePlayerProfileChunk_InterfaceSettings : public CGamePlayerProfileChunk {
    MW_CLASS(CGamePlayerProfileChunk_InterfaceSettings, CGamePlayerProfileChunk)

    u32& GetTipCount(CMwId tips); // how often `tips` were shown
    // Gives 0 if no page was set for this pair.
    u32 GetPage(CMwId campaign, u32 group) const;
    void SetPage(CMwId campaign, u32 group, u32 page);

    u32 MenuLeagueFilter = 0, MenuInternetView = 0, DynamicLoadScreenIndex = 0;
    bool ClickedOnShare = false, WarnUserForAvatars = true, EditorHelp = true;
    std::array<CFastStringInt, 3> RecentMapTypes, RecentMapStyles; // the newest first
    std::array<GmVec3, 5> PainterColors;

    // The five colours start at 1, 1, 1 until a stored chunk replaces them.
    CGamePlayerProfileChunk_InterfaceSettings() { PainterColors.fill({ 1, 1, 1 }); }

private:
    struct STips {
        CMwId Id;
        u32 Count = 0;
        void Archive(CClassicArchive& archive);
    };
    struct SPage {
        CMwId Campaign;
        u32 Group = 0, Page = 0;
        void Archive(CClassicArchive& archive);
    };
    void ArchiveSettings(CClassicArchive& archive);

    // GetTipCount returns references into this vector, so they should not be kept across calls.
    std::vector<STips> m_TipCounts;
    std::vector<SPage> m_Pages;
};
