#pragma once

class CSystemFids;
class CSystemPackManager;

// The cache remembers what maps need, as hosts have told it, for as long as it has some of that.
void ForgetMapsWithoutContents(const CSystemPackManager& packs, CSystemFids& cache);
