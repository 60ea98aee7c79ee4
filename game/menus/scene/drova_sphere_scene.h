#pragma once

#include "game/menus/scene/cover_flow_layout.h"
#include "game/menus/scene/menu_scene.h"
#include "game/menus/scene/menu_scene_style.h"

#include <optional>

class CAudioSound;
class CInputPort;
class CPlugSound;
struct SInputValue;

struct SMenuSceneItem {
    float X = 0, Y = 0;      // the item's top left cell; in the arrangement Free, its position
    s32 Size = 1;            // the width and the height of the item, in cells
    bool IsEditable = false; // false: the player cannot move, resize or clear the item
    CMwNodRef<CPlugSolid> Model = {};
    s32 BoxStyle = -1;
    CMwNodLink<CControlBase> VisibilityControl = {}; // `Model` is hidden while this control is
    CMwNodRef<CMwNod> Node = {};                     // the object that the item stands for
};

// Plays a sound for as long as Update is called with `isWanted` = true.
class CMenuSceneSoundLoop {
public:
    CMenuSceneSoundLoop() = default;
    CMenuSceneSoundLoop(const CMenuSceneSoundLoop&) = delete;
    ~CMenuSceneSoundLoop();
    void Update(CPlugSound* sound, bool isWanted);

private:
    CMwNodLink<CAudioSound> m_Sound;
};

// Items that belong together, and where the camera stands to see them. The player is in one group at a time.
class CMenuSceneGroup {
public:
    explicit CMenuSceneGroup(CFastString name) : Name(std::move(name)) {}
    s32 FindItemByNode(const CMwNod* node) const; // -1: none
    const std::vector<SMenuSceneItem>& GetItems() const { return m_Items; }
    s32 GetFocusedIndex() const { return m_Focused; } // -1: none
    GmVec2 GetScroll() const { return m_Scroll; }

    const CFastString Name;
    u32 Arrangement = CGameCoverFlowDesc::Linear;
    CGameMenuScene::SView View;
    GmIso4 PlacementFromCamera;
    CMwNodRef<CControlBase> PageCard; // the page that stands at the place of the group; null: there is none
    bool IsEditable = false;
    bool HasFocusableItems = false; // true: the player can move the focus from item to item
    std::shared_ptr<CMenuBoxModels> Style;
    CMenuSceneGroup *Next = nullptr, *Previous = nullptr; // the groups that Page Down and Page Up lead to

private:
    friend class CGameMenuSceneDrovaSphere;
    struct SItemState {
        float MiddleX = 0, MiddleY = 0; // the middle of the item
        float Focus = 0;                // 1 if the item has the focus, else 0; changes gradually
        GmIso4 Location = {};
        CMwNodRef<CSceneMobil> Mobil = {};
        u32 Box = 0xFFFFFFFF; // the number of the item's box in the scene; 0xFFFFFFFF: it has none
        bool IsVisible = true;
    };
    float GetMiddleX() const { return (m_Min.x + m_Max.x) / 2; }

    std::vector<SMenuSceneItem> m_Items;
    std::vector<SItemState> m_ItemStates; // one for each item
    GmVec2 m_Min, m_Max;                  // the area of a list, from the middle of its first cell to that of its last
    GmVec2 m_Scroll;
    float m_ExtraDepth = 0, m_ExtraDepthTarget = 0;
    s32 m_Focused = -1, m_FocusedInLastFrame = -1;
    bool m_WasCurrent = false;
    GmIso4 m_Location;
    CMenuSceneSoundLoop m_FocusLoop, m_GroupLoop;
};

// What the player has done.
struct SMenuSceneEvent {
    enum EKind { Select, Clear, Edit, Focus } Kind;
    CMenuSceneGroup* Group;
    CMwNodRef<CMwNod> Node;     // what the item stands for
    s32 X = 0, Y = 0, Size = 1; // the place and size that an edited item shall get
};

// The scene behind the platform's menus: the camera flies from one group of items to the next.
class CGameMenuSceneDrovaSphere : public CGameMenuScene {
public:
    CGameMenuSceneDrovaSphere(SMenuSceneContext context, const CMwNodRef<CGameCoverFlowDesc>& desc,
                              CInputPort* inputPort, CControlBase* sceneCover);
    ~CGameMenuSceneDrovaSphere() override;
    void UnloadScene() override;
    void Update(u32 nowMs, float seconds); // must be called in each frame; defined in scene_motion.cpp

    // Groups last as long as the scene, or until they are removed. Nothing in the scene refers to a removed group.
    CMenuSceneGroup& AddGroup(CFastString name);
    void RemoveGroup(CMenuSceneGroup*& group); // also sets `group` to null
    void SetItems(CMenuSceneGroup& group, std::vector<SMenuSceneItem> items);

    // The item `MovedItem` of `MovedGroup` moves along with the item `AnchorItem` of `AnchorGroup`. If `AnchorGroup`
    // has no such item, `MovedItem` moves along with the group itself.
    struct SAnchor {
        CMenuSceneGroup* MovedGroup;
        u32 MovedItem;
        CMenuSceneGroup* AnchorGroup;
        s32 AnchorItem = -1;
        GmIso4 Offset = {};
    };
    std::vector<SAnchor> Anchors;

    CMenuSceneGroup* GetCurrentGroup() const { return m_Current; }
    // The camera jumps to the group. In a list, the item `focusedIndex` gets the focus; with -1, the list opens at its
    // middle. With `isFromFarAway`, the items of a list come from far away.
    void SetCurrentGroup(CMenuSceneGroup& group, s32 focusedIndex = -1, bool isFromFarAway = false);
    // The camera flies to the group. In a list, the item `focusedIndex` gets the focus; with -1, the focus stays where
    // it is.
    void FocusGroup(CMenuSceneGroup* group, s32 focusedIndex = -1);
    void StartZoom(SCoverFlowZoom::EKind kind, CMenuSceneGroup* group, s32 index);
    bool IsZoomIdle() const { return m_Zoom.Kind == SCoverFlowZoom::None; }

    bool OnKey(const SInputValue& event); // returns true if no other code may get the event
    bool OnPointer(const SInputValue& event);
    bool IsEditing = false; // the player edits the items; only some groups allow it

    bool HasEvents() const { return !m_Events.empty(); }
    SMenuSceneEvent PopEvent();

private:
    using SLayout = CGameCoverFlowDesc::SLayout;
    using SSounds = CGameCoverFlowDesc::SSounds;
    const SLayout& GetLayout(const CMenuSceneGroup& group) const { return m_Desc->Layouts[group.Arrangement]; }
    const SSounds& GetSounds(const CMenuSceneGroup& group) const { return m_Desc->Sounds[group.Arrangement]; }

    void RemoveItemFromScene(CMenuSceneGroup::SItemState& itemState) const;
    void ResetGroup(CMenuSceneGroup& group, s32 focusedIndex) const;
    void EndZoom();
    void SetSceneCover(float opacity, bool isVisible) const;

    bool OnEditKey(CMenuSceneGroup& group, const SInputValue& event);
    bool MoveFocus(CMenuSceneGroup& group, s32 directionX, s32 directionY) const;
    bool ClickHoveredItem();
    void DropItem(CMenuSceneGroup& group);
    void PushEdit(const CMenuSceneGroup& group, s32 dx, s32 dy, s32 growth);
    void PushEvent(SMenuSceneEvent::EKind kind, CMenuSceneGroup& group, u32 item);

    void UpdateScroll(float seconds);
    void UpdateDrag(CMenuSceneGroup& group, bool isDragging);
    static void SnapFocus(CMenuSceneGroup& group, float push);
    GmVec2 GetSceneUnits(GmVec2 onScreen) const;
    float GetAspect() const;
    void UpdateCamera();
    void UpdateGroup(CMenuSceneGroup& group, float seconds);
    void UpdateSounds(CMenuSceneGroup& group) const;
    GmIso4 GetGroupLocation(const CMenuSceneGroup& group) const;
    void PlaceItem(const CMenuSceneGroup& group, u32 index, const GmIso4& location) const;
    void EndZoomOrFadeSceneCover();

    const CMwNodRef<CGameCoverFlowDesc> m_Desc;
    const CMwNodLink<CInputPort> m_InputPort;
    const CMwNodLink<CControlBase> m_SceneCover;
    std::vector<std::unique_ptr<CMenuSceneGroup>> m_Groups;
    std::vector<SMenuSceneEvent> m_Events;                     // the oldest first
    CMenuSceneGroup *m_Current = nullptr, *m_Former = nullptr; // the camera moves from m_Former to m_Current
    float m_Transition = 0;                                    // how far the camera has come, from 0 to 1
    SView m_View;
    float m_CameraDistance = 0;
    const CMwNodRef<CGameDrovalink3dMood> m_Mood;

    struct SZoom {
        SCoverFlowZoom::EKind Kind = SCoverFlowZoom::None;
        CMenuSceneGroup* Group = nullptr;
        s32 Item = -1;
        std::optional<u32> Start = {}; // when the zoom began, in ms; empty until the first frame after StartZoom
    } m_Zoom;
    u32 m_Now = 0;

    bool m_EditsWhileCtrlIsHeld = false; // editing began with the left Control key, and ends when the key is released
    GmVec2 m_EditedItemShift;            // how far the edited item was moved, in cells
    bool m_IsScenePressed = false;
    GmVec2 m_PressPosition;
};
