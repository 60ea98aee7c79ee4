/*
 * Loads a 3D model file with the reader that fits its extension. LoadModelByExtension picks a row
 * of kReaders, ReadModel loads the whole file into memory and hands it to that row's function, and
 * the resulting tree is put into a new CPlugModel. Failures come back as an empty reference with a
 * translated message in `error`.
 */
#include "importer/read_model.h"

#include "core/format.h"
#include "core/i18n.h"
#include "importer/reader_3ds.h"
#include "importer/reader_collada.h"
#include "importer/reader_fbx.h"
#include "platform/files.h"
#include "system/paths.h"

using CModelReader = CMwNodRef<CPlugModelTree> (*)(std::string_view file, const CFastStringInt& path,
                                                   CFastStringInt* error);

// The lambdas capture nothing, so they convert to plain function pointers, and they give readers
// with different parameters one signature. A new format needs only a row here.
constexpr struct {
    std::string_view Extension;
    CModelReader Read;
} kReaders[] = {
    { ".3ds",
      [](std::string_view file, const CFastStringInt&, CFastStringInt*) {
          return Read3dsModel({ reinterpret_cast<const u8*>(file.data()), file.size() }, true);
      } },
    { ".DAE", [](std::string_view file, const CFastStringInt&,
                 CFastStringInt* error) { return ReadColladaModel(file, error); } },
    { ".fbx", [](std::string_view file, const CFastStringInt& path,
                 CFastStringInt* error) { return ReadFbxModel(file, path, error); } },
};

static CMwNodRef<CPlugModelTree> ReadModel(CSystemFid& fid, CModelReader read, CFastStringInt* error)
{
    // `bytes` owns the data only until this function returns, so a reader must not keep the view
    // it is given.
    const std::unique_ptr<CClassicBuffer> file = fid.OpenForReading();
    CFastString bytes(file ? file->GetSize() : 0, '\0');
    if (file && file->ReadAll(bytes.data(), u32(bytes.size())))
        return read(bytes, FromUtf8(HostPath(fid.GetFullFileName())), error);
    *error = u"The file cannot be read.";
    return {};
}

CMwNodRef<CPlugModel> LoadModelByExtension(CSystemFid& fid, CFastStringInt* error)
{
    const CClassicI18n& texts = CClassicI18n::s_Instance;
    for (const auto& [extension, read] : kReaders) {
        // A name that is nothing but an extension, such as ".fbx", is passed over and ends up as
        // unsupported.
        if (fid.FileName.size() <= extension.size() || !StringIntEndsWithNoCase(fid.FileName, extension)) continue;
        CFastStringInt why;
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        model->ModelTree = ReadModel(fid, read, &why);
        if (model->ModelTree) return model;
        *error = FormatArgs(texts.Translate(u"Failed to import file \"%1\": %2"),
                            { FromUtf8(HostPath(fid.GetFullFileName())), why });
        // The first matching extension decides: if its reader fails, no other is tried.
        return {};
    }
    *error = texts.Translate(u"Unsupported file format.");
    return {};
}
