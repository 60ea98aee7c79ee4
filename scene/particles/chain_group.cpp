/*
 * Draws trails as closed or open tubes, one for each chain of parts that an emitter leaves behind.
 * All chains share m_Parts, where each has a fixed slice that it uses as a ring buffer, with the
 * moving tip at Head. AllocSlot and WriteParticle add parts that stay in place, and WriteChainTip
 * moves the tip along with the emitter. DrawParticles then collects the living parts of one chain
 * at a time into m_DrawnParts and turns them into rings of vertices.
 */
#include "curve/envelope.h"
#include "curve/gradient.h"
#include "plug/shading/shader.h"
#include "scene/particles/group_kinds.h"

#include <algorithm>
#include <cmath>

using CSubModel = CPlugParticleEmitterSubModel;

// Each chain has up to one ring more than it has parts, plus two tips, so these limits leave one
// ring to spare. For 8 sides and 10 parts they allow 98 vertices and 576 indices per chain, and a
// full chain uses 90 and 528. The sums are in 64 bits so that large models do not overflow.
static SSceneParticleMesh::SLimits GetLimits(const CSubModel& model)
{
    const u64 sides = model.CircularTrailVertPerPartCount, rings = u64(model.PartChain_MaxPartPerChain) + 2;
    return { model.PartChain_MaxCount * (sides * rings + 2), 6 * sides * model.PartChain_MaxCount * rings };
}

// Both counts must be above 0, because AllocSlot and StartChain take remainders by them.
// SSceneParticleGroup::Create ensures this by making a plain group if their product is 0.
SSceneParticleChains::SSceneParticleChains(CSubModel& model, u32 seed)
    : SSceneParticleGroup(model, seed), m_MaxPartsPerChain(model.PartChain_MaxPartPerChain),
      m_Chains(model.PartChain_MaxCount), m_Mesh(GetLimits(model), model.CircularTrailVertPerPartCount)
{
    m_Capacity = model.PartChain_MaxCount * m_MaxPartsPerChain;
    m_Parts.resize(m_Capacity);
    auto* const visual = new CPlugVisualIndexedTriangles;
    SetVisual(*visual, false);
    visual->AddTexCoordLayer();
    visual->SetUseVertexColor(true);
}

void SSceneParticleChains::Reset()
{
    SSceneParticleGroup::Reset();
    std::ranges::fill(m_Parts, SSceneParticleChainPart());
    std::ranges::fill(m_Chains, SSceneParticleChain());
    m_NextChain = 0;
}

std::span<SSceneParticleChainPart> SSceneParticleChains::GetParts(size_t chain)
{
    return std::span(m_Parts).subspan(chain * m_MaxPartsPerChain, m_MaxPartsPerChain);
}

// Gives the link of an emitter a new chain, which is drawn as a trail. The chains are used in turn. If the next one is
// still in use, the link gets none, even if others are free.
void SSceneParticleChains::StartChain(SSceneParticleLink& link)
{
    // Set before the early return, so that a link that gets no chain does not go on writing into
    // its former one.
    link.Chain = -1;
    SSceneParticleChain& chain = m_Chains[m_NextChain];
    if (chain.Owner) return;
    // Count starts at 1 because the tip is itself a part, at Head.
    chain = { 0, 1, &link };
    link.Chain = s32(m_NextChain);
    m_NextChain = (m_NextChain + 1) % u32(m_Chains.size());
}

// Returns the place where the tip was, and moves Head on by one. With 4 parts per chain and Head
// at 3, Head becomes 0 and the part goes to 3, which is slot 11 for chain 2. Once the chain is
// full, the new Head falls on the oldest part. WriteChainTip has to fill the new Head before the
// next draw, which would otherwise take the old content for the tip.
s32 SSceneParticleChains::AllocSlot(SSceneParticleLink* link)
{
    if (!link) return kNoSlot;
    if (!IsOwner(*link) || link->IsRestart) StartChain(*link);
    if (link->Chain == -1) return kNoSlot;
    SSceneParticleChain& chain = m_Chains[size_t(link->Chain)];
    chain.Count = std::min(chain.Count + 1, m_MaxPartsPerChain);
    chain.Head = (chain.Head + 1) % m_MaxPartsPerChain;
    return s32(u32(link->Chain) * m_MaxPartsPerChain + (chain.Head ? chain.Head : m_MaxPartsPerChain) - 1);
}

// Draws no random numbers, which is why WriteChainTip can pass a null seed. The return value is
// the time of birth and not the end of the life.
u32 SSceneParticleChains::WriteParticle(u32 slot, u32 time, const SSceneParticleEmitterState& state, u32*)
{
    m_Parts[slot] = { time, state.Loc.Transl, state.Loc.GetAxisX(), state.Loc.GetAxisY(), state.Hue };
    return time;
}

// Clears the raw pointer before the link goes away, but leaves the parts, so the trail still fades
// out. It goes through all chains because a link that has restarted can still be the owner of an
// earlier one.
void SSceneParticleChains::Forget(const SSceneParticleLink& link)
{
    for (SSceneParticleChain& chain : m_Chains)
        if (chain.Owner == &link) chain.Owner = nullptr;
}

void SSceneParticleChains::WriteChainTip(const SSceneParticleLink& link, u32 time)
{
    if (!IsOwner(link)) return;
    const SSceneParticleChain& chain = m_Chains[size_t(link.Chain)];
    WriteParticle(u32(link.Chain) * m_MaxPartsPerChain + chain.Head, time, link.Emitter, nullptr);
    if (u32& keepUntil = link.Emitter.KeepUntil; m_Model->RelativeToEmitter && keepUntil != kNoTime)
        keepUntil = std::max(keepUntil, time);
}

// Collects the parts of a chain from its tip to the first part whose life is over. The chain ends with this part.
// Returns false if there is nothing to draw.
bool SSceneParticleChains::CollectDrawnParts(size_t index, u32 time)
{
    constexpr float kBehindTip = 0.08f;
    const u32 life = ParticleToMs(m_Model->Life);
    const std::span<SSceneParticleChainPart> parts = GetParts(index);
    SSceneParticleChain& chain = m_Chains[index];
    const SSceneParticleChainPart& tip = parts[chain.Head];
    const GmVec3 axis = Cross(tip.AxisX, tip.AxisY);
    const auto isAlive = [&](const SSceneParticleChainPart& part) {
        // The first test protects the second: for a part born after `time`, the unsigned
        // difference would wrap around.
        return part.Birth <= time && time - part.Birth < life;
    };
    // Keeps Head and sets the other members back to their defaults. A trail whose tip is no longer
    // refreshed ends here.
    if (!isAlive(tip)) chain = { chain.Head };

    m_DrawnParts.clear();
    for (u32 k = 0; k < chain.Count; ++k) {
        // Goes from the newest part to the oldest. With Head at 1 and 4 places, the order is 1, 0,
        // 3, 2. Adding the size first keeps the unsigned value from going below 0.
        SSceneParticleChainPart& part = parts[(chain.Head + m_MaxPartsPerChain - k) % m_MaxPartsPerChain];
        // Keeps the tube from folding over near the tip. A part that is 0.03 behind the tip is
        // moved back by 0.05, to 0.08 behind. `part` refers to the stored part, so the shift lasts
        // into later frames.
        if (const float behind = Dot(tip.Position - part.Position, axis); k && behind < kBehindTip)
            part.Position += axis * (behind - kBehindTip);
        const bool lives = isAlive(part);
        const float ratio = lives ? float(time - part.Birth) / float(life) : 1;
        const float radius = m_Model->SizeOverLife->Evaluate(ratio) * m_Model->SizeBirth;
        const GmColor plain = m_Model->ColorGradient->Evaluate(ratio);
        const GmVec4 color = m_Model->ColorUseEmitterHue ? ParticleSetHueFullValue(plain, part.EmitterHue)
                                                         : GmVec4{ plain.r, plain.g, plain.b, 1 };
        // The distance to the part before and the change of the radius also form the normal of the
        // tube between the two parts, as an outward and a forward share. A part 3 further back
        // with a radius larger by 4 gives (0.6, 0.8), which leans forward.
        GmVec2 slope;
        if (k) {
            const SDrawnPart& before = m_DrawnParts.back();
            slope = { Length(part.Position - before.Part.Position), radius - before.Radius };
            if (const float squared = Dot(slope, slope); squared > 1e-10f) slope = slope * (1 / std::sqrt(squared));
        }
        m_DrawnParts.push_back({ part, radius, color, lives, slope });
        // The first part that is over becomes the end of the tube, and this also ends the loop.
        // Older parts are cut off for good.
        if (!lives) chain.Count = k + 1;
    }
    return m_DrawnParts.size() > 1;
}

void SSceneParticleChains::DrawCollectedParts()
{
    const u32 sides = m_Mesh.GetSideCount(), count = u32(m_DrawnParts.size());
    // The first part makes two rings and each other part one, hence count + 1. The bands between
    // the rings and the two end fans together take six indices per side and ring.
    const u64 sideCount = u64(sides) * (count + 1);
    if (!m_Mesh.HasRoom(sideCount + 2, 6 * sideCount)) return;
    const float cos15 = std::cos(kPi / 12), sin15 = std::sin(kPi / 12), half = std::sqrt(0.5f); // half: sin 45 degrees
    const auto addRing = [this, sides](const SDrawnPart& drawn, const GmVec3& center, float radius, GmVec2 normal,
                                       bool isFirst) {
        // The first ring must not be joined to the one before it, which belongs to another chain.
        m_Mesh.AddRing({ center, drawn.Part.AxisX, drawn.Part.AxisY, radius, drawn.Color, normal }, !isFirst);
        for (const SPlugVisual3DVertex& vertex : m_Mesh.GetLast(sides)) GrowBox(vertex.Pos);
    };
    for (u32 k = 0; k < count; ++k) {
        const SDrawnPart& drawn = m_DrawnParts[k];
        const GmVec3 &position = drawn.Part.Position, axis = Cross(drawn.Part.AxisX, drawn.Part.AxisY);
        if (k == 0) {
            GrowBox(position);
            // The fan gets the index that the tip is about to have, so the tip and then the first
            // ring must follow directly.
            m_Mesh.AddFrontFan(m_Mesh.GetVertexCount());
            m_Mesh.AddTip(position + axis * drawn.Radius, axis, drawn.Color);
            // Rounds off the front with a ring at 45 degrees. For radius 1 it lies 0.707 ahead of
            // the part and has a radius of 0.707.
            addRing(drawn, position + axis * (drawn.Radius * half), drawn.Radius * half, { half, half }, true);
            addRing(drawn, position, drawn.Radius, { cos15, sin15 }, false);
        } else if (drawn.IsAlive) {
            GmVec2 normal{ 1, 0 };
            if (k + 1 < count) {
                // Averages the normals of the two neighboring pieces, so that the shading runs
                // smoothly over the ring.
                normal = drawn.Slope + m_DrawnParts[k + 1].Slope;
                if (const float squared = Dot(normal, normal); squared > 1e-10f)
                    normal = normal * (1 / std::sqrt(squared));
            }
            addRing(drawn, position, drawn.Radius, normal, false);
        } else {
            GrowBox(position);
            addRing(drawn, position, drawn.Radius, { half, -half }, false);
            // Starts at the first vertex of the ring just added, and the tip must follow that
            // ring. A chain whose last part still lives does not get here, so its tube stays open.
            m_Mesh.AddBackFan(m_Mesh.GetVertexCount() - sides);
            m_Mesh.AddTip(position - axis * drawn.Radius, -axis, drawn.Color);
        }
    }
}

u32 SSceneParticleChains::DrawParticles(u32 time)
{
    m_Mesh.Clear();
    u32 count = 0;
    for (size_t chain = 0; chain < m_Chains.size(); ++chain)
        if (m_Chains[chain].Count && CollectDrawnParts(chain, time)) {
            DrawCollectedParts();
            count += u32(m_DrawnParts.size());
        }
    m_Mesh.WriteTo(static_cast<CPlugVisualIndexedTriangles&>(*GetVisual()), m_Model->Shader.Get());
    return count;
}
