#pragma once

#include "core/buffer.h"
#include "core/id.h"
#include "game/drovalink/host.h"
#include "game/drovalink/page_params.h"
#include "game/drovalink/page_reading.h"
#include "game/drovalink/script_event.h"
#include "plug/file/picture_budget.h"
#include "script/traits/storage.h"

#include <map>
#include <optional>
#include <set>

class CScript;
class CScriptExecutionContext;
struct SInputValue;
struct SUrlLinkInfo;

// One page of the in-game web: elements that an XML document describes, and a script that works with them. Each page
// comes from a stranger: it reaches what is listed here, and only so much of it.
class CGameDrovalinkPage : public CMwNod {
    MW_CLASS(CGameDrovalinkPage, CMwNod)

    explicit CGameDrovalinkPage(SGameDrovalinkPageParams params);
    ~CGameDrovalinkPage() override;

    // False when there is nothing to see. With its document, a page may be read on in later frames. It is on the screen
    // when all is there: until then the former one stays, whose script has ended, while its buttons still answer.
    bool LoadFromXml(const TiXmlElement* root, std::shared_ptr<const CXmlTree> document = nullptr,
                     CMwNodRef<CGameDrovalinkPage> former = {});
    void Clear();
    void AttachToFrame(CControlFrame& frame, float scale = 1);
    void DetachFromFrame();
    void SetVisible(bool isVisible);
    bool IsSeenAs(const CGameDrovalinkPage& page) const { return this == &page || m_Reading.GetFormer() == &page; }
    void Update(bool isVisible); // each frame
    // The rest of it is still to come.
    bool IsUnread() const { return !m_Reading.IsOver(); }
    // It is on the screen, and nothing has filled in what its script and its lists show.
    bool MustBegin() const { return m_IsNew && !IsUnread(); }
    void OnInputEvent(const SInputValue& event);
    bool PressActionKey(s32 key); // false: nothing that is seen has it

    const SGameDrovalinkPageParams& GetParams() const { return m_Params; }
    const CFastString& GetFolder() const { return m_Folder; } // from which its addresses lead on
    CFastString GetHost() const;
    CGameDrovalinkFrame* GetMainFrame() const;
    const CFastString& GetMusicUrl() const { return m_MusicUrl; }
    bool HasBackground() const { return m_HasBackground; }

    // For its elements.
    u32 GetVersion() const { return m_Params.Version; }
    float GetUnit() const { return GetVersion() == 0 ? 1 / 64.0f : 0.01f; } // of sizes and places in attributes
    bool TakeControls(u32 count, u32 former = 0);                           // false: it has too many
    bool TakeText(size_t former, size_t present); // of an element, as its script changes it; false: too much in all
    CPageReading& GetReading() { return m_Reading; }
    u32 AddElement(CGameDrovalinkControl& element);
    u32 GetElementCount() const { return u32(Elements.size()); } // with those that left
    void RemoveElement(CGameDrovalinkControl& element);
    void OnUnloaded(); // once for all that has left together
    void AddEntry(CGameDrovalinkEntry& entry);
    const std::map<u32, CGameDrovalinkEntry*>& GetEntries() const { return m_Entries; }
    void AddPlayerList(CGameDrovalinkPlayerList& list);
    void ReadDico(const TiXmlElement& dico) { m_Dictionary.ReadDico(dico); }
    const CFastString* FindText(const CFastString& key) const { return m_Dictionary.Find(key); }
    CMwId GetNameId(const CFastString& name);          // names are never forgotten: pages have so many
    CMwNod* FindInStyleSheet(const CFastString& name); // a style or a card

    // Media, which arrive when they like. Null for what pages may not show.
    CSystemData* GetMedia(const CFastString& url, SGameDrovalinkHost::EMedia media, const CFastString& type = {});
    CSystemData* FindMedia(const CFastString& url) const;
    bool HasRoomForPicture(CSystemData& data); // which is there; drops what takes too much memory
    void Await(CGameDrovalinkQuad& quad);      // in the next frame it looks again

    // The script: game/drovalink/page_script.cpp
    void AppendScriptElement(const TiXmlElement& element);
    void AppendScriptText(std::string_view text);
    void ReadLibrary(const TiXmlElement& element); // for its script, whatever lies on this disk
    void AddEvent(EDrovalinkEvent type, CGameDrovalinkControl* element, u32 key = 0);
    void FollowPointer();                   // tells of the element that it lies on now
    bool OpenScriptLink(SUrlLinkInfo link); // false: the player has to do something first
    // Whatever covers the game, opens something, costs money or speaks to others asks here. True once after a click or
    // a key in this page, and for pages of the program.
    bool TakeUserAction();
    bool MayTakeKeys();            // for an entry
    std::optional<bool> MayInvite; // others in the player's name, once he has been asked
    CXmlScriptManager& GetXml() const;
    CNetScriptHttpManager& GetHttp() const;
    SScriptTraitsSet* GetScriptTraits() override { return &m_Traits; }
    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    CGameDrovalinkControl* GetFirstChild(const CFastString& controlId) const;
    CGameDrovalinkControl* FindBelow(const CGameDrovalinkFrame& frame, const CFastString& controlId) const;
    EMwParamResult GetClassChildren(const CFastString& className, CGameDrovalinkFrame* frame, bool isRecursive);

    struct SCustomEvent {
        CFastStringInt Type;
        CFastBuffer<CFastStringInt> Data;
    };
    bool SendCustomEvent(SCustomEvent event); // for the plug-in that shows the page; false: it has too many
    std::vector<SCustomEvent> TakeCustomEvents();

private:
    CGameDrovalinkScriptHandler* GetScriptHandler() const;
    void BindTraits();
    void ReadOn();
    void Place();
    void ReturnShare();
    void Drop(const char* what);
    CFastString ResolveUrl(CFastString url) const;
    void UpdateMedia();
    void UpdateLinksInhibition(bool isShown);

    bool IsGameKey(u32 key) const;
    void CompileScript();
    void ScriptStep(bool isVisible);
    void ReleaseScript();
    CGameDrovalinkControl* FindListener(const CSceneMobil* reached) const;
    void KeepFocusOnScreen();

    CFastString Url;
    SGameDrovalinkPageParams m_Params;
    const CFastString m_Folder;
    SDrovalinkDictionary m_Dictionary;
    CMwNodRef<CGameDrovalinkFrame> MainFrame;
    CMwNodRef<CGameDrovalinkOldTable> m_OldTable;
    GmVec3 m_Pos;
    float m_Scale = 1;
    CFastString m_MusicUrl;
    bool m_HasBackground = true, LinksInhibited = false;

    CPageReading m_Reading;
    bool m_IsNew = true;

    CFastBuffer<CGameDrovalinkControl*> Elements; // in the order of the document; null for those that left
    std::unordered_map<CFastString, std::set<u32>> m_ElementsById; // their places there
    std::map<u32, CGameDrovalinkEntry*> m_Entries;                 // so are these
    std::map<u32, CGameDrovalinkPlayerList*> m_PlayerLists;
    CFastBuffer<CMwNodRef<CGameDrovalinkControl>> GetClassChildren_Result;
    u32 m_NameCount = 0;
    s64 m_ControlCount = 0, m_TextSize = 0;                          // beyond that of the document, in characters
    std::unordered_map<CFastString, CMwNodRef<CSystemData>> m_Media; // by address
    std::vector<CMwNodRef<CGameDrovalinkQuad>> m_Waiting;            // for pictures
    std::unordered_map<const CSystemData*, bool> m_HasRoomFor;       // of the media: the pictures that were loaded
    CPictureBudget m_PictureBudget;
    u32 m_AskTime = 0; // ms, when they were last asked for
    bool m_HasDropped = false;

    CFastString ScriptText;
    std::map<CFastStringInt, CFastString> m_Libraries; // texts by their names
    bool m_IsScriptChanged = false;
    CScript* m_Script = nullptr; // both are the engine's
    CScriptExecutionContext* m_ScriptContext = nullptr;
    CMwNodRef<CXmlScriptManager> m_Xml;
    CMwNodRef<CNetScriptHttpManager> m_Http;
    CMwNodRef<CScriptTraitsPersistent> m_PersistentTraits; // of the player
    SScriptTraitsSet m_Traits;
    CFastBuffer<CMwNodRef<CGameDrovalinkScriptEvent>> m_Events;
    CMwNodLink<CGameDrovalinkControl> m_Reached, m_LastPointed, m_LastFocused;
    std::vector<SCustomEvent> m_CustomEvents;
    size_t m_CustomTextSize = 0; // of all of them
    static constexpr u32 kMaxLooks = 10'000'000;
    u32 m_LooksLeft = kMaxLooks; // at elements, in one run of the script
    bool m_HasUserAction = false;
};

SGameDrovalinkPageParams WithShare(SGameDrovalinkPageParams params); // one of its own, unless it has one
// A fragment becomes a whole page. False when it is no XML.
bool DrovalinkWrapPageText(const CFastString& text, CXmlTree* document);
// For other machines: with the files of this one that its scripts include or extend, if there is room for them.
CFastString DrovalinkAddLibraries(const CFastString& page, size_t longest);
