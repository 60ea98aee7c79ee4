#pragma once

#include "control/base.h"
#include "core/buffer.h"

class CMwCmdBlockMain;
class SControlLinksOwner;

// Holds other controls: brings them into its scene, lays them out, and passes the focus and the input on.
class CControlContainer : public CControlBase {
    MW_CLASS(CControlContainer, CControlBase)

    CControlContainer();
    ~CControlContainer() override;

    // Takes the control out of its former container. If another child has the same id, the control gets a new one.
    // Returns the index of the control, or kNoPlace if the control is this container, holds it, or is kept by its
    // former container.
    virtual u32 AddControl(CControlBase& control, const GmVec3& position = {});
    virtual u32 RemoveControl(CControlBase& control, bool keepInScene = false); // returns the former index, or kNoPlace
    virtual void MoveControl(u32 from, u32 to);
    void RemoveAllControls();
    const CFastArray<CMwNodRef<CControlBase>>& GetChilds() const { return Childs; }
    u32 FindIndex(const CControlBase* child) const; // returns kNoPlace if `child` is none of the children

    // Returns the control with this id: the container itself, or else a child, or else a control deeper down. Without
    // `recursive`, only the children are searched. Returns null if no control is found.
    CControlBase* FindControlById(CMwId id, bool recursive = true);
    void CollectDescendantsOfClass(u32 classId, std::vector<CControlBase*>& found, bool recursive = true) const;
    std::vector<u32> GetSelectedIndices() const;
    u32 GetFirstSelectedIndex() const; // kNoPlace if there is none

    // What to create. Type is "Label", "Button", "Check", "Entry", "Quad", "Enum", "Slider", "UiRange", "UiDockable",
    // "Grid" or "Overlay". Without a type, the control is one that fits the member.
    struct SNewControl {
        std::string_view Id = {}, Type = {};
        CFastStringInt Text = {};
        CMwNod* MemberOwner = nullptr;
        std::string_view MemberPath = {};
        CControlStyle* Style = nullptr;
    };
    // Creates a control, but does not add it. Returns null if the type is unknown and no control fits the member.
    CMwNodRef<CControlBase> CreateChild(const SNewControl& values);
    CMwNodRef<CControlBase> CreateControlByTypeName(std::string_view typeName);
    // Returns null if controls of this class cannot be made.
    virtual CMwNodRef<CControlBase> CreateControlOfClass(u32 classId);

    // The location of a child within the container. `box` is the child's box, if the caller knows it.
    virtual GmIso4 ComputeChildRelativeLocation(u32 /*index*/, const GmBoxAligned* /*box*/ = nullptr) { return {}; }
    // Returns false if `child` is none of the children.
    bool GetChildRelativeLocation(GmIso4* location, const CControlBase& child);
    bool GetDescendantRelativeLocation(GmIso4* location, CControlBase& descendant);
    virtual void OnChildLocationChanged(CControlBase&) {} // call it after moving a child with SetLocation

    // Layout. It runs late in each frame, only for containers in which something has changed.
    void MarkLayoutDirty();
    virtual void UpdateDirtyLayout();
    virtual void UpdateChildren();
    virtual void PlaceChild(u32 index); // brings the child into the container's scene
    void OnChildPlaced(GmIso4& location, u32 index);
    void RelayoutLeaves();

    // The focus: control/focus.cpp. The directions are 1 for up, 2 for down, 3 for left and 4 for right. Up and left
    // lead to earlier children, down and right to later ones. Menus in a 2D scene go by the places of the controls.
    virtual bool FocusChild(CControlBase* child, bool isFromHover = false);
    virtual void UnfocusChild(CControlBase& child);
    virtual CControlBase* FindNextFocusable(u32 direction);
    CControlBase* GetDeepestFocused();
    u32 GetFocusedIndex() const { return FindIndex(m_FocusedChild); }
    virtual void OnFocusGone() {} // called on the root when the control with the focus disappears
    bool HandleActionOrUrlLink(const SInputValue& event);
    bool OpenPressedLink(const SInputValue& event);
    virtual SControlLinksOwner* GetUrlLinks() const { return Parent ? Parent->GetUrlLinks() : nullptr; }

    // Returns the index, in the overlay's ClipRects, of the rectangle of the nearest container with ClipChildren, which
    // may be `control` itself. Returns kNoPlace if nothing clips the control.
    static u32 GetClipIndexOf(CControlBase* control);

    void Draw() override;
    void Clean() override;
    void SetReadOnly(bool) override {} // no effect: each child has its own setting
    GmBoxAligned ComputeBox(bool excludeBackground = false) override;
    void ApplyStyleSheet(CControlStyleSheet& sheet) override;
    void UpdateEffect() override;
    void OnLocationChanged() override { UpdateChildren(); }
    void OnFocusLost() override;
    bool HasCapturedFocus() const override;
    bool OnInputEvent(const SInputValue& event) override;
    void OnAddedToScene() override;
    void OnRemovedFromScene() override;
    void AddToSector(CSceneSector& sector, const GmIso4& location) override;
    void RemoveFromSector(CSceneSector& sector) override;
    void OnWatchedNodEvent(const SEvent& event, CMwNod& corpus) override; // called when a tool has moved this container
    void ClearModel() override;
    void CollectReferencedNods(std::vector<CMwNod*>& sharedWithCopies) const override;

    // Saves and loads what differs between the container and the model from which it was copied, such as the children
    // of containers with AcceptOwnControls, and the state of the controls.
    void ArchiveState(CClassicArchive& archive) override;
    void ArchiveControlState(CClassicArchive& archive, u8* version) override;
    static void InsertChildAtSlot(void* slot, CMwNod* nod); // for the class table

    // If set, each copy of the container can have children of its own, which only ArchiveState saves.
    bool AcceptOwnControls = false;
    bool ClipChildren = false;
    u32 PendingCount = 0; // in a menu page: how many hiding effects must end before the page disappears
    CFastString BaseUrl;  // relative links in the container's texts start from here

protected:
    void ArchiveChildren(CClassicArchive& archive);
    // Saves or loads one child, with all that the container keeps for it. A damaged file may leave `*child` null.
    virtual void ArchiveChild(CClassicArchive& archive, u32 index, CMwNodRef<CControlBase>* child);
    void UpdateChildrenVisibility(bool force) override;
    void UpdateLayoutCommand() override;

    bool IsLayoutDirty = true;
    CFastArray<CMwNodRef<CControlBase>> Childs;

private:
    friend CControlBase;
    void ArchiveContent(CClassicArchive& archive);
    void SetCreateScript(CMwCmdBlockMain* script);
    GmBoxAligned ComputeContentBox();
    void CollectOwnControlContainers(std::vector<CMwNodRef<CControlContainer>>& acceptingOwnControls,
                                     bool includeModelled);
    void MakeNameUnique(CControlBase& control) const;
    void InsertByHand(CControlBase& control, u32 index);
    void AddByHand(CControlBase* control);
    void RemoveByHand(u32 index);
    void AddFromScript(CMwNodRef<CControlBase> control, const GmVec3& position);
    void AddNewControl(CControlBase*& control, const CFastString& id, const GmVec3& position, const CFastString& label,
                       CMwNod* owner, const CFastString& stack, const CFastString& type, CControlStyle* style);
    void AddInstance(CControlBase*& control, CControlBase* model, const CFastString& id, const GmVec3& position);
    void AddLabel(CControlBase*& control, const CFastString& id, const GmVec3& position, const CFastString& label,
                  CControlStyle* style);
    EMwParamResult AddButtonScript(CControlBase*& control, const CFastString& id, const GmVec3& position,
                                   const CFastString& label, const CFastString& script, CControlStyle* style);
    void RemoveControlByScript(CControlBase* control);
    void UpdateClipRect();
    void UpdateClipRectsBelow();
    void ReleaseClipRect();

    CMwNodRef<CMwCmdBlockMain> CreateScript; // only saved and loaded, never run
    bool UseScript = false;
    CControlBase* m_FocusedChild = nullptr;
    u32 m_LastDrawnState = 0; // how the container was last drawn: 1 with the focus, plus 2 if it was selected
    u32 m_ClipIndex = kNoPlace;
    CMwNodRef<CMwCmdFastCall> m_RootLayoutCommand;
    u32 m_BoxPass = 0; // the number of the layout pass that computed m_PassBox
    GmBoxAligned m_PassBox;
};
