#pragma once

#include "core/members/member_path.h"
#include "hms/mgr_vis_volume.h"
#include "plug/file/bitmap.h"
#include "plug/shading/gpu/file_hlsl.h"
#include "plug/shading/shader_pass.h"
#include "scene/effects/fx_compo.h"
#include "scene/effects/fx_mgr.h"
#include "scene/pocs/camera.h"
#include "system/config/config.h"
#include "system/fid.h"
#include "tests/hlsl.h"
#include "tests/recording_renderer.h"
#include "tests/recording_viewport.h"
#include "tests/scenes.h"

#include <zlib.h>

// A 3D scene with a camera, for tests of effects. The viewport only notes what it is asked to draw, and the device has
// all capabilities that an effect may need.
struct SEffectsScene {
    SEffectsScene()
    {
        Config.Display->PostFxEnable = true;
        CSystemConfig::s_Instance = &Config;
        GraphicsAdapter.VideoMemoryMB = 1024;
        Viewport.Device.EffectLevel = 768;
        Viewport.Device.Caps = 0xFFFFFFFF;
        for (CMwNodRef<CPlugBitmap>& bitmap : Viewport.SceneBitmaps) bitmap = new CPlugBitmap;
        Viewport.Names[Viewport.SceneBitmaps[0].Get()] = "Color0";
        Viewport.Names[Viewport.SceneBitmaps[1].Get()] = "Color1";
        Scene->GetDefaultZone()->VisVolumes = new CHmsMgrVisVolume;
        Scene->AddObject(*Camera);
        Camera->SetViewport(&Viewport);
        Camera->Activate();
    }
    ~SEffectsScene()
    {
        CSystemConfig::s_Instance = nullptr;
        GraphicsAdapter = {};
    }

    // Sets the effects of the scene. Each effect changes the picture of the one after it in the list, so the first one
    // makes the final picture.
    std::vector<CSceneFxNod*> SetChain(std::initializer_list<CSceneFx*> effects)
    {
        std::vector<CSceneFxNod*> nodes;
        CMwNodRef<CSceneFxNod> root;
        for (CSceneFx* effect : effects) {
            const CMwNodRef<CSceneFxNod> node = new CSceneFxNod;
            node->SetFx(effect);
            if (nodes.empty())
                root = node;
            else
                nodes.back()->SetInput(node.Get());
            nodes.push_back(node.Get());
        }
        Scene->SetFxRoot(root.Get());
        return nodes;
    }
    template <class T> T& Activate(CMwNodRef<T> effect)
    {
        CSceneFxNod* const node = SetChain({ effect.Get() })[0];
        EXPECT_TRUE(node->SetIsActive(true));
        EXPECT_TRUE(node->GetIsActive());
        NameParts(*effect);
        return *effect;
    }
    void NameParts(const CSceneFxCompo& effect)
    {
        // Keeps a named node alive. Otherwise a later node could get its address, and with it the name in
        // Viewport.Names.
        const auto hold = [this](CMwNod* nod) {
            m_Named.push_back(nod);
            return nod;
        };
        for (const auto& bitmap : effect.GetBitmaps())
            if (std::string& name = Viewport.Names[hold(bitmap.Bitmap.Get())]; name.empty()) name = bitmap.Label;
        for (const auto& shader : effect.GetShaders()) Viewport.Names[hold(shader.Shader.Get())] = shader.Label;
    }
    // Returns what the effects draw in a frame.
    std::string Draw()
    {
        const std::string frame = Viewport.Frame(), begin = "Matrices ", end = "Target";
        const size_t from = frame.find(begin) + begin.size();
        const std::string calls = frame.substr(from, frame.rfind(end) - from);
        return calls.empty() ? calls : calls.substr(0, calls.size() - 1);
    }
    CRecordingViewport::STarget& Target()
    {
        return static_cast<CRecordingViewport::STarget&>(*Camera->GetHmsCamera().TextureTarget);
    }

    // Gives a node a file, because effects take some nodes only from files.
    template <class T> CMwNodRef<T> GiveFile(CMwNodRef<T> nod)
    {
        m_Files.push_back(new CSystemFid(u"File"));
        m_Files.back()->AttachNod(*nod);
        return nod;
    }
    CMwNodRef<CPlugFilePHlsl> NewProgram(const char* text)
    {
        const CMwNodRef<CPlugFilePHlsl> program = new CPlugFilePHlsl;
        program->Text = text;
        return GiveFile(program);
    }

    CSystemConfig Config;
    CRecordingRenderer Renderer{ FindConstants };
    CRecordingViewport Viewport;
    CMwNodRef<CScene3d> Scene = NewScene<CScene3d>();
    CMwNodRef<CSceneCamera> Camera = new CSceneCamera;

private:
    std::vector<CMwNodRef<CSystemFid>> m_Files;
    std::vector<CMwNodRef<CMwNod>> m_Named;
};

inline void SetNod(CMwNod& owner, const char* member, CMwNod* nod)
{
    SMwMemberPath path;
    EXPECT_EQ(path.SetFromText(owner, member), 0);
    EXPECT_EQ(owner.ParamSetByPath(path, nod), kParamDone);
}

// Returns the value that a shader gives to a constant in the first program with this constant.
inline std::vector<GmVec4> ConstantOf(const CPlugShader& shader, const char* name)
{
    const auto found = shader.CollectPassGpuParams(CMwId(name));
    return found.empty() ? std::vector<GmVec4>() : std::vector<GmVec4>(found[0].begin(), found[0].end());
}
inline std::pair<size_t, u32> SizeAndCrcOf(const CFastString& text)
{
    return { text.size(), u32(crc32(0, reinterpret_cast<const Bytef*>(text.data()), u32(text.size()))) };
}
inline void ExpectProgramsCompile(const CSceneFxCompo& effect)
{
    u32 count = 0;
    for (const auto& shader : effect.GetShaders())
        for (const auto& pass : shader.Shader->Passes)
            for (const auto& stage : pass->Stages)
                if (stage.Program && ++count) EXPECT_EQ(GetComplaints(*stage.Program), "") << shader.Label;
    EXPECT_GT(count, 0u);
}
