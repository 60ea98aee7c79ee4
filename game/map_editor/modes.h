#pragma once

#include "platform/types.h"

// EPlaceMode says what the user works on, and EEditMode what the cursor does there, such as placing or erasing. Scripts
// know these modes as EScriptPlaceMode, which lacks some, and EScriptEditMode.
enum class EPlaceMode : u32 {
    None,
    Block,
    Terraform,
    Skin,
    Test, // the user chooses where a test drive begins
    Item,
    Macroblock,
    Cards,
    BlockProperty,
    Decals,
    Clips, // Clips, Pylons, PylonColumns and Volume edit the model of a block
    Pylons,
    PylonColumns,
    Volume,
    Traffic, // draws lanes for traffic or, in editors with kBodiesFeature, ways for walking bodies
    CopyPaste,
    Plugin,
    CustomSelection, // a script lets the user select cells
    OffZone,
};
enum class EEditMode : u32 { Place, FreeLook, Erase, Pick, SelectionAdd, SelectionRemove };

// The pages of the inventory.
enum class EInventory : u32 {
    Blocks,
    Terrain,
    Items,
    Macroblocks,
    Decals,
    MacroDecals,
    Traffic,
    Plugins,
    None = 9,
};

struct SMapEditorModes {
    EPlaceMode Place = EPlaceMode::None;
    EEditMode Edit = EEditMode::Place;

    bool IsEditingBlockModel() const { return EPlaceMode::Clips <= Place && Place <= EPlaceMode::Volume; }
    bool IsSelecting() const { return Edit == EEditMode::SelectionAdd || Edit == EEditMode::SelectionRemove; }
    // Returns whether the place mode can be combined with Erase and Pick. If not, SetEditMode switches to
    // EPlaceMode::Block before it begins one of these two.
    bool HasErasingAndPicking() const;
    // Returns whether the editor looks for the block or item under the mouse, instead of placing something.
    bool PicksUnderMouse() const
    {
        using enum EPlaceMode;
        return Edit == EEditMode::FreeLook || Edit == EEditMode::Pick ||
               (Edit == EEditMode::Erase && (Place == Block || Place == Terraform || Place == Item)) || Place == Skin ||
               Place == Cards || Place == BlockProperty;
    }
    bool HasNoPlacingCursor() const { return PicksUnderMouse() || Place == EPlaceMode::Decals; }
    bool CanCursorGoUnderground() const
    {
        using enum EPlaceMode;
        return Place == Skin || (Cards <= Place && Place <= Traffic) || Place == CustomSelection || Place == OffZone;
    }
    EInventory GetInventoryPage(bool showsMacroDecals) const;
};
