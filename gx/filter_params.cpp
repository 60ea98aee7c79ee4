/*
 * Adds up the squares of (x/2)^k / k! until one is at most a millionth of the sum.
 */
#include "gx/filter_params.h"

float BesselI0(float x)
{
    float root = 1, term, sum = 1, k = 0;
    do {
        root *= x * 0.5f / ++k;
        term = root * root;
        sum += term;
    } while (term > sum * 1e-6f);
    return sum;
}
