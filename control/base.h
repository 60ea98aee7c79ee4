#pragma once

#include "control/bound_value.h"
#include "control/layout.h"
#include "control/style/sheet_ref.h"
#include "plug/geometry/tree.h"
#include "scene/objects/toy.h"

class CControlEffectState;
struct SInputValue;

// When a control runs one of its commands.
enum EControlCommand : u32 {
    kCommandAction,
    kCommandFocusGained, // of a container: whenever a control in it gets the focus
    kCommandFocusLost,
    kCommandTextChar,
    kCommandFree, // for those who set it
    kCommandRightButton,
    kCommandCount,
};

// Base of everything that users see and work with in menus, dialogs and editors. A control stands in a 2D scene, draws
// itself into a tree with the look of its style, and may show or edit a member of another object.
class CControlBase : public CSceneToy {
    MW_CLASS(CControlBase, CSceneToy)

    CControlBase();
    ~CControlBase() override;
    void OnCreate() override;
    void OnArchiveRead() override;

    // Its look. Whoever changes what a control shows calls Draw; a container lays its children out once a frame.
    virtual void Draw();
    virtual void Clean();
    CPlugTree* GetDrawTree(bool keepAttachment = false); // where Draw builds: effects animate copies of what is there
    virtual CPlugTree* GetDisplayTree(const CControlBase& requester);
    CPlugTree* GetDisplayTree() { return GetDisplayTree(*this); }
    static void ReleaseTree(CMwNodRef<CPlugTree>& tree); // also from where it hangs
    virtual void UpdateEffect();
    virtual u32 GetIdleEffectEvent() const;                               // which effect plays while nothing happens
    virtual std::vector<CPlugTree*> GetVisualTrees() const { return {}; } // which effects move and colour

    CControlStyle& GetStyleOrDefault();
    CControlStyle& GetControlStyleForEdit(); // a style of its own, so that no other control changes
    void MakeStyleUnique();
    void SetStyle(CControlStyle* style); // by its id, if it has one
    virtual CControlStyleSheet* GetStyleSheet() const;
    CControlStyle* FindStyleInSheet(CMwId id) const;
    virtual void ApplyStyleSheet(CControlStyleSheet& sheet); // takes the styles of that sheet, whatever comes later
    virtual void ReleaseStyle() { Style.ReleaseIfById(); }

    // A hidden control may still be seen: until its effect has ended.
    void SetIsVisible(bool isVisible) override;
    bool GetIsVisible() const override { return !IsHiddenExternal; }
    bool IsHidden() const { return IsHiddenInternal; } // as it is drawn: so are those in hidden containers
    virtual bool UpdateVisibility(bool force);
    bool IsVisualFocus() const;
    bool IsVisualSelect() const;

    // Its box, in its own space. The alignments say which point of it is the control's place.
    virtual void SetSize(GmVec2 size);
    void SetWidth(float width);
    void SetSizeFromBox(const GmBoxAligned& box) { SetSize({ 2 * box.HalfDiag.x, 2 * box.HalfDiag.y }); }
    GmVec2 GetSize() const;
    float GetWidth() const { return GetSize().x; }
    float GetHeight() const { return GetSize().y; }
    static GmVec2 GetAlignmentOffset(GmVec2 size, EAlignHorizontal horizontal, EAlignVertical vertical);
    virtual GmBoxAligned ComputeBox(bool excludeBackground = false); // empty while it is hidden
    void SetBoxFromVisual(bool force);
    void FitToVisual();
    void Relayout(); // after an alignment has changed
    void GetBBox(GmBoxAligned* box) const override;
    using CSceneToy::SetLocation;
    void SetLocation(const GmIso4& location, CSceneSector* sector) override;
    virtual void OnLocationChanged() {}

    // The member of an owner that it shows, edits or calls: control/binding.cpp. The control does not hold the owner.
    bool BindMember(CMwNod* owner, std::string_view path);
    virtual bool BindMemberPath(CMwNod* owner, const SMwMemberPath& path);
    virtual bool AcceptsMemberBinding() const { return false; } // of the MemberPath
    virtual void UpdateFromBoundValue() {}                      // each frame, unless it is hidden or has the focus
    CMwNod* GetOwner() const { return m_Owner.Nod(); }
    const SMwMemberPath& GetMemberPath() const { return MemberPath; }
    const CFastString& GetStackText() const { return StackText; }
    bool CanAccessBoundMember(bool forWrite) const;
    bool ReadBoundValue(SMwParamValue* value) const;
    bool WriteBoundValue(const void* value); // also runs actions and methods without arguments
    // As a part of its range, from 0 to 1.
    bool GetBoundValueRatio(float* ratio, const SControlValueRange& range = {}) const;
    bool SetBoundValueRatio(float ratio, const SControlValueRange& range = {});
    float GetBoundValueStep(const SControlValueRange& range = {}) const; // from one whole number to the next; else 0
    SControlBoundList GetBoundNodeList() const;
    SControlBoundList GetBoundStringList() const { return GetBoundStringList(MemberPath); }
    SControlBoundList GetBoundStringList(const SMwMemberPath& path) const; // another one of the owner
    virtual bool BindOwner(CMwNod* owner, std::string_view path) { return BindMember(owner, path); } // cards do more

    // Commands. A place that is taken keeps its command: null.
    virtual CMwCmd* SetCommand(u32 index, CMwCmd* command);
    virtual void RemoveCommand(const CMwCmd* command);
    virtual void ClearCommand(u32 index);
    virtual void ClearCommands();
    CMwCmd* GetCommand(u32 index) const { return index < kCommandCount ? m_SlotCommands[index].Get() : nullptr; }
    CMwCmd* AddFastCallCommand(u32 index, SMwBound<void> call);
    CMwCmd* AddUserCallCommand(u32 index, void* user, CMwCmdFastCallUser::FFunction function, u32 value);
    virtual void OnAction();
    virtual bool IsActionHandledByRoot(const CControlBase& control) const; // it leads back, and sounds so

    // The focus: control/focus.cpp. Those that have it are one chain from the root down.
    bool HasFocus() const { return IsFocused; }
    bool CanTakeFocus() const;
    virtual void OnFocusGained();
    virtual void OnFocusLost();
    virtual bool HasCapturedFocus() const { return IsFocused && IsFocusCaptured; }
    virtual bool CapturesFocus() const { return IsFocusCaptured; } // and keeps it when the pointer leaves
    virtual void UpdateHover();                                    // each frame while it has the focus
    virtual void SetHoveredTree(CPlugTree* tree) { HoveredTree = tree; }
    virtual bool OnInputEvent(const SInputValue& event); // true: nobody else gets it
    void OnPickEnter(const SScenePickInfo& info) override { OnPickMove(info); }
    void OnPickMove(const SScenePickInfo& info) override;
    void OnPickLeave(const SScenePickInfo& info) override;
    GmVec3 GetPointerPosition() const;
    bool IsPicked() const;                       // the pointer lies on it
    static inline bool s_MuteFocusSound = false; // while code moves the focus

    // What cards do in their own way.
    virtual void SetSelected(bool isSelected) { IsSelected = isSelected; }
    virtual void SetReadOnly(bool isReadOnly);
    virtual bool SetText(const CFastStringInt&) { return false; } // true when that changed what it shows
    virtual CControlBase* GetCommandTarget() { return this; }

    bool IsContainer() const { return IsKindOf(ClassIdOf<CControlContainer>); }
    CControlContainer* GetParent() const { return Parent; }
    CControlBase& GetRoot();
    CPlugSound* PlaySound(CPlugSound* sound) const; // null when it plays
    virtual void ArchiveControlState(CClassicArchive&, u8* version) { *version = 0; } // 0: it has no state

    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void SetSolid(CPlugSolid* solid) override;
    void CollectReferencedNods(std::vector<CMwNod*>& nods) const override;

    bool IsReadOnly = false;     // takes no focus and no action
    bool AddFocusArea = true;    // the style's highlight behind it
    bool DrawBackground = false; // the same without a highlight
    bool IsStackNeeded = true;   // shows a member of an owner; its constructor decides
    bool IsClipped = true;       // by containers that clip
    bool IsFocusCaptured = false;
    bool IsDynamic = false;  // its look changes often
    bool IsSubSolid = false; // draws into the parent's tree
    bool IsSelected = false;
    bool IsCreatedByScript = false;
    bool IsNotArchived = false;       // with its container
    bool IsVisualFocusForced = false; // drawn as if it had the focus
    bool InheritVisualStyle = false;  // a read-only one shows the focus and selection of its parent
    bool NoTextTranslation = false;
    bool IsBoxFromContent = false;
    bool NoStyleEffects = false;
    bool UseTableLayout = false;
    CFastStringInt ToolTip;
    EAlignHorizontal AlignHorizontal = EAlignHorizontal::Left;
    EAlignVertical AlignVertical = EAlignVertical::Top;
    GmBoxAligned Box; // empty: it has no size yet
    CMwNodRef<CControlLayout> Layout;
    SControlStyleRef Style;
    CMwNodLink<CPlugTree> HoveredTree;
    std::shared_ptr<CControlEffectState> EffectState; // while its style has effects

protected:
    void MoveCommandsTo(u32 hoverMoment, u32 valueMoment);
    void ArchiveItem(CClassicArchive& archive) override;
    virtual void UpdateChildrenVisibility(bool /*force*/) {}
    virtual void UpdateLayoutCommand() {}                       // when it becomes a root, or no longer is one
    bool IsAttachedTo(const CControlBase& other) const;         // it is that one, or stands below it
    bool HasOwnSolid() const { return HasSolid || IsSubSolid; } // a designer drew it

    CMwNodRef<CPlugTree> BackgroundTree;

private:
    friend CControlContainer;
    friend CControlEffectState;
    friend bool FocusControl(CControlBase& control, bool onlyIfNotRequested);
    void UpdateAttachment();
    void ReleaseEffectState();
    bool MustHide() const;
    void DrawBehind(CPlugTree& drawTree);
    void RunCommand(u32 index);
    bool OnClick(const SInputValue& event);
    void TellParentOfBox();
    void OnVisibilityChanged();
    void OnOwnerEnds(CMwNod*);
    void SetOwnerByHand(CMwNod* owner);
    void SetLayout(CControlLayout* layout);
    CControlStyle* GetOwnStyle() const;
    void SetIsFocusedByHand(bool isFocused);
    void SetIsHiddenByHand(bool isHidden) { SetIsVisible(!isHidden); }
    void SetAlignHorizontal(EAlignHorizontal align);
    void SetAlignVertical(EAlignVertical align);
    CPlugTree* GetControlDisplayTree() const;
    CPlugTree* GetControlDrawTree() const;
    GmVec2 GetBoxMin() const { return Box.IsEmpty() ? GmVec2{ -1, -1 } : GmVec2{ Box.Min().x, Box.Min().y }; }
    GmVec2 GetBoxMax() const { return { Box.Max().x, Box.Max().y }; }
    void SetBoxMin(GmVec2 min);
    void SetBoxMax(GmVec2 max);
    float GetClipLength() const { return 2 * Box.HalfDiag.x; }
    void ReadOldFlags(CClassicArchive& archive);
    void ArchiveFlags(CClassicArchive& archive);
    void ReadOldSize(CClassicArchive& archive);

    CControlContainer* Parent = nullptr;
    bool IsHiddenExternal = false, IsHiddenInternal = true;
    bool IsFocused = false;
    bool IsFocusPending = false; // looks focused until the pointer leaves
    bool HasSolid = false;       // saves its solid
    bool m_IsBoxFromVisual = false;
    CMwNodRef<CPlugVisual> BoxSource;
    GmBoxAligned PlacedBox; // with which the parent laid it out
    CMwNodWatch<CMwNod> m_Owner;
    SMwMemberPath MemberPath;
    CFastString StackText;
    std::optional<bool> m_IsStackArchived; // where an old file has changed IsStackNeeded
    CMwNodRef<CMwCmd> m_SlotCommands[kCommandCount];
    CMwNodRef<CMwCmdFastCall> m_HoverCommand, m_ValueCommand;
};

// A control as its makers get it, with a tree and a style. Null for a class that cannot be made.
CMwNodRef<CControlBase> CreateControl(u32 classId);
template <class T> CMwNodRef<T> CreateControl() { return static_cast<T*>(CreateControl(ClassIdOf<T>).Get()); }

// False when the control cannot take the focus. If it captures the focus, the pointer alone does not give it.
bool FocusControl(CControlBase& control, bool onlyIfNotRequested = false);
void Unfocus(CControlBase* control);
void UnfocusGone(CControlBase& control); // for it hides, or leaves its container
