/*
 * Turns a player's download and upload rates into the limits that bind file transfers. Either the
 * fixed values in g_NetTransferParams are taken as they stand, or the limits are derived in a
 * chain: first the rate left for transfers, then channels, then shares of these. Both ways end in
 * the same clamp of the message size.
 */
#include "net/transfer/params.h"

#include <algorithm>

// Divides `value`, and keeps the result between `low` and `high`. Nobody has checked that `low` is the smaller limit.
// If it is not, a result below `low` becomes `low`, and any other becomes `high`.
static u32 Share(u32 value, u32 divisor, u32 low, u32 high)
{
    // A divisor of 0 counts as 1, so the value stays undivided.
    value /= std::max(divisor, 1u);
    return value < low ? low : std::min(value, high);
}

SNetTransferLimits ComputeTransferLimits(u32 downloadRate, u32 uploadRate)
{
    constexpr u32 kChannel = 1000, kMaxBytes = 64000; // kMaxBytes: the length of a data message has to fit into 16 bits
    const SNetFileTransferParams& params = g_NetTransferParams;
    SNetTransferLimits limits;
    if (params.UseFixedLimits)
        limits = { params.FixedMaxDownloadRateLeft,
                   params.FixedMaxDownloadChannelLeft,
                   params.FixedMaxUploadRateLeft,
                   params.FixedMaxUploadChannelLeft,
                   params.FixedMinSizeTransfer,
                   params.FixedMaxSizeTransfer,
                   params.FixedMaxDownloads,
                   params.FixedMaxUploads,
                   params.FixedMaxChannelPerTransfer,
                   params.FixedMaxSourceMessagesPerUpdate,
                   params.FixedMaxQueueAnswersPerUpdate };
    else {
        // With the default upload settings, a rate of 20000 leaves (20000 - 5120) / 2 = 7440, and
        // a rate of 7000 leaves 0. The inner min keeps the subtraction from wrapping if the
        // threshold is set below the reserve.
        const auto left = [](u32 rate, u32 threshold, u32 reserve) {
            return rate < threshold ? 0 : (rate - std::min(rate, reserve)) / 2;
        };
        limits.MaxDownloadRateLeft = left(downloadRate, params.DownloadRateThreshold, params.DownloadRateReserve);
        limits.MaxDownloadChannelLeft = limits.MaxDownloadRateLeft / kChannel;
        limits.MaxUploadRateLeft = left(uploadRate, params.UploadRateThreshold, params.UploadRateReserve);
        limits.MaxUploadChannelLeft = limits.MaxUploadRateLeft / kChannel;
        // 7440 / 30 = 248 lies within 200 and 4000 and stays.
        limits.MinSizeTransfer = Share(limits.MaxUploadRateLeft, params.MinSizeTransferDivisor,
                                       params.MinSizeTransferLow, params.MinSizeTransferHigh);
        limits.MaxSizeTransfer = Share(limits.MaxUploadRateLeft, params.MaxSizeTransferDivisor,
                                       params.MaxSizeTransferLow, params.MaxSizeTransferHigh);
        // With no channels left the quotient is 0, so the low limit still applies, by default 5
        // downloads.
        limits.MaxDownloads = Share(limits.MaxDownloadChannelLeft, params.MaxDownloadsDivisor, params.MaxDownloadsLow,
                                    params.MaxDownloadsHigh);
        limits.MaxUploads =
            Share(limits.MaxUploadChannelLeft, params.MaxUploadsDivisor, params.MaxUploadsLow, params.MaxUploadsHigh);
        limits.MaxChannelPerTransfer = Share(std::min(limits.MaxUploadChannelLeft, 0xFFFFu), 1,
                                             params.MaxChannelPerTransferLow, params.MaxChannelPerTransferHigh);
        limits.MaxSourceMessagesPerUpdate = params.MaxSourceMessagesPerUpdate;
        limits.MaxQueueAnswersPerUpdate = params.MaxQueueAnswersPerUpdate;
    }
    // Fixed limits pass through here too. The lower bound keeps the size from being 0.
    limits.MaxSizeTransfer = std::clamp(limits.MaxSizeTransfer, 1u, kMaxBytes);
    return limits;
}
