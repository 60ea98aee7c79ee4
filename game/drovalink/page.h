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

// One page of the in-game web: elements that an XML document describes, and a script that works with them. Pages come
// from strangers, so there are limits to what they can reach, and to how much of it they can use.
class CGameDrovalinkPage : public CMwNod {
    MW_CLASS(CGameDrovalinkPage, CMwNod)

    explicit CGameDrovalinkPage(SGameDrovalinkPageParams params);
    ~CGameDrovalinkPage() override;

    // Reads the page below `root`. With `documentToReadInSteps`, reading may go on in later frames. Returns false if no
    // element is there yet. Until all is read, `former` stays on the screen: its script has ended, but its buttons
    // still answer.
    bool LoadFromXml(const TiXmlElement* root, std::shared_ptr<const CXmlTree> documentToReadInSteps = nullptr,
                     CMwNodRef<CGameDrovalinkPage> former = {});
    void Clear();
    void AttachToFrame(CControlFrame& frame, float scale = 1);
    void DetachFromFrame();
    void SetVisible(bool isVisible);
    bool IsSelfOrFormer(const CGameDrovalinkPage& page) const
    {
        return this == &page || m_Reading.GetFormer() == &page;
    }
    void Update(bool isVisibleForScript); // to be called in each frame
    // Returns true while a part of the document is not read yet.
    bool IsReadingDocument() const { return !m_Reading.IsOver(); }
    // Returns true if the whole page was read, but Update was not called since. The page then still lacks what its
    // script and its lists of players fill in.
    bool IsReadyForFirstUpdate() const { return m_IsNew && !IsReadingDocument(); }
    void OnInputEvent(const SInputValue& event);
    bool PressActionKey(s32 actionKey); // false: no visible element has this key

    const SGameDrovalinkPageParams& GetParams() const { return m_Params; }
    const CFastString& GetFolder() const { return m_Folder; } // relative addresses on the page start from this folder
    CFastString GetWebHostName() const;
    CGameDrovalinkFrame* GetMainFrame() const;
    const CFastString& GetMusicUrl() const { return m_MusicUrl; }
    bool UsesBrowserBackground() const { return m_UsesBrowserBackground; }

    // Functions that are mostly called by the elements of the page.
    u32 GetVersion() const { return m_Params.Version; }
    float GetUnitOfPosnAndSizen() const { return GetVersion() == 0 ? 1 / 64.0f : 0.01f; }
    // Counts `count` new controls in place of `former` ones. Returns false, and counts nothing, if there would be too
    // many: the controls must not be added then.
    bool ReserveControls(u32 count, u32 former = 0);
    // Counts a changed text by its former and its present size. Returns false if there is too much text in all.
    bool TakeText(size_t former, size_t present);
    void LogLimitExceeded(const char* what); // only tells the first limit that the page exceeds
    CPageReading& GetReading() { return m_Reading; }
    u32 AddElement(CGameDrovalinkControl& element);
    u32 GetNextElementIndex() const { return u32(Elements.size()); } // removed elements keep their indices
    void RemoveElement(CGameDrovalinkControl& element);
    void OnElementUnloaded(); // called once after an element and all below it were unloaded
    void AddEntry(CGameDrovalinkEntry& entry);
    const std::map<u32, CGameDrovalinkEntry*>& GetEntries() const { return m_Entries; }
    void AddPlayerList(CGameDrovalinkPlayerList& list);
    void ReadDico(const TiXmlElement& dico) { m_Dictionary.ReadDico(dico); }
    const CFastString* FindText(const CFastString& key) const { return m_Dictionary.Find(key); }
    // Ids are never forgotten, so pages can only add a limited number. Beyond that, a new name gets an unassigned id,
    // and so does a very long one.
    CMwId GetNameId(const CFastString& name);
    CMwNod* FindInStyleSheet(const CFastString& name); // finds a style or a card by its name

    // Pictures, sounds and films, which may arrive later. GetMedia returns null for addresses that pages may not show,
    // and if there are too many.
    CSystemData* GetMedia(const CFastString& url, SGameDrovalinkHost::EMedia media, const CFastString& extension = {});
    CSystemData* FindMedia(const CFastString& url) const;
    // Returns whether a picture is here, and may be unpacked in this frame. Unpacking a large one takes some 50 ms, so
    // the pictures of all pages come one after the other.
    bool CanShowPicture(CSystemData& data) const;
    // Counts the memory of a picture that has arrived, once for this page. If there is too much, drops the picture and
    // returns false.
    bool TryToKeepPicture(CSystemData& data);
    void AddWaitingQuad(CGameDrovalinkQuad& quad); // the quad looks for its pictures again in the next frame

    // The functions down to TakeRightToFocusEntry are defined in game/drovalink/page_script.cpp.
    void AppendScriptElement(const TiXmlElement& element);
    void AppendScriptText(std::string_view text);
    void ReadIncludableLibrary(const TiXmlElement& element); // overrides a library of this machine with the same name
    void AddEvent(EDrovalinkEvent type, CGameDrovalinkControl* element, u32 key = 0);
    void AddMouseOverEvents();              // tells the script which element the pointer or the focus has reached
    bool OpenScriptLink(SUrlLinkInfo link); // false: not allowed, or only after a click or key of the player
    // To be called before the page does something that the player must have wanted, such as opening a link. Returns
    // true once after a click or a key that was meant for the page's script, and always for pages of
    // CGameDrovaspherePlugin.
    bool TakeUserAction();
    bool TakeRightToFocusEntry();
    // whether the page may add and invite friends in the player's name; empty until the player was asked
    std::optional<bool> MayAddOrInviteBuddies;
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
    // Keeps an event for the plug-in that shows the page. Returns false if the events are too many or too long.
    bool SendCustomEvent(SCustomEvent event);
    std::vector<SCustomEvent> TakeCustomEvents();

private:
    CGameDrovalinkScriptHandler* GetScriptHandler() const;
    void BindTraits();
    void ReadOn();
    void Place();
    void ReleaseScriptAndBudget();
    CFastString ResolveUrl(CFastString url) const;
    void UpdateWaitingQuads();
    void UpdateLinksInhibition(bool isAttached);

    bool IsPlayerTyping() const;
    bool IsPlayerTypingHere() const;
    bool IsUserActionLatest() const;
    bool IsKeyForOthers(u32 key) const;
    bool IsOfStranger() const;
    void CompileScript();
    void ScriptStep(bool isVisible);
    void ReleaseScript();
    CGameDrovalinkControl* FindListener(const CSceneMobil* reached) const;
    void UnfocusIfOffScreen();

    CFastString Url;
    SGameDrovalinkPageParams m_Params;
    const CFastString m_Folder;
    SDrovalinkDictionary m_Dictionary;
    CMwNodRef<CGameDrovalinkFrame> MainFrame;
    CMwNodRef<CGameDrovalinkOldTable> m_OldTable;
    GmVec3 m_Pos;
    float m_Scale = 1;
    CFastString m_MusicUrl;
    bool m_UsesBrowserBackground = true, LinksInhibited = false;

    CPageReading m_Reading;
    bool m_IsNew = true;

    CFastBuffer<CGameDrovalinkControl*> Elements; // in the order of the document; null for elements that were removed
    std::unordered_map<CFastString, std::set<u32>> m_ElementsById; // the indices in `Elements`, by id
    std::map<u32, CGameDrovalinkEntry*> m_Entries;                 // the page's entries, by their indices in `Elements`
    std::map<u32, CGameDrovalinkPlayerList*> m_PlayerLists;
    CFastBuffer<CMwNodRef<CGameDrovalinkControl>> GetClassChildren_Result;
    u32 m_NameCount = 0;
    s64 m_ControlCount = 0, m_TextSize = 0; // `m_TextSize`: taken from `Budget->TextCharactersLeft`
    std::unordered_map<CFastString, CMwNodRef<CSystemData>> m_Media; // by URL
    std::vector<CMwNodRef<CGameDrovalinkQuad>> m_WaitingQuads;       // quads that wait for pictures
    std::unordered_map<const CSystemData*, bool> m_HasRoomFor; // for each loaded picture: is it within the budget?
    CPictureBudget m_PictureBudget;
    u32 m_PictureRequestTime = 0; // when missing pictures were last asked for, in ms
    bool m_IsLimitLogged = false;

    CFastString ScriptText;
    std::map<CFastStringInt, CFastString> m_Libraries; // the texts in the page that its script can include, by name
    bool m_IsScriptChanged = false;
    CScript* m_Script = nullptr; // the script engine owns the script and its context
    CScriptExecutionContext* m_ScriptContext = nullptr;
    CMwNodRef<CXmlScriptManager> m_Xml;
    CMwNodRef<CNetScriptHttpManager> m_Http;
    CMwNodRef<CScriptTraitsPersistent> m_ProfileTraits;
    SScriptTraitsSet m_Traits;
    CFastBuffer<CMwNodRef<CGameDrovalinkScriptEvent>> m_Events;
    CMwNodLink<CGameDrovalinkControl> m_PointedOrFocused, m_LastPointed, m_LastFocused;
    std::vector<SCustomEvent> m_CustomEvents;
    size_t m_CustomTextSize = 0; // characters in all custom events
    static constexpr u32 kMaxElementChecks = 10'000'000;
    // how many elements, and classes of elements, GetClassChildren may still look at in this run of the script
    u32 m_ElementChecksLeft = kMaxElementChecks;
    bool m_HasUserAction = false;
    // s_ScreensShownSoFar and s_EditionsSoFar when the player last used the page
    u32 m_ScreensAtUserAction = 0, m_EditionsAtUserAction = 0;
};

SGameDrovalinkPageParams WithBudget(SGameDrovalinkPageParams params); // adds a CPageBudget if `params` has none
// Reads a page from `text`. A text that neither contains "<?xml" nor begins with "<drovalink" counts as a fragment, and
// becomes the content of a new page. Returns false if it is no XML.
bool DrovalinkWrapPageText(const CFastString& text, CXmlTree* document);
// Returns `page` with the files of this machine that its scripts include or extend, so that other machines can show the
// page. Returns `page` as it was if the result would be longer than `longest`.
CFastString DrovalinkAddLibraries(const CFastString& page, size_t longest);
