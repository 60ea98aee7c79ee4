#pragma once

#include "control/lookup.h"
#include "game/asset_editors/painter/libraries.h"
#include "game/asset_editors/painter/tool_values.h"

class CControlColorChooser;
class CControlColorChooser2;
class CControlSlider;
class CGameControlGridCard;

// The page with the controls of the painter. Some controls are only seen with certain tools. Most controls show or call
// members of the painter.
class CPaintScreen {
public:
    CPaintScreen(CControlContainer& page, CMwNod& painter);
    CPaintScreen(const CPaintScreen&) = delete;
    ~CPaintScreen();

    void ShowTool(EPaintMode mode, bool hasTeams);
    void ShowColor(const char* button, const GmColor& color) const;
    void ShowChosenColor(const GmColor& color) const; // shows the colour on ButtonCurrentColor and in the chooser
    void ShowSkin(const CFastStringInt& name) const;
    void ShowUndo(bool canUndo, bool canRedo) const;
    void ShowToolTip() const; // shows the tooltip of the control that has the focus
    static void ShowLibrary(CGameControlGridCard* grid, const SPaintLibrary& library);

    // The getters return null if the page has no such control.
    CGameControlGridCard *GetImages() const, *GetMasks() const;
    CControlColorChooser2* GetChooser() const;
    CControlColorChooser* GetTeamChooser(u32 teamColorIndex) const;
    bool HasSliderDragChangedShininess() const;

private:
    CControlBase* Find(const char* name) const { return FindControlByName(m_Page.Get(), name); }
    void Show(std::initializer_list<const char*> controls, bool areVisible) const;

    const CMwNodLink<CControlContainer> m_Page;
    CMwNod& m_Painter;
};
