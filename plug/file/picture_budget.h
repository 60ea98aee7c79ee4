#pragma once

#include "core/file_budget.h"
#include "plug/file/file_img.h"
#include "system/fid.h"

// The memory for the pictures of one page or avatar, which may come from a stranger. Each picture may take as many
// times the size of its file on the disk as CFileBudget allows, which is enough for real ones. A picture that needs
// more takes its memory from a reserve that all the pictures share.
class CPictureBudget {
public:
    explicit CPictureBudget(u64 largePictureReserve)
        : m_LargePictureReserve(std::make_shared<CFileBudget>(0, largePictureReserve))
    {
    }
    explicit CPictureBudget(std::shared_ptr<CFileBudget> largePictureReserve)
        : m_LargePictureReserve(std::move(largePictureReserve))
    {
    }

    bool Take(const CPlugFileImg& image) // returns false if the picture takes too much memory
    {
        const u64 size = image.Pixels().size(), fileSize = image.Fid ? image.Fid->GetFidOnDisk().GetSize() : 0;
        return CFileBudget(fileSize, 0).Take(size) || m_LargePictureReserve->Take(size);
    }

private:
    std::shared_ptr<CFileBudget> m_LargePictureReserve;
};
