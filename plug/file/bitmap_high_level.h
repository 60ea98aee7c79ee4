#pragma once

#include "system/text_form.h"

// A bitmap as a text file describes it. The description only tells that there is a bitmap, and nothing about it.
class CPlugBitmapHighLevel : public CSystemNodWrapper {
    MW_CLASS(CPlugBitmapHighLevel, CSystemNodWrapper)

    u32 GetWrappedClassId() const override { return ClassIdOf<CPlugBitmap>; }
    CMwNodRef<CMwNod> CreateWrappedNod() override;
};
