#pragma once

#include "plug/file/file.h"

// A file of a modelling program as a resource. Only OBJ files are read that way: the others are the importer's, and
// hold no more than a model that they were given.
class CPlugFileModel : public CPlugFile {
    MW_CLASS(CPlugFileModel, CPlugFile)

    bool ReadFromBuffer(CClassicBuffer&) override { return bool(LoadedModel); }
    virtual bool CanLoadModel() const { return false; }
    virtual CMwNodRef<CPlugModel> LoadModel() const; // a new one from the file each time; null when that fails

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
