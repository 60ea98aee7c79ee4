/*
 * Holds what the effects share: the usual start delays, the test for controls whose trees can be
 * changed, and the recolouring of those trees. ModulateTreeColors reads the colours of the drawn
 * trees and writes the results of ModulateColor into the copies that the control's EffectState
 * knows. The drawn colours stay as they are, so repeated calls don't build on each other.
 */
#include "control/style/effect.h"

#include "control/style/effect_master.h"
#include "plug/geometry/visuals/visual_2d.h"

#include <algorithm>

MW_CLASS_TABLE(CControlEffect) = { .ClassId = 0x07005000 };

u32 CControlEffect::GetStartDelay(u32 event) const
{
    // Relies on the order of the events: Showing and those after kEffectSleeping start at once,
    // the others after 10 ms.
    return event <= kEffectSleeping && event != kEffectShowing ? 10 : 0;
}

bool CControlEffect::IsVisualControl(const CControlBase& control)
{
    constexpr u32 kClasses[] = { ClassIdOf<CControlLabel>, ClassIdOf<CControlButton>, ClassIdOf<CControlEntry>,
                                 ClassIdOf<CControlEnum>,  ClassIdOf<CControlQuad>,   ClassIdOf<CControlUiRange> };
    return std::ranges::any_of(kClasses, [&](u32 classId) { return control.IsKindOf(classId); });
}

void CControlEffect::ModulateTreeColors(CControlBase& control, const SParamEffect& param) const
{
    for (CPlugTree* source : control.GetTreesForEffects()) {
        CPlugTree* const copy = source && control.EffectState ? control.EffectState->FindCopy(*source) : nullptr;
        if (!copy) continue;
        const std::vector<CPlugTree*> from = source->GetHierarchy(), to = copy->GetHierarchy();
        for (size_t i = 0; i < std::min(from.size(), to.size()); ++i) {
            CPlugVisual *const drawn = from[i]->Visual.Get(), *const shown = to[i]->Visual.Get();
            // If both trees share one visual, writing would change the drawn colours themselves.
            // With different vertex counts, the vertices can't be paired.
            if (!drawn || !shown || drawn == shown || drawn->GetOwnVertexCount() != shown->GetOwnVertexCount())
                continue;
            const GmIso4 place = from[i]->GetLocationToAncestor();
            auto *const drawn2d = NodAs<CPlugVisual2D>(drawn), *const shown2d = NodAs<CPlugVisual2D>(shown);
            if (drawn2d && shown2d) {
                const auto vertices = drawn2d->GetVertexArray(), copies = shown2d->GetVertexArray();
                for (size_t k = 0; k < vertices.size(); ++k) {
                    // Vertices 4 to 7 all give 4, and the middle between corners 4 and 7, which
                    // lie diagonally opposite, serves all of them. The limit below keeps an
                    // incomplete last group within the array.
                    const size_t letter = k & ~size_t(3); // the first of the letter's four corners
                    const GmVec2 middle =
                        (vertices[letter].Pos + vertices[std::min(letter + 3, vertices.size() - 1)].Pos) * 0.5f;
                    const float x = GmVec3(middle.x, middle.y, 0).MultIso4(place).x;
                    copies[k].Color = ModulateColor(param, vertices[k].Color, x);
                }
            } else {
                const auto colors = drawn->FindVertexData<GmVec4>(EPlugVertexUsage::Color0);
                const auto copies = shown->FindVertexData<GmVec4>(EPlugVertexUsage::Color0);
                const auto positions = drawn->FindVertexData<GmVec3>(EPlugVertexUsage::Position);
                for (u32 k = 0; k < std::min(colors.Count, copies.Count); ++k) {
                    const float x = k < positions.Count ? GmVec3(positions[k]).MultIso4(place).x : 0;
                    copies[k] = ModulateColor(param, colors[k], x);
                }
            }
            shown->MarkChanged();
        }
    }
}
