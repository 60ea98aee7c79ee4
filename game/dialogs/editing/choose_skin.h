#pragma once

#include "game/cards/grid_card.h"
#include "game/map/catalog/article.h"
#include "game/menus/menus_part.h"

#include <functional>

// Lets the player pick one of the skins of an article, name it, remove it, or add one from the web.
class CSkinDialog : public CGameMenusPart {
    MW_PART(CSkinDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { m_Article = {}, m_Edited = {}, m_Preview = {}; }

    struct SQuestion {
        CMwNodRef<CGameCtnArticle> Article;
        std::optional<SSha256> Skin = {};       // to begin with; zeros: the default, none: the present one
        CMwNodRef<CSystemPackDesc> Edited = {}; // given: he chooses a file for it
        bool AllowsAdd = true;
        std::optional<bool> SavesAsDds = {};                                      // given: he may choose
        std::function<void(u32 skin)> Preview = {};                               // shows each that he looks at
        std::function<bool(std::u16string_view extension)> AcceptsExtension = {}; // of what is added; none: any
    };
    struct SChoice {
        bool IsCancelled = true;
        u32 Skin = CGameCtnArticle::kNoSkin;
        CMwNodRef<CSystemFid> File = {}; // for the edited one; whatever it is may give way
        bool SavesAsDds = false;
    };
    static CMwRoutineOf<SChoice> DialogChooseSkin(CMwNodRef<CGameCtnMenus> menus, SQuestion question);

private:
    CGameMenuFrame* SetUp(const SQuestion& question);
    void FillGrid(bool addsDefault);
    void OnPick();
    void ShowSelection();
    const CSystemPackDesc& GetNamedSkin() const;
    CMwRoutineOf<CMwNodRef<CSystemFid>> FindFile();
    CMwRoutine Add(std::function<bool(std::u16string_view)> acceptsExtension);
    CGameControlGridCard* FindGrid() const;

    u32 DialogChooseSkin_SelectIndex = CGameCtnArticle::kNoSkin;
    CFastStringInt DialogChooseSkin_Name;
    bool DialogChooseSkin_SaveAsDds = false;
    CMwNodRef<CGameCtnArticle> m_Article;
    CMwNodRef<CSystemPackDesc> m_Edited;
    std::function<void(u32 skin)> m_Preview;
};
