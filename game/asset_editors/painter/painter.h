#pragma once

#include "core/commands/routine.h"
#include "game/application/task.h"
#include "game/asset_editors/painter/libraries.h"
#include "game/asset_editors/painter/tool_values.h"
#include "game/menus/menu_input.h"
#include "system/packs/pack_desc.h"

#include <optional>

class CControlContainer;
class CGameCtnMenus;

// Lets the player paint the skin of a vehicle or character on the model itself: with a colour, with images that are
// projected onto it or stuck to it, or with layers over the whole texture.
class CGameCtnPainter : public CMwNod, private SGameMenuInputWatcher {
    MW_CLASS(CGameCtnPainter, CMwNod)

    CGameCtnPainter();
    ~CGameCtnPainter() override;

    // Starts to paint `skin`, with the controls of `page`. Returns false if the skin cannot be painted, or if the
    // graphics device has too little memory.
    bool Start(CGameCtnMenus& menus, CControlContainer& page, CGameCtnArticle& article, CSystemPackDesc& skin);
    void Stop();                                              // drops changes that were not saved
    bool IsModified() const { return m_IsModified; }          // since the last save
    CSystemPackDesc* GetSkin() const { return m_Skin.Get(); } // the skin saved last, or else the one given to `Start`

    // AskSaveAs asks for the file in which a skin is to be saved. See game/dialogs/editing/save_skin_as.cpp.
    struct SSaveAs {
        CMwNodRef<CSystemFid> File = {}; // null if the player has cancelled
        bool IsDds = false;
    };
    static CMwRoutineOf<SSaveAs> AskSaveAs(CMwNodRef<CGameCtnMenus> menus, CMwNodRef<CGameCtnArticle> article,
                                           CMwNodRef<CSystemPackDesc> skin);

private:
    struct SSession; // exists from `Start` to `Stop`: session.h

    void SetUpSession(CControlContainer& page);
    void UpdateCamera(); // called in each frame, before `Update`
    void Update();
    void UpdateTool();
    void Restore(); // restores the pictures that the graphics device may have lost

    // Defined in input.cpp: what the player does with keys and pointer.
    bool OnInputBefore(const SInputValue& event) override;
    bool OnInputAfter(const SInputValue& event) override;
    bool OnKey(u32 character);
    void UseToolAtPointer();
    void OnRightClick();
    void DropReleasedKeys();
    void TurnOrScaleToolByWheel(float delta);
    bool IsPointerOverInterface() const;

    // Tools: tools.cpp
    void SetPainterMode(EPaintMode mode);
    void SetPainterModeUpToLayer(EPaintMode mode);
    EPaintMode GetPainterMode() const { return m_Tool.Mode; }
    template <EPaintMode Mode> bool IsMode() const { return m_Tool.Mode == Mode; }
    template <EPaintMode Mode> void SelectMode(const bool&) { SetPainterMode(Mode); }
    void SelectDepthFadePicture();
    bool HasImage() const; // true if the tool is a brush or a sticker that has an image or a text
    float GetScaleNormalized() const;
    void SetScaleNormalized(const float& scale);
    void SetShininess(const float& shininess);
    void HasToAlignSticker();
    void LetGoOfSticker();
    void ImageQuarterRotLeft() { m_Tool.RotateAngle(-kPi / 2); }
    void ImageQuarterRotRight() { m_Tool.RotateAngle(kPi / 2); }
    void ToggleStickerPickUp(const bool&);
    void ToggleImageMirroring(const bool&) { m_Tool.IsImageMirrored = !m_Tool.IsImageMirrored; }
    void ToggleSymmetry(const bool&) { m_Tool.IsSymmetric = !m_Tool.IsSymmetric; }
    void TogglePicker(const bool&) { SetColorPickerMode(!m_IsPickingColor); }
    void SetColorPickerMode(bool isOn);
    void PickColor();
    void FillWithoutUndoStep(const GmColor& color);
    void ApplySelectedLayer();
    bool GetIsImageText() const { return m_Tool.IsText(); }
    void CreateTextBitmap(const bool&);

    void PushUndo(); // call it before each change that the player can undo
    void Undo();
    void Redo();
    void MarkModified();
    void ShowUndo() const;

    // Images and colours: palette.cpp
    SPaintLibrary& GetLibrary();
    const SPaintLibrary& GetLibrary() const { return const_cast<Self*>(this)->GetLibrary(); }
    void LoadLibraries();
    bool UseImage(const SPaintItem& item); // returns false if the image does not load
    void OnImagePicked();
    void OnMaskPicked();
    void OnColorChosen(GmColor color, bool isSameDrag);
    void UseCustomColor(u32 slot);
    template <u32 Slot> void OnCustomColorClicked() { UseCustomColor(Slot); }
    template <u32 TeamColorIndex> void OnTeamColorChosen(GmColor color, bool isSameDrag);
    void SetUpImagesAndColors();
    bool HasTeams() const;
    void EngageColorChooserMode();
    void OnButtonCurrentColorClicked();
    void WantHelpDialog();
    void OnOkInHelpFrame();

    // Defined in saving.cpp:
    void SaveSkin();
    void SaveSkinAs();
    void SaveSkinAs_OnOk();
    void ReloadSkin();
    void LoadTexture();
    void StartSavingOrShowRefusal(CSystemFid* target);
    CMwRoutine Save(CMwNodRef<CSystemFid> target);
    SResult Write(CSystemFid& target);
    void ReadSkinFile();

    // Getters and a setter for the class table.
    CSceneMobil* GetPlayerMobil() const;
    CGameControlCameraOrbital3d* GetCamera() const;
    CPlugShader* GetPaintSolidShader() const;
    void SetPaintSolidShader(CPlugShader* shader);
    CPlugSolid* GetPaintSolid() const;
    CPlugBitmap* GetIconSkinBitmap() const;
    CPlugBitmap* GetBitmapText() const;

    CMwNodLink<CGameCtnMenus> m_Menus;
    CMwNodRef<CGameCtnArticle> m_Article;
    CMwNodRef<CSystemPackDesc> m_Skin;
    CMwNodRef<CGameCtnPainterSetting> m_Setting;
    std::unique_ptr<SSession> m_Session;
    u32 m_StartTime = 0; // when the painter was started, in ms
    bool m_IsModified = false;

    SPaintToolValues m_Tool;
    std::optional<GmColor> m_LastFill; // the colour of the last fill, until anything else changes the picture
    bool m_IsPickingColor = false, m_IsChooserOpen = false;
    bool m_IsStroking = false; // true while the user paints with the mouse button held down
    // True: a click picks the sticker up, and the next click paints it. False: each click paints it.
    bool m_ClickPicksUpSticker = false;
    enum class EWheel { Zooms, Turns, Scales } m_Wheel = EWheel::Zooms;
    bool m_IsCtrlHeld = false;
    CFastStringInt TextToCreateBitmap;

    SPaintLibrary m_Stickers, m_Stencils, m_Layers, m_Masks, m_NoImages;
    CMwNodRef<CPlugBitmap> m_Image;        // the selected image
    std::array<GmColor, 5> m_CustomColors; // the colours that the player has stored
    SSaveAs m_SaveAs;
    CGameTask m_Saving;
};
