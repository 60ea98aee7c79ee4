#pragma once

#include "core/commands/clock.h"
#include "game/editors/editor.h"
#include "game/map/document/challenge.h"
#include "game/map/lists/map_info_cache.h"
#include "game/playground/playground_basic.h"
#include "game/scene/game_scene.h"
#include "game/user_folders.h"
#include "tests/map_editor.h"
#include "tests/menus.h"
#include "tests/scripted_game.h"
#include "tests/staged_map.h"

#include <gtest/gtest.h>

// For tests of playing and editing on this machine: the player does what a test has written down.

constexpr EEditorStatus kBackToEditor{ 77 }; // leads to no task and no other editor, so the editor goes on

// An editor that ends with the first of `Statuses`, and removes this status from the list. While the list is empty, the
// editor goes on.
class CScriptedEditor : public CGameCtnEditor {
public:
    explicit CScriptedEditor(std::vector<EEditorStatus>& statuses) : Statuses(statuses) {}
    CMwRoutineOf<EEditorStatus> RunEditor() override
    {
        while (Statuses.empty()) co_await NextFrame();
        const EEditorStatus status = Statuses.front();
        Statuses.erase(Statuses.begin());
        co_return status;
    }
    std::vector<EEditorStatus>& Statuses;
};

class CScriptedMapEditor : public CTestMapEditor {
public:
    explicit CScriptedMapEditor(std::vector<EEditorStatus>& statuses) : Statuses(statuses) {}
    CMwRoutineOf<EEditorStatus> RunEditor() override
    {
        while (Statuses.empty()) co_await NextFrame();
        SetStatus(std::exchange(Statuses, {})[0]);
        co_return GetStatus();
    }
    std::vector<EEditorStatus>& Statuses;
};

// A game that the player leaves after two seconds.
class CShortVisit : public CGamePlaygroundBasic {
public:
    void Begin(const SStart& start) override
    {
        CGamePlaygroundBasic::Begin(start);
        m_Start = MwGetTime(EMwClock::Computer);
    }
    void Update() override
    {
        CGamePlaygroundBasic::Update();
        if (MwGetTime(EMwClock::Computer) - m_Start >= 1950) IsQuitRequested = true;
    }

private:
    u32 m_Start = 0;
};

struct SLocalPlay : testing::Test, SScriptedGame {
    SLocalPlay()
    {
        CreateUserFolders();
        Environment.AddVehicle(*Car);
    }
    ~SLocalPlay() override { MapInfoCache().ClearCache(); }

    CSystemFid& SaveMap(const CMwNodRef<CGameCtnChallenge>& map)
    {
        EXPECT_TRUE(
            CSystemArchiveNod::SaveNodToFile(u"Maps\\Oasis.Map.Kvz", *map, CSystemEngine::s_Instance->GetUserFolder()));
        return *UserFolders().FindFid(kMapsFolder, u"Oasis.Map.Kvz");
    }
    // Starts the game. By default, its player chooses to edit a map. The editor ends with the first of `statuses`, the
    // next time with the second, and so on.
    void Edit(std::vector<EEditorStatus> statuses, std::vector<EMenuResult> results = { EMenuResult::PlayMap })
    {
        Statuses = std::move(statuses);
        const CMwNodRef<CGameCtnChallenge> map = Environment.NewMap();
        map->CreateUid();
        CSystemFid& file = SaveMap(map);
        Environment.Save();
        Open(std::move(results), false, [&] {
            Game->MakeEditor = [this] { return CMwNodRef<CGameEditorModule>(new CScriptedEditor(Statuses)); };
            Game->MakePlayground = [] { return CMwNodRef<CGamePlaygroundModule>(new CShortVisit); };
            Game->BasicDialogs->Dialogs =
                NewMenu("FrameMessage: Label LabelMessage, Button ButtonOk\n"
                        "FrameAskYesNo: Label LabelMessage, Button ButtonYes, Button ButtonNo");
            Menus->CurrentPage = EMenuPage::Editors;
            Menus->SelectedChallengeInfo = MapInfoCache().GetOrCreateForFid(file);
        });
    }
    template <class F> bool FramesUntil(F isDone, u32 frames = 1000)
    {
        while (frames-- > 0 && !isDone()) Frame();
        return isDone();
    }

    SStagedEnvironment Environment;
    const CMwNodRef<CGameCtnObjectInfo> Car = new CGameCtnObjectInfo;
    std::vector<EEditorStatus> Statuses;
};
