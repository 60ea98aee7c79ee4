#pragma once

#include "system/text_form.h"

// Stands for a bitmap in a ".kvz.xml" file. This class has no members, so the file always loads as a new CPlugBitmap
// with default values.
class CPlugBitmapHighLevel : public CSystemNodWrapper {
    MW_CLASS(CPlugBitmapHighLevel, CSystemNodWrapper)

    u32 GetWrappedClassId() const override { return ClassIdOf<CPlugBitmap>; }
    CMwNodRef<CMwNod> CreateWrappedNod() override;
};
