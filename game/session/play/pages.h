#pragma once

#include "core/file_budget.h"
#include "core/nod_link.h"
#include "core/text/text.h"

#include <deque>
#include <memory>
#include <optional>
#include <span>

class CGameDrovalinkPage;
class CGameNetFormPlayground;
class CGameNetwork;
class CXmlTree;
class TiXmlElement;
struct SDrovalinkAction;

// Pages that a server lays over the game of its players, who may answer them. SendDrovalinkPages gives the pages a
// number, so that an answer does not count for later pages.
struct SGameSentPages {
    CFastString Xml;
    u32 TimeOut = 0; // ms; 0: none
    bool HidesOnClick = false;
};
// Sends pages to the players with the ids `targets`; CGameNetForm::kToAll stands for all players. Returns false if this
// machine is no server, or if the pages are faulty; `error` then tells what is wrong with them.
bool SendDrovalinkPages(CGameNetwork& session, std::span<const u8> targets, const SGameSentPages& pages,
                        CFastString* error);
bool HideDrovalinkPages(CGameNetwork& session, u8 target);
void OnPageAnswer(CGameNetwork& session, const CGameNetFormPlayground& form);

// A page that the server has sent, as the player's machine keeps it. The code that shows it makes `Shown` from
// `Element`.
class CGameNetDrovalinkPage : public CMwNod {
public:
    ~CGameNetDrovalinkPage() override;

    CFastString Id;
    u8 Revision = 0;
    u32 EndTime = 0; // when the page ends, in ms by the clock of this machine; 0: it has no end
    bool HidesOnClick = false;
    std::shared_ptr<const CXmlTree> Document;
    const TiXmlElement* Element = nullptr; // the part of `Document` that holds this page
    CMwNodRef<CGameDrovalinkPage> Shown;   // the page that was made from `Element`; null until it is made
    CMwNodRef<CGameDrovalinkPage> Former;  // the page that this one replaces, on the screen while `Shown` is null
};

class CGameShownPages {
public:
    explicit CGameShownPages(CGameNetwork& session) : m_Session(session) {}

    void Take(const CGameNetFormPlayground& form);
    void Hide();
    void Update();                               // called each frame
    void Answer(const SDrovalinkAction& action); // sends the server what the player has clicked on a page
    const std::vector<CMwNodRef<CGameNetDrovalinkPage>>& Get() const { return m_Pages; }
    bool CanBeginPage() const; // whether this frame has time for another page, and none is half read

private:
    struct SArrived {
        SGameSentPages Pages;
        u8 Revision;
        std::shared_ptr<CFileBudget> TextShare;
    };
    void ReadArrived();
    void Read(const SArrived& arrived);
    void ShowWholeUI();

    CGameNetwork& m_Session;
    std::vector<CMwNodRef<CGameNetDrovalinkPage>> m_Pages;
    std::deque<SArrived> m_Arrived; // pages that have arrived, and are still to be read
    // Limits the length of all pages' texts together, because a parsed page takes many times the memory of its text.
    const std::shared_ptr<CFileBudget> m_TextBudget = std::make_shared<CFileBudget>(0, 2 << 20);
};
