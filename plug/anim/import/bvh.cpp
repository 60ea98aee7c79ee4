#include "plug/anim/import/bvh.h"

#include "core/text/format.h"
#include "system/fid.h"

#include <algorithm>

namespace {

constexpr u32 kWantedPeriodMs = 120;
constexpr u32 kMaxDepth = 1000;
constexpr u64 kMaxPoseCount = 1 << 24; // one for each joint in each frame; enough for hours of motion
constexpr float kMetres = 0.01f;

constexpr const char* kChannelNames[] = {
    "Xposition", "Yposition", "Zposition", "Xrotation", "Yrotation", "Zrotation"
};
constexpr GmMat3& (GmMat3::*kRotations[])(float) = { &GmMat3::RotateX, &GmMat3::RotateY, &GmMat3::RotateZ };

// The lines of a text that are not empty, word by word.
class CBvhLines {
public:
    explicit CBvhLines(std::string_view text) : m_Text(text) {}

    bool Next();
    u32 GetNumber() const { return m_Number; }
    bool IsAtLineEnd() const { return TrimLeft(m_Line).empty(); }

    std::string_view TakeWord();
    bool Take(std::string_view keyword); // returns false, and takes nothing, if another word follows
    bool TakeReal(float* value) { return ParseReal(TakeWord(), value) && std::isfinite(*value); }
    bool TakeNatural(u32* value) { return ParseNatural(TakeWord(), value); }

private:
    std::string_view m_Text, m_Line; // what is still to be read of the text, and of its current line
    u32 m_Number = 0;
};

bool CBvhLines::Next()
{
    for (m_Line = {}; m_Line.empty();) {
        ++m_Number;
        if (m_Text.empty()) return false;
        m_Line = m_Text.substr(0, m_Text.find_first_of("\r\n"));
        m_Text.remove_prefix(m_Line.size());
        m_Text.remove_prefix(m_Text.starts_with("\r\n") ? 2 : !m_Text.empty());
    }
    return true;
}

std::string_view CBvhLines::TakeWord()
{
    m_Line = TrimLeft(m_Line);
    const std::string_view word = m_Line.substr(0, m_Line.find_first_of(kBlanks));
    m_Line.remove_prefix(word.size());
    return word;
}

bool CBvhLines::Take(std::string_view keyword)
{
    const std::string_view before = m_Line;
    if (EqualsNoCase(TakeWord(), keyword)) return true;
    m_Line = before;
    return false;
}

// How the numbers of a frame move one joint.
struct SPlugAnimBvhChannels {
    GmTransQuat TakePose(const float*& values) const;

    GmVec3 Offset;         // the joint's position on each axis for which the file has no channel
    std::vector<u8> Kinds; // for each channel of the joint, its index in kChannelNames
};

// Takes the values of a joint for one frame, and returns its pose. The rotation that is listed first is applied last.
GmTransQuat SPlugAnimBvhChannels::TakePose(const float*& values) const
{
    GmMat3 rotation;
    GmVec3 position = Offset;
    for (const u8 kind : Kinds)
        if (kind < 3)
            position[kind] = *values++;
        else
            rotation.MultRight((GmMat3().*kRotations[kind - 3])(*values++ * (kPi / 180)));
    return { GmQuat().SetFromMat3(rotation), position * kMetres };
}

class CBvhReader {
public:
    explicit CBvhReader(std::string_view text) : m_Lines(text) {}

    bool Read() { return ReadHeading("HIERARCHY") && ReadHierarchy() && ReadHeading("MOTION") && ReadMotion(); }
    u32 GetLineNumber() const { return m_Lines.GetNumber(); }
    u32 AddClip(CPlugAnimFile& file);

private:
    bool ReadLine(std::string_view keyword) { return m_Lines.Next() && m_Lines.Take(keyword); }
    bool ReadHeading(std::string_view keyword) { return ReadLine(keyword) && m_Lines.IsAtLineEnd(); }
    bool ReadOffset(GmVec3* offset);
    bool OpenJoint();
    bool SkipEndSite();
    bool ReadHierarchy();
    bool ReadMotion();
    bool ReadFrames(u32 count);

    CBvhLines m_Lines;
    const CMwNodRef<CPlugSkel> m_Skel{ new CPlugSkel };
    std::vector<SPlugAnimBvhChannels> m_Joints;
    std::vector<u16> m_OpenJoints; // the joint that is being read and those above it, the root first
    size_t m_ChannelCount = 0;
    u32 m_PeriodMs = 0, m_Step = 1; // every `m_Step`th frame is kept; the kept ones are `m_PeriodMs` apart
    u32 m_ReadCount = 0;
    std::vector<GmTransQuat> m_Frames;
};

bool CBvhReader::ReadOffset(GmVec3* offset)
{
    return ReadLine("OFFSET") && m_Lines.TakeReal(&offset->x) && m_Lines.TakeReal(&offset->y) &&
           m_Lines.TakeReal(&offset->z);
}

// Reads a joint from its name up to its first child.
bool CBvhReader::OpenJoint()
{
    const std::string_view name = m_Lines.TakeWord();
    if (name.empty() || m_OpenJoints.size() + 1 == kMaxDepth || m_Joints.size() + 1 == kNoJoint) return false;
    SPlugAnimBvhChannels& joint = m_Joints.emplace_back();
    u32 count = 0;
    if (!ReadLine("{") || !ReadOffset(&joint.Offset) || !ReadLine("CHANNELS") || !m_Lines.TakeNatural(&count) ||
        count > std::size(kChannelNames))
        return false;
    for (u32 i = 0; i < count; ++i) {
        const auto kind = std::ranges::find_if(kChannelNames, [&](const char* word) { return m_Lines.Take(word); });
        if (kind == std::end(kChannelNames)) return false;
        joint.Kinds.push_back(u8(kind - kChannelNames));
    }
    m_ChannelCount += count;
    m_OpenJoints.push_back(m_Skel->AddJoint(CMwId(name), m_OpenJoints.empty() ? kNoJoint : m_OpenJoints.back(), {}));
    return true;
}

bool CBvhReader::SkipEndSite()
{
    GmVec3 unused;
    return m_Lines.Take("End") && m_Lines.Take("Site") && m_Lines.Next() && ReadOffset(&unused) && m_Lines.Next();
}

bool CBvhReader::ReadHierarchy()
{
    if (!ReadLine("ROOT") || !OpenJoint()) return false;
    while (!m_OpenJoints.empty())
        if (ReadLine("}"))
            m_OpenJoints.pop_back();
        else if (!(m_Lines.Take("JOINT") ? OpenJoint() : SkipEndSite()))
            return false;
    return true;
}

bool CBvhReader::ReadMotion()
{
    u32 count = 0;
    float seconds = 0;
    if (!ReadLine("Frames:") || !m_Lines.TakeNatural(&count) || !ReadLine("Frame") || !m_Lines.Take("Time:") ||
        !m_Lines.TakeReal(&seconds))
        return false;
    const u32 ms = AnimTimeToMs(seconds);
    if (ms == 0) return false;
    m_Step = std::max(kWantedPeriodMs / ms, 1u);
    m_PeriodMs = ms * m_Step;
    return count != 0 && count / m_Step * m_Joints.size() <= kMaxPoseCount && ReadFrames(count);
}

bool CBvhReader::ReadFrames(u32 count)
{
    std::vector<float> values(m_ChannelCount);
    for (; m_ReadCount < count; ++m_ReadCount) {
        if (!m_Lines.Next()) return false;
        for (float& value : values)
            if (!m_Lines.TakeReal(&value)) return false;
        if (m_ReadCount % m_Step != 0) continue;
        const float* next = values.data();
        for (const SPlugAnimBvhChannels& joint : m_Joints) m_Frames.push_back(joint.TakePose(next));
    }
    return true;
}

u32 CBvhReader::AddClip(CPlugAnimFile& file)
{
    if (m_ReadCount == 0) return kNoAnimIndex;
    m_Skel->Name.SetName("Bvh");
    m_Skel->UpdateDerived(); // finds the order of the joints, which LocalsToGlobalIsos needs
    m_Skel->LocalsToGlobalIsos(m_Frames, m_Skel->RefGlobalJoints);
    m_Skel->UpdateDerived();
    file.AppendSkel(m_Skel);
    const u32 group = file.AddJointGroup({}, u32(file.Skels.size() - 1));
    file.JointGroups[group].SetFullSkeleton(*m_Skel);
    const u32 clip = file.AddBakedClip({ std::max(m_ReadCount / m_Step, 1u), m_PeriodMs }, {}, group);
    std::vector<GmTransQuat>& frames = file.BakedClips[clip].Frames;
    std::copy_n(m_Frames.begin(), frames.size(), frames.begin());
    return clip;
}

} // namespace

u32 AnimBvhRead(std::string_view text, CPlugAnimFile& file, CFastStringInt* log)
{
    CBvhReader reader(text);
    if (!reader.Read()) *log += Widen(Format("Failed to read Bvh file (line %u)\r\n", reader.GetLineNumber()));
    return reader.AddClip(file);
}

u32 AnimBvhRead(const CSystemFid& fid, CPlugAnimFile& file, CFastStringInt* log)
{
    const std::unique_ptr<CClassicBuffer> buffer = fid.OpenForReading();
    if (!buffer) {
        *log += u"Failed to open Bvh fid\r\n";
        return kNoAnimIndex;
    }
    const std::vector<u8> text = buffer->ReadRest();
    return AnimBvhRead({ reinterpret_cast<const char*>(text.data()), text.size() }, file, log);
}
