/*
 * Reads and writes the single chunk of CPlugOpModel, a block of lists that refer to each other by
 * index. One archiver class serves both directions and picks the stored form of each list from
 * mode bits at the front of the block. Before saving, a trial run into scratch memory clears the
 * bits of packed forms that cannot hold some value, and the real run then uses what is left.
 * Loading clears the data first and takes the mode from the file.
 */
#include "plug/model/op_model.h"

#include "core/archive_fields.h"
#include "core/gm/gm_packed.h"
#include "core/log.h"

#include <algorithm>
#include <cfloat>

namespace {

enum EMode : u32 { kShortIndices = 1, kDeltaIndices = 2, kPackedNormals = 4, kQuantizedUvs = 8, kAllModes = 15 };
constexpr u32 kShortRange = 0x10000;
// As a range this is above kShortRange, so values without a limit are not stored in 16 bits.
constexpr size_t kAnyValue = 0xFFFFFFFF;

// Packs the u or the v of all texture coordinates in one layer of a mesh into 16 bits each, which tell where the value
// lies between Low and High.
struct SQuantizer {
    float Decode(u32 step) const { return Low + (High - Low) * (float(step) / 65535); }
    u32 Encode(float value) const
    {
        // If all values are equal this is 0 / 0, which is not a number. The comparison below then
        // fails and gives step 0, which decodes to Low. Otherwise 0.5 between 0 and 1 gives
        // 32767.5, cut to 32767.
        const float place = (value - Low) / (High - Low) * 65535;
        const u32 step = place > 0 ? u32(std::min(place, 65535.f)) : 0;
        // Rounding down alone could change values that were read from a file, by one step at every save.
        return step < 65535 && Decode(step) != value && Decode(step + 1) == value ? step + 1 : step;
    }
    void Include(float value) { *this = { std::min(Low, value), std::max(High, value) }; }

    // Low starts above High, so the first value included sets both.
    float Low = FLT_MAX, High = -FLT_MAX;
};

// Reads or writes the lists of a model. When writing, removes from `Mode` each packed form that cannot hold a value:
// see DoBlock.
class COpModelArchiver {
public:
    COpModelArchiver(CClassicArchive& archive, u32 mode) : Mode(mode), m_Archive(archive) {}

    // The order is that of the file. Items, ids and meshes come before the instances because their
    // sizes are the ranges that choose the stored form of the indices, and a reader must know them
    // by then.
    void DoData(SPlugOpModelData& data)
    {
        DoItems(data);
        DoList(m_Archive, data.IdsB);
        DoList(m_Archive, data.IdsC);
        // Even a mesh without lists takes four words, those that DoMesh handles first.
        m_Archive.DoCount(&data.Meshes, 4 * sizeof(u32));
        for (SPlugOpModelMesh& mesh : data.Meshes) DoMesh(mesh);

        const u32 meshInstanceCount = DoCountedIndices(data.MeshInstanceMeshes, data.Meshes.size());
        DoIndices(data.MeshInstanceItems, meshInstanceCount, data.ItemIds.size());
        const u32 idInstanceCount = DoCountedIndices(data.IdInstanceIds, data.IdsC.size());
        DoIndices(data.IdInstanceItems, idInstanceCount, data.ItemIds.size());
        m_Archive.DoCount(&data.Groups, 2 * sizeof(u32));
        for (SPlugOpModelGroup& group : data.Groups) {
            DoCountedIndices(group.MeshInstanceIndices, meshInstanceCount);
            DoCountedIndices(group.IdInstanceIndices, idInstanceCount);
        }
        m_Archive.DoCount(&data.ValuePairs, sizeof(u32));
        for (auto& [firsts, seconds] : data.ValuePairs) {
            m_Archive.DoArray(&firsts);
            DoWords(seconds, firsts.size());
        }
        DoCountedIndices(data.RootInstances, meshInstanceCount);
    }

    u32 Mode;

private:
    // Reading stops with an exception. Writing goes on after marking the archive as failed, and
    // only the first failure is logged.
    void Refuse(const std::string& what)
    {
        if (!m_Archive.IsWriting) m_Archive.ThrowCorrupted(what);
        if (!std::exchange(m_Archive.HasWriteFailed, true)) Log("[Archive] " + what + ": not saved.");
    }
    void CheckLength(const std::vector<u32>& list, u64 count)
    {
        if (list.size() != count) Refuse("A list has another length than its model says");
    }

    // Files repeat the whole list of items, once for each item.
    void DoItems(SPlugOpModelData& data)
    {
        m_Archive.DoCount(&data.ItemIds, 2 * sizeof(u32));
        const size_t count = data.ItemIds.size();
        const size_t copySize = count * 2 * sizeof(u32) + std::span(data.ItemRecords).size_bytes();
        // The size grows with the square of the count: 10000 items without records already need
        // 10000 times 80000 bytes. So this is checked before anything is written.
        if (m_Archive.IsWriting && count * copySize > kMaxBlockSize) return Refuse("Too many items for one file");
        for (size_t copy = 0; copy < count; ++copy) {
            for (CMwId& id : data.ItemIds) id.Archive(m_Archive);
            m_Archive.DoArray(&data.ItemRecords);
            DoWords(data.ItemWords, count);
        }
    }

    void DoMesh(SPlugOpModelMesh& mesh)
    {
        DoFields(m_Archive, u32(), mesh.TriangleCount, mesh.AttributeFlags, mesh.TriangleFlags);
        if (mesh.Has(mesh.kPositions)) m_Archive.DoArray(&mesh.Positions);
        if (mesh.Has(mesh.kNormals)) DoNormals(mesh.Normals);
        if (mesh.Has(mesh.kColors)) m_Archive.DoArray(&mesh.Colors);
        if (mesh.Has(mesh.kUvs0)) DoUvs(mesh.Uvs0);
        if (mesh.Has(mesh.kUvs1)) DoUvs(mesh.Uvs1);
        // In the order of EAttribute, since the loop below uses one index for both. The corners
        // follow the attributes because these sizes must be known first.
        const size_t ranges[] = { mesh.Positions.size(), mesh.Normals.size(), mesh.Colors.size(), mesh.Uvs0.size(),
                                  mesh.Uvs1.size() };
        // The product is taken in 64 bits, as three times a large TriangleCount from a file can
        // exceed 32.
        for (u32 i = 0; i < mesh.kAttributeCount; ++i)
            if (mesh.Has(i)) DoIndices(mesh.CornerIndices[i], u64(3) * mesh.TriangleCount, ranges[i]);
        if (mesh.HasTriangleValues()) DoIndices(mesh.TriangleValues, mesh.TriangleCount, kAnyValue);
    }

    // Reads or writes a list whose elements are of type `Stored` in files. `encode` and `decode` convert them.
    template <class Stored, class T> void DoCoded(std::vector<T>& list, auto encode, auto decode)
    {
        std::vector<Stored> stored;
        for (const T& value : list) stored.push_back(Stored(encode(value)));
        m_Archive.DoArray(&stored);
        if (m_Archive.IsWriting) return;
        for (const Stored value : stored) list.push_back(decode(value));
    }

    void DoNormals(std::vector<GmVec3>& normals)
    {
        if (!(Mode & kPackedNormals)) return m_Archive.DoArray(&normals);
        // The negated test also catches values that are not numbers. When reading, the list is
        // still empty here, so the mode from the file stays as it is.
        for (const auto& [x, y, z] : normals)
            if (!(std::fabs(x) <= 1 && std::fabs(y) <= 1 && std::fabs(z) <= 1)) Mode &= ~kPackedNormals;
        DoCoded<u32>(normals, EncodeNormal10, DecodeNormal10);
    }

    void DoUvs(std::vector<GmVec2>& uvs)
    {
        if (!(Mode & kQuantizedUvs)) return m_Archive.DoArray(&uvs);
        SQuantizer u, v;
        for (const GmVec2& uv : uvs) {
            u.Include(uv.x);
            v.Include(uv.y);
            // The sum is not finite if a coordinate is infinite or not a number, or if the width
            // of a range overflows. Such lists are stored as plain floats.
            if (!std::isfinite(uv.x + uv.y + (u.High - u.Low) + (v.High - v.Low))) Mode &= ~kQuantizedUvs;
        }
        // When reading, this fills in the ranges that `decode` uses, so it must come before
        // DoCoded.
        DoFields(m_Archive, u.Low, v.Low, u.High, v.High);
        const auto encode = [&](GmVec2 uv) { return u.Encode(uv.x) | v.Encode(uv.y) << 16; };
        const auto decode = [&](u32 word) { return GmVec2{ u.Decode(word & 0xFFFF), v.Decode(word >> 16) }; };
        DoCoded<u32>(uvs, encode, decode);
    }

    void DoWords(std::vector<u32>& words, u64 count) // the caller gives `count`, because the file does not hold it here
    {
        if (m_Archive.IsWriting)
            CheckLength(words, count);
        else if (count > kMaxBlockSize)
            Refuse("A list is too long for a file");
        else {
            // The check comes before the resize, so that a count too large for the archive gets no
            // memory.
            m_Archive.CheckBytesLeft(count * sizeof(u32));
            words.resize(count);
        }
        m_Archive.DoData(words.data(), u32(words.size() * sizeof(u32)));
    }

    // With differences, 3, 4, 4, 10 is stored as 3, 1, 0, 6. A step down wraps around: 2, 0, 1
    // becomes 2, 0xFFFE, 1 in 16 bits, and adding with the same wrap restores it.
    template <class Stored> void DoIndicesAs(std::vector<u32>& indices)
    {
        const bool isDelta = Mode & kDeltaIndices;
        Stored last = 0;
        const auto encode = [&](u32 index) { return isDelta ? index - std::exchange(last, Stored(index)) : index; };
        const auto decode = [&](Stored stored) { return last = Stored(isDelta ? last + stored : stored); };
        DoCoded<Stored>(indices, encode, decode);
    }

    void DoIndices(std::vector<u32>& indices, u64 count, size_t range)
    {
        // The range decides alone when reading, so writer and reader must pass the same one. An
        // index may lie outside its range, and one of 0x10000 or more turns the short form off for
        // the whole block.
        if (Mode & kShortIndices && range < kShortRange) {
            if (std::ranges::any_of(indices, [](u32 index) { return index >= kShortRange; })) Mode &= ~kShortIndices;
            DoIndicesAs<u16>(indices);
        } else if (Mode & kDeltaIndices)
            DoIndicesAs<u32>(indices);
        else
            DoWords(indices, count);
        // Packed lists carry a length of their own, which must agree with `count`.
        CheckLength(indices, count);
    }

    // The count stands before the list even if the packed form repeats it. It is returned because
    // a second list of the same length may follow.
    u32 DoCountedIndices(std::vector<u32>& indices, size_t range)
    {
        u32 count = u32(indices.size());
        m_Archive.DoNat32(&count);
        DoIndices(indices, count, range);
        return count;
    }

    CClassicArchive& m_Archive;
};

void DoBlock(SPlugOpModelData& data, CClassicArchive& archive)
{
    u32 mode = kAllModes;
    if (archive.IsWriting) { // a trial run finds out which packed forms can hold all values
        CClassicBufferMemory scratch;
        CClassicArchive trial(scratch, CClassicArchive::Writes);
        COpModelArchiver archiver(trial, mode);
        archiver.DoData(data);
        // The failure is passed on to the real archive, into which this block has written nothing
        // yet.
        archive.HasWriteFailed |= trial.HasWriteFailed;
        if (trial.HasWriteFailed) return;
        mode = archiver.Mode;
    } else
        data = {};
    DoFields(archive, u32(), mode);
    COpModelArchiver(archive, mode).DoData(data);
}

} // namespace

// clang-format off
MW_CLASS_TABLE(CPlugOpModel) = {
    .ClassId = 0x090B9000,
    .Factory = MwNew<CPlugOpModel>,
    .Chunks = {
        {0x000, kSaved, [](Self& model, CClassicArchive& archive) { DoBlock(model.Data, archive); }},
    },
};
// clang-format on
