/*
 * Lists the animations of a scene with their time spans, and computes where chosen nodes stand at
 * a given tick. CFbxTakes reads the clock and the takes once; a CFbxPlayer then collects the
 * layers and curves of one take, and SetTime evaluates them from the parents down to the children.
 * Both classes keep references, so the scene must outlive the takes, and the takes must outlive
 * the player. Until the first SetTime, GetGlobal returns the identity.
 */
#include "plug/fbx/takes.h"

#include "core/text/format.h"

#include <algorithm>

namespace {

// Each row ties the property name that ReadChannels looks for and the channel name that
// ReadOldChannels looks for to the member of SFbxTransform that the curves drive.
constexpr struct {
    std::string_view Property, OldName;
    CFbxVector SFbxTransform::*Part;
} kParts[] = {
    { "Lcl Translation", "T", &SFbxTransform::Translation },
    { "Lcl Rotation", "R", &SFbxTransform::Rotation },
    { "Lcl Scaling", "S", &SFbxTransform::Scaling },
};
constexpr std::string_view kAxes[] = { "d|X", "d|Y", "d|Z" };

// A missing step makes the record null, and null is carried to the end of the path, so callers
// need to test only the result.
const CFbxRecord* FindPath(const CFbxRecord& root, std::initializer_list<std::string_view> path)
{
    const CFbxRecord* record = &root;
    for (const std::string_view name : path)
        if (record) record = record->Find(name);
    return record;
}

s64 ReadTicksPerSecond(const CFbxRecord& root)
{
    constexpr s64 kOldClock = 127;
    const CFbxRecord* const version = FindPath(root, { "FBXHeaderExtension", "FBXHeaderVersion" });
    const CFbxRecord* const clock = FindPath(root, { "FBXHeaderExtension", "OtherFlags", "TCDefinition" });
    // The new clock needs both records. If either is missing, the old one with 46186158000 ticks
    // per second applies.
    const bool isNew = version && version->GetInteger(0) >= 1004 && clock && clock->GetInteger(0) != kOldClock;
    return isNew ? 141120000 : 46186158000;
}

// Returns 0 if the file has no frame rate.
double ReadFrameRate(const CFbxScene& scene)
{
    constexpr double kSlower = 1000. / 1001; // makes 29.97 of 30, for television
    constexpr u32 kCustom = 14;
    // clang-format off
    constexpr double kRates[] = { 0, 120, 100, 60, 50, 48, 30, 30, 30 * kSlower, 30 * kSlower, 25, 24, 1000,
                                  24 * kSlower, 0, 96, 72, 60 * kSlower, 120 * kSlower };
    // clang-format on
    const double mode = scene.GetSetting("TimeMode", 0);
    // The mode is compared as a double, so NaN, negative and too large modes fail both tests and
    // are never cast. Mode 11 gives 24; mode 0 goes on to the old settings.
    if (mode == kCustom) return scene.GetSetting("CustomFrameRate", 0);
    if (mode >= 1 && mode < std::size(kRates)) return kRates[u32(mode)];
    const CFbxRecord& root = scene.GetDocument().Root;
    const CFbxRecord* old = FindPath(root, { "Version5", "Settings", "FrameRate" });
    if (!old) old = FindPath(root, { "Settings", "FrameRate" });
    float rate = 0;
    if (old) ParseReal(old->GetText(0), &rate);
    return rate;
}

// Limits the result, so that sums and differences of ticks do not overflow.
s64 ToTicks(double ticks) { return std::isnan(ticks) ? 0 : std::llround(std::clamp(ticks, -0x1p60, 0x1p60)); }

// With 141120000 ticks per second and a rate of 24, a frame has 5880000 ticks. A missing rate, or
// one so high that a frame rounds to 0 ticks, falls back to 30 frames per second, which keeps the
// result above 0.
s64 ReadTicksPerFrame(const CFbxScene& scene, s64 ticksPerSecond)
{
    constexpr s64 kUsualRate = 30;
    const double rate = ReadFrameRate(scene);
    const s64 ticks = rate > 0 ? ToTicks(double(ticksPerSecond) / rate) : 0;
    return ticks > 0 ? ticks : ticksPerSecond / kUsualRate;
}

} // namespace

// TicksPerFrame is computed from TicksPerSecond, so TicksPerSecond must stay declared before it in
// the class.
CFbxTakes::CFbxTakes(const CFbxScene& scene)
    : Scene(scene), TicksPerSecond(ReadTicksPerSecond(scene.GetDocument().Root)),
      TicksPerFrame(ReadTicksPerFrame(scene, TicksPerSecond))
{
    // Maps names to indices, since List may move its elements while it grows. Of several stacks
    // with one name, emplace keeps the first, which is also the one that Find returns.
    std::map<std::string, size_t> places;
    for (const SFbxObject& object : scene.GetObjects()) {
        if (object.Class != "AnimationStack") continue;
        // NAN as the default tells a missing property from a 0. One of the two is enough for a
        // span; ToTicks turns the missing one into 0.
        const double start = scene.GetNumber(object, "LocalStart", NAN),
                     stop = scene.GetNumber(object, "LocalStop", NAN);
        places.emplace(object.Name, List.size());
        List.push_back(
            { object.Name, &object, nullptr, !std::isnan(start) || !std::isnan(stop), ToTicks(start), ToTicks(stop) });
    }

    // If the file has animation stacks, a "Take" record only gives its time span to the stack of the same name, and
    // only if that stack has none of its own.
    const bool hasStacks = !List.empty();
    const CFbxRecord* const takes = scene.GetDocument().Root.Find("Takes");
    if (!takes) return;
    for (const CFbxRecord& record : takes->Records) {
        const std::string name = scene.GetDocument().DecodeEntities(record.GetText(0));
        // With stacks, an unknown name must not get past this line: places[name] would insert it
        // with index 0 and so change the first stack.
        if (record.Name != "Take" || (hasStacks && !places.contains(name))) continue;
        SFbxTake& take = hasStacks ? List[places[name]] : List.emplace_back(SFbxTake{ name, nullptr, &record });
        const CFbxRecord* const span = record.Find("LocalTime");
        if (!span || take.Start != 0 || take.Stop != 0) continue;
        take.HasSpan = true;
        take.Start = ToTicks(span->GetReal(0));
        take.Stop = ToTicks(span->GetReal(1));
    }
}

const SFbxTake* CFbxTakes::Find(std::string_view name) const
{
    const auto found = std::ranges::find(List, name, &SFbxTake::Name);
    return found == List.end() ? nullptr : &*found;
}

const SFbxTake* CFbxTakes::GetCurrentOrFirst() const
{
    // The name is decoded just as the names in List were, or else names with entities would not
    // match.
    const CFbxRecord* const name = FindPath(Scene.GetDocument().Root, { "Takes", "Current" });
    const SFbxTake* const current = name ? Find(Scene.GetDocument().DecodeEntities(name->GetText(0))) : nullptr;
    return current || List.empty() ? current : &List.front();
}

CFbxPlayer::CFbxPlayer(const CFbxTakes& takes, const SFbxTake* take, std::span<const SFbxNode> all,
                       std::span<const u32> wanted)
    : m_Takes(takes), m_PlayedNodes(1), m_SceneToPlayedNode(all.size())
{
    // Walks up from each wanted node and stops at the first marked one, whose parents are marked
    // already. If 1 and 2 are children of the root 0, and 3 is a child of 1, wanting 3 marks 3, 1
    // and 0. The played nodes are then 0, 1 and 3, and m_SceneToPlayedNode is 0, 1, 0, 2.
    std::vector<bool> isNeeded(all.size());
    for (u32 node : wanted)
        for (; node != kNoFbxNode && !isNeeded[node]; node = all[node].Parent) isNeeded[node] = true;
    // Must come before the loop, as ReadChannels looks up the layers found here. Without a take
    // there are none, so the nodes get no channels and keep their still transforms.
    if (take && take->Stack) ReadLayers(*take->Stack);
    for (u32 i = 1; i < all.size(); ++i) {
        if (!isNeeded[i]) continue;
        const auto& [model, parent] = all[i];
        m_SceneToPlayedNode[i] = u32(m_PlayedNodes.size());
        // The parent's entry is already filled in, because parents come before their children in
        // `all`. The reference holds only until the next emplace_back.
        SNode& node =
            m_PlayedNodes.emplace_back(SNode{ m_SceneToPlayedNode[parent], takes.Scene.GetTransform(*model) });
        if (take && take->Record)
            ReadOldChannels(*take->Record, *model, node);
        else
            ReadChannels(*model, node);
    }
}

CFbxCurve CFbxPlayer::ReadCurve(const CFbxRecord& record) const
{
    return { m_Takes.Scene.GetDocument(), record, double(m_Takes.TicksPerSecond) };
}

CFbxCurve CFbxPlayer::ReadCurve(const SFbxObject& curveNode, std::string_view property) const
{
    const auto curve = std::ranges::find(curveNode.Children, property, &SFbxObject::SChild::Property);
    return curve != curveNode.Children.end() && curve->Object->Record ? ReadCurve(*curve->Object->Record) : CFbxCurve();
}

// The order of the layers in the stack becomes their index in m_Layers, and index 0 is the base
// that Apply starts from.
void CFbxPlayer::ReadLayers(const SFbxObject& stack)
{
    for (const SFbxObject::SChild& child : stack.Children) {
        const SFbxObject& object = *child.Object;
        if (object.Class != "AnimationLayer") continue;
        // A missing mode counts as 0, so a layer without settings is additive, blends whole
        // rotations and multiplies scales.
        const auto isZero = [&](std::string_view property) {
            return m_Takes.Scene.GetNumber(object, property, 0) == 0;
        };
        SLayer layer{ m_Takes.Scene.GetNumber(object, "Weight", 100),
                      {},
                      isZero("BlendMode"),
                      isZero("RotationAccumulationMode"),
                      isZero("ScaleAccumulationMode") };
        // The layer is pushed only after this loop, so m_Layers.size() is its future index. The
        // curve node of the weight is kept out of the map, as it belongs to no model.
        for (const auto& [curveNode, property] : object.Children)
            if (property == "Weight")
                layer.WeightCurve = ReadCurve(*curveNode, "d|Weight");
            else
                m_LayerOfCurveNode.emplace(curveNode, u32(m_Layers.size()));
        m_Layers.push_back(std::move(layer));
    }
}

void CFbxPlayer::ReadChannels(const SFbxObject& model, SNode& node) const
{
    for (const auto& [curveNode, property] : model.Children) {
        const auto layer = m_LayerOfCurveNode.find(curveNode);
        const auto part = std::ranges::find(kParts, property, [](const auto& row) { return row.Property; });
        // Curve nodes of other stacks are not in the map and are left out here, as are properties
        // other than the three in kParts.
        if (layer == m_LayerOfCurveNode.end() || part == std::end(kParts)) continue;
        SChannel& channel = node.Channels.emplace_back(SChannel{ layer->second, part->Part });
        for (u32 axis = 0; axis < 3; ++axis) {
            // Without keys, the curve node's own number counts, and failing that the still value
            // of the model.
            channel.WithoutKeys[axis] =
                m_Takes.Scene.GetNumber(*curveNode, kAxes[axis], (node.Still.*part->Part)[axis]);
            channel.Curves[axis] = ReadCurve(*curveNode, kAxes[axis]);
        }
    }
    // Apply overwrites the sum for layer 0, so a channel of that layer placed after others would
    // discard what they added.
    std::ranges::stable_sort(node.Channels, {}, &SChannel::Layer);
}

// Descends from the take through the model and "Transform" to "T", "R" or "S", and then to the
// axis. The channels get layer 0, so Apply returns before it would look into m_Layers, which is
// empty for such takes.
void CFbxPlayer::ReadOldChannels(const CFbxRecord& take, const SFbxObject& model, SNode& node) const
{
    const CFbxRecord* const owner = FindNamedFbxRecord(&take, "Model", model.Record->GetText(0));
    const CFbxRecord* const transform = FindNamedFbxRecord(owner, "Channel", "Transform");
    for (const auto& [property, name, part] : kParts) {
        const CFbxRecord* const axes = FindNamedFbxRecord(transform, "Channel", name);
        if (!axes) continue;
        SChannel& channel = node.Channels.emplace_back(SChannel{ 0, part, node.Still.*part });
        for (u32 axis = 0; axis < 3; ++axis) {
            const CFbxRecord* const curve = FindNamedFbxRecord(axes, "Channel", kAxes[axis].substr(2));
            if (!curve) continue;
            if (const CFbxRecord* value = curve->Find("Default")) channel.WithoutKeys[axis] = value->GetReal(0);
            channel.Curves[axis] = ReadCurve(*curve);
        }
    }
}

// The first layer gives the values. Each later layer is combined with these values, as far as its weight says.
void CFbxPlayer::Apply(const SChannel& channel, double time, SFbxTransform& transform) const
{
    CFbxVector &sum = transform.*channel.Part, own;
    for (u32 axis = 0; axis < 3; ++axis) own[axis] = channel.Curves[axis].Eval(time, channel.WithoutKeys[axis]);
    // The weight and the modes of the first layer are not used. A node without a channel in that
    // layer starts from its still values instead.
    if (channel.Layer == 0) {
        sum = own;
        return;
    }
    const SLayer& layer = m_Layers[channel.Layer];
    const double weight = layer.WeightCurve.Eval(time, layer.Weight) / 100;
    // Whole rotations are blended as quaternions; otherwise the three angles are treated below
    // like the parts of a translation.
    if (channel.Part == &SFbxTransform::Rotation && layer.BlendsWholeRotations)
        return transform.BlendRotation(own, weight, layer.IsAdditive);
    // With a sum of 10, an own value of 4 and weight 0.5, replacing gives 10 + 0.5 * (4 - 10) = 7
    // and adding gives 12. For scales, the power is taken of the size and the sign is put back,
    // since a fractional power of a negative number is NaN: -4 at weight 0.5 multiplies by -2.
    for (u32 axis = 0; axis < 3; ++axis)
        if (!layer.IsAdditive)
            sum[axis] += weight * (own[axis] - sum[axis]);
        else if (channel.Part == &SFbxTransform::Scaling && layer.MultipliesScales)
            sum[axis] *= std::copysign(std::pow(std::fabs(own[axis]), weight), own[axis]);
        else
            sum[axis] += weight * own[axis];
}

// Each call starts again from the still transforms, so times may come in any order. Entry 0 is the
// root and keeps the identity. The others go parents first, because PlaceChild needs the parent's
// place at the same time.
void CFbxPlayer::SetTime(s64 ticks)
{
    const double time = double(ticks) / double(m_Takes.TicksPerSecond);
    for (SNode& node : std::span(m_PlayedNodes).subspan(1)) {
        SFbxTransform transform = node.Still;
        for (const SChannel& channel : node.Channels) Apply(channel, time, transform);
        node.Place = m_PlayedNodes[node.Parent].Place.PlaceChild(transform);
    }
}
