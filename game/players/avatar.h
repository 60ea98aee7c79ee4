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
    void SetFromPack(CSystemPackDesc* pack); // requests the pack if its file is missing
    void ResetImage();
    // Archives the picture within the player's record. With `isCustomDataOff` no picture is sent, and none is accepted.
    void NetArchive(CClassicArchive& archive, bool isCustomDataOff);

    CPlugBitmap* GetImage(u32 expression); // the application's picture while the player has none
    CMwNodRef<CFuncEnum> MakeImageFunc();  // for controls that show the picture
    CFastStringInt GetPackName() const;
    CSystemPackDesc* GetPack() const { return PackDesc.Get(); } // null if the avatar has no pack
    const SGameSkinRef& GetSkin() const { return m_Skin; }

private:
    // In bytes. The pictures of one avatar share this reserve if they take much memory for the size of their files. It
    // is small, because every machine holds the pictures of all players.
    static constexpr u32 kLargePictureReserve = 16 << 20;
    CMwNodRef<CPlugBitmap> LoadImage(std::string_view name);

    SGameSkinRef m_Skin;
    std::vector<CMwNodRef<CPlugBitmap>> m_Images; // by EExpression; empty until GetImage loads them
    CPictureBudget m_Budget{ kLargePictureReserve };
    CMwNodRef<CSystemPackDesc> PackDesc;
};

// Chooses the expression by the smileys of a chat line. If the line has both happy and sad smileys, the expression is
// happy.
CGameAvatar::EExpression GetExpressionFromText(std::u16string_view text);
