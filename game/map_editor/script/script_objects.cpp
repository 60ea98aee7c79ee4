/*
 * Gives map editor scripts their view of items, editor events and waypoint anchors. The class
 * tables list what a script can reach by name and route each access to private getters, setters
 * and actions. An anchor's values come from the property stored on its block or item or, where
 * none is stored, from defaults. Writes to a tag or an order meet in one method, which drops the
 * stored property when the values equal the defaults and tells the editor of each real change.
 */
#include "game/map_editor/script/script_objects.h"

#include "core/members/member_tags.h"
#include "core/text/user_text.h"
#include "game/map/blocks/anchored_object.h"
#include "game/map/blocks/waypoint_special_property.h"
#include "game/map_editor/editor_common.h"

// clang-format off
MW_CLASS_TABLE(CGameCtnEditorScriptAnchoredObject) = {
    .ClassId = 0x03159000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(GmVec3, Position, .Access = kRead, GET(GetPosition)),
        ACTION(UseDefaultAnchor),
        ACTION(UseCustomAnchor),
    },
};

MW_CLASS_TABLE(CGameCtnEditorPluginScriptEvent) = {
    .ClassId = 0x03164000,
    .MemberTags = kForScripts,
    .Members = {
        FIELD(Type, .Access = kRead),
        FIELD(EditedAnchorDataId, .Access = kRead),
    },
};

// Tag and Order can be written one at a time, yet they are stored together. Each setter therefore
// reads the other value first and passes both to Set. Reads of tags go through the getters that
// call MakeTagSafe, never through GetTag itself.
MW_CLASS_TABLE(CGameCtnEditorScriptSpecialProperty) = {
    .ClassId = 0x0315A000,
    .MemberTags = kForScripts,
    .Members = {
        VALUE(CFastString, DefaultTag, .Access = kRead, GET(GetSafeDefaultTag)),
        VALUE(u32, DefaultOrder, .Access = kRead, GET(GetDefaultOrder)),
        VALUE(CFastString, Tag, .Access = kReadWrite, GET(GetSafeTag), SET(SetTag)),
        VALUE(u32, Order, .Access = kReadWrite, GET(GetOrder), SET(SetOrder)),
    },
};
// clang-format on

CMwId GetAnchorDataId(const GmNat3& cell)
{
    CMwId id;
    // The short form has room for 64 values each of y and z: cell (1, 2, 3) gives 4096 + 128 + 3 =
    // 4227. Other cells start at 0x1000000 with 256 values for each, so (0, 0, 64) gives 16777280.
    // Ids stay unique while y and z are below 256, x is below 4096 in the short form and below 256
    // in the long one.
    id.Value = cell.y < 64 && cell.z < 64 ? cell.x * 4096 + cell.y * 64 + cell.z
                                          : 0x1000000 + cell.x * 65536 + cell.y * 256 + cell.z;
    return id;
}

CMwId GetAnchorDataIdOfItem(u32 index)
{
    CMwId id;
    id.Value = 0x2000000 + index; // greater than the ids that GetAnchorDataId returns for cells
    return id;
}

static CMwNodRef<CGameWaypointSpecialProperty> MakeProperty(CFastString tag, u32 order)
{
    CMwNodRef<CGameWaypointSpecialProperty> property = new CGameWaypointSpecialProperty;
    property->Tag = std::move(tag);
    property->Order = order;
    return property;
}

// Items.

CGameCtnEditorScriptAnchoredObject::CGameCtnEditorScriptAnchoredObject(CGameCtnAnchoredObject& item) : m_Item(&item) {}

GmVec3 CGameCtnEditorScriptAnchoredObject::GetPosition() const { return m_Item->GetPosition(); }
void CGameCtnEditorScriptAnchoredObject::UseDefaultAnchor() { m_Item->WaypointSpecialProperty = {}; }
void CGameCtnEditorScriptAnchoredObject::UseCustomAnchor()
{
    // A property that is already there stays, so a second call does not reset a changed order. A
    // new one starts with the default tag and order of an item.
    if (!m_Item->WaypointSpecialProperty)
        m_Item->WaypointSpecialProperty = MakeProperty(m_Item->Identifier.Id.GetText(), 0);
}

// The waypoint properties of blocks and items.

CGameCtnEditorScriptSpecialProperty::CGameCtnEditorScriptSpecialProperty(CGameCtnEditorCommon& editor,
                                                                         CGameCtnBlock& block)
    : m_Editor(&editor), m_Block(&block), m_Id(GetAnchorDataId(block.Coord))
{
}

// The id is worked out once, from the index given here. It does not follow the item if its place
// in the map's list changes later.
CGameCtnEditorScriptSpecialProperty::CGameCtnEditorScriptSpecialProperty(CGameCtnEditorCommon& editor,
                                                                         CGameCtnAnchoredObject& item, u32 index)
    : m_Editor(&editor), m_Item(&item), m_Id(GetAnchorDataIdOfItem(index))
{
}

// Returns a reference to the pointer in the block or item itself, so that Set can replace or clear
// it. The pointer is null while the defaults apply. Each constructor fills exactly one of m_Block
// and m_Item.
CMwNodRef<CGameWaypointSpecialProperty>& CGameCtnEditorScriptSpecialProperty::GetOwn() const
{
    return m_Block ? m_Block->WaypointSpecialProperty : m_Item->WaypointSpecialProperty;
}

// Accepts null, which is what m_Block holds for an item. The default order of an item is therefore
// 0.
static const CGameWaypointSpecialProperty* GetModelProperty(const CGameCtnBlock* block)
{
    return block && block->BlockInfo ? block->BlockInfo->WaypointSpecialProperty.Get() : nullptr;
}

CFastString CGameCtnEditorScriptSpecialProperty::GetDefaultTag() const
{
    if (m_Item) return m_Item->Identifier.Id.GetText();
    const CGameWaypointSpecialProperty* const property = GetModelProperty(m_Block.Get());
    return property ? property->Tag : CFastString();
}

u32 CGameCtnEditorScriptSpecialProperty::GetDefaultOrder() const
{
    const CGameWaypointSpecialProperty* const property = GetModelProperty(m_Block.Get());
    return property ? property->Order : 0;
}

CFastString CGameCtnEditorScriptSpecialProperty::GetTag() const { return GetOwn() ? GetOwn()->Tag : GetDefaultTag(); }

// Returns a tag as scripts get it, who may put it into their pages, though a stranger has chosen it. Backslashes stay,
// because the default tag of an item is the path of its file.
static CFastString MakeTagSafe(const CFastString& tag) { return ToUtf8(MakePathSafeForPages(FromUtf8(tag))); }

CFastString CGameCtnEditorScriptSpecialProperty::GetSafeDefaultTag() const { return MakeTagSafe(GetDefaultTag()); }
CFastString CGameCtnEditorScriptSpecialProperty::GetSafeTag() const { return MakeTagSafe(GetTag()); }
u32 CGameCtnEditorScriptSpecialProperty::GetOrder() const { return GetOwn() ? GetOwn()->Order : GetDefaultOrder(); }

void CGameCtnEditorScriptSpecialProperty::Set(const CFastString& tag, u32 order)
{
    // The converted tag serves only for comparing, and the tag is stored as it was given. If a
    // script writes back a tag that it has read, both sides match in converted form, and the
    // stored original is kept.
    const CFastString safe = MakeTagSafe(tag);               // a script may write back what it has read
    if (safe == GetSafeTag() && order == GetOrder()) return; // nothing changes, so a validated map stays validated
    const bool isDefault = safe == GetSafeDefaultTag() && order == GetDefaultOrder();
    // Clearing the pointer makes the getters fall back to the defaults.
    GetOwn() = isDefault ? nullptr : MakeProperty(tag, order);
    if (m_Editor) m_Editor->OnMapModified();
}
