// Finds the advertising images in the scene, and measures how well they are seen.
#include "control/container.h"
#include "core/commands/cmd_buffer_core.h"
#include "game/online/advertising/advertising.h"
#include "hms/item.h"
#include "hms/zone_overlay.h"
#include "plug/geometry/tree.h"
#include "plug/geometry/visuals/visual_indexed_lines.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

#include <algorithm>

// The sampler "Advert" wins over "Diffuse". RegisterTree and OnRenderTree both ask here, so the
// image that was registered is also the one that is measured.
static CPlugBitmapApply* FindAdSampler(const CPlugTree& tree)
{
    const CPlugShader* const shader = tree.GetShader();
    if (!shader) return nullptr;
    CPlugBitmapApply* const sampler = shader->FindSampler("Advert");
    return sampler ? sampler : shader->FindSampler("Diffuse");
}

// Walks the visible trees below `root` and registers those whose bitmap shows a replaceable image.
// Each different shader gets its own instance id, counted from m_NextInstanceId. With
// m_NextInstanceId at 100, an object with two such shaders uses 100 and 101, and the next object
// starts at 150. With 60 shaders the next one would start at 160.
void CGameAdvertising::RegisterTree(CPlugTree& root)
{
    constexpr u32 kIdsOfObject = 50;
    if (!IsAllowed() || m_ReplaceableImages.empty()) return;
    std::vector<const CPlugShader*> shaders; // trees with the same shader are one instance of the advertisement
    for (CPlugTree* const tree : root.GetHierarchy()) {
        const CPlugBitmapApply* const sampler = tree->Flags.IsVisible ? FindAdSampler(*tree) : nullptr;
        CPlugBitmap* const bitmap = sampler ? sampler->Bitmap.Get() : nullptr;
        if (!bitmap || !bitmap->Image || !bitmap->Image->Fid) continue;
        CSystemFid& shown = bitmap->Image->Fid->GetMaster();
        CSystemFid* const replaceableImage = FindReplaceableImage(shown);
        if (!replaceableImage) continue;
        CGameAdvertisingElement& element = RegisterElement(*replaceableImage, shown, bitmap);
        auto place = std::ranges::find(shaders, tree->GetShader());
        if (place == shaders.end()) place = shaders.insert(place, tree->GetShader());
        // A tree that is registered again keeps its entry. Setting it anew would read
        // UseRenderBefore as already true, and ForgetScene would then no longer reset the flag.
        if (m_Instances.Find(tree)) continue;
        // The last value notes whether the flag was still off, so it has to be read before the
        // next statement turns it on.
        m_Instances.Set(tree,
                        { m_NextInstanceId + u32(place - shaders.begin()), &element, !tree->Flags.UseRenderBefore });
        tree->Flags.UseRenderBefore = true;
        // There is no service until MainLoop has created it. TellZone later makes up for the
        // choices that are skipped here.
        if (m_Service) m_Service->ChooseContent(element);
    }
    if (!shaders.empty()) m_NextInstanceId += std::max(kIdsOfObject, u32(shaders.size()));
}

// Labels without a display tree are passed over. Each remaining one is registered by itself and so
// takes its own block of instance ids.
void CGameAdvertising::RegisterDynamicAdvertLabels(CControlContainer& frame)
{
    std::vector<CControlBase*> labels;
    frame.CollectDescendantsOfClass(ClassIdOf<CControlLabel>, labels);
    for (CControlBase* const label : labels)
        if (CPlugTree* const tree = label->GetIdName() == "LabelDynAdvert" ? label->GetDisplayTree() : nullptr)
            RegisterTree(*tree);
}

// Runs before a tree is drawn, through the hook that MainLoop sets. It measures registered trees
// and hands the result to their element. Without a zone name nothing is measured.
void CGameAdvertising::OnRenderTree(const CHmsViewport::STraversal& view)
{
    constexpr float kSmallestCosine = 0.05f, kSmallestSize = 0.005f;
    const SInstance* const instance = m_Zone.ZoneName.empty() ? nullptr : m_Instances.Find(view.Tree);
    const CPlugBitmapApply* const sampler = instance ? FindAdSampler(*view.Tree) : nullptr;
    if (!sampler) return;
    CPlugVisual* const visual = view.Tree->Visual.Get();
    const SAdSurface* surface = m_Surfaces.Find(visual);
    // The search goes through the whole mesh, so its result is kept for each visual until SetZone
    // clears it. A surface without faces is kept as well, and is not searched for again.
    if (!surface) surface = &m_Surfaces.Set(visual, FindAdSurface(*visual, *sampler));

    GmIso4 location = view.Tree->GetLocationToAncestor();
    if (view.Corpus) location.MultLeft(view.Corpus->Location);
    const GmIso4 toView = GmIso4().SetMult(location, view.Transform.LocalToView);
    // Without a camera, or in an overlay zone, the tree lies flat on the screen. The null frustum
    // then makes MeasureAdSurface skip the tests for angle and window.
    const bool isOnScreen = !view.Camera || (view.Zone && view.Zone->IsKindOf(ClassIdOf<CHmsZoneOverlay>));
    const SAdMeasure seen = MeasureAdSurface(*surface, toView, isOnScreen ? nullptr : &view.Frustum);
    // These bounds lie below the defaults of SImpressionLimits, but hold even if the ad server
    // sets its limits to 0.
    if (seen.Cosine <= kSmallestCosine || seen.Size < kSmallestSize) return;
    CImpressionCollector& impressions = instance->Element->Impressions;
    // A label that is larger than the screen gives a size above 1.
    impressions.AddMeasure(instance->Id, std::min(seen.Size, 1.f), std::min(seen.Cosine, 1.f));
    if (!ImpressionHelpers_Enable || isOnScreen) return;
    m_HelperZone = view.Zone;
    m_Helpers.push_back({ surface->Faces[seen.Face], location, impressions.IsSeenLongEnough(instance->Id) });
}

void CGameAdvertising::CollectImpressions()
{
    for (const auto& element : ZoneElements)
        if (m_Service) m_Service->CollectImpressions(*element);
}

// The order matters: Update closes the runs that broke off in this frame, and CollectImpressions
// can then pass them on at once. With false, the service handles answers and downloads but sends
// no report.
void CGameAdvertising::PeriodicUpdate()
{
    for (const auto& element : ZoneElements) element->Impressions.Update(CMwCmdBufferCore::s_Instance->Timer.StepMs);
    CollectImpressions();
    if (m_Service) m_Service->Update(ZoneElements, false);
    ImpressionHelpers_Update();
}

void CGameAdvertising::UpdatePacks()
{
    if (m_Service) m_Service->Update(ZoneElements, true);
    for (const auto& element : ZoneElements) {
        const u32 chosen = element->Tavok_ContentId;
        // Skips elements that show their base image already, and those with a chosen ad. If
        // content 7 is shown while the choice is 0, the element goes back to its base image.
        if (element->GetContentId() == 0 || (chosen != 0 && chosen != CGameAdvertisingElement::kNotChosen)) continue;
        element->Impressions.Clear();
        element->DisplayOrig();
    }
}

// Update comes first because it takes finished answers, which makes room among the pending
// reports. SendReport then ignores the report period. If Update has just sent a report, there are
// no records left and nothing is sent twice.
void CGameAdvertising::Flush()
{
    if (!m_Service) return;
    m_Service->Update(ZoneElements, true);
    m_Service->SendReport();
}

// Undoes RegisterTree. Flags that were on before registration stay on, and destroyed trees are
// skipped by ForEach. The elements go last, because the instances refer to them and Flush may
// still store downloads in them.
void CGameAdvertising::ForgetScene()
{
    m_Instances.ForEach([](CPlugTree& tree, const SInstance& instance) {
        if (instance.HasSetUseRenderBefore) tree.Flags.UseRenderBefore = false;
    });
    m_Instances.Clear();
    if (!ZoneElements.empty()) Flush();
    ZoneElements.clear();
}

void CGameAdvertising::SetZone(const SPlace& place)
{
    const bool isOfVehicle = Mode == EMode::Vehicle;
    // The name "Stadium" with the suffix "day" becomes "Stadium.day". The suffix "none" empties
    // the name, which turns measuring off for this place.
    const CFastString& suffix = place.PlaceNameSuffix.empty() ? DefaultAdvertisingSuffix : place.PlaceNameSuffix;
    CFastString name = isOfVehicle ? place.VehicleName : place.Name;
    if (!name.empty() && !suffix.empty()) name = suffix == "none" ? CFastString() : name + '.' + suffix;
    if (name == m_Zone.ZoneName) return;

    // Runs are ended and collected while the service still has the old zone, so that they are
    // reported under it. For the same reason TellZone comes last.
    for (const auto& element : ZoneElements) element->Impressions.EndRuns();
    CollectImpressions();
    for (const auto& element : ZoneElements) element->Impressions.Clear();
    m_HelperZone = nullptr;
    ImpressionHelpers_Update();
    m_Surfaces.Clear();
    if (name.empty()) ForgetScene();
    m_Zone = { name, isOfVehicle ? place.VehicleAuthor : place.Author, place.ServerHostName, place.PlayerLogin };
    TellZone();
}

void CGameAdvertising::TellZone()
{
    if (!m_Service) return;
    m_Service->SetZone(m_Zone);
    for (const auto& element : ZoneElements) m_Service->ChooseContent(*element);
}

// Passes the name and author for both the place and the vehicle, so that each Mode leads to the
// same zone. The default suffix is still added.
void CGameAdvertising::SetZoneName(const CFastString& name)
{
    SetZone({ name, m_Zone.Author, name, m_Zone.Author, m_Zone.Host, m_Zone.Login });
}

// If ImpressionHelpers_Enable is set, draws boxes around the visible images, as a help for placing them: green ones
// around images that have been seen for long enough, red ones around the others.
void CGameAdvertising::ImpressionHelpers_Update()
{
    constexpr float kNormalLength = 5;
    constexpr GmVec4 kBlue = { 0, 0, 1, 1 }, kGreen = { 0, 1, 0, 1 }, kRed = { 1, 0, 0, 1 };
    // The list is emptied even if nothing is drawn, since OnRenderTree fills it again for the next
    // frame.
    const std::vector<SHelper> helpers = std::exchange(m_Helpers, {});
    ImpressionHelpers_Mobil = nullptr;
    if (!ImpressionHelpers_Enable || !m_HelperZone || helpers.empty()) return;
    const CMwNodRef<CPlugVisualIndexedLines> lines = new CPlugVisualIndexedLines;
    for (const SHelper& helper : helpers) {
        // The box lies in the axes of the face, so its center needs Rotation before Location. The
        // normal below is already in the axes of the mesh.
        const GmVec3 center = GmVec3(helper.Face.Box.Center).MultMat3(helper.Face.Rotation).MultIso4(helper.Location);
        const GmVec3 normal = GmVec3(helper.Face.Normal).MultMat3(helper.Location);
        lines->AddLineDir(center, normal * kNormalLength, kBlue);
        lines->AddAlignedBox(helper.Face.Box, GmIso4().SetMult(helper.Face.Rotation, helper.Location),
                             helper.IsSeenLongEnough ? kGreen : kRed);
    }
    ImpressionHelpers_Mobil = new CHmsItem;
    ImpressionHelpers_Mobil->CreateDefaultSolid();
    ImpressionHelpers_Mobil->GetTree()->SetVisual(lines.Get(), nullptr, nullptr, true);
    // The lines already contain each helper's Location, so the item itself is not moved.
    m_HelperZone->AddItem(*ImpressionHelpers_Mobil, {});
}
