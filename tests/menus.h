#pragma once

#include "control/lookup.h"
#include "game/menus/dialogs.h"
#include "game/menus/menu.h"
#include "game/menus/menu_frame.h"
#include "tests/controls.h"

#include <sstream>

// Makes a menu from text, because tests do not have the files with the menus. Each line names a frame, then the type
// and name of each control in it:
//   FrameMessage: Label LabelMessage, Button ButtonOk
inline CMwNodRef<CGameMenu> NewMenu(const std::string& text)
{
    const CMwNodRef<CGameMenu> menu = new CGameMenu;
    menu->OnCreate();
    std::istringstream lines(text);
    for (std::string line; std::getline(lines >> std::ws, line);) {
        std::istringstream words(line);
        std::string name, type;
        words >> name;
        const CMwNodRef<CGameMenuFrame> frame = CreateControl<CGameMenuFrame>();
        frame->Id = CMwId(name.substr(0, name.find(':')));
        while (words >> type >> name) {
            const u32 furtherClass = type == "Frame"      ? ClassIdOf<CControlFrame>
                                     : type == "ListCard" ? ClassIdOf<CControlListCard>
                                     : type == "UrlLinks" ? ClassIdOf<CControlUrlLinks>
                                                          : 0;
            const CMwNodRef<CControlBase> control =
                furtherClass ? CreateControl(furtherClass) : frame->CreateControlByTypeName(type);
            if (!control) throw std::invalid_argument("no such control: " + type);
            control->Id = CMwId(name.substr(0, name.find(',')));
            if (!control->IsContainer()) control->SetSize({ 0.2f, 0.1f });
            frame->AddControl(*control);
        }
        menu->AddFrame(frame.Get());
    }
    return menu;
}

// Gives controls the names of members, as the files of the menus do.
inline void NameMembers(CGameMenuFrame* frame, std::initializer_list<std::pair<const char*, const char*>> names)
{
    for (const auto& [control, member] : names) FindControlByName(frame, control)->BindMember(nullptr, member);
}

// Shows menus as the application does.
struct CTestMenuContext : SGameMenuContext {
    void ShowMenu(CGameMenu& menu, u32) override { menu.IsDisplayed = true; }
    void HideMenu(CGameMenu& menu, u32) override
    {
        menu.IsDisplayed = false;
        menu.CloseFrames();
    }
};
