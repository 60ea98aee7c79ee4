/*
 * Gives menu scenes their look: coloured boxes from a style, and lights, fog and clouds from a
 * mood. A CMenuBoxModels registers its models with one scene for as long as it lives; Ensure
 * creates or replaces it, and AddBox then places boxes by style index. ApplyMood works apart from
 * that and only changes lights that the scene already has.
 */
#include "game/menus/scene/menu_scene_style.h"

#include "game/current_game.h"
#include "game/resources.h"
#include "gx/light_ball.h"
#include "hms/mgr_vis_dyna.h"
#include "plug/geometry/solid2_model.h"
#include "scene/pocs/light.h"
#include "scene/scene3d.h"

#include <algorithm>

CMenuBoxModels::CMenuBoxModels(CScene3d& scene, const CMwNodRef<CGameDrovalink3dStyle>& style)
    : Style(style), m_Scene(&scene)
{
    CGameResources* const resources = CurrentGame().Resources.Get();
    for (const auto& box : style->BoxStyles) {
        const bool hasModel = resources && box.ModelName == CMwId("Box");
        // A style without a model still gets a null entry, so that an index into BoxStyles is also
        // valid for m_Models. Styles that share the model add it once each, and the destructor
        // releases it as often.
        m_Models.push_back(hasModel ? resources->MenuDrovalink3d_Solid2ModelBoxFid.GetOrLoad() : nullptr);
        if (m_Models.back()) scene.GetDefaultZone()->GetMgrVisDyna().AddModel(*m_Models.back());
    }
}

CMenuBoxModels::~CMenuBoxModels()
{
    if (!m_Scene) return;
    for (const auto& model : m_Models)
        if (model) m_Scene->GetDefaultZone()->GetMgrVisDyna().ReleaseModel(*model);
}

void CMenuBoxModels::Ensure(std::shared_ptr<CMenuBoxModels>& handle, CScene3d& scene,
                            const CMwNodRef<CGameDrovalink3dStyle>& style)
{
    if (handle && handle->Style == style && handle->m_Scene.Get() == &scene) return;
    // The new object adds its models before the old one can release its own. Without a style, the
    // handle becomes null.
    handle = style ? std::make_shared<CMenuBoxModels>(scene, style) : nullptr;
}

s32 CMenuBoxModels::FindBoxStyle(CMwId name) const
{
    const auto box = std::ranges::find(Style->BoxStyles, name, &CGameDrovalink3dStyle::SBoxStyle::Name);
    return box == Style->BoxStyles.end() ? -1 : s32(box - Style->BoxStyles.begin());
}

u32 CMenuBoxModels::AddBox(s32 boxStyle) const
{
    // The cast turns -1, the result of FindBoxStyle for an unknown name, into 4294967295, so one
    // comparison rejects negative and too large indices.
    const auto model = u32(boxStyle) < m_Models.size() ? m_Models[u32(boxStyle)] : nullptr;
    if (!model || !m_Scene) return kNoPlace;
    CHmsMgrVisDyna& models = m_Scene->GetDefaultZone()->GetMgrVisDyna();
    const u32 box = models.AddInstanceOfModel(*model, {});
    const CGameDrovalink3dStyle::SBoxStyle& style = Style->BoxStyles[u32(boxStyle)];
    // The colour is copied into the box, so a later change of the style does not reach existing
    // boxes.
    if (SHmsDynaInstance* const instance = models.FindInstance(box))
        instance->VisCst->GetOrAddConstant(EGpuConstant::MaterialDiffuseRGBA)[0] = { style.Color.x, style.Color.y,
                                                                                     style.Color.z, style.Gloss };
    return box;
}

GmMat3 GetLightOrientation(float theta, float phi)
{
    const float t = theta * kPi / 180, p = phi * kPi / 180;
    const GmVec3 direction = { std::sin(t) * std::cos(p), -std::cos(t), std::sin(t) * std::sin(p) };
    // Within about 0.8 degrees of the vertical, the Y axis is nearly parallel to the direction and
    // cannot serve as up, so Z takes its place.
    const bool isVertical = std::fabs(direction.y) > 0.9999f;
    return GmMat3().SetFromDirUp(direction, isVertical ? GmVec3{ 0, 0, 1 } : GmVec3{ 0, 1, 0 });
}

static void SetLight(CSceneLight* light, const GmColor& color, float intensity)
{
    if (!light) return;
    light->GetGxLight()->SetColorFromLinear(color);
    light->GetGxLight()->Intensity = intensity;
}

static void SetDirLight(CSceneLight* light, const CGameDrovalink3dMood::SDirLight& look)
{
    SetLight(light, look.LinearRgb, look.Intens);
    if (!light) return;
    GmIso4 place;
    static_cast<GmMat3&>(place) = GetLightOrientation(look.DirTheta, look.DirPhi);
    light->SetLocation(place);
}

// Finds the lights by kind. The first two directional lights get LDir0 and LDir1 in scene order,
// while the last ambient and the last ball light count. Kinds that the scene lacks are skipped:
// one with a ball and a single sun ignores LDir1 and the ambient colour.
void ApplyMood(const CGameDrovalink3dMood& mood, CScene3d& scene)
{
    CSceneLight *ambient = nullptr, *suns[2] = {}, *ball = nullptr;
    u32 sunCount = 0;
    for (const auto& light : scene.Lights) {
        if (!light->GetGxLight()) continue;
        const GxLight::EKind kind = light->GetLightKind();
        if (kind == GxLight::Ambient) ambient = light.Get();
        if (kind == GxLight::Ball) ball = light.Get();
        if (kind == GxLight::Directional && sunCount < 2) suns[sunCount++] = light.Get();
    }
    SetLight(ambient, mood.LAmbient_LinearRgb, 1);
    SetDirLight(suns[0], mood.LDir0);
    SetDirLight(suns[1], mood.LDir1);
    SetLight(ball, mood.LBall_LinearRgb, mood.LBall_Intens);
    if (ball) ball->SetRadius(mood.LBall_Radius);
    CHmsZone& zone = *scene.GetDefaultZone();
    zone.FogDesc.Color = mood.FogColorSrgb;
    zone.LightingState.CloudsRgbMin = mood.CloudsRgbMin;
    zone.LightingState.CloudsRgbMax = mood.CloudsRgbMax;
}
