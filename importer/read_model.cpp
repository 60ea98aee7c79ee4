#include "importer/read_model.h"

#include "core/format.h"
#include "core/i18n.h"
#include "importer/reader_3ds.h"
#include "importer/reader_collada.h"
#include "platform/files.h"
#include "system/paths.h"

using CModelReader = CMwNodRef<CPlugModelTree> (*)(std::span<const u8> file, CFastStringInt* error);

constexpr struct {
    std::string_view Extension;
    CModelReader Read;
} kReaders[] = {
    { ".3ds", [](std::span<const u8> file, CFastStringInt*) { return Read3dsModel(file, true); } },
    { ".DAE",
      [](std::span<const u8> file, CFastStringInt* error) {
          return ReadColladaModel({ reinterpret_cast<const char*>(file.data()), file.size() }, error);
      } },
};

static CMwNodRef<CPlugModelTree> ReadModel(CSystemFid& fid, CModelReader read, CFastStringInt* error)
{
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    std::vector<u8> bytes(file ? file->GetSize() : 0);
    if (file && file->ReadAll(bytes.data(), u32(bytes.size()))) return read(bytes, error);
    *error = u"The file cannot be read.";
    return {};
}

CMwNodRef<CPlugModel> LoadModelByExtension(CSystemFid& fid, CFastStringInt* error)
{
    const CClassicI18n& texts = CClassicI18n::s_Instance;
    for (const auto& [extension, read] : kReaders) {
        if (fid.FileName.size() <= extension.size() || !StringIntEndsWithNoCase(fid.FileName, extension)) continue;
        CFastStringInt why;
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        model->ModelTree = ReadModel(fid, read, &why);
        if (model->ModelTree) return model;
        *error = FormatArgs(texts.Translate(u"Failed to import file \"%1\": %2"),
                            { FromUtf8(HostPath(fid.GetFullFileName())), why });
        return {};
    }
    *error = texts.Translate(u"Unsupported file format.");
    return {};
}
