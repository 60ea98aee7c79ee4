/*
 * Turns the requests that a viewport gets into one line of text, which a test compares with the
 * order it expects. `Frame` empties the notes and runs the base class's `Update`, whose calls come
 * back through the private overrides and end in `Note`. Drawings by effects go through `STarget`
 * and land in the same text, so both kinds appear in their true order. Public fields steer the
 * answers, such as whether portals may be entered.
 */
#pragma once

#include "core/text/format.h"
#include "hms/view/viewport.h"
#include "plug/file/bitmap.h"
#include "plug/geometry/tree.h"
#include "plug/shading/shader.h"
#include "system/machine/graphics_adapter.h"

#include <functional>
#include <map>

// Draws nothing, and notes most of what it is asked for.
class CRecordingViewport : public CHmsViewport {
public:
    // The assignment yields the new size, so the window and the viewport start out equal.
    CRecordingViewport() { SetSize(Device.WindowSize = { 640, 480 }); }
    // This value is static and would otherwise carry over from one test to the next.
    ~CRecordingViewport() override { s_LodCoarseness = 1; }

    std::string Frame(u64 nowTicks = 0)
    {
        // Notes made before the frame, such as those from setting up effects, are dropped here;
        // the names and `Created` stay.
        Calls.clear(), Zones.clear(), Tiles.clear();
        Update(nowTicks);
        return Calls;
    }

    // A test fills this in for the nods it cares about. A nod without an entry is noted with an
    // empty name.
    std::map<const CMwNod*, std::string> Names;
    std::string Calls;
    std::vector<STraversal> Zones; // the zones in the order in which they were drawn
    std::vector<SHmsNat2> Tiles;
    bool IsStereo = false, DrawsItems = false, EntersPortals = true;
    // Each measurement of the device takes the first value off this list.
    std::vector<float> NextMeasurements;

    const SHmsDeviceSettings& GetDeviceSettings() const override { return m_Settings; }
    void SetDeviceSettings(const SHmsDeviceSettings& settings) override { m_Settings = settings; }
    void RequestCapture(ECapture kind) override { CaptureKind = kind; }
    void ShaderConstantLogBindedValues() override {}

    // Effects draw by the following functions. Most drawings are noted with their target, such as "Scene>Screen", and
    // some also with their source, such as "Copy:Color0>Color1".
    std::unique_ptr<CHmsTextureTarget> CreateTextureTarget(CHmsCamera& camera) override
    {
        // The target keeps a reference to this viewport and notes its work there, so it must not
        // outlive the viewport.
        auto target = std::make_unique<STarget>(*this);
        target->Camera = &camera;
        return Note("NewTarget"), std::move(target);
    }
    void CreateBitmap(CPlugBitmap& bitmap, SHmsNat2) override { Created.push_back(&bitmap); }
    void CreateShader(CPlugShader& shader) override { Created.push_back(&shader); }
    void ClearBitmap(CPlugBitmap& bitmap, const GmVec4&, float) override { Note("Clear>" + NameOf(&bitmap)); }
    void SwapBitmaps(CPlugBitmap& a, CPlugBitmap& b) override { Note("Swap:" + NameOf(&a) + "," + NameOf(&b)); }
    std::vector<CPlugShader*> GetUsedShaders() override { return UsedShaders; }
    void SetShaderAlpha(CPlugShader& shader, u8 alpha) override
    {
        // An alpha of 128 on a shader named Glow gives "Alpha128:Glow".
        Note(Format("Alpha%u:%s", alpha, NameOf(&shader).c_str()));
    }
    void SetTextureLodBias(float bias) override { LodBias = bias; }

    struct STarget : CHmsTextureTarget {
        explicit STarget(CRecordingViewport& viewport) : Viewport(viewport) {}
        void Render() override { Viewport.Note("Target"); }
        void DrawScene(CPlugBitmap* out, const SHmsDrawParams&) override
        {
            Draw("Scene", out);
            RequestCountAtDraw = BitmapRequests.size();
            // Runs after the note and the count are up to date, so the callback can look at both.
            if (OnDraw) OnDraw(out, nullptr);
        }
        void DrawFullScreen(CPlugBitmap* out, CPlugShader& shader, u32 flags) override
        {
            Draw(Viewport.NameOf(&shader), out);
            // Holds the flags of the latest drawing only.
            DrawFlags = flags;
            if (OnDraw) OnDraw(out, &shader);
        }
        void DrawTrees(CPlugBitmap* out, std::span<CPlugTree* const>, const SHmsDrawParams&) override
        {
            Draw("Trees", out);
        }
        void CopyBitmap(CPlugBitmap& out, CPlugBitmap& in, float) override
        {
            Draw("Copy:" + Viewport.NameOf(&in), &out);
        }
        void Downsample(CPlugBitmap& out, CPlugBitmap& in, u32 factor, float) override
        {
            // A factor of 4 from Color0 to Color1 gives "Down4:Color0>Color1".
            Draw(Format("Down%u:%s", factor, Viewport.NameOf(&in).c_str()), &out);
        }
        void AddUpsampled(CPlugBitmap& out, CPlugBitmap& in, const GmVec4&) override
        {
            Draw("Up:" + Viewport.NameOf(&in), &out);
        }
        // The radius is written without trailing zeros: 2.5 on Color0 gives "Blur2.5>Color0".
        void Blur(CPlugBitmap& bitmap, const SHmsBlur& blur) override { Draw(Format("Blur%g", blur.Radius), &bitmap); }
        void CopyWindow(CPlugBitmap& out, const GmRect&) override { Draw("Window", &out); }
        void DrawLensDirt(CPlugBitmap& out, float) override { Draw("Dirt", &out); }
        void RefreshLights() override { Viewport.Note("LightsMoved"); }

        // A null target stands for the screen, so drawing the scene there gives "Scene>Screen".
        void Draw(const std::string& what, CPlugBitmap* out) { Viewport.Note(what + '>' + Viewport.NameOf(out)); }

        CRecordingViewport& Viewport;
        size_t RequestCountAtDraw = 0; // size of BitmapRequests when the scene was last drawn
        u32 DrawFlags = 0;
        // called when the scene, or a shader over the whole picture, was drawn; `shader` is null for the scene
        std::function<void(CPlugBitmap* out, CPlugShader* shader)> OnDraw;
    };
    // Holds bitmaps and shaders in one list, in the order of their creation.
    std::vector<const CMwNod*> Created;
    std::vector<CPlugShader*> UsedShaders;
    float LodBias = 0;

private:
    std::string NameOf(const CMwNod* nod) { return nod ? Names[nod] : "Screen"; }

    // Returns true in all cases, so that overrides can note a call and answer in one expression;
    // those that must answer false negate it.
    bool Note(const std::string& call, const CMwNod* about = nullptr)
    {
        // Calls are parted by spaces, and the nod's name follows a colon. After "Frame", a note of
        // "Camera" about a nod named Main makes "Frame Camera:Main".
        Calls += (Calls.empty() ? "" : " ") + call + (about ? ':' + Names[about] : "");
        return true;
    }

    // The answer is false, so a lost device stays lost however often the viewport tries.
    bool TryRestoreDevice() override { return !Note("Restore"); }
    void OnDeviceLost() override { Note("Lost"); }
    // The viewport takes its new size from the window, which a test changes beforehand.
    void OnDeviceResized() override { Note("Resized"), SetSize(Device.WindowSize); }
    void EnterFullScreen() override { Device.IsFullScreen = true; }
    void LeaveFullScreen() override { Device.IsFullScreen = false; }
    void MeasureDevice() override
    {
        GraphicsAdapter.HasSpeeds = Device.IsAdapterMeasured = true;
        // `at` throws when the list is empty, so a test has to supply one value for each
        // measurement it causes.
        GraphicsAdapter.Speeds[2] = NextMeasurements.at(0);
        NextMeasurements.erase(NextMeasurements.begin());
    }
    void RefreshShadowReceiver(CMwNod&) override {}
    void OnCameraRemoved(CHmsCamera& camera) override { Note("Removed", &camera); }
    void RenderWhileUnavailable() override { Note("Unavailable"); }
    // The comma keeps the current tile first and then returns the result of `Note`, which is true.
    bool BeginFrame() override { return Tiles.push_back(m_Tile), Note("Frame"); }
    bool BeginPass() override
    {
        // Starting from Both, the first pass is for the left eye and the next for the right.
        // Further passes stay on the right eye until something sets Both again.
        if (IsStereo) m_StereoEye = m_StereoEye == EHmsEye::Both ? EHmsEye::Left : EHmsEye::Right;
        // `Note` gives true, so the answer here is false.
        return !Note("Pass");
    }
    void OnPassFlag() override {}
    void RenderLayer(std::span<CHmsZoneOverlay* const> zones, bool isOverlay) override
    {
        for (CHmsZoneOverlay* zone : zones) Note(isOverlay ? "Overlay" : "Underlay", zone);
    }
    void EndFrame() override { Note("End"); }
    void SetCameraMatrices(CHmsTextureTarget&) override { Note("Matrices"); }
    bool NeedsExtraClear(CHmsCamera&) override { return false; }
    void BeginCamera(CHmsCamera& camera, const SHmsClearDesc&) override
    {
        // The word tells whether the base class found that cameras overlap at this moment.
        Note(m_DoCamerasOverlap ? "Overlapping" : "Camera", &camera);
    }
    void EndCamera(CHmsCamera&) override { Note("EndCamera"); }
    void PresentSoloCamera(CHmsCamera& camera) override { Note("Solo", &camera); }
    void RenderZone(CHmsZone& zone) override
    {
        Note("Zone", &zone);
        // Copies the state of the traversal, as it moves on to other zones after this call.
        Zones.push_back(m_Current);
        // Off by default, so that the text shows only zones; when on, the items of the zone add
        // notes of their own.
        if (DrawsItems) RenderZoneItems(zone);
    }
    bool CanEnterPortal(CHmsPortal&) override { return EntersPortals; }
    void SetScissor(const SHmsPixelRect* pixels) override
    {
        // A rectangle of 320 by 240 at left 10, top 20 gives "Scissor:10,20+320x240"; null means
        // that the limit is lifted.
        Note(pixels ? Format("Scissor:%u,%u+%ux%u", pixels->Left, pixels->Top, pixels->Width, pixels->Height)
                    : "NoScissor");
    }
    void AfterPortal(CHmsPortal&) override { Note("AfterPortal"); }
    void AfterZone(CHmsZone& zone) override { Note("After", &zone); }
    void AfterZoneLights(CHmsZone& zone) override { Note("Lights", &zone); }
    void RenderTreeVisual(CPlugTree& tree) override { Note("Shut", &tree); }
    // The visual is noted under the name of the tree being traversed, since tests name trees.
    void RenderVisual(CPlugVisual&, CPlugShader*) override { Note("Visual", m_Current.Tree); }
    void AddLight(GxLight&) override { Note("Light"); }
    void AfterZoneItems() override { Note("AfterItems"); }

    SHmsDeviceSettings m_Settings;
};
