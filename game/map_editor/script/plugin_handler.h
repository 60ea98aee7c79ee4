#pragma once

#include "core/buffer.h"
#include "core/camera_keys.h"
#include "core/nod_link.h"
#include "game/map_editor/script/script_objects.h"
#include "script/compilation.h"

class CPluginBuilding;
class CListsForPluginScript;
class CPluginPages;
class CScript;
class CScriptExecutionContext;
enum class ESweep;

// The modes of the editor, as scripts know them.
enum class EScriptPlaceMode : u32 {
    Unknown,
    Terraform,
    Block,
    Macroblock,
    Skin,
    CopyPaste,
    Test,
    Plugin,
    CustomSelection,
    OffZone,
    BlockProperty,
};
template <>
inline constexpr SMwEnum EnumOf<EScriptPlaceMode> = { "PlaceMode",
                                                      { "Unknown", "Terraform", "Block", "Macroblock", "Skin",
                                                        "CopyPaste", "Test", "Plugin", "CustomSelection", "OffZone",
                                                        "BlockProperty" } };
enum class EScriptEditMode : u32 { Unknown, Place, FreeLook, Erase, Pick, SelectionAdd, SelectionRemove };
template <>
inline constexpr SMwEnum EnumOf<EScriptEditMode> = {
    "EditMode", { "Unknown", "Place", "FreeLook", "Erase", "Pick", "SelectionAdd", "SelectionRemove" }
};

// A script that runs beside the map editor, with what it can see and do there. It uses the same operations as the tools
// of the user.
class CGameCtnEditorPluginScriptHandler : public CMwNod {
    MW_CLASS(CGameCtnEditorPluginScriptHandler, CMwNod)

    CGameCtnEditorPluginScriptHandler();
    ~CGameCtnEditorPluginScriptHandler() override;

    bool Start(CGameCtnEditorCommon& editor, CPlugFileTextScript& script); // returns false if `script` does not compile
    void Stop();
    using FEvents = CFastBuffer<CMwNodRef<CGameCtnEditorPluginScriptEvent>>;
    void Update(FEvents events); // each frame: the script runs until it pauses
    bool IsRunning() const;      // false once the script has ended or failed
    virtual SScriptCompilationParams GetCompileSettings() const;
    bool FindChildPath(const CMwNod& target, SMwMemberPath* path) override;

    const CMwNodRef<CPlugFileTextScript>& GetScript() const { return m_Source; }
    // GetLists, GetPages and GetBuilding return null before Start has succeeded, and after Stop.
    CListsForPluginScript* GetLists() const { return m_Lists.get(); }
    CPluginPages* GetPages() const { return m_Pages.get(); }
    CPluginBuilding* GetBuilding() const { return m_Building.get(); }

protected:
    virtual CFastStringInt GetKindName() const { return u"EditorPlugin"; } // begins the script's name in the log
    CGameCtnEditorCommon* GetEditor() const { return m_Editor.Get(); }

private:
    bool HasMap() const;
    int Click(const char* button); // `button` names an action of the editor, such as "ButtonBlockStockOnClick"
    void AutoSave();
    void SaveMap(const CFastStringInt& fileName, const CFastStringInt& path);
    template <ESweep what> void Sweep();
    void RemoveAllBlocksAndTerrain();
    template <bool isShown> void SetCustomSelectionShown();

    CGameCtnChallenge* GetMap() const;
    EScriptPlaceMode GetPlaceMode() const;
    void SetPlaceMode(EScriptPlaceMode mode);
    EScriptEditMode GetEditMode() const;
    void SetEditMode(EScriptEditMode mode);
    bool GetUndergroundMode() const;
    void SetUndergroundMode(bool isUnderground);
    bool GetBlockStockMode() const;
    void SetBlockStockMode(bool isShown);

    GmNat3 GetCursorCoord() const;
    void SetCursorCoord(const GmNat3& cell); // if `cell` is outside the map, the cursor stays where it is
    ECardinalDir GetCursorDir() const;
    void SetCursorDir(ECardinalDir dir);
    CGameCtnBlockInfo* GetCursorBlockModel() const;
    CGameCtnBlockInfo* GetCursorTerrainBlockModel() const;
    void SetCursorBlockModel(CGameCtnBlockInfo* model);
    CGameCtnMacroBlockInfo* GetCursorMacroblockModel() const;
    void SetCursorMacroblockModel(CGameCtnMacroBlockInfo* model);

    // The camera, within the limits that the editor gives it.
    SCameraOrbitalKey GetOrbit() const;
    void SetOrbit(const SCameraOrbitalKey& orbit);
    template <float SCameraOrbitalKey::*field> float GetOrbitValue() const { return GetOrbit().*field; }
    template <float SCameraOrbitalKey::*field> void SetOrbitValue(float value);
    GmVec3 GetTargetedPosition() const { return GetOrbit().Target; }
    void SetTargetedPosition(const GmVec3& position);

    CMwNodLink<CGameCtnEditorCommon> m_Editor;
    CMwNodRef<CPlugFileTextScript> m_Source;
    CScript* m_Script = nullptr; // the script engine owns the script and its context
    CScriptExecutionContext* m_Context = nullptr;
    s32 Now = 0; // when the present run of the script began, in ms: EMwClock::Computer
    std::shared_ptr<CListsForPluginScript> m_Lists;
    std::shared_ptr<CPluginBuilding> m_Building;
    std::shared_ptr<CPluginPages> m_Pages;
};
