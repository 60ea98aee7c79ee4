#pragma once

#include "core/nod_link.h"
#include "game/map_editor/parts.h"

class CEditorInventory;
class CThumbnailCameraDialog;
class CGameCtnArticleNodeDirectory;
struct SGameCtnIdentifier;

// The screen of the map editor. It comes from a file: buttons, fields, lists and frames are found by their names, and
// what is missing is passed over.
class CGameCtnEditorCommonInterface : public CMapEditorScreen {
    MW_CLASS(CGameCtnEditorCommonInterface, CMapEditorScreen)

    CGameCtnEditorCommonInterface();
    ~CGameCtnEditorCommonInterface() override;

    void Init(CGameCtnEditorCommon& editor) override;
    void SetShown(bool isShown) override;
    void Update() override;
    void OnModesChanged() override;
    void OnValidationChanged() override;
    bool OnInputEvent(const SInputValue& event) override;
    bool HasFocus() const override;
    bool IsDialogShown() const override;
    bool IsTyping() const override;
    void ToggleBlockRotation() override {} // nothing to do: the screen shows no block that could turn

    bool HasArticles(EInventory page) const override;
    CMwNodRef<CGameCtnCollector> GetSelectedModel(EInventory page) const override;
    void SelectFirstArticle(EInventory page) override;
    void ChooseRow(u32 index) override;
    void CloseDirectoryOrDeselect() override;
    bool ChangeStock(bool adds) override;
    void OnArticlesChanged() override;

    CControlFrame* GetPluginFrame() const override;
    void ShowPlugins(const CFastBuffer<CMwNodRef<CGameCtnArticle>>& plugins) override;
    void MarkPlugin(const CFastStringInt& name, bool isOpen) override;
    void ShowPluginToEdit(const CFastStringInt& name) override;
    void EditSnapCamera() override;
    bool ShowIconDialog(CSceneCamera* camera) override;

    void ShowDecals(const CFastBuffer<CMwNodRef<CGameCtnArticle>>& decals);
    // Returns the selected article, or else the first one in the open directory.
    CGameCtnArticle* GetSelectedOrFirstInDirectory(EInventory page) const;
    // Returns false if the page does not have the article.
    bool SelectArticle(EInventory page, const SGameCtnIdentifier& ident);
    void SelectModel(EInventory page, const CGameCtnCollector& model) override;

    CEditorInventory* GetInventory() const { return m_Inventory.get(); } // null before Init

private:
    template <EInventory page> CGameCtnArticleNodeDirectory* GetIconsRoot() const;
    CFastString GetStockOfSelectedBlock() const;
    CFastStringInt GetSelectedMacroblockName() const;
    void EditSnapCamera_OnOk();
    void EditSnapCamera_OnCancel();
    CControlBase* Find(std::string_view name) const;
    void UpdateToolTip();
    // Shows in `frame` what `camera` sees, in a picture of `size` times `size` pixels. Shows nothing if `camera` is
    // null.
    void ShowPicture(CControlBase* frame, CSceneCamera* camera, u32 size);

    CMwNodLink<CGameCtnEditorCommon> Editor;
    CMwNodRef<CScene2d> InterfaceScene;
    CFastStringInt CurrentToolTip = u"-";
    CMwNodRef<CPlugBitmap> EditSnapCamera_BitmapSnap;

    CMwNodLink<CSceneCamera> m_SceneCamera; // the camera of the game, which shows this screen on top
    CMwNodLink<CControlContainer> m_Root;
    std::shared_ptr<CEditorInventory> m_Inventory;
    std::shared_ptr<CThumbnailCameraDialog> m_ThumbnailCameraDialog; // null unless its dialog is open
};
