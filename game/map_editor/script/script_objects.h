#pragma once

#include "core/id.h"
#include "core/nod_link.h"
#include "core/text/text.h"
#include "game/map/cells.h"

class CGameCtnEditorCommon;

// Return the id by which scripts know an anchor: the tag and the order that a block or an item has as a waypoint, such
// as a goal. The id of a block's anchor follows from the block's cell, that of an item's anchor from the item's place
// in the map's list. An item's anchor never has the same id as a block's.
CMwId GetAnchorDataId(const GmNat3& cell);
CMwId GetAnchorDataIdOfItem(u32 index);

// An item on the edited map, for scripts. No member gives them such an object at present.
class CGameCtnEditorScriptAnchoredObject : public CMwNod {
    MW_CLASS(CGameCtnEditorScriptAnchoredObject, CMwNod)

    explicit CGameCtnEditorScriptAnchoredObject(CGameCtnAnchoredObject& item);

private:
    GmVec3 GetPosition() const;
    void UseDefaultAnchor(); // gives the object the anchor of its model again
    void UseCustomAnchor();  // gives the object an anchor of its own, which can be changed

    const CMwNodRef<CGameCtnAnchoredObject> m_Item;
};

// What has happened in the editor, for scripts.
class CGameCtnEditorPluginScriptEvent : public CMwNod {
    MW_CLASS(CGameCtnEditorPluginScriptEvent, CMwNod)

    enum EType : u32 {
        CursorSelectionBegin,
        CursorSelectionEnd,
        CursorChange,
        MapModified,
        EditAnchor,
        EditObjectives,
        StartValidation,
        None
    } Type = None;
    CMwId EditedAnchorDataId; // only for EditAnchor
};
template <>
inline constexpr SMwEnum EnumOf<CGameCtnEditorPluginScriptEvent::EType> = {
    "Type",
    { "CursorSelectionBegin", "CursorSelectionEnd", "CursorChange", "MapModified", "EditAnchor", "EditObjectives",
      "StartValidation" }
};

// The anchor of a block or an item, for scripts: its tag and order as a waypoint. It is only stored if it differs from
// that of the model.
class CGameCtnEditorScriptSpecialProperty : public CMwNod {
    MW_CLASS(CGameCtnEditorScriptSpecialProperty, CMwNod)

    CGameCtnEditorScriptSpecialProperty(CGameCtnEditorCommon& editor, CGameCtnBlock& block);
    CGameCtnEditorScriptSpecialProperty(CGameCtnEditorCommon& editor, CGameCtnAnchoredObject& item, u32 index);
    CMwId* GetIdPtr() override { return &m_Id; }

private:
    CMwNodRef<CGameWaypointSpecialProperty>& GetOwn() const;
    CFastString GetDefaultTag() const;
    u32 GetDefaultOrder() const;
    CFastString GetTag() const;
    CFastString GetSafeDefaultTag() const;
    CFastString GetSafeTag() const;
    u32 GetOrder() const;
    void SetTag(const CFastString& tag) { Set(tag, GetOrder()); }
    void SetOrder(u32 order) { Set(GetTag(), order); }
    void Set(const CFastString& tag, u32 order);

    const CMwNodLink<CGameCtnEditorCommon> m_Editor;
    const CMwNodRef<CGameCtnBlock> m_Block; // null if the object is an item
    const CMwNodRef<CGameCtnAnchoredObject> m_Item;
    CMwId m_Id;
};
