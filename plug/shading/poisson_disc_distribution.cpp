/*
 * Tells the archive how the points are stored: a number, a flag and then the array of points, in
 * this order.
 */
#include "plug/shading/poisson_disc_distribution.h"

#include "core/archive.h"

MW_CLASS_TABLE(CPlugPoissonDiscDistribution) = {
    .ClassId = 0x090AE000,
    .Factory = MwNew<CPlugPoissonDiscDistribution>,
    .Chunks = {
        {0x000, kSaved, [](Self& distribution, CClassicArchive& archive) {
            archive.DoReal(&distribution.DiscValue);
            archive.DoBool(&distribution.DiscFlag);
            archive.DoArray(&distribution.Points);
        }},
    },
};
