#pragma once

#include "core/nod.h"
#include "core/text/text.h"
#include "game/skin_ref.h"
#include "plug/file/picture_budget.h"

class CFuncEnum;
class CPlugBitmap;
class CSystemPackDesc;

// A player's picture: a file, or an archive with a face for each mood.
class CGameAvatar : public CMwNod {
    MW_CLASS(CGameAvatar, CMwNod)

    enum EExpression : u32 { Normal, Sad, Happy };

    ~CGameAvatar() override;
    static CMwNodRef<CGameAvatar> CreateFromPack(CSystemPackDesc* pack);
    void SetFromPack(CSystemPackDesc* pack); // asks for it when it is not here
    void ResetImage();
    // As it travels with the player's record. Without custom data nothing of it does.
    void NetArchive(CClassicArchive& archive, bool isCustomDataOff);

    CPlugBitmap* GetImage(u32 expression); // the application's picture while there is none
    CMwNodRef<CFuncEnum> MakeImageFunc();  // for controls
    CFastStringInt GetPackName() const;
    CSystemPackDesc* GetPack() const { return PackDesc.Get(); } // null for none
    const SGameSkinRef& GetSkin() const { return m_Skin; }

private:
    static constexpr u32 kReserve = 16 << 20; // bytes: everybody in the session holds everybody's
    CMwNodRef<CPlugBitmap> LoadImage(std::string_view name);

    SGameSkinRef m_Skin;
    std::vector<CMwNodRef<CPlugBitmap>> m_Images; // by expression: none, the normal one, or all
    CPictureBudget m_Budget{ kReserve };
    CMwNodRef<CSystemPackDesc> PackDesc;
};

// By the smileys of a chat line; who laughs and cries is happy.
CGameAvatar::EExpression GetExpressionFromText(std::u16string_view text);
