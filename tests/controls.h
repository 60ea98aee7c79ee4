#pragma once

#include "control/frame.h"
#include "control/style/style.h"
#include "core/commands/cmd_buffer_core.h"
#include "hms/item.h"
#include "plug/font/font.h"
#include "scene/engine.h"
#include "scene/pocs/picker_manager.h"
#include "scene/scene2d.h"
#include "scene/sector.h"

#include <gtest/gtest.h>

// A control that can be bound to any member. It notes in `s_FocusLog` when it gets or loses the focus.
class CTestControl : public CControlBase {
    MW_CLASS(CTestControl, CControlBase)

    bool AcceptsMemberBinding() const override { return true; }
    void UpdateFromBoundValue() override
    {
        SMwParamValue value;
        if (ReadBoundValue(&value)) ++ValueReadCount;
    }
    void OnFocusGained() override { s_FocusLog += '+' + GetIdName(), CControlBase::OnFocusGained(); }
    void OnFocusLost() override { s_FocusLog += '-' + GetIdName(), CControlBase::OnFocusLost(); }
    void Draw() override { ++DrawCount, CControlBase::Draw(); }
    void ArchiveControlState(CClassicArchive& archive, u8* version) override;
    std::vector<CPlugTree*> GetTreesForEffects() const override { return { Picture.Get() }; }

    u32 ValueReadCount = 0, DrawCount = 0;
    u32 State = 0; // the control saves this value, unless it is 0
    CMwNodRef<CPlugTree> Picture;
    static inline CFastString s_FocusLog;
};
template <> inline constexpr u32 ClassIdOf<CTestControl> = 0x07FF1000;

// Returns a font in which each character is as wide as it is high, and fills its square.
CMwNodRef<CPlugFont> NewFont();

// A scene with `Root`, which holds the controls of a test. `Frame` runs the engine for one frame.
class ControlScene : public testing::Test {
protected:
    ControlScene()
    {
        Core->IsEnabled = true;
        Core->SetFixedStep(true, 10);
        Engines.RegisterEngine(std::make_unique<CSceneEngine>());
        Scene->OnCreate();
        Root = CreateControl<CControlFrame>();
        Root->Id = CMwId("Root");
        Scene->AddObject(*Root);
        CTestControl::s_FocusLog.clear();
    }
    ~ControlScene() override { Root->RemoveFromScene(); }

    void Frame() { Core->Frame(); }

    template <class T = CTestControl>
    CMwNodRef<T> Add(CControlContainer& container, const char* id, const GmVec3& position = {}, GmVec2 size = { 1, 1 })
    {
        const CMwNodRef<T> control = CreateControl<T>();
        control->Id = CMwId(id);
        if constexpr (!std::is_base_of_v<CControlContainer, T>) control->SetSize(size);
        container.AddControl(*control, position);
        return control;
    }
    template <class T = CTestControl> CMwNodRef<T> Add(const char* id) { return Add<T>(*Root, id); }

    // Puts the pointer on a control, or on nothing if `control` is null.
    void Point(CControlBase* control)
    {
        CScenePickerManager& picker = *CSceneEngine::FindPickerManager();
        const bool isSeen = control && !control->Item->GetCorpora().empty();
        picker.Picker->Result.Corpus = isSeen ? control->Item->GetCorpora()[0] : nullptr;
        picker.Picker->Result.Tree = isSeen ? control->GetDisplayTree() : nullptr;
        picker.SetInput({ .Position = { 0, 0 } });
        picker.ProcessHover();
    }

    const CMwNodRef<CMwCmdBufferCore> Core = CMwCmdBufferCore::CreateGlobal();
    CMwEngineMain Engines;
    const CMwNodRef<CScene2d> Scene = new CScene2d;
    CMwNodRef<CControlFrame> Root;
};
