#include "importer/readers/read_model.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/notes.h"
#include "importer/readers/reader_3ds.h"
#include "importer/readers/reader_collada.h"
#include "importer/readers/reader_fbx.h"
#include "platform/files.h"
#include "system/paths.h"

struct SModelFile {
    CFastString Bytes;
    CFastStringInt Path; // for messages
    bool WithMaterials;
};
using CModelReader = CMwNodRef<CPlugModelTree> (*)(const SModelFile& file, CFastStringInt* error);

constexpr struct {
    std::string_view Extension;
    CModelReader Read;
} kReaders[] = {
    { ".3ds",
      [](const SModelFile& file, CFastStringInt* error) {
          const std::string_view bytes = file.Bytes;
          *error = u"It is damaged, too large or not a .3ds file."; // if nothing comes of it
          return Read3dsModel({ reinterpret_cast<const u8*>(bytes.data()), bytes.size() }, file.WithMaterials);
      } },
    { ".DAE", [](const SModelFile& file, CFastStringInt* error) { return ReadColladaModel(file.Bytes, error); } },
    { ".fbx",
      [](const SModelFile& file, CFastStringInt* error) { return ReadFbxModel(file.Bytes, file.Path, error); } },
};

static bool ReadWhole(const CSystemFid& fid, CFastString* bytes)
{
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    bytes->resize(file ? file->GetSize() : 0);
    return file && file->ReadAll(bytes->data(), u32(bytes->size()));
}

CMwNodRef<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool withMaterials, CFastStringInt* error)
{
    const CClassicI18n& texts = CClassicI18n::s_Instance;
    for (const auto& [extension, read] : kReaders) {
        if (fid.FileName.size() <= extension.size() || !StringIntEndsWithNoCase(fid.FileName, extension)) continue;
        SModelFile file{ {}, FromUtf8(HostPath(fid.GetFullFileName())), withMaterials };
        CFastStringInt why;
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        if (ReadWhole(fid, &file.Bytes))
            model->ModelTree = read(file, &why);
        else
            why = u"The file cannot be read.";
        if (model->ModelTree) return model;
        if (why.empty()) why = u"There is no mesh in it.";
        *error = FormatArgs(texts.Translate(u"Failed to import file \"%1\": %2"), { file.Path, why });
        return {};
    }
    Note("neither .3ds, .DAE nor .fbx");
    *error = texts.Translate(u"Unsupported file format.");
    return {};
}
