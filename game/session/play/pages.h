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

// Pages that a server lays over the game of its players, who may answer them. Each has a number, so that nobody answers
// a later one.
struct SGameSentPages {
    CFastString Xml;
    u32 TimeOut = 0; // ms; 0: none
    bool HidesOnClick = false;
};
// To players by their ids, or to all. False: why not, if there is a reason.
bool SendDrovalinkPages(CGameNetwork& session, std::span<const u8> targets, const SGameSentPages& pages,
                        CFastString* error);
bool HideDrovalinkPages(CGameNetwork& session, u8 target);
void TakePageAnswer(CGameNetwork& session, const CGameNetFormPlayground& form);

// One of them on the player's machine. Whoever shows it makes a page of its element, and keeps that here.
class CGameNetDrovalinkPage : public CMwNod {
public:
    ~CGameNetDrovalinkPage() override;

    CFastString Id;
    u8 Number = 0;
    u32 EndTime = 0; // ms, by the clock of this machine; 0: none
    bool HidesOnClick = false;
    std::shared_ptr<const CXmlTree> Document;
    const TiXmlElement* Element = nullptr; // in the document
    CMwNodRef<CGameDrovalinkPage> Shown;   // empty again whenever there is another element
    CMwNodRef<CGameDrovalinkPage> Former;  // is on the screen until then
};

class CGameShownPages {
public:
    explicit CGameShownPages(CGameNetwork& session) : m_Session(session) {}

    void Take(const CGameNetFormPlayground& form);
    void Hide();
    void Update();                               // each frame
    void Answer(const SDrovalinkAction& action); // the player has clicked
    const std::vector<CMwNodRef<CGameNetDrovalinkPage>>& Get() const { return m_Pages; }
    bool MayBegin() const; // the next one: they are shown one after the other, when their server has time left

private:
    struct SArrived {
        SGameSentPages Pages;
        u8 Number;
        std::shared_ptr<CFileBudget> Room;
    };
    void ReadArrived();
    void Read(const SArrived& arrived);
    void ShowWholeUI();

    CGameNetwork& m_Session;
    std::vector<CMwNodRef<CGameNetDrovalinkPage>> m_Pages;
    std::deque<SArrived> m_Arrived; // and not read so far
    // Of all of them: documents take many times their text.
    const std::shared_ptr<CFileBudget> m_Texts = std::make_shared<CFileBudget>(0, 2 << 20);
};
