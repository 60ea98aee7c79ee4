#pragma once

#include "system/text_form.h"

// A bitmap as people describe it. Nothing tells more of it than that there is one.
class CPlugBitmapHighLevel : public CSystemNodWrapper {
    MW_CLASS(CPlugBitmapHighLevel, CSystemNodWrapper)

    u32 GetWrappedClassId() const override { return ClassIdOf<CPlugBitmap>; }
    CMwNodRef<CMwNod> CreateWrappedNod() override;
};
