/*
 * Builds a material from lines of the form key=value, and texture files for the images they name.
 * A line has to lead to a material first: either an existing one, which is returned as it is, or a
 * model, from which a new one is made. The lines after the model then set textures, colours and
 * numbers of the new material, as far as its base or its custom part knows the key. Paths are
 * looked up from the data folder of the engine.
 */
#include "importer/readers/material_text.h"

#include "core/text/format.h"
#include "importer/warnings.h"
#include "plug/geometry/visuals/vertex_format.h"
#include "plug/shading/bitmap_apply.h"
#include "plug/shading/material.h"
#include "plug/shading/material_custom.h"
#include "plug/shading/shader.h"
#include "system/archive_nod.h"
#include "system/engine.h"
#include "system/file_operations.h"
#include "system/paths.h"

#include <algorithm>

namespace {

CSystemFids& DataFolder() { return *CSystemEngine::s_Instance->GetDataFolder(); }

CMwNodRef<CPlugMaterial> LoadMaterial(std::string_view path)
{
    CSystemFid* const file = DataFolder().GetFidByPath(Widen(path));
    return file ? LoadNodRefFromFid<CPlugMaterial>(*file) : nullptr;
}

// Makes a new material that looks like `model`. The base of the new material is `model` or, because a base must not
// have a base itself, the base of `model`. In the second case, the new material also copies what `model` changes about
// this base.
CMwNodRef<CPlugMaterial> MakeMaterialLike(CPlugMaterial& model)
{
    const CMwNodRef<CPlugMaterial> material = new CPlugMaterial;
    // A copy, because SetValue changes the custom part, and `model` must keep its own.
    if (model.GetCustom()) material->SetCustom(CloneNodViaArchive(*model.GetCustom()).Get());
    material->SetBaseMaterial(model.GetBaseMaterial() ? model.GetBaseMaterial() : &model);
    material->Flags = model.Flags;
    return material;
}

// Returns the first match, ignoring case, or null. The pointer leads into the list, so it is valid
// only until the list grows.
template <class List> auto FindNamed(List& list, std::string_view name)
{
    const auto found = std::ranges::find_if(list, [&](auto& each) { return EqualsNoCase(each.Name.GetText(), name); });
    return found == list.end() ? nullptr : &*found;
}

// Returns the place for the texture of a sampler, and adds it if `material` has none yet. Returns nothing if the
// shaders of the material's base have no sampler of that name.
std::optional<u32> FindBitmapSlot(CPlugMaterial& material, std::string_view name)
{
    auto& slots = material.GetCustom()->Bitmaps;
    if (const auto* slot = FindNamed(slots, name)) return u32(slot - slots.data());
    for (const CPlugShader* shader : material.GetBaseMaterial()->GetAllShaders())
        if (const CPlugBitmapApply* sampler = shader->FindSampler(name)) {
            slots.push_back({ sampler->Name, {} });
            return u32(slots.size() - 1);
        }
    return {};
}

// Copies an image into the TextureCopyFolder, if there is one. Returns the path to use from then on.
CFastStringInt CopyImage(const CFastStringInt& name, const SImportedMaterialFolders& folders)
{
    const CFastStringInt path = folders.MaterialFolder + name, copyPath = folders.TextureCopyFolder + name;
    if (folders.TextureCopyFolder.empty()) return path;
    // A path that begins with "..\" leads out of the data folder. Nothing is copied then, but the
    // path is still returned, so the export looks for the image there.
    const bool leadsOut = PathSanitize(copyPath, kPathSeparators | kPathClimbs).starts_with(u"..\\");
    const CSystemFid* const image = DataFolder().GetFidByPath(path);
    CSystemFid* const copy = image && !leadsOut ? DataFolder().GetOrCreateFidByPath(copyPath) : nullptr;
    // Both folders can be the same, and a file must not be copied onto itself.
    if (copy && copy != image) CopyFileEnsuringFolder(image->GetFullFileName(), copy->GetFullFileName(), false);
    return copyPath;
}

// Tries the key as a sampler, then as a colour, then as a number, and ignores it if none fits. The
// key of a sampler is not tried as anything else, even if its texture cannot be exported. A colour
// may be written as 255 or 0xFF, because strtoul with base 0 goes by the prefix.
void SetValue(CPlugMaterial& material, const CFastString& key, const CFastString& value,
              const SImportedMaterialFolders& folders, const SImportedTextureParams& params)
{
    CPlugMaterialCustom& custom = *material.GetCustom();
    if (const std::optional<u32> slot = FindBitmapSlot(material, key)) {
        if (CSystemFid* texture = ExportImportedTexture(CopyImage(Widen(value), folders), params))
            custom.SetBitmap(*slot, *texture, false);
    } else if (auto* color = FindNamed(custom.GpuFxColors, key))
        color->Set.Values[0] = UnpackColor(u32(std::strtoul(value.c_str(), nullptr, 0)));
    else if (auto* real = FindNamed(custom.GpuFxReals, key)) {
        // One number fills all four components. Text that is no number leaves the value as it was.
        if (float x; ParseReal(value, &x)) real->Set.Values[0] = { x, x, x, x };
    }
}

// For example, "Car\Image\Body.dds" gives "Car\Body.Texture.Kvz", and so does "Car\Body.dds".
CFastStringInt GetTexturePath(const CSystemFid& image)
{
    CFastStringInt path;
    image.GetRelativePath(DataFolder(), &path);
    CFastStringInt folder = PathGetFolder(path), name = image.FileName;
    // The backslash in front lets a folder "Image\" at the top match, too.
    if (StringIntEndsWithNoCase(u'\\' + folder, "\\Image\\")) PathRemoveLastFolder(folder);
    PathRemoveLastExtension(name);
    return folder + name + u".Texture.Kvz";
}

void SetTexAddressUVW(CPlugBitmap& bitmap, EPlugTexAddress address)
{
    bitmap.TexAddressU = bitmap.TexAddressV = bitmap.TexAddressW = address;
}

// Sets all three directions to `wanted` and saves the texture if one of them differs. A texture
// that cannot be loaded is left alone.
void CheckTexAddress(CSystemFid& texture, std::u16string_view path, EPlugTexAddress wanted)
{
    const CMwNodRef<CPlugBitmap> bitmap = LoadNodRefFromFid<CPlugBitmap>(texture);
    if (!bitmap || (bitmap->TexAddressU == wanted && bitmap->TexAddressV == wanted && bitmap->TexAddressW == wanted))
        return;
    const auto nameOf = [](EPlugTexAddress address) {
        return address == EPlugTexAddress::Wrap ? "Wrap" : address == EPlugTexAddress::Clamp ? "Clamp" : "";
    };
    // Tested before the change, so that the loaded texture still matches its file if that cannot
    // be written.
    if (GetReadOnlyAttribute(texture.GetFullFileName()))
        return Warn(Format("Texture \"%s\" has bad TexAddress (%s!= %s), and texture is read-only.",
                           ToUtf8(path).c_str(), nameOf(bitmap->TexAddressU), nameOf(wanted)));
    SetTexAddressUVW(*bitmap, wanted);
    (void)CSystemArchiveNod::SaveNodToFid(texture, *bitmap, kSaveWithoutEditorData, true);
}

} // namespace

CMwNodRef<CPlugMaterial> ReadMaterialTextFile(std::u16string_view fileName, const SImportedMaterialFolders& folders,
                                              const SImportedTextureParams& params)
{
    const CSystemFid* const file = DataFolder().GetFidByPath(folders.MaterialFolder + CFastStringInt(fileName));
    const std::unique_ptr<CClassicBuffer> buffer = file ? file->OpenForReading() : nullptr;
    if (!buffer) return {};
    const std::vector<u8> bytes = buffer->ReadRest();
    // The text ends at the first zero byte, or with the file if there is none.
    return ParseMaterialText(CFastString(bytes.begin(), std::ranges::find(bytes, 0)), folders, params);
}

CMwNodRef<CPlugMaterial> ParseMaterialText(std::string_view text, const SImportedMaterialFolders& folders,
                                           const SImportedTextureParams& params)
{
    CMwNodRef<CPlugMaterial> material;
    for (const CFastString& line : Split(text, "\r\n", true)) {
        const std::vector<CFastString> parts = Split(line, "=", false);
        // Skips lines without "=" or without a value. Of "a=b=c", only "b" is used as the value.
        if (parts.size() < 2 || parts[1].empty()) continue;
        const CFastString &key = parts[0], &value = parts[1];
        // Once there is a material, each line is a setting, even one with the key Name or Model.
        // Settings that stand before the model have no effect, so the order of the lines matters.
        if (material)
            SetValue(*material, key, value, folders, params);
        else if (EqualsNoCase(key, "Name")) {
            // If this material cannot be loaded, the search goes on, so a later Model line can
            // serve instead.
            if (const auto existing = LoadMaterial(value)) return existing;
        } else if (EqualsNoCase(key, "Model")) {
            if (const auto model = LoadMaterial(value)) material = MakeMaterialLike(*model);
        }
    }
    if (!material) Warn("no material to export");
    return material;
}

CSystemFid* ExportImportedTexture(const CFastStringInt& imagePath, const SImportedTextureParams& params)
{
    const auto fail = [&](const char* why) -> CSystemFid* {
        Warn(why + ToUtf8(imagePath));
        return nullptr;
    };
    CSystemFid* const imageFile = DataFolder().GetFidByPath(imagePath);
    if (!imageFile || !imageFile->Exists()) return fail("file not found : ");
    const CFastStringInt path = GetTexturePath(*imageFile);
    CSystemFid* const texture = DataFolder().GetOrCreateFidByPath(path);
    // An existing texture is not made again, even if its image has changed since.
    if (!texture->Exists()) {
        const CMwNodRef<CMwNod> nod = CSystemArchiveNod::LoadNodFromFid(*imageFile);
        if (!nod) return fail("unable to load : ");
        auto* const image = NodAs<CPlugFileImg>(nod.Get());
        if (!image) return fail("not a image : ");
        const CMwNodRef<CPlugBitmap> bitmap = new CPlugBitmap;
        bitmap->SetImage(image);
        SetTexAddressUVW(*bitmap, params.TexAddress);
        if (!CSystemArchiveNod::SaveNodToFid(*texture, *bitmap)) return nullptr;
    }
    // insert tells whether the path is new, so an image is checked only once for a given set.
    // Without a set, it is checked at each call.
    if (params.IsCheckTexAddress &&
        (!params.ImagesWithCheckedTexAddress || params.ImagesWithCheckedTexAddress->insert(imagePath).second))
        CheckTexAddress(*texture, path, params.TexAddress);
    return texture;
}
