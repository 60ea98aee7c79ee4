#pragma once

#include "core/text/format.h"
#include "hms/view/viewport.h"
#include "plug/geometry/tree.h"
#include "system/machine/graphics_adapter.h"

#include <map>

// Draws nothing, and writes down what it is asked for.
class CRecordingViewport : public CHmsViewport {
public:
    CRecordingViewport() { SetSize(Device.WindowSize = { 640, 480 }); }
    ~CRecordingViewport() override { s_DepthScale = 1; }

    std::string Frame(u64 nowTicks = 0)
    {
        Calls.clear(), Zones.clear(), Tiles.clear();
        Update(nowTicks);
        return Calls;
    }

    std::map<const CMwNod*, std::string> Names;
    std::string Calls;
    std::vector<STraversal> Zones; // as they were drawn
    std::vector<SHmsNat2> Tiles;
    bool IsStereo = false, DrawsItems = false, EntersPortals = true;
    std::vector<float> Measures;

    const SHmsDeviceSettings& GetDeviceSettings() const override { return m_Settings; }
    void SetDeviceSettings(const SHmsDeviceSettings& settings) override { m_Settings = settings; }
    void RequestCapture(ECapture kind) override { CaptureKind = kind; }
    void ShaderConstantLogBindedValues() override {}

private:
    struct STarget : CHmsTextureTarget {
        explicit STarget(CRecordingViewport& viewport) : Viewport(viewport) {}
        void Render() override { Viewport.Note("Target"); }
        CRecordingViewport& Viewport;
    };

    bool Note(const std::string& call, const CMwNod* about = nullptr)
    {
        Calls += (Calls.empty() ? "" : " ") + call + (about ? ':' + Names[about] : "");
        return true;
    }

    bool TryRestoreDevice() override { return !Note("Restore"); }
    void OnDeviceLost() override { Note("Lost"); }
    void OnDeviceResized() override { Note("Resized"), SetSize(Device.WindowSize); }
    void EnterFullScreen() override {}
    void LeaveFullScreen() override {}
    void MeasureDevice() override
    {
        GraphicsAdapter.HasFigures = Device.IsMeasured = true;
        GraphicsAdapter.Figures[2] = Measures.at(0);
        Measures.erase(Measures.begin());
    }
    void RefreshShadowReceiver(CMwNod&) override {}
    void OnCameraRemoved(CHmsCamera& camera) override { Note("Removed", &camera); }
    void RenderWhileUnavailable() override { Note("Unavailable"); }
    bool BeginFrame() override { return Tiles.push_back(m_Tile), Note("Frame"); }
    bool BeginPass() override
    {
        if (IsStereo) m_StereoEye = m_StereoEye == EHmsEye::Both ? EHmsEye::Left : EHmsEye::Right;
        return !Note("Pass");
    }
    void OnPassFlag() override {}
    void RenderLayer(std::span<CHmsZoneOverlay* const> zones, bool isOverlay) override
    {
        for (CHmsZoneOverlay* zone : zones) Note(isOverlay ? "Overlay" : "Underlay", zone);
    }
    void EndFrame() override { Note("End"); }
    std::unique_ptr<CHmsTextureTarget> CreateTextureTarget(CHmsCamera&) override
    {
        return Note("NewTarget"), std::make_unique<STarget>(*this);
    }
    void SetCameraMatrices(CHmsTextureTarget&) override { Note("Matrices"); }
    bool NeedsExtraClear(CHmsCamera&) override { return false; }
    void BeginCamera(CHmsCamera& camera, const SHmsClearDesc&) override
    {
        Note(m_DoCamerasOverlap ? "Overlapping" : "Camera", &camera);
    }
    void EndCamera(CHmsCamera&) override { Note("EndCamera"); }
    void PresentSoloCamera(CHmsCamera& camera) override { Note("Solo", &camera); }
    void RenderZone(CHmsZone& zone) override
    {
        Note("Zone", &zone);
        Zones.push_back(m_Current);
        if (DrawsItems) RenderZoneItems(zone);
    }
    bool CanEnterPortal(CHmsPortal&) override { return EntersPortals; }
    void SetScissor(const SHmsPixelRect* pixels) override
    {
        Note(pixels ? Format("Scissor:%u,%u+%ux%u", pixels->Left, pixels->Top, pixels->Width, pixels->Height)
                    : "NoScissor");
    }
    void AfterPortal(CHmsPortal&) override { Note("AfterPortal"); }
    void AfterZone(CHmsZone& zone) override { Note("After", &zone); }
    void AfterZoneLights(CHmsZone& zone) override { Note("Lights", &zone); }
    void RenderTreeVisual(CPlugTree& tree) override { Note("Shut", &tree); }
    void RenderVisual(CPlugVisual&, CPlugShader*) override { Note("Visual", m_Current.Tree); }
    void AddLight(GxLight&) override { Note("Light"); }
    void AfterZoneItems() override { Note("AfterItems"); }

    SHmsDeviceSettings m_Settings;
};
