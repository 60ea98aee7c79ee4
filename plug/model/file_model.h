#pragma once

#include "plug/file/file.h"

// A file of a modelling program as a resource. Only OBJ files are read here: the importer reads other formats without
// these classes.
class CPlugFileModel : public CPlugFile {
    MW_CLASS(CPlugFileModel, CPlugFile)

    bool ReadFromBuffer(CClassicBuffer&) override { return bool(LoadedModel); }
    virtual bool CanLoadModel() const { return false; }
    // Reads a new model from the file each time. Returns null if the file cannot be read.
    virtual CMwNodRef<CPlugModel> LoadModel() const;

    CMwNodRef<CPlugModel> LoadedModel;
};

class CPlugFileModelObj : public CPlugFileModel {
    MW_CLASS(CPlugFileModelObj, CPlugFileModel)

    bool ReadFromBuffer(CClassicBuffer& buffer) override;
    bool CanLoadModel() const override { return Fid; }
    CMwNodRef<CPlugModel> LoadModel() const override;
};

class CPlugFileModel3ds : public CPlugFileModel {
    MW_CLASS(CPlugFileModel3ds, CPlugFileModel)
};

class CPlugFileModelCollada : public CPlugFileModel {
    MW_CLASS(CPlugFileModelCollada, CPlugFileModel)
};

class CPlugFileModelFbx : public CPlugFileModel {
    MW_CLASS(CPlugFileModelFbx, CPlugFileModel)
};
