#pragma once

#include "control/lookup.h"
#include "core/nod_link.h"
#include "game/drovalink/page_params.h"
#include "game/playground/team_emblems.h"

class CGameCtnApp;
class CGamePlayground;
class CGamePlaygroundControlBoPlayers;
class CGamePlaygroundControlMessages;
class CGamePlaygroundControlScores;
class CGamePlaygroundUIConfig;
class CGameShownPages;
class CGameTerminal;
class CScopedAudioBalance;
class CPlayerPages;
class CPlaygroundChat;
class CPlugSound;
struct SGameUINotice;
struct SGameUIValues;

// What the player sees over a running game: messages, the pages of its mode, tables of scores and the chat. The screen
// comes from a file of the game's resources. This object lasts from `SetContext` to `Clear` of its playground.
class CGamePlaygroundInterface : public CMwNod, public SGameDrovalinkPlayerClicks {
    MW_CLASS(CGamePlaygroundInterface, CMwNod)

    explicit CGamePlaygroundInterface(CGamePlayground& playground);
    ~CGamePlaygroundInterface() override;
    void Clear();

    void Begin(); // called when a game begins
    void End();
    void Update(); // to be called in each frame
    bool OnInputEvent(const SInputValue& event);
    // Presses the button that a page has for a key: 1 is F5, 4 is F8. Returns false if there is none.
    bool PressActionKey(s32 actionKey);
    bool IsTyping() const;

    void StepDisplayMode(); // hides all but the names over players, then also the names, then shows all again
    void ToggleNames();     // shows or hides the names over players
    void ShowMessage(const CFastStringInt& text, CGamePlayerInfo* player = nullptr, u32 avatarVariant = 0);
    void ShowNotice(const SGameUINotice& notice);
    // Shows name, author and comment of the music until HideMusicLines is called.
    void ShowMusicLines(const std::array<CFastStringInt, 3>& lines);
    void HideMusicLines();
    void ShowVoteLine(const CFastStringInt& text); // an empty text means that there is no vote

    CGamePlaygroundUIConfig* GetUIConfig(size_t seat = 0) const; // one for each player at this machine, in their order

    // On pages, a click on a player chooses whom the dialog with the players' profiles shows first. A click with the
    // right mouse button chooses the player to watch.
    void OnPlayerSelected(CGamePlayerInfo& player) override;
    void OnPlayerRightClick(CGamePlayerInfo& player) override { Watch(player); }

    CFastBuffer<CMwNodRef<CPlugSound>> NoticeSounds; // indexed by EUISound; empty unless the kind of game fills it

private:
    void Attach(CGameCtnApp& app);
    void UpdateVisibility();
    void UpdateOtherSeatUIs();
    void UpdateNameLabels();
    void Watch(CGamePlayerInfo& player);
    CGameShownPages* FindSentPages() const; // the pages that the server has sent; null without a session
    void ClearPages();
    void OnPageAction(const SDrovalinkAction& answerForServer);

    CFastStringInt GetEmptyChatEntry() const { return {}; } // always empty, because an entered line is sent at once
    void EnterChatLine(const CFastStringInt& text);
    void ChatNextPage();
    void ChatPreviousPage();
    void ChatFoldUnfold();
    // The table of scores and the grid of players: interface_scores.cpp
    void FindScores();
    void ReleaseScores();
    void UpdateScores(const CGamePlaygroundUIConfig& config);
    void UpdatePlayerGrid(const SGameUIValues& ui);
    bool AreScoresKept() const;
    void HangScores();
    void UpdatePodium(const SGameUIValues& ui);
    void ReportSeenSequence(const SGameUIValues& ui) const;
    void UpdateSoundBalance();
    void ShowQueuedNotices();

    CGameCtnApp* GetApp() const;

    const CMwNodLink<CGamePlayground> m_Playground;
    CMwNodRef<CScene2d> m_Scene; // null if this machine shows no interface
    CMwNodLink<CControlContainer> InterfaceRoot;
    CMwNodRef<CGameHud3d> Hud3d;   // null if no camera shows the scene
    CMwNodRef<CGamePodium> Podium; // null unless the podium is shown
    CMwNodLink<CGameCtnChallenge> Challenge;
    CFastBuffer<CMwNodRef<CGamePlaygroundUIConfig>> UIConfigs; // one for each player at this machine, in their order
    CMwNodLink<CControlFrame> DrovalinkPage;
    CMwNodRef<CGameDrovalinkScriptHandler> DrovalinkScriptHandler;
    CMwNodLink<CGamePlaygroundControlMessages> m_Messages;
    CMwNodLink<CGamePlaygroundControlScores> m_Scores;
    struct SScoresPlace {
        GmIso4 Place;
        CMwNodRef<CControlLayout> Layout;
    };
    std::optional<SScoresPlace> m_UsualScoresPlace; // where the file has the table, while the table hangs elsewhere
    CMwNodLink<CGamePlaygroundControlBoPlayers> m_PlayerGrid;
    std::unique_ptr<CPlayerPages> m_Pages;
    std::unique_ptr<CPlaygroundChat> m_Chat; // null without a session, or without m_Scene
    std::unique_ptr<CScopedAudioBalance> m_Balance;
    CTeamEmblems m_Emblems;

    enum EDisplay : u32 { kHidden, kShown, kOnlyNames, kDisplayCount } m_Display = kShown;
    bool m_IsGameRunning = false;
    bool m_AreScoresShown = false, m_IsAltMenuShown = false;
    bool m_IsPodiumOfLastMap = true; // the mode has shown nothing but a podium since this map began
};
