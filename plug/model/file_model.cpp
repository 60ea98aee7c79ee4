/*
 * Reads OBJ text into new CPlugModel objects. ReadModel does the work for both ways in:
 * ReadFromBuffer keeps its result in LoadedModel, while LoadModel opens the file through Fid and
 * hands the model to the caller, leaving LoadedModel as it was.
 */
#include "plug/model/file_model.h"

#include "plug/model/model.h"
#include "plug/model/reader_obj.h"
#include "system/fid.h"

MW_CLASS_TABLE(CPlugFileModel) = { .ClassId = 0x09098000 };
MW_CLASS_TABLE(CPlugFileModelObj) = { .ClassId = 0x09099000, .Factory = MwNew<CPlugFileModelObj> };
MW_CLASS_TABLE(CPlugFileModel3ds) = { .ClassId = 0x0909B000, .Factory = MwNew<CPlugFileModel3ds> };
MW_CLASS_TABLE(CPlugFileModelCollada) = { .ClassId = 0x090BC000, .Factory = MwNew<CPlugFileModelCollada> };
MW_CLASS_TABLE(CPlugFileModelFbx) = { .ClassId = 0x090A5000, .Factory = MwNew<CPlugFileModelFbx> };

static CMwNodRef<CPlugModel> ReadModel(CClassicBuffer& buffer)
{
    const std::vector<u8> bytes = buffer.ReadRest();
    const CMwNodRef<CPlugModel> model = new CPlugModel;
    // The text is passed with its length, since nothing ends the bytes with a zero.
    model->ModelTree = ReadObjModel({ reinterpret_cast<const char*>(bytes.data()), bytes.size() });
    return model;
}

CMwNodRef<CPlugModel> CPlugFileModel::LoadModel() const { return {}; }

bool CPlugFileModelObj::ReadFromBuffer(CClassicBuffer& buffer)
{
    LoadedModel = ReadModel(buffer);
    return true;
}

CMwNodRef<CPlugModel> CPlugFileModelObj::LoadModel() const
{
    const std::unique_ptr<CClassicBuffer> buffer = Fid ? Fid->OpenForReading() : nullptr;
    // A missing Fid and a failed opening both end here as null.
    return buffer ? ReadModel(*buffer) : nullptr;
}
