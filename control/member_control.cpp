/*
 * Chooses a class of control from the type of a member, creates the control, binds it and draws
 * it. CreateControlForMemberName turns a text into a path and hands over to
 * CreateControlForMember, which asks ClassForMember for the class. For a member that holds an
 * object, the choice depends on the object found at that moment, and is not made again if the
 * member later changes.
 */
#include "control/member_control.h"

#include "control/container.h"
#include "control/style/style.h"
#include "core/class_registry.h"
#include "system/fid.h"

void ShowAsIcon(CControlBase& control) { control.SetMemberText("DisplayType", u"Icon"); }

// Whether the node is a solid or a picture, or a file that holds one.
static bool IsPicture(CMwNod* nod)
{
    // For a file, the class of its content replaces the class of the file node itself. 0 stands
    // for no class and matches nothing.
    u32 classId = nod ? nod->GetClassId() : 0;
    if (auto* const fid = NodAs<CSystemFid>(nod)) classId = fid->GetContentClassId();
    for (u32 shown : { ClassIdOf<CPlugSolid>, ClassIdOf<CPlugBitmap>, ClassIdOf<CPlugFileImg> })
        if (classId && IsClassIdKindOf(classId, shown)) return true;
    return false;
}

static u32 ClassForMember(CMwNod& owner, const SMwMemberPath& path)
{
    const SMwMemberPath::STargetInfo target = path.GetTargetInfo();
    // Min and Max describe the member as a whole, so they do not count if the path ends at a value
    // of another type. Limits of 0 and 10 give a slider; equal limits give an entry.
    const bool hasRange = target.Type == target.Member->Type && target.Member->Min < target.Member->Max;
    SMwParamValue value;
    switch (target.Type) {
    case EMwParam::Action:
    case EMwParam::Bool:
        return ClassIdOf<CControlButton>;
    case EMwParam::Class:
        // A failed read counts as an empty member, which gets a label.
        if (owner.ParamGetByPath(path, &value) != kParamDone) value.Ptr = nullptr;
        return IsPicture(static_cast<CMwNod*>(const_cast<void*>(value.Ptr))) ? ClassIdOf<CControlButton>
                                                                             : ClassIdOf<CControlLabel>;
    case EMwParam::Enum:
        return ClassIdOf<CControlEnum>;
    case EMwParam::Integer:
    case EMwParam::Natural:
    case EMwParam::Real:
        return hasRange ? ClassIdOf<CControlSlider> : ClassIdOf<CControlEntry>;
    case EMwParam::String:
    case EMwParam::StringInt:
        return ClassIdOf<CControlEntry>;
    default:
        return 0;
    }
}

CMwNodRef<CControlBase> CreateControlForMember(CMwNod* owner, const SMwMemberPath& path, CControlStyle* style)
{
    if (!owner || path.Entries.empty()) return nullptr;
    const u32 classId = ClassForMember(*owner, path);
    const CMwNodRef<CControlBase> control = classId ? CreateControl(classId) : nullptr;
    if (!control) return nullptr;
    const EMwParam type = path.GetTargetInfo().Type;
    // a label cannot show the value, so its text is "???"
    const bool isLabel = classId == ClassIdOf<CControlLabel>;
    if (!isLabel) control->BindMemberPath(owner, path);
    if (style) control->SetStyle(style);
    // An action has no value to show either, so its button gets the same text. A button for a
    // picture is left without it.
    if (type == EMwParam::Action || isLabel) control->SetText(u"???");
    if (type == EMwParam::Bool) ShowAsIcon(*control);
    control->Draw();
    return control;
}

CMwNodRef<CControlBase> CreateControlForMemberName(CMwNod* owner, std::string_view text, CControlStyle* style)
{
    SMwMemberPath path;
    // The owner is tested first because resolving the text needs it. A result other than 0 means
    // that the text names no member of this owner.
    if (!owner || text.empty() || path.SetFromText(*owner, text) != 0) return nullptr;
    return CreateControlForMember(owner, path, style);
}
