#pragma once

#include "game/clips/block_bases.h"
#include "game/clips/keyed_block.h"

class CScript;
class CScriptExecutionContext;

struct SMediaScriptKey {
    void SetInterpolated(const SMediaScriptKey& a, const SMediaScriptKey& b, float t);
    void Archive(CClassicArchive& archive) { DoFields(archive, Time, A, B, C); }
    bool operator==(const SMediaScriptKey&) const = default;

    float Time = 0;
    float A = 0, B = 0, C = 0;
};

// Moves and turns the camera of another block as a script says, each frame.
class CGameCtnMediaBlockCameraEffectScript
    : public CGameCtnMediaBlockKeyed<SMediaScriptKey, CGameCtnMediaBlockCameraEffect> {
    MW_CLASS(CGameCtnMediaBlockCameraEffectScript, CGameCtnMediaBlockCameraEffect)

    CGameCtnMediaBlockCameraEffectScript();
    ~CGameCtnMediaBlockCameraEffectScript() override;
    void OnCreate() override;
    void Apply(const SMediaBlockTime& time) override;

    CFastString ScriptText;

protected:
    void OnInstall() override;
    void OnUninstall() override;
    void OnSwitchOn() override;
    void OnSwitchOff() override;

private:
    void ArchiveScriptAndKeys(CClassicArchive& archive);

    // The script reads these values.
    float Now = 0;
    float A = 0, B = 0, C = 0;
    // The script sets these values: OffsetPos in metres along the axes of the map, OffsetRot in radians about the
    // camera's x, y and z.
    GmVec3 OffsetPos, OffsetRot;

    CScript* m_Script = nullptr; // null if the text has errors. The script engine owns m_Script and m_Run.
    CScriptExecutionContext* m_Run = nullptr;
};
