#include "importer/readers/read_model.h"

#include "core/text/format.h"
#include "core/text/i18n.h"
#include "importer/readers/reader_3ds.h"
#include "importer/readers/reader_collada.h"
#include "importer/readers/reader_fbx.h"
#include "importer/warnings.h"
#include "platform/files.h"
#include "platform/mapped_file.h"
#include "system/paths.h"

struct SModelFile {
    std::string_view Bytes;
    CFastStringInt Path; // the file's path, for messages
    bool With3dsMaterials;
};
using CModelReader = CMwNodRef<CPlugModelTree> (*)(const SModelFile& file, CFastStringInt* error);

constexpr struct {
    std::string_view Extension;
    CModelReader Read;
} kReaders[] = {
    { ".3ds",
      [](const SModelFile& file, CFastStringInt* error) {
          *error = u"It is damaged, too large or not a .3ds file."; // the reason if no model is returned
          return Read3dsModel({ reinterpret_cast<const u8*>(file.Bytes.data()), file.Bytes.size() },
                              file.With3dsMaterials);
      } },
    { ".DAE", [](const SModelFile& file, CFastStringInt* error) { return ReadColladaModel(file.Bytes, error); } },
    { ".fbx",
      [](const SModelFile& file, CFastStringInt* error) { return ReadFbxModel(file.Bytes, file.Path, error); } },
};

SMwNodResult<CPlugModel> LoadModelByExtension(CSystemFid& fid, bool with3dsMaterials)
{
    const CClassicI18n& texts = CClassicI18n::s_Instance;
    for (const auto& [extension, read] : kReaders) {
        if (fid.FileName.size() <= extension.size() || !StringIntEndsWithNoCase(fid.FileName, extension)) continue;
        const CFastStringInt path = FromUtf8(HostPath(fid.GetFullFileName()));
        CFastStringInt why;
        const CMwNodRef<CPlugModel> model = new CPlugModel;
        CHostMappedFile file;
        const bool isOpen = file.Open(fid.GetFullFileName());
        if (isOpen) model->ModelTree = read({ file.GetBytes(), path, with3dsMaterials }, &why);
        if (!isOpen)
            why = u"The file cannot be read.";
        else if (file.HasChanged())
            why = u"The file changed while it was read: try again.";
        else if (model->ModelTree)
            return model;
        if (why.empty()) why = u"There is no mesh in it.";
        NoteFault(ToUtf8(why));
        return SResult{ FormatArgs(texts.Translate(u"Failed to import file \"%1\": %2"), { path, why }) };
    }
    WarnOfFault("The file is not a mesh: only .3ds, .DAE and .fbx files are read.");
    return SResult{ CFastStringInt(texts.Translate(u"Unsupported file format.")) };
}
