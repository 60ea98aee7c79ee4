#pragma once

#include "game/asset_editors/skins/skin_preview.h"
#include "game/identifier.h"

class CControlListItem;

// A vehicle, and the skin that the player has chosen for it.
struct SGameVehicleSkin {
    SGameCtnIdentifier Vehicle;
    CMwNodRef<CSystemPackDesc> Skin = {}; // null if no skin is chosen
};

// Lets the player choose a skin for each vehicle. One grid has the vehicles, and one the skins of the current vehicle.
// A preview beside the grids shows the vehicle in its skin. Artists try their skins here.
class CGameMenuSkinChooser : public CMwNod {
    MW_CLASS(CGameMenuSkinChooser, CMwNod)

    struct SOptions {
        std::vector<SGameVehicleSkin> ChosenSkins; // vehicles that cannot be found or loaded are not offered
        SGameCtnIdentifier FirstShownVehicle = {};
        bool IsForPainter = false; // also offers skins that may be painted but not worn, because an image is faulty
    };
    // `card` needs a grid of cards, "GridCards", in each of its frames "FrameVehicles" and "FrameSkins". The caller
    // must have set up both grids with GetCardStyle.
    CGameMenuSkinChooser(CGameCtnApp& app, const SMenuSceneContext& context, CControlContainer* card,
                         const SOptions& options);
    ~CGameMenuSkinChooser() override;
    static CFastString GetCardStyle(CMwNod* nod);
    CGameControlGridCard* GetVehicleGrid() const; // null unless there are several vehicles
    CGameControlGridCard* GetSkinGrid() const { return FindGrid("FrameSkins"); }

    bool OnInputEvent(const SInputValue& event);
    void Update(u32 timeMs); // called in each frame

    void SelectVehicle(u32 index);
    void SelectSkin(CSystemPackDesc* skin);
    void OnVehicleGridSelect();
    void OnSkinGridSelect();
    void ApplySkinToAll(); // gives the current skin to all vehicles that offer it

    CGameCtnArticle* GetArticle() const; // returns the article of the current vehicle; null if there is no vehicle
    CSystemPackDesc* GetSkin() const;
    std::vector<SGameVehicleSkin> GetChosenSkins() const;
    // Returns an error text if the skin is a draft, as IsSkinDraft tells, but contains no TGA picture. Otherwise
    // returns an empty text.
    static CFastStringInt CheckSkinArchive(CSystemPackDesc* skin);
    CFastStringInt TakeMessage() { return std::exchange(m_Message, {}); }

    CSkinPreview Preview;

private:
    struct SVehicle {
        CMwNodRef<CGameCtnArticle> Article;
        CMwNodRef<CGameCtnObjectInfo> Info;
        CMwNodRef<CSystemPackDesc> ChosenSkin;
    };
    struct SShortcut;
    static std::span<const SShortcut> GetShortcuts();
    bool IsForShownModel(const SShortcut& shortcut) const;

    CScene3d* GetScene() const { return Preview.GetScene(); }
    CGameControlGridCard* FindGrid(const char* frame) const;
    void FillSkinItems();
    void AddSkin(CSystemPackDesc* skin, const CFastStringInt& name);
    bool IsAlsoOfferedToOtherVehicles(const CSystemPackDesc* skin) const;
    u32 GetSkinIndex() const; // the place of the current skin in `m_SkinItems`, or kNoPlace
    void RunPressedShortcuts();
    CFastStringInt GetHelp() const;

    // What the shortcuts do.
    template <auto Setting> void Toggle() { Preview.Settings.*Setting = !(Preview.Settings.*Setting); }
    template <auto Setting, u32 Count, u32 Step = 1> void Next()
    {
        Preview.Settings.*Setting = (Preview.Settings.*Setting + Step) % Count;
    }
    template <int Way> void StepSkin();
    template <u32 Step> void StepQuality();
    template <int Way> void StepLod();
    template <u32 Type> void PostCharacterEvent() { Preview.PostCharacterEvent(Type); }
    void Reload() { SelectVehicle(m_CurrentVehicle); }
    void ExportSkinAsDds();

    const CMwNodLink<CGameCtnApp> m_App;
    const CMwNodLink<CControlContainer> m_Card;
    const bool m_IsForPainter;
    std::vector<SVehicle> m_Vehicles;
    u32 m_CurrentVehicle = 0;
    std::vector<CMwNodRef<CControlListItem>> m_SkinItems; // Nod1 of each item is its skin
    CMwNodRef<CSystemPackDesc> m_Skin;
    std::vector<const SShortcut*> m_PressedShortcuts;
    CFastStringInt m_Message; // an error for the player, until TakeMessage fetches it
};
