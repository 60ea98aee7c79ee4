#pragma once

#include "control/entry.h"
#include "core/nod_link.h"
#include "game/players/player_tag_icons.h"

#include <optional>

class CGameNetwork;
class CGamePlayground;
class CGamePlaygroundInterface;

// The chat over a running game: the last lines, and the one that the player writes. The open chat can be paged. The
// folded one always shows the newest lines. If menus interrupt the player's line, it comes back when they are gone.
class CPlaygroundChat {
public:
    CPlaygroundChat(CGamePlaygroundInterface& owner, CGamePlayground& playground, CGameNetwork& session,
                    CControlContainer& root);
    CPlaygroundChat(const CPlaygroundChat&) = delete;
    ~CPlaygroundChat();

    void Begin();
    void Update(u32 nowMs, bool isHidden);
    bool OnInputEvent(const SInputValue& event);

    void SubmitLine(const CFastStringInt& text); // called when the player has finished a line or a command
    void NextPage() { Scroll(-4); }
    void PreviousPage() { Scroll(4); }
    void FoldUnfold();

private:
    struct SFrame {
        void Bind(CControlContainer& root, const char* name, CPlaygroundChat& chat);

        CMwNodLink<CControlContainer> Frame;
        CMwNodLink<CControlText> Text;
        CMwNodLink<CControlEntry> Entry;
        SPlayerTagIcons NewestSender;
    };
    bool IsAvailable() const;
    SFrame& GetShown() { return m_IsFolded && m_Folded.Frame ? m_Folded : m_Open; }
    void Focus(const CFastStringInt& text, u32 cursor);
    void Scroll(s32 lines);
    void ShowLinesAndSender(u32 nowMs);
    void SendAsChatLine(CFastStringInt text) const;
    bool Rename(const CFastStringInt& text) const;
    bool ShowOrSetMember(const CFastStringInt& text) const;
    void KeepDraft(CControlEntry* entry);

    CGamePlaygroundInterface& m_Owner;
    CGamePlayground& m_Playground;
    const CMwNodLink<CGameNetwork> m_Session;
    SFrame m_Open, m_Folded;
    bool m_IsFolded = false;
    u32 m_Scroll = 0; // how many lines the chat is scrolled back from the newest one
    CFastStringInt m_SubmittedLine, m_NewestLine;
    std::optional<u32> m_SenderShownTime; // when the sender's picture was shown, in ms
};

// Returns the text of a page: the newest lines, or those that are `scroll` lines older. Limits `scroll` to the lines
// that there are.
CFastStringInt MakeChatPage(std::span<const CFastStringInt> newestFirst, u32* scroll);
