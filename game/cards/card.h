#pragma once

#include "control/frame.h"
#include "core/nod_link.h"

// A control of a card, which is found by its name. It can show a member of the card, or run an action. Controls that
// the screen lacks are left out. The name begins with the kind of the control, as in "EntryName" or "ButtonRemove".
struct SGameCardChild {
    enum EVisibility : u8 { Shown, Hidden, AsItIs };
    using FAction = void (CGameControlCard::*)();
    using FRule = bool (CGameControlCard::*)() const;

    std::string_view Name;
    const char* CardMember = nullptr;
    EVisibility Visibility = Shown;
    FAction Action = nullptr;
    u32 ControlClass = 0; // 0: the beginning of the name tells the class
    // if given, tells whether the control is shown; called by UpdateFromDisplayedNod
    FRule IsShown = nullptr;
    FRule IsReadOnly = nullptr; // asked like `IsShown`

    u32 GetControlClass() const;
    template <class T> static constexpr FAction Runs(void (T::*method)()) { return static_cast<FAction>(method); }
    template <class T> static constexpr FRule If(bool (T::*rule)() const) { return static_cast<FRule>(rule); }
};

// Shows one object of the game in the controls that a screen has for it. Other code gives the card its object, or binds
// it to a member that holds one. The card can have the focus and be selected, and shows a frame for each of these
// states.
class CGameControlCard : public CControlFrame {
    MW_CLASS(CGameControlCard, CControlFrame)

    // Makes a card that shows objects of `shownClass`, or of any class if it is 0. The rows in `childs` must outlive
    // the card.
    explicit CGameControlCard(u32 shownClass = 0, std::span<const SGameCardChild> childs = {});
    void UpdateFromBoundValue() override;
    void UpdateHover() override;
    bool AcceptsMemberBinding() const override; // true for members that hold an object, if the card has a `shownClass`

    virtual void PreUpdateFromBoundValue() {}
    virtual void SetDisplayedNod(CMwNod* nod); // ignores objects of another class
    CMwNod* GetDisplayedNod() const { return DisplayedNod.Nod(); }
    void ForceReconfig();

    // Finds the controls. Called by the first `SetDisplayedNod`, and by the first one after `DisconnectChilds`.
    virtual void ConnectChilds();
    virtual void DisconnectChilds();
    virtual void BindChilds(CMwNod* nod);                               // sets up what is the same for all objects
    virtual void BindActions(CMwNod* /*nod*/) { UpdateVisualStates(); } // binds what differs from object to object
    void RebindChilds() { BindChilds(GetDisplayedNod()); }
    void RebindActions();

    // Sets whether the card shows data of its own instead of an object. Does nothing without `AllowOwnData`.
    void SetUseOwnData(bool usesOwnData);
    bool UsesOwnData() const { return UseOwnData; }
    virtual void OnUseOwnDataChanged(bool /*usesOwnData*/) {}

    // The selection. The button in the card does not select the card by itself. It calls the selection callback, or
    // runs or changes the member that SetSelectionMember names.
    void SetSelectionEnabled(bool isEnabled);
    void SetSelectionCallback(const CMwNodCall<>& onClick);
    void SetSelectionMember(CMwNod* owner, std::string_view member);
    virtual void SetCardSelected(bool isSelected);
    bool IsCardSelected() const { return CardSelected; }

    virtual void OnCardFocusGained();
    virtual void OnCardFocusLost();
    bool IsCardFocused() const { return CardFocused; }
    void SetFocusGainedCommand(const CMwNodCall<>& call) { m_FocusGainedCommand = call; }
    void SetFocusLostCommand(const CMwNodCall<>& call) { m_FocusLostCommand = call; }
    CMwNodCall<CGameControlCard*> FocusGainedCallback, FocusLostCallback;

    // Deadlines, for kinds of cards that put off their work. No kind does so yet. Without `UseDelays`, every deadline
    // counts as passed.
    static constexpr u32 kNoDeadline = 0xFFFFFFFF;
    void SetUseDelays(bool usesDelays) { UseDelays = usesDelays; }
    bool GetUseDelays() const { return UseDelays; }
    static void ComputeDeadline(u32* deadline, u32 delay);
    static void ResetDeadline(u32* deadline) { *deadline = kNoDeadline; }
    bool HasDeadline(u32 deadline) const { return !UseDelays || deadline != kNoDeadline; }
    bool IsDeadlineReached(u32 deadline) const;

    // Other code calls these functions without knowing that the control is a card.
    void SetSelected(bool isSelected) override { SetCardSelected(isSelected); }
    void SetReadOnly(bool isReadOnly) override;
    bool BindAndShowMember(CMwNod* owner, std::string_view path) override;
    CControlBase* GetCommandTarget() override;

protected:
    // Returns whether the card shows `nod`, or no object if `nod` is null. After the card's object was destroyed, this
    // returns false for null until UpdateFromBoundValue has emptied the card.
    bool IsDisplayed(const CMwNod* nod) const { return nod == GetDisplayedNod() && m_HasDisplayedNod == bool(nod); }

    bool IsLockedByPage() const { return m_IsLockedByPage; } // returns whether `SetReadOnly` has locked the card

    using SChild = SGameCardChild;

    // Updates what may change while the object stays. Also called in each frame while the card is shown, if it is bound
    // to a member.
    virtual void UpdateFromDisplayedNod();

    // Returns the control called `name`, or null if the screen has none. Finds only controls that `m_Childs` lists.
    template <class T = CControlBase> T* GetListedChild(std::string_view name) const
    {
        return static_cast<T*>(FindListedChild(name));
    }
    const CMwNodCall<>& GetSelectionCallback() const { return m_SelectionCallback; }
    static u32 GetTime(); // the time of the current frame in ms, by EMwClock::Computer

    // Returns the picture in `file` for a control, which is hidden if there is no file.
    static CMwNodRef<CPlugBitmap> LoadImageForControl(CControlBase* control, CSystemFid* file);

    bool UseOwnData = false;

private:
    void SetCardFocused(bool isFocused) { isFocused ? OnCardFocusGained() : OnCardFocusLost(); }
    void BindSelection();
    void RebindSelection();
    void UpdateVisualStates();
    void ShowStateFrame();
    void GrayBackgroundIfLocked();
    CControlBase* FindListedChild(std::string_view name) const;

    const u32 m_ShownClass;
    const std::span<const SGameCardChild> m_Childs;
    std::vector<CMwNodLink<CControlBase>> m_Found; // the controls that were found for `m_Childs`, in the same order
    bool m_AreChildsConnected = false;

    bool UseDelays = false;
    bool UseVisualStates = true; // the look of the card and its background shows the focus and the selection
    bool AllowOwnData = true;
    CMwNodLink<CMwNod> DisplayedNod;
    // Whether the card has an object. This stays true until the card has noticed that the object is gone.
    bool m_HasDisplayedNod = false;

    bool SelectionEnabled = true;
    CMwNodCall<> m_SelectionCallback;
    CMwNodLink<CMwNod> m_SelectionOwner;
    CFastString m_SelectionMember;
    CMwNodCall<> m_FocusGainedCommand, m_FocusLostCommand;
    bool CardFocused = false, CardSelected = false;
    bool m_IsLockedByPage = false; // the value with which SetReadOnly was last called

    CMwNodLink<CControlButton> m_ButtonSelection;
    // a frame for each look of the card; the index is 1 for the focus, plus 2 for the selection
    CMwNodLink<CControlFrame> m_StateFrames[4];
    CMwNodLink<CControlQuad> m_QuadBg;
};

template <class V, class C> V MwFieldType(V C::*);
template <auto Field> using TFieldType = decltype(MwFieldType(Field));

// Base of the cards that show objects of the class `T`:
//   constexpr SGameCardChild CMyCard::kChilds[] = {
//       { "EntryName", "StrName" },
//       { .Name = "ButtonRemove", .Action = SChild::Runs(&Self::OnRemove), .IsShown = SChild::If(&Self::CanRemove) },
//   };
//   CMyCard::CMyCard() : CGameCardOf(kChilds) {}
template <class T> class CGameCardOf : public CGameControlCard {
public:
    explicit CGameCardOf(std::span<const SGameCardChild> childs) : CGameControlCard(ClassIdOf<T>, childs) {}
    T* GetDisplayed() const { return static_cast<T*>(GetDisplayedNod()); }

protected:
    // Returns a field of the object, or an empty value without an object.
    template <auto Field> const TFieldType<Field>& GetOf() const
    {
        static_assert(ParamKind<TFieldType<Field>> != EMwParam::Class, "give the node itself");
        static const TFieldType<Field> kNone{};
        const T* const displayed = GetDisplayed();
        return displayed ? displayed->*Field : kNone;
    }
    template <auto Date> CFastString GetDateOf() const
    {
        const T* const displayed = GetDisplayed();
        return displayed ? FormatPackedTimeDmyHm(displayed->*Date) : CFastString();
    }
    // Returns the `Url` of the CSystemData that the member `Picture` points to.
    template <auto Picture> CFastString GetUrlOf() const
    {
        const T* const displayed = GetDisplayed();
        return displayed && displayed->*Picture ? (displayed->*Picture)->Url : CFastString();
    }
};

// SHOWS makes a member of a card from a field of its object, SHOWS_BY from what a method of the card returns.
#define SHOWS(name, field) VALUE(TFieldType<&field>, name, .Access = kRead, GET(GetOf<&field>))
#define SHOWS_BY(name, method)                                                                                         \
    VALUE(std::remove_cvref_t<decltype(std::declval<const Self&>().method())>, name, .Access = kRead, GET(method))
