/*
 * Animates the texture coordinates or the picture of one layer of a shader. Apply shapes its input
 * into u, and the signal type then decides whether u becomes a transform of six values, a row of a
 * larger matrix, or a request for a sub-picture. The parameters share the words of m_Words, whose
 * meaning depends on the signal type, so the type has to be set before them. The layer is looked
 * up by name in NewCache, and Apply and Restore use the cached index while it still fits.
 */
#include "function/shader_layer_uv.h"

#include "core/archive.h"
#include "core/bits.h"
#include "core/gm/gm_real.h"
#include "core/members/member_tags.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/shader.h"

#include <algorithm>

// clang-format off
#define WORDS(name, type, word) ROW(name, ParamKind<type>, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(static_cast<Self&>(nod).Get<type>(word)); }, ParamKind<type>}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        static_cast<Self&>(nod).Set(word, *static_cast<const type*>(value)); }, ParamKind<type>})
// Shows a single bit of a word as a member of its own.
#define WORD_FLAG(name, word, bit) ROW(name, EMwParam::Bool, \
    .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(static_cast<Self&>(nod).GetBit(word, bit)); }, EMwParam::Bool}, \
    .Set = {[](CMwNod& nod, const void* value) { \
        static_cast<Self&>(nod).SetBit(word, bit, *static_cast<const bool*>(value)); }, EMwParam::Bool})
#define REALS(count) [](Self& func, CClassicArchive& archive) { func.ArchiveReals(archive, count); }
// Ties a chunk to one signal type, because the same words mean something else under another type.
#define WHEN(type) [](Self& func) { return func.Flags.SignalType == type; }

// Several members are views of the same words: Offset and Scale both use words 4 and 5, while
// Amplitude, the two angles and NbSubTexturePerColumn meet in words 2 and 3. Setting one changes
// the others.
MW_CLASS_TABLE(CFuncShaderLayerUV) = {
    .ClassId = 0x05015000,
    .Factory = MwNew<CFuncShaderLayerUV>,
    .Members = {
        FIELD(LayerName),
        ROW(LayerEnum, EMwParam::Enum, .Tags = kNotInTextFiles, // text files hold LayerName instead
            .Get = {[](CMwNod& nod, SMwParamValue& out) { out.Store(static_cast<Self&>(nod).GetLayerEnum()); }, EMwParam::Enum},
            .Set = {[](CMwNod& nod, const void* value) {
                static_cast<Self&>(nod).SetLayerEnum(*static_cast<const u32*>(value)); }, EMwParam::Enum}),
        VALUE(ESignalType, SignalType, GET(GetSignalType), SET(SetSignalType)),
        WORDS(Base, GmVec2, 0),
        WORDS(Amplitude, GmVec2, 2),
        WORDS(Offset, GmVec2, 4),
        WORDS(Scale, GmVec2, 4),
        FIELD(Angle, .Min = 0, .Max = 360),
        VALUE(float, AngleStart, .Min = 0, .Max = 360, GET(GetAngleStart), SET(SetAngleStart)),
        VALUE(float, AngleEnd, .Min = 0, .Max = 360, GET(GetAngleEnd), SET(SetAngleEnd)),
        VALUE(u32, NbSubTexture, GET(GetNbSubTexture), SET(SetNbSubTexture)),
        VALUE(u32, NbSubTexturePerLine, GET(GetNbSubTexturePerLine), SET(SetNbSubTexturePerLine)),
        WORDS(NbSubTexturePerColumn, u32, 2),
        WORD_FLAG(TopToBottom, 5, 0),
        WORD_FLAG(WriteX, 0, 0),
        WORD_FLAG(WriteY, 0, 1),
        WORD_FLAG(WriteZ, 0, 2),
        WORD_FLAG(WriteW, 0, 3),
        BITS(EnablePingPong, Flags),
        BITS(EnableSmooth, Flags),
        WORD_FLAG(EnableMipMapping, 4, 0),
        WORD_FLAG(EnableBlending, 4, 1),
        WORD_FLAG(EnableSmoothBlend, 4, 2),
        VALUE(CPlugBitmap*, BitmapCopy, GET(GetBitmapCopy), SET(SetBitmapCopy)),
    },
    .Chunks = {
        {0x000, kReadOnly},
        {0x001, kReadOnly},
        {0x002, kReadOnly, [](Self& func, CClassicArchive& archive) {
            ESignalType type{};
            // Old chunks name the layer by its number. It waits in LayerIndex until OnShaderLoaded
            // can turn it into a name.
            archive.DoInteger(&func.LayerIndex);
            archive.DoReal(&func.Period);
            archive.DoUncheckedEnum(&type);
            func.SetSignalType(type);
        }},
        {0x003, kReadOnly, [](Self& func, CClassicArchive& archive) {
            func.ReadOldHead(archive);
            archive.DoReal(&func.Period);
        }},
        {0x004, kReadOnly, [](Self& func, CClassicArchive& archive) { func.ReadOldHead(archive); }},
        {0x005, kSaved, [](Self& func, CClassicArchive& archive) {
            archive.DoString(&func.LayerName);
            // The flags are read into a copy, so that SetSignalType still sees the old type and
            // resets the parameters if the type changes. Read straight into Flags, the new type
            // would look as if it were set already. When writing, the type is the same and nothing
            // is reset.
            SFlags flags = func.Flags;
            DoBits(archive, &flags);
            func.SetSignalType(flags.SignalType);
            func.Flags = flags;
            // The name just read replaces a layer number from an old chunk, and OnShaderLoaded
            // must not overwrite it.
            if (!archive.IsWriting) func.LayerIndex = -1;
        }},
        {0x006, kReadOnly},
        {0x007, kReadOnly},
        {0x008, kReadOnly},
        {0x009, kSaved, REALS(4), WHEN(TransLinear)},
        {0x00A, kSaved, REALS(6), WHEN(TransCircular)},
        {0x00B, kReadOnly, REALS(2)},
        {0x00C, kReadOnly, [](Self& func, CClassicArchive& archive) {
            func.ReadOldGrid(archive);
            func.ReadPingPong(archive);
        }},
        {0x00D, kSaved, REALS(6), WHEN(TransLinearScale)},
        {0x00E, kReadOnly, [](Self& func, CClassicArchive& archive) {
            func.ArchiveSubTextureCounts(archive);
            func.ReadPingPong(archive);
            // Bit 1 of word 4 is EnableBlending. This chunk holds neither EnableMipMapping nor
            // EnableSmoothBlend.
            func.ArchiveBit(archive, 4, 1);
            func.ArchiveCopySource(archive);
        }},
        {0x00F, kReadOnly, [](Self& func, CClassicArchive& archive) {
            func.ArchiveSubTextureCounts(archive);
            func.ReadPingPong(archive);
            func.ArchiveBit(archive, 4, 1);
            func.ArchiveBit(archive, 4, 2);
            func.ArchiveCopySource(archive);
        }},
        {0x010, kReadOnly, [](Self& func, CClassicArchive& archive) {
            func.ArchiveSubTextureCounts(archive);
            func.ReadPingPong(archive);
            for (u32 bit = 0; bit < 3; ++bit) func.ArchiveBit(archive, 4, bit);
            func.ArchiveCopySource(archive);
        }},
        {0x011, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveSubTextureCounts(archive);
            // The bits are EnableMipMapping, EnableBlending and EnableSmoothBlend, in this order.
            for (u32 bit = 0; bit < 3; ++bit) func.ArchiveBit(archive, 4, bit);
            func.ArchiveCopySource(archive);
        }, WHEN(CopySubTexture)},
        {0x012, kReadOnly, [](Self& func, CClassicArchive& archive) { func.ReadOldGrid(archive); }},
        {0x013, kSaved, REALS(6), WHEN(Scale)},
        {0x014, kSaved, REALS(4), WHEN(Rotate)},
        {0x015, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveSubTextureCounts(archive);
            archive.DoNat32(&func.m_Words[2]);
            func.ArchiveBit(archive, 5, 0);
        }, WHEN(TransSubTexture)},
        {0x016, kSaved, [](Self& func, CClassicArchive& archive) { archive.DoNat32(&func.m_Words[0]); }, WHEN(ToComponents)},
        {0x017, kSaved, [](Self& func, CClassicArchive& archive) {
            func.ArchiveReals(archive, 6);
            // Six words are taken by base, amplitude and scale, so the angle has a field of its
            // own.
            archive.DoReal(&func.Angle);
        }, WHEN(TransLinearScaleRotate)},
    },
};
// clang-format on

namespace {

// What NewCache remembers about a shader. The name is kept beside the index so that
// GetLayerIfCached notices when LayerName has changed since.
struct SLayerState : CFuncState {
    SLayerState(u32 layer, const CFastString& name) : Layer(layer), Name(name) {}
    u32 Layer;
    CFastString Name; // the function's LayerName when the layer was looked for
};

} // namespace

void CFuncShaderLayerUV::ArchiveReals(CClassicArchive& archive, u32 count)
{
    for (u32 word = 0; word < count; ++word) {
        // Serves both directions: the current value is handed to the archive, which writes it or
        // replaces it, and is then stored again. The words hold the bits of the floats.
        float value = Get<float>(word);
        archive.DoReal(&value);
        Set(word, value);
    }
}

void CFuncShaderLayerUV::ArchiveBit(CClassicArchive& archive, u32 word, u32 bit)
{
    bool value = GetBit(word, bit);
    archive.DoBool(&value);
    SetBit(word, bit, value);
}

void CFuncShaderLayerUV::ArchiveSubTextureCounts(CClassicArchive& archive)
{
    for (u32 word = 0; word < 2; ++word) {
        archive.DoNat32(&m_Words[word]);
        // Both counts are used as divisors, so a 0 from a file becomes 1.
        m_Words[word] = std::max(m_Words[word], 1u);
    }
}

void CFuncShaderLayerUV::ArchiveCopySource(CClassicArchive& archive)
{
    CMwNodRef<CPlugBitmap> bitmap = m_CopySource;
    archive.DoNodRef(&bitmap);
    // SetBitmapCopy drops the bitmap unless the type is CopySubTexture, so the type has to be read
    // before this.
    SetBitmapCopy(bitmap.Get());
}

void CFuncShaderLayerUV::ReadPingPong(CClassicArchive& archive)
{
    bool enable = false;
    archive.DoBool(&enable);
    Flags.EnablePingPong = enable;
}

// Old files hold neither NbSubTexturePerColumn nor TopToBottom. Their sub-textures are ordered from the bottom up.
void CFuncShaderLayerUV::ReadOldGrid(CClassicArchive& archive)
{
    ArchiveSubTextureCounts(archive);
    // With 0 here, GetSubTextureTransform takes the number of lines from GetLineCount.
    m_Words[2] = 0;
    SetBit(5, 0, false);
}

void CFuncShaderLayerUV::ReadOldHead(CClassicArchive& archive)
{
    u32 word = 0;
    archive.DoNat32(&word);
    // The lowest byte is the signal type and the next one the layer: 0x0203 means type 3 and layer
    // 2.
    SetSignalType(ESignalType(word & 0xFF));
    LayerIndex = s32(word >> 8 & 0xFF);
}

void CFuncShaderLayerUV::SetSignalType(ESignalType type)
{
    // Setting the same type again must not lose the parameters or the source bitmap.
    if (type == Flags.SignalType) return;
    Flags.SignalType = type;
    m_CopySource = nullptr;
    ResetSignalValues();
}

void CFuncShaderLayerUV::ResetSignalValues()
{
    const auto setReals = [this](std::array<float, 6> values) { Set(0, values); };
    switch (Flags.SignalType) {
    case TransLinear:
    case TransCircular:
        // The pairs are base, amplitude and offset: one full step along both axes, or a circle of
        // radius 1, for u from 0 to 1.
        return setReals({ 0, 0, 1, 1, 0, 0 });
    case Rotate:
        // A full turn around the middle of the texture, as words 2 and 3 hold the start and end
        // angles in degrees.
        return setReals({ 0.5f, 0.5f, 0, 360, 0, 0 });
    case TransSubTexture:
    case CopySubTexture:
        m_Words = { 1, 1 };
        return;
    case TransLinearScaleRotate:
        Angle = 0;
        [[fallthrough]];
    case TransLinearScale:
        return setReals({ 0, 0, 1, 1, 1, 1 });
    case Scale:
        return setReals({ 1, 1, 0.5f, 0.5f, 0, 0 });
    case ToComponents:
        // Sets bit 0, which is WriteX, so u goes to the first component.
        m_Words = { 1 };
        return;
    default:
        return;
    }
}

// With the type Rotate, SetAngleStart and SetAngleEnd keep the end angle from being less than the start angle. Several
// other types have "Amplitude" in the same two words of `m_Words`. Text files set the angles for these types, too, and
// this must not change the amplitude.
void CFuncShaderLayerUV::SetAngleStart(float degrees)
{
    Set(2, degrees);
    // With angles of 0 and 90, a start of 120 moves the end to 120 as well.
    if (Flags.SignalType == Rotate) Set(3, std::max(GetAngleEnd(), degrees));
}

void CFuncShaderLayerUV::SetAngleEnd(float degrees)
{
    Set(3, degrees);
    if (Flags.SignalType == Rotate) Set(2, std::min(GetAngleStart(), degrees));
}

void CFuncShaderLayerUV::SetNbSubTexture(u32 count) { m_Words[0] = std::max(count, 1u); }
void CFuncShaderLayerUV::SetNbSubTexturePerLine(u32 count) { m_Words[1] = std::max(count, 1u); }

CPlugBitmap* CFuncShaderLayerUV::GetBitmapCopy() const { return m_CopySource.Get(); }

void CFuncShaderLayerUV::SetBitmapCopy(CPlugBitmap* copySource)
{
    if (Flags.SignalType == CopySubTexture) m_CopySource = copySource;
}

void CFuncShaderLayerUV::OnShaderLoaded(CPlugShader& shader)
{
    m_OwnerShader = &shader;
    // The exchange leaves -1 behind, so the number is used once. A later call keeps the name, even
    // if it was edited in between.
    if (LayerIndex >= 0) SetLayerEnum(u32(std::exchange(LayerIndex, -1)));
}

u32 CFuncShaderLayerUV::GetLayerEnum() const
{
    // Without layers FindLayerIndex would return a number out of range, so 0 is returned instead.
    return m_OwnerShader && !m_OwnerShader->BitmapApply.empty() ? FindLayerIndex(*m_OwnerShader) : 0;
}

void CFuncShaderLayerUV::SetLayerEnum(u32 layer)
{
    // A number beyond the layers is ignored, and LayerName stays as it was.
    if (m_OwnerShader && layer < m_OwnerShader->BitmapApply.size())
        LayerName = m_OwnerShader->BitmapApply[layer]->Name.GetText(true);
}

// Returns the position of the layer called LayerName, or that of the last layer if no layer has
// this name. For a shader without layers the result wraps to the largest u32, which
// GetLayerIfCached rejects by its check of the range.
u32 CFuncShaderLayerUV::FindLayerIndex(const CPlugShader& shader) const
{
    const auto& layers = shader.BitmapApply;
    const CPlugBitmapApply* named = shader.FindSampler(LayerName);
    for (u32 i = 0; named && i < layers.size(); ++i)
        if (layers[i].Get() == named) return i;
    return u32(layers.size()) - 1;
}

CFuncStateRef CFuncShaderLayerUV::NewCache(CPlugShader& shader) const
{
    return std::make_unique<SLayerState>(FindLayerIndex(shader), LayerName);
}

CPlugBitmapApply* CFuncShaderLayerUV::GetLayerIfCached(const CPlugShader& shader, CFuncStateRef& cache) const
{
    // The cast gives null if there is no cache yet or if it holds a state of another type.
    const SLayerState* state = dynamic_cast<SLayerState*>(cache.get());
    if (state && state->Name == LayerName && state->Layer < shader.BitmapApply.size())
        return shader.BitmapApply[state->Layer].Get();
    cache = nullptr; // the next call looks for the layer again
    return nullptr;
}

void CFuncShaderLayerUV::Restore(CPlugShader& shader, CFuncStateRef& cache)
{
    CFuncShader::Restore(shader, cache);
    // An empty transform is the state without animation, so this undoes what Apply wrote,
    // whichever signal type wrote it.
    if (CPlugBitmapApply* layer = GetLayerIfCached(shader, cache)) layer->TexCoordTransform.clear();
}

void CFuncShaderLayerUV::Apply(float x, CPlugShader& shader, CFuncStateRef& cache)
{
    CPlugBitmapApply* layer = GetLayerIfCached(shader, cache);
    // If the cache no longer fits, this call changes nothing.
    if (!layer) return;
    // Ping-pong runs from 1 down to 0 and back: x = 0.25 gives 0.5, and x = 0.5 gives 0.
    float u = Flags.EnablePingPong ? std::fabs(x - 0.5f) * 2 : x;
    // Slows the movement at both ends: 0.25 becomes about 0.15, while 0, 0.5 and 1 stay.
    if (Flags.EnableSmooth) u = 0.5f - std::cos(u * kPi) * 0.5f;

    CFastBuffer<float>& transform = layer->TexCoordTransform;
    switch (Flags.SignalType) {
    case CopySubTexture:
        if (layer->Bitmap) RequestSubTexture(u, *layer->Bitmap);
        return;
    case Reset:
        transform.clear();
        return;
    case ToComponents:
        // This needs a matrix of 4 by 4 that is there already, and does nothing for any other
        // size. A chosen row becomes 0, 0, 0, u, so its result no longer depends on the incoming
        // x, y and z.
        for (u32 row = 0; row < 4 && transform.size() == 16; ++row)
            if (GetBit(0, row)) std::ranges::copy(std::array{ 0.f, 0.f, 0.f, u }, &transform[row * 4]);
        return;
    case TransSubTexture2: // sets the identity, unless there is a transform of six values already
        if (transform.size() != 6) transform = { 1, 0, 0, 1, 0, 0 };
        return;
    default: {
        const std::array<float, 6> values = GetTransform(u);
        transform.assign(values.begin(), values.end());
    }
    }
}

// Returns a matrix of 2 by 2, row by row, followed by the shift along x and y. The three pairs of
// words are read up front, and what they mean differs by case: `last` is a phase, a scale or a
// point, and `amplitude` may hold two angles.
std::array<float, 6> CFuncShaderLayerUV::GetTransform(float u) const
{
    const GmVec2 base = Get<GmVec2>(0), amplitude = Get<GmVec2>(2), last = Get<GmVec2>(4);
    const GmVec2 moved = base + amplitude * u;
    const auto toRadians = [](float degrees) { return degrees * kPi / 180; };
    switch (Flags.SignalType) {
    case TransCircular:
        return { 1,
                 0,
                 0,
                 1,
                 std::cos((u + last.x) * 2 * kPi) * amplitude.x + base.x,
                 std::sin((u + last.y) * 2 * kPi) * amplitude.y + base.y };
    case Rotate: {
        // With angles of 90 and 180, u = 0.5 gives 135 degrees.
        const float angle = toRadians(amplitude.x + u * (amplitude.y - amplitude.x));
        const float c = std::cos(angle), s = std::sin(angle);
        // The shift keeps the point `base` in place, so the texture turns around it and not around
        // the corner.
        return { c, -s, s, c, base.x - (c * base.x - s * base.y), base.y - (s * base.x + c * base.y) };
    }
    case TransSubTexture:
        return GetSubTextureTransform(u);
    case TransLinearScale:
        return { last.x, 0, 0, last.y, moved.x, moved.y };
    case Scale:
        // The shift sends the point `last` to 0 at whatever scale, so that point stays put while
        // the rest grows or shrinks around it.
        return { moved.x, 0, 0, moved.y, -last.x * moved.x, -last.y * moved.y };
    case TransLinearScaleRotate: {
        const float c = std::cos(toRadians(Angle)), s = std::sin(toRadians(Angle));
        // Turns first, then scales, then shifts, so the scale acts along the axes of the result.
        // The signs of s are opposite to those in Rotate.
        return { c * last.x, s * last.x, -s * last.y, c * last.y, moved.x, moved.y };
    }
    default:
        return { 1, 0, 0, 1, moved.x, moved.y };
    }
}

u32 CFuncShaderLayerUV::GetSubTexture(float u) const
{
    const u32 last = GetNbSubTexture() - 1;
    // Taking off 0.5 before rounding acts as rounding down, and the factor keeps u = 1 in the last
    // picture. With 4 pictures, u = 0.3 gives 0.7, which rounds to 1, and u = 1 gives just under
    // 3.5, which rounds to 3.
    const float at = std::nearbyint(u * float(GetNbSubTexture()) * 0.99999f - 0.5f);
    // The value is clamped while it is still a float, because a negative one must not be converted
    // to u32. The min is needed for very large counts, where float(last) can round up.
    return std::min(u32(ClampReal(at, 0, float(last))), last);
}

std::array<float, 6> CFuncShaderLayerUV::GetSubTextureTransform(float u) const
{
    // A number of lines that was set takes precedence over the one worked out from the counts.
    const u32 perLine = GetNbSubTexturePerLine(), perColumn = m_Words[2],
              lines = perColumn ? perColumn : GetLineCount();
    const float width = 1 / float(perLine), height = 1 / float(lines);
    const u32 cell = GetSubTexture(u), line = cell / perLine;
    return { width,
             0,
             0,
             height,
             width * float(cell % perLine),
             GetBit(5, 0) ? 1 - height * float(line + 1) : height * float(line) };
}
