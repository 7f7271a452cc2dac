/// Writes the exposure map's file: in its primary HDU the image, which the strip imager's map
/// lacks, then the tables of exposuremap/exposuremap.h, with a wedge for each off-axis bin.
#pragma once

#include <string>

#include "instruments.h"
#include "keywordvalues.h"
#include "pixels.h"
#include "qorfits.h"
#include "transform.h"
#include "walk.h"

namespace qorexpmap {

/// Creates the file with a primary header that describes the observation, as does the source's;
/// exposure is that of the map, s.
void createExposureMap(const std::string& outfile, qorfits::FilePtr source,
                       const Instrument& instrument, const KeywordValues& values, double exposure,
                       qorfits::FilePtr& file);

/// What a histogram needs beside the wedges.
struct HistogramFrame {
    Target target;
    WedgeGrid grid;
    double exposure = 0;  ///< s, in all wedges
};
void writeHistogram(qorfits::FilePtr file, qorfits::FilePtr source, const Instrument& instrument,
                    const KeywordValues& values, const Wedges& wedges, const HistogramFrame& frame);

// number counts the histogram's rows from 1.

void writeIntervals(qorfits::FilePtr file, long long number, const KeywordValues& values,
                    const std::vector<Interval>& intervals);
/// shares are those of the time that each pixel was exposed.
void writePartialPixels(qorfits::FilePtr file, long long number, const KeywordValues& values,
                        const PixelRows<double>& shares);

void writeImage(qorfits::FilePtr file, const PixelRows<float>& image, StopSystem system,
                const KeywordValues& values, long long mapCount);

}  // namespace qorexpmap
