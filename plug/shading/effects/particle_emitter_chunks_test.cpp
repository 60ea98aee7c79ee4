// Reads each older chunk of CPlugParticleEmitterSubModel, written from a list of what the chunk holds.
#include "core/class_registry.h"
#include "core/members/member_path.h"
#include "curve/envelope.h"
#include "plug/shading/effects/particle_emitter.h"
#include "tests/chunk_words.h"
#include "tests/fixtures.h"

#include <map>

namespace {

// A chunk that is written from a list of members. Other entries of the list: "-" is a number that is no longer used,
// "?" an object that is no longer used, "@Life" an envelope that starts with the member's value, "!" a missing object,
// and a digit is a version.
class CFormerChunk : public CMwNod {
public:
    // The id is the full one, class and chunk together. The switch bit picks which binary digit of
    // a member's position is written for switches and enums.
    CFormerChunk(u32 id, std::string list, u32 switchBit) : m_Id(id), m_List(std::move(list)), m_SwitchBit(switchBit) {}

    // Only writes, and works once per object: the counter, Values and Nods keep growing, so a
    // second pass would number the members differently and list them twice.
    void Archive(CClassicArchive& archive) override
    {
        Write(archive, m_Id);
        // Empty pieces have to be dropped, since the lists are joined with spaces at both ends and
        // may contain two in a row.
        for (const std::string& field : Split(m_List, " ", true)) {
            // Unused entries count too. A member's value is therefore its position in the chunk,
            // and a reader that skips or swaps a field ends up with a number that belongs to
            // another one.
            ++m_Count;
            if (field == "-")
                Write(archive, 1);
            else if (field == "!")
                Write(archive, 0xFFFFFFFF);
            else if (std::isdigit(field[0]))
                Write(archive, u32(field[0] - '0'));
            else if (field == "?" || field[0] == '@')
                WriteNod(archive, ClassIdOf<CFuncEnvelope>, field.substr(1));
            else
                WriteMember(archive, field);
        }
        Write(archive, 0xFACADE01);
    }

    // Pairs such as "Life=14 " that the loaded object must show. Complete only after Archive has
    // run.
    std::string Values;
    // Paths of the members for which the chunk holds an object, in file order.
    std::vector<std::string> Nods;

private:
    // The parameter is a copy, which gives DoNat32 an address to work on even when the caller
    // passes a constant. Floats and integers both go out as the 32 bits of the word.
    static void Write(CClassicArchive& archive, SWord word) { archive.DoNat32(&word.Bits); }
    void Expect(const std::string& member, u32 value) { Values += member + "=" + std::to_string(value) + " "; }

    // An empty `memberOfStart` means that nothing is expected of the object. That is the case for
    // "?", where cutting off the first character leaves no name.
    void WriteNod(CClassicArchive& archive, u32 classId, const std::string& memberOfStart)
    {
        // The list keeps a reference to each object, so none is freed while the file is being
        // written. The local reference into the vector is valid only until the next emplace_back.
        CMwNodRef<CMwNod>& nod = m_Written.emplace_back(CreateNodByClassId(classId));
        if (classId == ClassIdOf<CFuncEnvelope>) {
            // The envelope carries its position in its first key, so it can be recognized after
            // loading. Objects of other classes get no such mark.
            static_cast<CFuncEnvelope&>(*nod).KeyFrameValue0 = float(m_Count);
            if (!memberOfStart.empty()) Expect(memberOfStart, m_Count);
        }
        archive.DoNodRef(&nod);
    }

    void WriteMember(CClassicArchive& archive, const std::string& name)
    {
        // The model is used only to look up the type of the member; the values come from the
        // counter.
        SMwMemberPath path;
        // A failed ASSERT leaves just this function, which must return void for that. Archive goes
        // on with the next entry.
        ASSERT_EQ(path.SetFromText(m_Model, name), 0) << name;
        const auto [member, type] = path.GetTargetInfo();
        if (type == EMwParam::Class) {
            Nods.push_back(name);
            // Shader gets a CPlugShaderApply instead of an object of its declared class. Other
            // members get the class that their description names as target.
            const u32 classId = name == "Shader" ? ClassIdOf<CPlugShaderApply> : member->TargetClass();
            // The path reaches into the loaded object: SizeOverLife is checked by its first key.
            // For classes other than the envelope, WriteNod ignores this path.
            return WriteNod(archive, classId, name + ".KeyFrameValue0");
        }
        // A switch is only 0 or 1, which does not tell it from other switches. So the test writes several files, and
        // each holds another bit of the switch's number.
        const u32 value = type == EMwParam::Bool || type == EMwParam::Enum ? m_Count >> m_SwitchBit & 1 : m_Count;
        // At position 5 a real is written as 5.0 and an integer as 5. A switch there becomes 1, 0,
        // 1, 0 for bits 0 to 3, so four files tell two switches apart if their positions differ in
        // the lowest four bits.
        Write(archive, type == EMwParam::Real ? SWord(float(value)) : SWord(value));
        Expect(name, value);
    }

    const u32 m_Id;
    const std::string m_List;
    const u32 m_SwitchBit;
    u32 m_Count = 0;
    CPlugParticleEmitterSubModel m_Model;
    std::vector<CMwNodRef<CMwNod>> m_Written;
};

// A multimap, because chunks 0x2B and 0x2C each appear twice, once for each version of their
// layout.
std::multimap<u32, std::string> FormerChunks()
{
    // With the envelope of Life in front, this makes 21 envelopes. SizeOverLife and
    // TransparencyOverLife are kept as whole curves; the entries with "@" give only their first
    // value.
    const std::string envelopes = " @SpawnPeriod @SizeBirth ? @WeightBirth @RollSpeedBirth ? @TransparencyBirth "
                                  "@LifeVariation ? @SizeBirthVariation ? @WeightBirthVariation "
                                  "@RollSpeedBirthVariation ? SizeOverLife ? ? ? TransparencyOverLife ?";
    const std::string head = "Shader SizeBirthRatioXY SpritePivotPoint.x SpritePivotPoint.y ";
    const std::string smoke =
        "SimulatedSmokeLifeSpanMs SimulatedSmokeParticleSizeOverLife SimulatedSmokeParticleAlphaOverLife "
        "SimulatedSmokeParticleBaseSize SimulatedSmokeParticleSizeRandomness "
        "SimulatedSmokeParticlePositionRandomRadius "
        "SimulatedSmokeParticlePositionRandomness SimulatedSmokeParticleBaseColor.r SimulatedSmokeParticleBaseColor.g "
        "SimulatedSmokeParticleBaseColor.b - SimulatedSmokeFilamentStrengthOverLife SimulatedSmokeFilamentBaseStrength "
        "SimulatedSmokeInfluenceRadius SimulatedSmokeFilamentPositionRandomRadius "
        "SimulatedSmokeFilamentPositionRandomness SimulatedSmokeGravity SimulatedSmokeParticleLifeDistance";
    std::multimap<u32, std::string> chunks = {
        { 0x00, "Shader - - - @Life" + envelopes },
        { 0x01, "Shader SizeBirthRatioXY @Life" + envelopes },
        { 0x02, "Shader SizeBirthRatioXY @Life SpritePivotPoint.x SpritePivotPoint.y" + envelopes },
        { 0x03, head + "- - - - ColorGradient ColorGradientUse @Life" + envelopes },
        { 0x04, head + "- - - - ColorGradient ColorGradientUse ColorModulateWithTransparency @Life" + envelopes },
        { 0x0E, "SizeBirthUseEmissionZone" },
        { 0x0F, "CircularTrailVertPerPartCount" },
        { 0x10, "-" },
        { 0x12, "- - - - - - -" },
        { 0x13, "- - - - - - - - -" },
        { 0x14, "-" },
        { 0x15, "SizeBirthUseIntensity ColorBirthUseIntensity TransparencyBirthUseIntensity SplashModel.Pos.x "
                "SplashModel.Pos.y SplashModel.Pos.z" },
        { 0x16, "SizeBirthEmissionZoneScale SplashModel.PosType" },
        { 0x17, "FluidFrictionBirthIntensityBase FluidFrictionBirthUseIntensity" },
        { 0x18, "IntensityFilter" },
        { 0x1A, "?" },
        { 0x1B, "MultiState_IsAsyncLink -" },
        { 0x1C, "TextureAtlas TextureAtlasDimX TextureAtlasDimY TextureAtlasFixedIndex" },
        { 0x1D, "SplashModel.Roll SplashModel.RollVariation" },
        { 0x1E, "ViewDistMax" }, // this chunk holds the square of ViewDistMax; both numbers are 1 here
        { 0x1F, "BeamLengthSpeedScale" },
        { 0x20, "PrecalcEnabled PrecalcPartCount PrecalcSampleRate CollisionEnabled CollisionBounce CollisionRadius" },
        { 0x21, "CollisionDamper" },
        { 0x22, "SortSprites" },
        { 0x23, "-" },
        { 0x24, "0 Light LightRadiusOverLife LightColorOverLife" },
        { 0x25, "0 TextureAtlas TextureAtlasDimX TextureAtlasDimY TextureAtlasCount TextureAtlasTopToBottom "
                "TextureAtlasFixedIndex TextureAtlasAnimationPeriodMs TextureAtlasAnimationRandomPhase" },
        { 0x26, "0 LifePeriodMs_OnePart" },
        { 0x27, "0 SolidVisual" },
        { 0x28, smoke },
        { 0x29, smoke },
        { 0x2A, "RelativeToEmitter" },
        { 0x2B, "0 SplashModel.VelBaseCoef" },
        { 0x2B, "1 SplashModel" },
        { 0x2C, "0 PartChain_MaxCount PartChain_MaxPartPerChain" },
        { 0x2C, "1 PartChain_MaxCount PartChain_MaxPartPerChain PartChain_AddLinkOnDestroy" },
    };
    // Not constant, because the loop below appends to it and each chunk takes the text as it
    // stands at that moment.
    std::string values =
        head +
        "SplashModel.Pitch SplashModel.PitchVariation SplashModel.Yaw SplashModel.YawVariation ColorGradient "
        "ColorGradientUse ColorModulateWithTransparency MaxParticleCount SpawnPeriod Life LifeVariation SizeBirth "
        "SizeBirthVariation - - WeightBirth WeightBirthVariation RollSpeedBirth RollSpeedBirthVariation "
        "TransparencyBirth TransparencyBirthVariation SizeOverLife TransparencyOverLife ParticleEmitterSubModel -";
    // Nine additions follow, the first of them empty, so the loop fills 0x05 to 0x0D.
    u32 chunk = 0x05;
    for (const char* more : { "", "MultiStateRenderMode", "-", "SpawnCond SpawnMinDist", "- -", "UScaleDist",
                              "StandardRenderMode VScaleDist", "FluidFrictionBirth FluidFrictionBirthVariation",
                              "SizeXOverLife SizeUseSizeX" })
        chunks.emplace(chunk++, values += std::string(" ") + more);
    // Built after the loop, since it needs all the additions. The missing object in front moves
    // each position by one: MaxParticleCount is 12 in chunk 0x05 and 13 here.
    chunks.emplace(0x11, "! " + values + " SizeBirthUseEmissionZone CircularTrailVertPerPartCount -");
    return chunks;
}

// Returns the address of the object that the member refers to, for comparison only.
const void* NodAt(CMwNod& nod, const std::string& member)
{
    SMwMemberPath path;
    SMwParamValue value;
    path.SetFromText(nod, member);
    nod.ParamGetByPath(path, &value);
    return value.Ptr;
}

// Files may name the class by either number, and the chunk numbers are the same under both.
constexpr u32 kClassIds[] = { 0x090B2000, 0x0805A000 };

} // namespace

TEST(ParticleEmitter, ReadsEveryFormerChunk)
{
    for (const auto& [chunk, list] : FormerChunks())
        for (u32 run = 0; run < 4; ++run) {
            // Even runs use the first class number and odd runs the second, so each is tried with
            // two of the four switch bits.
            const u32 id = kClassIds[run % 2] + chunk;
            SCOPED_TRACE(testing::Message() << std::hex << id);
            CFormerChunk former(id, list, run);
            std::vector<u8> file = Save(former);
            if (chunk == 0x28) { // in files, this chunk begins with a header that lets readers skip it
                // The length leaves out 8 bytes: the chunk's id before the data and the closing
                // word after it. A file of 100 bytes gives 92. Only the first 8 bytes of the frame
                // go in, directly behind the id.
                const std::vector<u8> frame = MakeStoredObject(0x534B4950, { u32(file.size() - 8) });
                file.insert(file.begin() + 4, frame.begin(), frame.begin() + 8);
            }
            CPlugParticleEmitterSubModel sub;
            // Filled before loading. The references keep the old objects alive, so a new object
            // cannot get the address of a freed one and look unchanged.
            std::vector<CMwNodRef<CMwNod>> before;
            for (const std::string& member : former.Nods)
                before.push_back(static_cast<CMwNod*>(const_cast<void*>(NodAt(sub, member))));
            ASSERT_TRUE(Load(sub, file));
            ExpectMembers(sub, former.Values.c_str());
            // The address must differ, which shows that the member now refers to an object from
            // the file and not to what a fresh sub-model had.
            for (size_t i = 0; i < before.size(); ++i) EXPECT_NE(NodAt(sub, former.Nods[i]), before[i].Get());
        }
}

// Chunk 0x19 holds a name, which the numbered lists above cannot express, so it has a test of its
// own.
TEST(ParticleEmitter, ReadsItsNameFromOldFiles)
{
    for (u32 classId : kClassIds) {
        CPlugParticleEmitterSubModel sub;
        ASSERT_TRUE(Load(sub, MakeStoredObject(classId + 0x19, { 3, 0x40000000, 1, u8('A') })));
        EXPECT_EQ(sub.GetIdName(), "A");
    }
}
