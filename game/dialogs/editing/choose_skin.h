#pragma once

#include "game/cards/grid_card.h"
#include "game/map/catalog/article.h"
#include "game/menus/menus_part.h"

#include <functional>

// Lets the player pick one of the skins of an article, name it, remove it, or add one from the web.
class CSkinDialog : public CGameMenusPart {
    MW_PART(CSkinDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Article = {}, m_Preview = {}; }

    struct SQuestion {
        CMwNodRef<CGameCtnArticle> Article;
        SSha256 Skin = {};                          // to begin with; none: the present one
        bool AllowsEdit = false, AllowsAdd = true;  // edited skins get a name, and are those of the player's car
        std::optional<bool> SavesAsDds = {};        // given: he may choose
        std::function<void(u32 skin)> Preview = {}; // shows each that he looks at
        std::function<bool(std::u16string_view extension)> AcceptsExtension = {}; // of what is added; none: any
    };
    struct SChoice {
        bool IsCancelled = true;
        u32 Skin = CGameCtnArticle::kNoSkin;
        CFastStringInt Name = {}; // that the player gave an edited one, as he typed it
        bool SavesAsDds = false;
    };
    static CMwRoutineOf<SChoice> DialogChooseSkin(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    u32 FindFirstSkin(const SQuestion& question) const;
    CGameMenuFrame* SetUp(const SQuestion& question);
    void FillGrid(bool addsDefault);
    void OnPick();
    void ShowSelection();
    CMwRoutineOf<bool> IsNameRefused();
    CMwRoutine Add(std::function<bool(std::u16string_view)> acceptsExtension);
    CGameControlGridCard* FindGrid() const;

    u32 DialogChooseSkin_SelectIndex = CGameCtnArticle::kNoSkin;
    CFastStringInt DialogChooseSkin_Name;
    bool DialogChooseSkin_SaveAsDds = false;
    CMwNodRef<CGameCtnArticle> m_Article;
    std::function<void(u32 skin)> m_Preview;
};
