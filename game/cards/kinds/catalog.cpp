/*
 * Fills cards with the picture and the name of a vehicle, an article or a chapter. BindActions
 * fetches the pictures each time a card is bound, and DisconnectChilds lets go of them. The three
 * cards share one list of childs and differ in where the name comes from: the vehicle card stores
 * its text, while the other two work it out in GetName.
 */
#include "control/lookup.h"
#include "core/text/i18n.h"
#include "game/cards/card.h"
#include "game/map/catalog/chapter.h"
#include "game/map/object_info.h"
#include "plug/file/bitmap.h"

// Cards for vehicles and for entries of the catalogue. Each card shows a picture and a name.

class CGameControlCardCtnVehicle : public CGameCardOf<CGameCtnObjectInfo> {
    MW_CLASS(CGameControlCardCtnVehicle, CGameControlCard)

    CGameControlCardCtnVehicle();
    void SetDisplayedNod(CMwNod* nod) override;
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;

private:
    CMwNodRef<CPlugBitmap> Icon;
    CFastStringInt StrName; // keeps the last name while there is no vehicle
};

class CGameControlCardCtnArticle : public CGameCardOf<CGameCtnArticle> {
    MW_CLASS(CGameControlCardCtnArticle, CGameControlCard)

    CGameControlCardCtnArticle();
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;

private:
    CFastStringInt GetName() const;

    CMwNodRef<CPlugBitmap> Icon;
};

class CGameControlCardCtnChapter : public CGameCardOf<CGameCtnChapter> {
    MW_CLASS(CGameControlCardCtnChapter, CGameControlCard)

    CGameControlCardCtnChapter();
    void DisconnectChilds() override;
    void BindActions(CMwNod* nod) override;

private:
    CFastStringInt GetName() const;

    CMwNodRef<CPlugBitmap> Icon, BannerChallenge;
};

// StrName is a plain field here, written by BindActions. On the other two cards it is computed
// from the displayed object.
MW_CLASS_TABLE(CGameControlCardCtnVehicle) = {
    .ClassId = 0x030DD000,
    .Factory = MwNew<CGameControlCardCtnVehicle>,
    .Members = {
        NODE(Icon, CPlugBitmap),
        FIELD(StrName),
    },
};

MW_CLASS_TABLE(CGameControlCardCtnArticle) = {
    .ClassId = 0x030D5000,
    .Factory = MwNew<CGameControlCardCtnArticle>,
    .Members = {
        NODE(Icon, CPlugBitmap),
        SHOWS_BY(StrName, GetName),
    },
};

MW_CLASS_TABLE(CGameControlCardCtnChapter) = {
    .ClassId = 0x030D8000,
    .Factory = MwNew<CGameControlCardCtnChapter>,
    .Members = {
        NODE(Icon, CPlugBitmap),
        NODE(BannerChallenge, CPlugBitmap),
        SHOWS_BY(StrName, GetName),
    },
};

static constexpr SGameCardChild kCatalogChilds[] = {
    { "ButtonIcon", "Icon" },
    { "EntryName", "StrName" },
    // ButtonBannerChallenge is only on the cards of chapters.
    { "ButtonBannerChallenge", "BannerChallenge" },
};
// Takes only the first two entries, the icon and the name. The entry for the banner must therefore
// stay last in the list.
CGameControlCardCtnVehicle::CGameControlCardCtnVehicle() : CGameCardOf(std::span(kCatalogChilds).first(2)) {}
CGameControlCardCtnArticle::CGameControlCardCtnArticle() : CGameCardOf(std::span(kCatalogChilds).first(2)) {}
CGameControlCardCtnChapter::CGameControlCardCtnChapter() : CGameCardOf(kCatalogChilds) {}

// Vehicles.

void CGameControlCardCtnVehicle::SetDisplayedNod(CMwNod* nod)
{
    const auto* const item = NodAs<CGameCtnObjectInfo>(nod);
    // An object of another type is ignored, and the card goes on showing what it showed before.
    // Null, or an object of a class that is not CGameCtnObjectInfo, leaves `item` null and is
    // passed on to the base class.
    if (item && !IsVehicleType(item->ObjectInfoType)) return;
    CGameControlCard::SetDisplayedNod(nod);
}

void CGameControlCardCtnVehicle::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    // Cleared before the test for null, so that a card without a vehicle does not keep the picture
    // of the last one. StrName is written only after that test.
    Icon = nullptr;
    const CGameCtnObjectInfo* const vehicle = GetDisplayed();
    if (!vehicle) return;
    Icon = LoadImageForControl(GetListedChild("ButtonIcon"), vehicle->BannerProfileFid.Fid.Get());
    // The name is the text of the identifier, without translation.
    StrName = Widen(vehicle->Ident.Id.GetText());
}

void CGameControlCardCtnVehicle::DisconnectChilds()
{
    CGameControlCard::DisconnectChilds();
    // Gives up the card's reference to the picture once the base class has disconnected the
    // childs. The next BindActions loads it again.
    Icon = nullptr;
}

// Articles.

void CGameControlCardCtnArticle::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    if (!GetDisplayed()) return;
    Icon = GetDisplayed()->GetIconBitmap();
    // An article without a picture hides the button. Because this is set on each binding, the
    // button comes back for the next article that has one.
    SetControlVisible(GetListedChild("ButtonIcon"), bool(Icon));
}

void CGameControlCardCtnArticle::DisconnectChilds()
{
    CGameControlCard::DisconnectChilds();
    Icon = nullptr;
}

CFastStringInt CGameControlCardCtnArticle::GetName() const
{
    if (!GetDisplayed()) return {};
    // The prefix is part of the key for the translation, so an article named "Car" is looked up as
    // "|ArticleName|Car". The filter runs last and so also applies to the translated text.
    return FilterText(CClassicI18n::s_Instance.Translate(u"|ArticleName|" + GetDisplayed()->Name));
}

// Chapters.

void CGameControlCardCtnChapter::BindActions(CMwNod* nod)
{
    CGameControlCard::BindActions(nod);
    const CGameCtnChapter* const chapter = GetDisplayed();
    if (!chapter) return;
    // Each picture is loaded for the control that shows it, so the childs must be connected by
    // now.
    Icon = LoadImageForControl(GetListedChild("ButtonIcon"), chapter->Icon.Get());
    BannerChallenge = LoadImageForControl(GetListedChild("ButtonBannerChallenge"), chapter->MapBanner.Get());
}

void CGameControlCardCtnChapter::DisconnectChilds()
{
    CGameControlCard::DisconnectChilds();
    // Both pictures are released here, the icon and the banner.
    Icon = BannerChallenge = nullptr;
}

CFastStringInt CGameControlCardCtnChapter::GetName() const
{
    const CGameCtnChapter* const chapter = GetDisplayed();
    if (!chapter) return {};
    // A chapter without a display name of its own takes the name of its collection, which has to
    // be widened to the same text type.
    return chapter->Header.DisplayName.empty() ? Widen(GetCollectionName(chapter->CollectionId))
                                               : chapter->Header.DisplayName;
}
