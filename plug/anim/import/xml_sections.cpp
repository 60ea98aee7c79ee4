// Reads skeletons, groups, grids, clips and graphs from XML. The messages must keep their spelling, because tools look
// for them.
#include "platform/files.h"
#include "plug/anim/import/xml_file.h"
#include "plug/anim/import/xml_reader.h"
#include "plug/geometry/solid2_model.h"
#include "system/archive_nod.h"
#include "system/engine.h"

#include <map>

namespace {

// Goes through the sections in the order of the XML and adds their entries to the file. Skeletons
// and joint groups are looked up at the moment an entry names them, so Skels must come before
// JointGroups, and JointGroups before PoseGroups, PoseGrids and Clips. The first fault ends the
// reading, and what was added before it stays in the file.
class CSectionReader : CAnimXmlReader {
public:
    CSectionReader(CPlugAnimFile& file, std::u16string_view folder, const CPlugSkel* skelToCopy, CFastStringInt* log)
        : CAnimXmlReader(log), m_File(file), m_Folder(folder), m_SkelToCopy(skelToCopy)
    {
    }

    bool Read(CElement& root)
    {
        return ReadEach(root, nullptr, [&](CElement& section) { return ReadSection(section); });
    }

private:
    // Sends a section to its reader. Sections with unknown names count as read.
    bool ReadSection(CElement& section);

    CFastStringInt GetPath(CElement& element, const char* attribute) const;
    CSystemFid* FindFile(CElement& element, const char* attribute) const;
    bool RequireInitTake(CElement& element, CMwId* pose) const;
    bool RequireJointGroup(CElement& element, const char* kind, const CMwId& owner, u32* group) const;

    bool ReadSkel(CElement& element);
    CPlugSkel* AddSkelCopy(const CPlugSkel& other, const CMwId& name);
    bool ReadFootIK(CElement& element, CPlugSkel& skel) const;
    static void ReadFootIKConfig(CElement& element, SPlugSkelFootIKConfig& config);
    bool ReadLookIK(CElement& element, CPlugSkel& skel) const;
    bool ReadJointGroup(CElement& element);
    bool ReadJoints(CElement& element, SPlugAnimJointGroup& group) const;
    bool ReadPoseGroup(CElement& element);
    bool ReadPoseGrid(CElement& element);
    bool ReadGridPoses(CElement& element, SPlugAnimPoseGrid& grid) const;
    bool ReadClips(CElement& section);
    bool ReadClip(CElement& element, u32 group);
    bool ReadClipParams(CElement& element, SPlugAnimClip& clip) const;
    bool ReadVariantGroup(CElement& element);

    CPlugAnimFile& m_File;
    // Put in front of the paths in the XML as it is, so it must end with a separator.
    const CFastStringInt m_Folder;
    // May be null. The attribute "UseGivenSource" then has no effect.
    const CPlugSkel* const m_SkelToCopy;
};

bool CSectionReader::ReadSection(CElement& section)
{
    // These sections are plain lists in which each entry is read on its own. Clips stands apart
    // because attributes of the section itself apply to its clips, and GraphStacks because it has
    // a reader of its own.
    constexpr struct {
        const char *Section, *Entry;
        bool (CSectionReader::*Read)(CElement&);
    } kLists[] = {
        { "Skels", "Skel", &CSectionReader::ReadSkel },
        { "JointGroups", "JointGroup", &CSectionReader::ReadJointGroup },
        { "PoseGroups", "PoseGroup", &CSectionReader::ReadPoseGroup },
        { "PoseGrids", "PoseGrid", &CSectionReader::ReadPoseGrid },
        { "VariantGroups", "VariantGroup", &CSectionReader::ReadVariantGroup },
    };
    for (const auto& list : kLists)
        if (Is(section, list.Section))
            return ReadEach(section, list.Entry, [&](CElement& entry) { return (this->*list.Read)(entry); });
    if (Is(section, "Clips")) return ReadClips(section);
    return !Is(section, "GraphStacks") || AnimXmlReadGraphStacks(section, m_File, m_Log);
}

// The attribute must be there. The callers test for it before they ask for the path.
CFastStringInt CSectionReader::GetPath(CElement& element, const char* attribute) const
{
    return m_Folder + FromUtf8(element.Attribute(attribute));
}

// Returns null if the attribute is absent, and also if no engine is running. ReadSkel treats that
// as a fault for "Solid2", but simply goes on without the file for "Skel".
CSystemFid* CSectionReader::FindFile(CElement& element, const char* attribute) const
{
    if (!element.Attribute(attribute) || !CSystemEngine::s_Instance) return nullptr;
    return CSystemEngine::s_Instance->GetFidByPath(GetPath(element, attribute));
}

bool CSectionReader::RequireInitTake(CElement& element, CMwId* pose) const
{
    return RequireId(element, "FbxInitPose", pose, "no FbxInitPose defined for fbx import\r\n");
}

// `kind` and `owner` only serve the messages. If the name is not found, `group` receives
// kNoAnimIndex, so callers must not use it after a failure.
bool CSectionReader::RequireJointGroup(CElement& element, const char* kind, const CMwId& owner, u32* group) const
{
    CMwId name;
    if (!XmlGetAttributeId(element, "JointGroup", &name))
        return Fail("No jointgroup attribute for %1 \"%2\"\r\n", kind, owner);
    *group = m_File.FindJointGroup(name);
    return *group != kNoAnimIndex || Fail("Jointgroup \"%1\" not found for %2 \"%3\"\r\n", name, kind, owner);
}

// Adds a skeleton for each source that the element names. The attribute "Skel" only counts beside "Solid2" or
// "UseGivenSource". The child elements apply to the last skeleton that is not from an FBX file.
bool CSectionReader::ReadSkel(CElement& element)
{
    CMwId name, initTake;
    if (!RequireId(element, "Name", &name, "No name attribute for Skel\r\n")) return false;
    // Tested once, before any source is read, because the skeletons added below for one element
    // all get this same name.
    if (m_File.FindSkel(name) != kNoAnimIndex) return Fail("Skel \"%1\" already defined \r\n", name);

    // Stays null if the element names only an FBX file. The child elements are then ignored.
    CPlugSkel* skel = nullptr;
    if (element.Attribute("Solid2")) {
        // This form of the path is only for the messages. FindFile builds its own from the
        // attribute.
        const CFastStringInt path = FromUtf8(HostPath(GetPath(element, "Solid2")));
        CSystemFid* const fid = FindFile(element, "Solid2");
        if (!fid) return Fail("file not found \"%1\" \r\n", path);
        const CMwNodRef<CPlugSolid2Model> model = LoadNodRefFromFid<CPlugSolid2Model>(*fid);
        if (model && !model->Skel) return Fail("No skel in \"%1\" \r\n", path);
        if (model) skel = AddSkelCopy(*model->Skel, name);
    }
    // The initial pose is required only beside an FBX file, and it is read first because the
    // import needs it.
    if (element.Attribute("FbxFileName") &&
        !(RequireInitTake(element, &initTake) &&
          m_File.ImportFbxSkel(GetPath(element, "FbxFileName"), initTake, name, m_Log)))
        return false;
    if (element.Attribute("UseGivenSource") && m_SkelToCopy) skel = AddSkelCopy(*m_SkelToCopy, name);
    // FindFile is called only if a skeleton was copied above. If the file loads, its skeleton
    // takes over as the one that the child elements change.
    if (CSystemFid* fid = skel ? FindFile(element, "Skel") : nullptr)
        if (const CMwNodRef<CPlugSkel> loaded = LoadNodRefFromFid<CPlugSkel>(*fid)) skel = AddSkelCopy(*loaded, name);

    // ReadFootIK and ReadLookIK dereference the setup, so without one the children are skipped,
    // which is not a fault.
    return !skel || !skel->Setup || ReadEach(element, nullptr, [&](CElement& child) {
        if (Is(child, "FootIK")) return ReadFootIK(child, *skel);
        return !Is(child, "LookIK") || ReadLookIK(child, *skel);
    });
}

CPlugSkel* CSectionReader::AddSkelCopy(const CPlugSkel& other, const CMwId& name)
{
    CPlugSkel* const skel = m_File.Skels[m_File.AddSkel(name)].Get();
    skel->CopyFrom(other);
    // Set after the copy, so that the skeleton keeps the name it was added under, whatever
    // CopyFrom has put there.
    skel->Name = name;
    return skel;
}

// Replaces the feet and the configuration that came with the copied skeleton. The element alone
// turns foot IK on, even if it has no children.
bool CSectionReader::ReadFootIK(CElement& element, CPlugSkel& skel) const
{
    CPlugSkelSetup& setup = *skel.Setup;
    setup.Feet.clear();
    setup.FootIKConfig = {};
    setup.FootIKEnabled = true;
    return ReadEach(element, nullptr, [&](CElement& child) {
        // Reading the configuration cannot fail, so there is no result to return. The element is
        // not a Foot, and the next line ends the call.
        if (Is(child, "FootIKConfig")) ReadFootIKConfig(child, setup.FootIKConfig);
        if (!Is(child, "Foot")) return true;
        CMwId joint;
        if (!RequireId(child, "JointName", &joint, "No JointName attribute for foot \r\n")) return false;
        return setup.AddFoot(skel, joint.GetText().c_str()) || Fail("failed to add foot %1\r\n", joint);
    });
}

void CSectionReader::ReadFootIKConfig(CElement& element, SPlugSkelFootIKConfig& config)
{
    XmlGetAttributeInt(element, "cCastPerFoot", &config.cCastPerFoot);
    ReadReals(element, { { "RayStartOffetY", &config.FootIkRayStartOffetY },
                         { "RayRadius", &config.FootIKRayRadius },
                         { "RayLen", &config.FootIKRayLen },
                         { "SlopeMaxDeg", &config.FootIKSlopeMaxDeg },
                         { "TargetConvSpeed", &config.FootIKTargetConvSpeed },
                         { "CenteringHipsElevation", &config.FootIKCenteringHipsElevation },
                         { "CenteringCoefMax", &config.FootIKCenteringCoefMax },
                         { "CenteringCoefConvSpeed", &config.FootIKCenteringCoefConvSpeed } });
    // Must come after the values are read, so that it works with the new ones.
    config.UpdateSlope();
}

// Replaces the joints that came with the copied skeleton. They are kept in the order of the file.
bool CSectionReader::ReadLookIK(CElement& element, CPlugSkel& skel) const
{
    std::vector<SPlugSkelLookIKJoint>& joints = skel.Setup->LookIKJoints;
    joints.clear();
    return ReadEach(element, "LookIKJoint", [&](CElement& child) {
        CMwId name;
        if (!RequireId(child, "JointName", &name, "No JointName attribute for LookIKJoint \r\n")) return false;
        // The other fields keep their defaults unless the attributes below set them.
        SPlugSkelLookIKJoint joint{ skel.GetJointIndex(name) };
        if (joint.Joint == kNoJoint) return Fail("Joint not found on Look IK : %1 \r\n", name);
        // Tested before the joint is added, so the list may reach kMaxLookIKJoints but not pass
        // it.
        if (joints.size() == CPlugSkelSetup::kMaxLookIKJoints) return Fail("Too many LookIKJoint : %1\r\n", name);
        ReadReals(child, { { "YawDistMinDeg", &joint.YawDistMinDeg },
                           { "YawDistMaxDeg", &joint.YawDistMaxDeg },
                           { "YawCoef", &joint.YawCoef },
                           { "PitchDistMinDeg", &joint.PitchDistMinDeg },
                           { "PitchDistMaxDeg", &joint.PitchDistMaxDeg },
                           { "PitchCoef", &joint.PitchCoef } });
        joints.push_back(joint);
        return true;
    });
}

bool CSectionReader::ReadJointGroup(CElement& element)
{
    CMwId name, skelName;
    if (!RequireId(element, "Name", &name, "No name attribute for joint group\r\n")) return false;
    if (m_File.FindJointGroup(name) != kNoAnimIndex) return Fail("Jount group \"%1\" already defined \r\n", name);
    if (!RequireId(element, "Skel", &skelName, "No skel attribute for joint group \"%1\"\r\n", name)) return false;
    const u32 skel = m_File.FindSkel(skelName);
    if (skel == kNoAnimIndex) return Fail("Skel \"%1\" not found for joint group \"%2\"\r\n", skelName, name);
    // The group is already in the file while its joints are read, so a fault in a joint leaves a
    // group with only the joints before it. The reference stays valid, because ReadJoints adds no
    // groups.
    return ReadJoints(element, m_File.JointGroups[m_File.AddJointGroup(name, skel)]);
}

// There are two ways to list the joints: a RootJoint attribute takes a whole subtree, and
// otherwise each Joint child adds one. With RootJoint present, the Joint children are not read.
bool CSectionReader::ReadJoints(CElement& element, SPlugAnimJointGroup& group) const
{
    const CPlugSkel& skel = *m_File.Skels[group.Skel];
    CMwId name;
    if (XmlGetAttributeId(element, "RootJoint", &name))
        return group.AddJointSubtree(skel, name) ||
               Fail("rootjoint \"%1\" not found on skel \"%2\"for joint group \"%3\"\r\n", name, skel.Name, group.Name);
    return ReadEach(element, "Joint", [&](CElement& child) {
        if (!RequireId(child, "Name", &name, "No name attribute for joint in joint group \"%1\"\r\n", group.Name))
            return false;
        const u16 joint = skel.GetJointIndex(name);
        if (joint == kNoJoint)
            return Fail("joint \"%1\" not found on skel \"%2\"for joint group \"%3\"\r\n", name, skel.Name, group.Name);
        // The joints and their weights are parallel lists, so an entry in one needs an entry in
        // the other.
        group.Joints.push_back(joint);
        // The weight is added as 1 and then overwritten in place if the attribute is there.
        XmlGetAttributeFloat(child, "Weight", &group.Weights.emplace_back(1.f));
        return true;
    });
}

bool CSectionReader::ReadPoseGroup(CElement& element)
{
    CMwId name;
    u32 jointGroup = 0;
    if (!RequireId(element, "Name", &name, "No name attribute for pose group\r\n")) return false;
    if (m_File.FindPoseGroup(name) != kNoAnimIndex) return Fail("pose group \"%1\" already defined\r\n", name);
    if (!RequireJointGroup(element, "pose group", name, &jointGroup)) return false;

    // The poses are collected in local lists first, because AddPoseGroup needs their number. A
    // fault in a pose therefore leaves no group in the file.
    std::vector<CMwId> names;
    std::vector<GmVec2> coords;
    const auto readPose = [&](CElement& pose) {
        // Each pose adds one entry to both lists, which keeps names and coordinates at the same
        // index. An entry left half done by a failure does no harm, as both lists are then
        // dropped.
        if (!RequireId(pose, "Name", &names.emplace_back(), "No name attribute for pose in pose group \"%1\"", name))
            return false;
        return XmlGetAttributeVec2(pose, "Coord", &coords.emplace_back()) ||
               Fail("failed to read coord attribute for pose group pose %1\r\n", names.back());
    };
    if (!ReadEach(element, "Poses", [&](CElement& poses) { return ReadEach(poses, "Pose", readPose); })) return false;

    SPlugAnimPoseGroup& group = m_File.PoseGroups[m_File.AddPoseGroup(name, jointGroup, u32(names.size()))];
    group.PoseNames = std::move(names);
    group.Coords = std::move(coords);
    // The flag tells whether the attribute was there, so the id only counts if it is true.
    group.HasDifferenceClip = XmlGetAttributeId(element, "DifferenceFromClip", &group.DifferenceFromClip);
    return true;
}

// Builds the grid locally and adds it to the file only when it is complete.
bool CSectionReader::ReadPoseGrid(CElement& element)
{
    SPlugAnimPoseGrid grid;
    if (!RequireId(element, "Name", &grid.Name, "No name attribute for pose grid\r\n")) return false;
    if (m_File.FindPoseGrid(grid.Name) != kNoAnimIndex) return Fail("pose grid \"%1\" already defined\r\n", grid.Name);
    if (!RequireJointGroup(element, "pose grid", grid.Name, &grid.JointGroup) ||
        !RequireId(element, "RefPose", &grid.RefPose, "No RefPose attribute for pose grid \"%1\"\r\n", grid.Name))
        return false;
    // Both axes must be read before ReadGridPoses, which takes the valid range of iX and iY from
    // their lengths.
    for (const auto& [side, values] : { std::pair("Xs", &grid.Xs), { "Ys", &grid.Ys } })
        if (CElement* list = element.FirstChildElement(side); !list || !XmlGetTextFloatList(*list, values))
            return Fail("Failed to read %1 for pose grid \"%2\"\r\n", side, grid.Name);
    if (!ReadGridPoses(element, grid)) return false;
    m_File.PoseGrids.push_back(std::move(grid));
    return true;
}

// The poses may come in any order. If two of them name the same cell, the later one replaces the
// earlier one.
bool CSectionReader::ReadGridPoses(CElement& element, SPlugAnimPoseGrid& grid) const
{
    // a std::map, because two short lists of coordinates can make a grid that is too large for a vector
    std::map<size_t, CMwId> cells;
    const bool areRead = ReadEach(element, "Pose", [&](CElement& pose) {
        CMwId name;
        u32 x = 0, y = 0;
        if (!RequireId(pose, "Name", &name, "No name attribute for pose in pose grid \"%1\"", grid.Name)) return false;
        if (!XmlGetAttributeIntInRange(pose, "iX", 1, u32(grid.Xs.size()), &x))
            return Fail("No iX attribute for pose \"%1\" in pose grid \"%2\"", name, grid.Name);
        if (!XmlGetAttributeIntInRange(pose, "iY", 1, u32(grid.Ys.size()), &y))
            return Fail("No iYX attribute for pose \"%1\" in pose grid \"%2\"", name, grid.Name);
        // iX and iY count from 1, and the cells are numbered row by row. With 3 values in Xs and 2
        // in Ys, a pose at iX 2 and iY 2 gets cell (2 - 1) * 3 + (2 - 1) = 4.
        cells[(y - 1) * grid.Xs.size() + (x - 1)] = name;
        return true;
    });
    if (!areRead) return false;
    // The keys are distinct and lie within the grid, so comparing the counts is enough to find a
    // gap. A grid of 3 by 2 needs 6 entries.
    if (cells.size() < grid.GetCellCount()) return Fail("Not All poses assigned in pose grid \"%1\"", grid.Name);
    // The map is sorted by cell and has no gaps here, so the place of each name in the list is its
    // cell number.
    for (const auto& [cell, name] : cells) grid.PoseNames.push_back(name);
    return true;
}

bool CSectionReader::ReadClips(CElement& section)
{
    CMwId groupName, initTake;
    // Stays kNoAnimIndex if the section has no default. Each clip must then name its own joint
    // group.
    u32 group = kNoAnimIndex;
    if (XmlGetAttributeId(section, "DefaultJointGroup", &groupName) &&
        (group = m_File.FindJointGroup(groupName)) == kNoAnimIndex)
        return Fail("Default Joint group not found \"%1\"\r\n", groupName);
    // The clips listed in the section are added before the FBX import, so their names are in the
    // file by the time it runs.
    if (!ReadEach(section, "Clip", [&](CElement& clip) { return ReadClip(clip, group); })) return false;

    if (!section.Attribute("FbxFileName")) return true;
    // Imported clips have no element that could name a joint group, and the skeleton for the
    // import comes from the default group.
    if (group == kNoAnimIndex) return Fail("You must specify a default joint group for fbx import\r\n");
    return RequireInitTake(section, &initTake) &&
           m_File.ImportFbxClips(GetPath(section, "FbxFileName"), m_File.JointGroups[group].Skel, initTake,
                                 XmlReadAttributeBool(&section, "FbxImportAllTakes", false), m_Log);
}

// `group` arrives as the section's default. It is a copy, so a JointGroup attribute changes it for
// this clip only.
bool CSectionReader::ReadClip(CElement& element, u32 group)
{
    CMwId name, groupName;
    if (!RequireId(element, "Name", &name, "No name for clip.\r\n")) return false;
    if (m_File.FindClip(name) != kNoAnimIndex) return Fail("Clip \"%1d\" already defined\r\n", name);
    if (XmlGetAttributeId(element, "JointGroup", &groupName) &&
        (group = m_File.FindJointGroup(groupName)) == kNoAnimIndex)
        return Fail("Joint group not found \"%1\"\r\n", groupName);
    if (group == kNoAnimIndex) return Fail("no valid Joint group defined for clip \"%1\"\r\n", name);
    // Added only after the name and the joint group have been checked. A fault in AlignOffset
    // comes later and leaves the clip in the file.
    SPlugAnimClip& clip = m_File.Clips[m_File.AddClip(name)];
    clip.JointGroupIndex = group;
    return ReadClipParams(element, clip);
}

bool CSectionReader::ReadClipParams(CElement& element, SPlugAnimClip& clip) const
{
    SPlugAnimClipParams& params = clip.Params;
    ReadReals(element, { { "WorldSpeed", &params.WorldSpeed },
                         { "MinPlaySpeed", &params.MinPlaySpeed },
                         { "MaxPlaySpeed", &params.MaxPlaySpeed },
                         { "PlaySpeed", &params.PlaySpeed } });
    XmlGetAttributeBool(element, "Looping", &params.Looping);
    XmlGetAttributeBool(element, "RootRotation", &params.RootRotation);
    XmlGetAttributeBool(element, "FootCasting", &params.FootCasting);
    XmlGetAttributeBool(element, "FootCentering", &params.FootCentering);
    // As with pose groups, the flag records whether the attribute was there.
    params.HasDifferenceClip = XmlGetAttributeId(element, "DifferenceFromClip", &params.DifferenceFromClip);
    XmlGetAttributeId(element, "VariantGroup", &params.VariantGroup);
    // This is the only parameter that can fail, so it is read last, when the others are already
    // set. An absent attribute keeps the default and is not a fault.
    return ReadEnum(element, "AlignOffset", { "None", "Cling", "Water" }, &params.AlignOffset,
                    "Invalid alignOffsetType (%2) while reading AlignOffset on clip\"%1\"\r\n", clip.Name);
}

bool CSectionReader::ReadVariantGroup(CElement& element)
{
    CMwId name;
    if (!RequireId(element, "Name", &name, "No name for variant group.\r\n")) return false;
    if (m_File.FindVariantGroup(name) != kNoAnimIndex) return Fail("Variant group \"%1d\" already defined\r\n", name);
    SPlugAnimVariantGroup& group = m_File.VariantGroups[m_File.AddVariantGroup(name)];
    // From here on `name` holds the names of the clips, no longer that of the group. The clips are
    // not looked up, so the section may stand before Clips. A group without clips is accepted.
    return ReadEach(element, "Clip", [&](CElement& clip) {
        if (!RequireId(clip, "Name", &name, "No name for variant group clip.\r\n")) return false;
        group.ClipNames.push_back(name);
        return true;
    });
}

} // namespace

// Adds to what the file already holds, except that a GraphStacks section replaces the graphs. A
// name that the file has before the call therefore counts as already defined. The log must not be
// null, and it receives the reason if the result is false.
bool AnimXmlReadSections(const TiXmlElement& root, CPlugAnimFile& file, std::u16string_view folder,
                         const CPlugSkel* skelToCopy, CFastStringInt* log)
{
    return CSectionReader(file, folder, skelToCopy, log).Read(root);
}
