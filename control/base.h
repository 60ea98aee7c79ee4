#pragma once

#include "control/bound_value.h"
#include "control/layout.h"
#include "control/style/sheet_ref.h"
#include "plug/geometry/tree.h"
#include "scene/objects/toy.h"

class CControlEffectState;
struct SInputValue;

// The moments at which a control runs the commands that were added to it.
enum EControlCommand : u32 {
    kCommandAction,
    kCommandFocusGained, // a container runs this command whenever a control inside gets the focus
    kCommandFocusLost,
    kCommandSearch,
    kCommandLineClicked, // belongs to no event of the control: lists run it when a line is clicked
    kCommandRightButton,
    kCommandCount,
};

// Base of the elements of menus and dialogs, such as buttons and texts. A control stands in a scene, draws itself into
// a tree with the look of its style, and may show or edit a member of another object.
class CControlBase : public CSceneToy {
    MW_CLASS(CControlBase, CSceneToy)

    CControlBase();
    ~CControlBase() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    // Appearance. Call Draw after a change of what the control shows. If the control's box has changed, its container
    // lays out its children again late in the frame.
    virtual void Draw();
    virtual void Clean();
    // Returns the tree into which Draw builds. If the style has effects, these show moving copies of the tree. Unless
    // `keepFormerEffects` is set, the control first gets the effects of its present style.
    CPlugTree* GetDrawTree(bool keepFormerEffects = false);
    virtual CPlugTree* GetDisplayTree(const CControlBase& displayedControl);
    CPlugTree* GetDisplayTree() { return GetDisplayTree(*this); }
    static void ReleaseTree(CMwNodRef<CPlugTree>& tree); // also removes the tree from its parent
    virtual void UpdateEffect();
    virtual u32 GetIdleEffectEvent() const; // which effect plays while nothing happens
    // The trees that effects move and colour. Some of the pointers may be null.
    virtual std::vector<CPlugTree*> GetTreesForEffects() const { return {}; }

    CControlStyle& GetStyleOrDefault();
    CControlStyle& GetControlStyleForEdit(); // a style that no other control uses
    void MakeStyleUnique();
    void SetStyle(CControlStyle* style); // if `style` has an id, the control uses the style sheet's style of that id
    virtual CControlStyleSheet* GetStyleSheet() const;
    CControlStyle* FindStyleInSheet(CMwId id) const;
    // Looks up the styles of the control and of what it contains in `sheet`, by their ids. The styles that are found
    // stay, even if the root gets another sheet later.
    virtual void ApplyStyleSheet(CControlStyleSheet& sheet);
    virtual void ReleaseStyle() { Style.ReleaseIfById(); }

    // Visibility. A control that was hidden stays on the screen until its hiding effect has ended.
    void SetIsVisible(bool isVisible) override;
    bool GetIsVisible() const override { return !IsHiddenExternal; }
    bool IsActuallyHidden() const { return IsHiddenInternal; } // also true in a hidden container, or outside of a scene
    virtual bool UpdateVisibility(bool force);
    bool IsVisualFocus() const;
    bool IsVisualSelect() const;

    // The control's box, in its own space. The alignments say which point of the box lies at the control's place.
    virtual void SetSize(GmVec2 size);
    void SetWidth(float width);
    void SetSizeFromBox(const GmBoxAligned& box) { SetSize({ 2 * box.HalfDiag.x, 2 * box.HalfDiag.y }); }
    GmVec2 GetSize() const;
    float GetWidth() const { return GetSize().x; }
    float GetHeight() const { return GetSize().y; }
    static GmVec2 GetAlignmentOffset(GmVec2 size, EAlignHorizontal horizontal, EAlignVertical vertical);
    virtual GmBoxAligned ComputeBox(bool excludeBackground = false); // returns an empty box while the control is hidden
    void SetBoxFromVisual(bool evenIfTaken);
    void FitToVisual();
    void Relayout(); // call it after a change of an alignment
    void GetBBox(GmBoxAligned* box) const override;
    using CSceneToy::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    virtual void OnLocationChanged() {}

    // The bound member: the control shows, edits or calls it (control/binding.cpp). The control does not hold the owner
    // of the member.
    bool BindMember(CMwNod* owner, std::string_view path);
    virtual bool BindMemberPath(CMwNod* owner, const SMwMemberPath& path);
    virtual bool AcceptsMemberBinding() const { return false; } // whether the control can be bound to MemberPath
    // Updates what the control shows, such as the value of the bound member. Called in each frame in which the control
    // is shown without the focus, if IsStackNeeded is set.
    virtual void UpdateFromBoundValue() {}
    CMwNod* GetMemberOwner() const { return m_Owner.Nod(); }
    const SMwMemberPath& GetMemberPath() const { return MemberPath; }
    const CFastString& GetStackText() const { return StackText; }
    bool CanAccessBoundMember(bool forWrite) const;
    bool ReadBoundValue(SMwParamValue* value) const;
    bool WriteBoundValue(const void* value); // also runs the member if it is an action or a method without arguments
    // Where the value lies in its range: 0 is the minimum, 1 the maximum. GetBoundValueRatio may give less or more
    // for a value outside of the range. SetBoundValueRatio sets only values within it.
    bool GetBoundValueRatio(float* ratio, const SControlValueRange& range = {}) const;
    bool SetBoundValueRatio(float ratio, const SControlValueRange& range = {});
    // Returns how much the ratio changes from one whole number to the next. Returns 0 for real numbers.
    float GetBoundValueRatioStep(const SControlValueRange& range = {}) const;
    SControlBoundList GetBoundNodeList() const;
    SControlBoundList GetBoundStringList() const { return GetBoundStringList(MemberPath); }
    SControlBoundList GetBoundStringList(const SMwMemberPath& path) const; // the list in the owner's member `path`
    virtual bool BindAndShowMember(CMwNod* owner, std::string_view path) { return BindMember(owner, path); }

    // Commands. SetCommand returns null, and changes nothing, if the event has a command already.
    virtual CMwCmd* SetCommand(u32 emptySlot, CMwCmd* command);
    virtual void RemoveCommand(const CMwCmd* command);
    virtual void ClearCommand(u32 index);
    virtual void ClearCommands();
    CMwCmd* GetCommand(u32 index) const { return index < kCommandCount ? m_SlotCommands[index].Get() : nullptr; }
    CMwCmd* AddFastCallCommand(u32 emptySlot, SMwBoundMethod<void> call);
    CMwCmd* AddUserCallCommand(u32 emptySlot, void* user, CMwCmdFastCallUser::FFunction function, u32 value);
    virtual void OnAction();
    // Returns true if `possibleBackButton` is the back button of the root, or a part of it. Actions that lead back have
    // a sound of their own.
    virtual bool IsActionHandledByRoot(const CControlBase& possibleBackButton) const;

    // The focus (control/focus.cpp). The controls that have it form one chain, from the root down.
    bool HasFocus() const { return IsFocused; }
    bool CanTakeFocus() const;
    virtual void OnFocusGained();
    virtual void OnFocusLost();
    virtual bool HasCapturedFocus() const { return IsFocused && IsFocusCaptured; }
    // True if moving the pointer neither gives the control the focus nor takes it away.
    virtual bool CapturesFocus() const { return IsFocusCaptured; }
    virtual void UpdateHover(); // called in each frame while the control has the focus
    virtual void SetHoveredTree(CPlugTree* tree) { HoveredTree = tree; }
    virtual bool OnInputEvent(const SInputValue& event); // true if the event is used up
    void OnPickEnter(const SScenePickInfo& info) override { OnPickMove(info); }
    void OnPickMove(const SScenePickInfo& info) override;
    void OnPickLeave(const SScenePickInfo& info) override;
    GmVec3 GetPointerPosition() const;
    bool IsUnderPointer() const;                 // whether the pointer is on the control
    static inline bool s_MuteFocusSound = false; // true while a menu moves the focus by itself

    // Menus call these functions on any control. Cards override them in their own way.
    virtual void SetSelected(bool isSelected) { IsSelected = isSelected; }
    virtual void SetReadOnly(bool isReadOnly);
    virtual bool SetText(const CFastStringInt&) { return false; } // if it returns true, call Draw to show the text
    virtual CControlBase* GetCommandTarget() { return this; }

    bool IsContainer() const { return IsKindOf(ClassIdOf<CControlContainer>); }
    CControlContainer* GetParent() const { return Parent; }
    CControlBase& GetRoot();
    CPlugSound* PlaySound(CPlugSound* sound) const; // returns `sound` if nothing can play it, otherwise null
    virtual void ArchiveControlState(CClassicArchive&, u8* version) { *version = 0; } // 0: the control has no state

    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetSolid(CPlugSolid* solid) override;
    void CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const override;

    bool IsReadOnly = false;  // takes no focus and no action
    bool AddFocusArea = true; // draws the style's focus area behind the control, if the style enables it
    // Draws the focus area even if the style does not enable it, and uses the style's FocusAreaSolid if there is one.
    bool DrawBackground = false;
    // If false, the control cannot be bound to a member. Old files may change this flag.
    bool IsStackNeeded = true;
    // If true, containers with ClipChildren clip the control. A CGameMenuFrame shows only children that have this flag.
    bool IsClipped = true;
    bool IsFocusCaptured = false;
    bool IsDynamic = false;  // set it if the control's look often changes: its geometry is then not marked as static
    bool IsSubSolid = false; // draws into the part of its CControlForm that is named like the control
    bool IsSelected = false;
    bool IsCreatedByScript = false;
    bool IsNotArchived = false;       // not saved with its container
    bool IsVisualFocusForced = false; // drawn as if it had the focus
    bool InheritVisualStyle = false;  // while read-only, shows the focus and the selection of its parent
    bool NoTextTranslation = false;
    bool IsBoxFromContent = false;
    bool NoStyleEffects = false;
    bool UseTableLayout = false;
    CFastStringInt ToolTip;
    EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
    EAlignVertical AlignVertical = EAlignVertical::Top;
    GmBoxAligned Box; // empty: the control has no size yet
    CMwNodRef<CControlLayout> Layout;
    SControlStyleRef Style;
    CMwNodLink<CPlugTree> HoveredTree;
    std::shared_ptr<CControlEffectState> EffectState; // the effects of the control's style, if there are any

protected:
    void SetUpdateMoments(u32 hoverMoment, u32 valueMoment);
    void ArchiveItem(CClassicArchive& archive) override;
    virtual void UpdateChildrenVisibility(bool /*force*/) {}
    // Called when the control gets or loses a parent, and when a container enters or leaves a scene.
    virtual void UpdateLayoutCommand() {}
    bool IsSameOrInside(const CControlBase& outer) const;            // whether this is `outer`, or a control in it
    bool HasDesignedSolid() const { return HasSolid || IsSubSolid; } // whether a designer has drawn the control's solid

    CMwNodRef<CPlugTree> BackgroundTree;

private:
    friend CControlContainer;
    friend CControlEffectState;
    friend bool FocusControl(CControlBase& control, bool isFromHover);
    void UpdateStyleEffects();
    void ReleaseEffectState();
    bool MustHide() const;
    void DrawBehind(CPlugTree& drawTree);
    void RunCommand(u32 index);
    bool OnClickAnywhere(const SInputValue& event);
    void NotifyParentOfBox();
    void OnVisibilityChanged();
    void OnOwnerEnds(CMwNod*);
    void SetOwnerMember(CMwNod* owner);
    void SetLayout(CControlLayout* layout);
    CControlStyle* FindStyle() const;
    void SetIsFocusedMember(bool isFocused);
    void SetIsHiddenMember(bool isHidden) { SetIsVisible(!isHidden); }
    void SetAlignHorizontal(EAlignHorizontal align);
    void SetAlignVertical(EAlignVertical align);
    CPlugTree* GetControlDisplayTree() const;
    CPlugTree* GetControlDrawTree() const;
    GmVec2 GetBoxMin() const { return Box.IsEmpty() ? GmVec2{ -1, -1 } : GmVec2{ Box.Min().x, Box.Min().y }; }
    GmVec2 GetBoxMax() const { return { Box.Max().x, Box.Max().y }; }
    void SetBoxMin(GmVec2 min);
    void SetBoxMax(GmVec2 max);
    float GetBoxWidth() const { return 2 * Box.HalfDiag.x; }
    void ReadOldFlags(CClassicArchive& archive);
    void ArchiveFlags(CClassicArchive& archive);
    void ReadOldSize(CClassicArchive& archive);

    CControlContainer* Parent = nullptr;
    bool IsHiddenExternal = false, IsHiddenInternal = true;
    bool IsFocused = false;
    // Set when the pointer moves onto a control with CapturesFocus, such as a script editor, which does not get the
    // focus by that. The focus area then looks as if the control had the focus, until the pointer leaves.
    bool IsFocusPending = false;
    bool HasSolid = false; // the control has a solid that a designer has drawn, and files hold it
    bool m_IsBoxVisualTaken = false;
    CMwNodRef<CPlugVisual> BoxSource;
    GmBoxAligned PlacedBox; // the control's box when the parent last placed it
    CMwNodWatch<CMwNod> m_Owner;
    SMwMemberPath MemberPath;
    CFastString StackText;
    // the value that IsStackNeeded had before reading an old file changed it
    std::optional<bool> m_WasStackNeededBeforeRead;
    CMwNodRef<CMwCmd> m_SlotCommands[kCommandCount];
    CMwNodRef<CMwCmdFastCall> m_HoverCommand, m_ValueCommand;
};

// Creates a control with a tree and a style. Returns null if controls of this class cannot be made.
CMwNodRef<CControlBase> CreateControl(u32 classId);
template <class T> CMwNodRef<T> CreateControl() { return static_cast<T*>(CreateControl(ClassIdOf<T>).Get()); }

// Gives the focus to the control. Returns false if the control cannot take it. Set `isFromHover` if the pointer has
// only moved onto the control: a control with CapturesFocus then neither gets the focus nor loses it.
bool FocusControl(CControlBase& control, bool isFromHover = false);
void Unfocus(CControlBase* control);
void UnfocusGone(CControlBase& control); // takes the focus from a control that disappears
