#pragma once

#include "game/menus/menus_part.h"

#include <functional>

class CGameCtnBlock;

// Lets the player choose in steps which of a block's objects is shown, and the type, the density and the set of decals
// on this object. Each step offers what exists for the choices before. After the object, the dialog first offers the
// sets of the first type and density. From there, the player can go back to choose another density or type.
class CDecalDialog : public CGameMenusPart {
    MW_PART(CDecalDialog, CGameCtnMenus)
    using CGameMenusPart::CGameMenusPart;
    void Clean() override { DialogEditorSelectDecal_ResetState(); }

    static constexpr u32 kNone = 0xFFFFFFFF;
    struct SChoice {
        u32 SolidVariant = kNone, Type = kNone, Density = kNone, Variant = kNone;
    };
    using FDone = std::function<void(bool isAccepted, const SChoice& choice)>;
    // If `onlyTypeAndDensity`, the dialog only asks for type and density, and offers all of them.
    CGameCtnMenus::CAnswer DialogEditorSelectDecal_Show(CGameCtnBlock& block, bool onlyTypeAndDensity, FDone done);
    const SChoice& GetChoice() const { return m_Choice; }

private:
    enum EStep : u32 { kIdle, kSolidVariant, kType, kDensity, kVariant };
    void DialogEditorSelectDecal_ResetState();
    void DialogEditorSelectDecal_Refresh();
    void DialogEditorSelectDecal_OnOk() { End(true); }
    void DialogEditorSelectDecal_OnBack();
    template <u32 Index> void ChooseSolidVariant();
    template <u32 Index> void ChooseType();
    template <u32 Index> void ChooseDensity();
    template <u32 Index> void ChooseVariant();
    void End(bool isAccepted);
    void GoTo(EStep step);
    u32 CountSets(u32 solidVariant, u32 type, u32 density) const;

    EStep m_Step = kIdle;
    SChoice m_Choice;
    bool m_OnlyTypeAndDensity = true;
    CMwNodLink<CGameCtnBlock> m_Block;
    FDone m_Done;
};
