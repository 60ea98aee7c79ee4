#pragma once

#include "game/menus/menus_part.h"
#include "system/packs/pack_desc.h"

#include <functional>
#include <optional>

// Lets the player choose one of many contents: musics, pictures, sounds.
class CPackDialog : public CGameMenusPart {
    MW_PART(CPackDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Question = {}; }

    static constexpr u32 kDefault = 0xFFFFFFFF; // the answer that stands for none of the packs
    struct SQuestion {
        std::vector<CMwNodRef<CSystemPackDesc>> Packs;
        CFastStringInt Title;
        u32 Selected = kDefault;         // the index of the pack that is marked in the list
        bool HasDefault = false;         // offers an entry for kDefault
        CFastStringInt DefaultName = {}; // the text of the entry for kDefault; if empty, "Default"
        CFastStringInt ImportLabel = {}; // the text of the button that adds a pack
        // Lets the player add a pack, and returns its index, which becomes the answer. Without this function, the
        // button that adds a pack is hidden.
        std::function<CMwRoutineOf<std::optional<u32>>()> Import = {};
    };
    // Returns the index of the chosen pack, or kDefault. Returns nothing if the player cancels.
    static CMwRoutineOf<std::optional<u32>> DialogChoosePackDesc(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    static constexpr u32 kAddItem = 0x1000, kDefaultEntry = 0x10000, kPerPage = 8;
    CGameMenuFrame* SetUp(const SQuestion& question);
    void DialogChoosePackDesc_OnNextPage() { GoTo(m_Page + 1); }
    void DialogChoosePackDesc_OnPrevPage() { GoTo(m_Page - 1); }
    void DialogChoosePackDesc_DrawCurPage();
    void GoTo(u32 page);
    void Choose(u32 pack);
    u32 CountEntries() const { return u32(m_Question.Packs.size()) + m_Question.HasDefault; }
    u32 CountPages() const { return (CountEntries() + kPerPage - 1) / kPerPage; }

    SQuestion m_Question;
    u32 m_Page = 0;
};
