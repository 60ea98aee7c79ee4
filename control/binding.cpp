/*
 * Connects a control to a member of another object, its owner, and passes values between them.
 * BindMember() turns a text into a path and hands it to BindMemberPath(), which can also be called
 * directly. Reading and writing check the member's access flags first, and the ratio methods build
 * on them by mapping the member's range to 0 to 1. Owner, path and text are kept separately,
 * because the text may outlast the path and serve to bind again.
 */
#include "control/base.h"
#include "core/members/member_kind.h"

#include <algorithm>
#include <cmath>

bool CControlBase::BindMember(CMwNod* owner, std::string_view text)
{
    if (!IsStackNeeded) return false;
    // Copied first, because `text` may refer to StackText itself, as in SetOwnerMember(), and
    // StackText changes below.
    const CFastString wanted(text);
    // A text without a path belongs to a binding that failed or whose owner has ended. It must be
    // resolved again even if owner and text are the same as before.
    const bool isResolved = !MemberPath.Entries.empty() || StackText.empty();
    if (isResolved && owner == m_Owner.Nod() && wanted == StackText) return owner && !wanted.empty();
    StackText = wanted;
    m_Owner.SetNod(owner);
    MemberPath = {};
    SMwMemberPath path;
    if (!owner || wanted.empty() || path.SetFromText(*owner, wanted) != 0) return false;
    if (BindMemberPath(owner, path)) return true;
    StackText = wanted; // kept, so that the member is looked for again when the control is added to a scene
    m_Owner.SetNod(owner);
    return false;
}

// Drops the former binding before checking the new one, so a failed call leaves no path. `path`
// must therefore not refer to MemberPath, which is emptied before `path` is read.
bool CControlBase::BindMemberPath(CMwNod* owner, const SMwMemberPath& path)
{
    StackText.clear();
    m_Owner.SetNod(owner);
    MemberPath = {};
    if (!IsStackNeeded || !owner || path.Entries.empty()) return false;
    // Path and text are set before the control is asked, so AcceptsMemberBinding() can look at the
    // new member. If it refuses, the path goes but the text stays.
    MemberPath = path;
    StackText = path.ToText();
    if (!AcceptsMemberBinding()) {
        MemberPath = {};
        return false;
    }
    // A member that cannot be written makes the control read-only. Binding to a writable one later
    // does not clear the flag here.
    if (!IsContainer() && !CanAccessBoundMember(true)) IsReadOnly = true;
    return true;
}

// Keeps StackText, so that the same member can be bound on a new owner.
void CControlBase::OnOwnerEnds(CMwNod*) { MemberPath = {}; }

void CControlBase::SetOwnerMember(CMwNod* owner)
{
    if (IsStackNeeded)
        BindMember(owner, StackText);
    else
        m_Owner.SetNod(owner);
}

bool CControlBase::CanAccessBoundMember(bool forWrite) const
{
    const SMwMemberInfo* const member = m_Owner ? MemberPath.GetTargetInfo().Member : nullptr;
    return member && member->Access & (forWrite ? kWrite : kRead);
}

bool CControlBase::ReadBoundValue(SMwParamValue* value) const
{
    return CanAccessBoundMember(false) && m_Owner.Nod()->ParamGetByPath(MemberPath, value) == kParamDone;
}

bool CControlBase::WriteBoundValue(const void* value)
{
    if (IsReadOnly || !CanAccessBoundMember(true)) return false;
    // A setter may run code that releases the control or the owner; both are held until the call
    // has returned.
    const auto heldControl = Hold(this);
    const auto heldOwner = Hold(m_Owner.Nod());
    const SMwMemberPath path = MemberPath; // a copy, because setters may bind the control to another member
    return m_Owner.Nod()->ParamSetByPath(path, value) == kParamDone;
}

namespace {

// The range of the number to which a control is bound.
struct SRange {
    double Min = 0, Max = 1;
    bool IsLogarithmic = false;

    double FromRatio(double ratio) const
    {
        // Equal steps of the ratio multiply the value by equal factors: from 1 to 100, a ratio of
        // 0.5 gives 10, not 50.5.
        if (IsLogarithmic) return std::exp(std::log(Min) + (std::log(Max) - std::log(Min)) * ratio);
        return Min + (Max - Min) * ratio;
    }
    double ToRatio(double value) const
    {
        if (!IsLogarithmic) return (value - Min) / (Max - Min);
        // Zero and negative numbers have no logarithm and count as the start of the range. Other
        // values are not limited, so one beyond Max gives a ratio above 1.
        return value > 0 ? (std::log(value) - std::log(Min)) / (std::log(Max) - std::log(Min)) : 0;
    }
};

std::optional<SRange> FindRange(const SMwMemberPath::STargetInfo& target, const SControlValueRange& given)
{
    SRange range;
    // The member's range applies only if the path ends at a value of the member's own type.
    const bool hasOwn = target.Member && target.Type == target.Member->Type && target.Member->Min < target.Member->Max;
    // Switches, and real numbers without a range, use the default of 0 to 1.
    if (target.Type == EMwParam::Bool) return range;
    if (target.Type == EMwParam::Real && !hasOwn) return range;
    if (target.Type != EMwParam::Real && target.Type != EMwParam::Natural && target.Type != EMwParam::Integer)
        return {};
    if (hasOwn)
        range = { target.Member->Min, target.Member->Max };
    else if (target.Type == EMwParam::Natural)
        range = { double(given.FallbackMin), double(given.FallbackMax) };
    else
        return {};
    // The logarithm needs a range that begins above 0; otherwise the scale stays linear.
    range.IsLogarithmic = target.Type == EMwParam::Real && given.IsLogarithmic && range.Min > 0;
    // Refuses an empty or reversed fallback range, which would make ToRatio() divide by zero or
    // run backwards.
    if (range.Min < range.Max) return range;
    return {};
}

} // namespace

bool CControlBase::GetBoundValueRatio(float* ratio, const SControlValueRange& given) const
{
    *ratio = 0;
    const SMwMemberPath::STargetInfo target = MemberPath.GetTargetInfo();
    const std::optional<SRange> range = FindRange(target, given);
    SMwParamValue value;
    if (!range || !ReadBoundValue(&value)) return false;
    const double number = target.Type == EMwParam::Bool      ? *static_cast<const bool*>(value.Ptr)
                          : target.Type == EMwParam::Real    ? double(*static_cast<const float*>(value.Ptr))
                          : target.Type == EMwParam::Integer ? *static_cast<const s32*>(value.Ptr)
                                                             : *static_cast<const u32*>(value.Ptr);
    *ratio = float(range->ToRatio(number));
    return true;
}

bool CControlBase::SetBoundValueRatio(float ratio, const SControlValueRange& given)
{
    const SMwMemberPath::STargetInfo target = MemberPath.GetTargetInfo();
    const std::optional<SRange> range = FindRange(target, given);
    if (!range) return false;
    const double part = ratio > 0 ? std::min(double(ratio), 1.) : 0; // 0 also for NaN
    const double value = range->FromRatio(part);
    if (target.Type == EMwParam::Bool) {
        // Exactly one half still means off.
        const bool isOn = part > 0.5;
        return WriteBoundValue(&isOn);
    }
    if (target.Type == EMwParam::Real) {
        const float real = float(value);
        return WriteBoundValue(&real);
    }
    // The detour through s64 holds negative numbers as well as the full unsigned range. The cast
    // to u32 then keeps the bits, so -1 becomes 0xFFFFFFFF, which a signed member reads as -1
    // again.
    const u32 bits = u32(s64(std::round(value)));
    return WriteBoundValue(&bits);
}

// The ratio that one whole number takes up: 0.1 for a range of 0 to 10, and 1 for a switch. Real
// numbers have no such step and give 0, as does a missing range.
float CControlBase::GetBoundValueRatioStep(const SControlValueRange& given) const
{
    const SMwMemberPath::STargetInfo target = MemberPath.GetTargetInfo();
    const std::optional<SRange> range = FindRange(target, given);
    return range && target.Type != EMwParam::Real ? float(1 / (range->Max - range->Min)) : 0;
}

static SControlBoundList GetList(CMwNod* owner, const SMwMemberPath& path, bool (*takes)(EMwParam))
{
    const SMwMemberPath::STargetInfo target = path.GetTargetInfo();
    SMwParamValue value;
    if (!target.Member || !IsList(target.Type) || !target.Member->Array || !takes(ElementKind(target.Type))) return {};
    if (!owner || !(target.Member->Access & kRead) || owner->ParamGetByPath(path, &value) != kParamDone) return {};
    if (!value.Ptr) return {};
    const auto* const room = reinterpret_cast<const std::byte*>(&value);
    const auto* const list = static_cast<const std::byte*>(value.Ptr);
    // a list that was computed for this call lies in `value`, and is gone after the call
    if (list >= room && list < room + sizeof value) return {};
    // The list is not copied; the result points into the memory of the member.
    return { *target.Member, const_cast<void*>(value.Ptr) };
}

SControlBoundList CControlBase::GetBoundNodeList() const
{
    return GetList(GetMemberOwner(), MemberPath, [](EMwParam kind) { return kind == EMwParam::Class; });
}

SControlBoundList CControlBase::GetBoundStringList(const SMwMemberPath& path) const
{
    return GetList(GetMemberOwner(), path,
                   [](EMwParam kind) { return kind == EMwParam::String || kind == EMwParam::StringInt; });
}
