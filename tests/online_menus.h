#pragma once

#include "game/online/ctn_master_server.h"
#include "game/resources.h"
#include "platform/web.h"
#include "tests/cards.h"
#include "tests/game_menus.h"
#include "tests/master_server_stand_in.h"

// The menus of a player who is online. The master server gives the answers that the test has set. Objects have cards
// once AddCardType was called for their type.
struct SOnlineMenus : SGameMenus {
    SOnlineMenus()
    {
        Client.ServerNonSecurePort = Client.ServerSecurePort = Server.Web.Port;
        Client.SetServer("127.0.0.1", "/online_game");
        Client.IsEnabled = Client.IsConnected = Game->Game.IsConnectedToMasterServer = true;
        Game->SetResources(new CGameResources);
        Game->Resources->GeneralCardManager = new CGameControlCardManager;
    }

    void Offer(const std::string& values) // named values: "<i><n>Groups</n><v>1</v></i>"
    {
        Server.Answers["Connect"] = "<c><l>ann</l><s>S1</s><nv>" + values + "</nv></c>";
        auto connecting = AskMasterServer(Client.Connect(""));
        EXPECT_EQ(RunUntilDialog(connecting), "");
        Server.TakeRequests();
    }

    // Runs `routine` until it asks the player something. Returns what the player then sees: a message, or the name of a
    // dialog. Returns "" if the routine has ended.
    template <class Routine> std::string RunUntilDialog(Routine& routine)
    {
        for (int i = 0; i < 10000; ++i) {
            if (!routine.Resume()) return "";
            PerformWebTransfers(1);
            Frame();
            if (const std::string message = GetMessage(); !message.empty()) {
                if (message.find("lease wait") == message.npos) return message;
            } else if (GetShown(Menus->Dialogs) != "")
                return GetShown(Menus->Dialogs);
        }
        ADD_FAILURE() << "it takes too long";
        return "";
    }
    template <class T> static T ResultOf(CMwRoutineOf<T> routine) // `routine` must end at once
    {
        T result;
        const auto wait = [](auto inner, T* out) -> CMwRoutine { *out = co_await std::move(inner); };
        EXPECT_FALSE(wait(std::move(routine), &result).Resume());
        return result;
    }
    template <class Condition> void FramesUntil(Condition isTrue)
    {
        for (int i = 0; i < 10000; ++i) {
            if (isTrue()) return;
            PerformWebTransfers(1);
            Frame();
        }
        ADD_FAILURE() << "it takes too long: " << GetMessage();
    }
    std::string GetMessage() const
    {
        const CMwNodRef<CGameMenu>& menu = Game->BasicDialogs->Dialogs;
        return GetShown(menu) == "" ? "" : ToUtf8(TextOf(*menu->GetCurrentFrame(), "LabelMessage"));
    }
    // Presses a button of a message or a question.
    void Reply(const char* button) { Press(Game->BasicDialogs->Dialogs, button); }

    // Adds the kind of card that shows the objects of a type. `childs` are the controls on each card.
    template <class Names = std::initializer_list<const char*>>
    void AddCardType(const char* name, u32 cardClass, const Names& childs)
    {
        const CMwNodRef<CGameControlDataType> type = new CGameControlDataType;
        type->Name = name;
        type->CardTemplate = NewCardOfClass(cardClass, childs).Get();
        Game->Resources->GeneralCardManager->DataTypes.push_back(type);
    }
    CGameControlGridCard& AddGrid(CControlContainer* frame, const char* name)
    {
        const CMwNodRef<CGameControlGridCard> grid = CreateControl<CGameControlGridCard>();
        grid->Id = CMwId(name);
        frame->AddControl(*grid);
        return *grid;
    }
    void PressOnCard(CGameControlGridCard& grid, u32 cell, const char* button = "ButtonSelection")
    {
        Frame();
        CControlBase* const found = FindControlByName(grid.GetCard(cell), button);
        ASSERT_TRUE(found) << cell << button;
        ASSERT_TRUE(FocusControl(*found));
        found->OnAction();
    }

    CStandInMasterServer Server;
    CGameCtnMasterServer Client;
};
