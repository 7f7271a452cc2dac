/*
 * Simulates the exposure slice by slice and passes the events on in the order of time. doWork
 * plans the slices, lets one Simulation work through them and then calls finish, which hands over
 * the rest and prints the totals. Within a slice a source's spectrum becomes photon counts for the
 * energy bins; the telescope traces each photon, and those that land get a channel and a time. All
 * events gather in events_, which is sorted, flagged for pile-up and written except for a margin
 * at the slice's end. One random generator serves everything, so reordering the draws changes a
 * seed's result.
 */
#include "core.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "extendedsources.h"
#include "listings.h"
#include "simulation/failure.h"
#include "simulation/numerics.h"

using simulation::Random;

namespace tarnelc {
namespace {

/// By the response at the energy with the largest area.
double estimatedEvents(const Inputs& inputs) {
    // A user's spectrum has its own flux, so that of the list may be any number.
    constexpr double brightest = 1e-5;  // of real sources, erg/cm2/s
    double flux = 0;
    for (const Source& source : inputs.sources)
        if (source.spec_type != userSpectrum || source.flux_par < brightest)
            flux += source.flux_par;
    const auto largest = std::ranges::max_element(inputs.area);
    const double energy = inputs.energies.centres[largest - inputs.area.begin()];
    // Energy flux times time and area gives erg, which the energy of one photon turns into a
    // count: 1e-12 erg/cm2/s for 10000 s on 1000 cm2 at 1 keV are 1e-5 / 1.6e-9, about 6200
    // photons. Taking all flux at one energy makes this a rough number, for planning only.
    return inputs.observation.exposure * flux * *largest / (energy * simulation::ergPerKev);
}

double sliceLength(const Inputs& inputs) {
    const s_obs& observation = inputs.observation;
    const double exposure = observation.exposure;
    if (!observation.flagsubex || observation.subexposure <= 0) return exposure;
    // A length above the exposure leads to the automatic choice below, whereas zero or less leaves
    // the exposure in one piece.
    if (observation.subexposure <= exposure) return observation.subexposure;
    constexpr double mostEvents = 500000;
    const double events = estimatedEvents(inputs);
    std::printf("Optimizing sub-exposures for estimated %.0f events...\n", std::trunc(events));
    // 1.7 million events give trunc(3.4) = 3 parts, so 10000 s are cut into lengths of 3333 s.
    // Below a second the length isn't rounded down, as that would make it 0.
    const double length = exposure / std::max(std::trunc(events / mostEvents), 1.0);
    return length < 1 ? length : std::floor(length);
}

void tellPlan(const std::vector<Slice>& slices, double length) {
    const long last = static_cast<long>(slices.back().length);
    const bool isUneven = slices.back().length != length;
    std::printf("Will simulate exposures such that:\n  %zu sub-exposures of %lds\n",
                slices.size() - isUneven, static_cast<long>(length));
    if (isUneven) std::printf("  1 sub-exposure of %lds\n", last);
}

/// One run over the exposure's parts.
class Simulation {
public:
    // Keeps references to the inputs, the generator and the writer, which must outlive the run.
    Simulation(const Inputs& inputs, Random& random, const EventWriter& write, bool debug)
        : inputs_(inputs),
          random_(random),
          write_(write),
          debug_(debug),
          telescope_(inputs.observation, inputs.mdb, inputs.vignetting, inputs.psf, random),
          channels_(inputs.response.matrix),
          yields_(inputs.sources.size()) {}

    void simulate(const Slice& slice) {
        for (std::size_t i = 0; i < inputs_.sources.size(); ++i) addSource(i, slice);
        if (inputs_.background) addBackground(slice);
        // The sources were appended one after another. The cut below takes events from the front
        // of the list and needs them in order.
        sort_events_by_time(events_);
        const double window = inputs_.observation.dtpileup;
        if (window > 0) piledUp_ += flag_pileup(events_, window);
        constexpr double rounding = 1e-3;  // of times that end up in the next slice
        // Events within the margin of the slice's end wait: one of the next slice may still pile
        // up with them or, by rounding, come before them.
        writeFirst(countSettled(events_, slice.stop(), std::max(window, rounding)));
    }

    void finish() {
        // This comes first because written_ - background_ is the number of source events only when
        // nothing waits in events_.
        writeFirst(events_.size());
        std::printf(
            "\n...done processing sources.\n\n\nRemoved %ld total (source+background) events "
            "that exceeded the PI channel array.\n\n",
            undetected_);
        if (telescope_.skipsResampling() && written_ > 0)
            std::puts(
                "Skipped resampling of one or more pixels because detector size was within "
                "50% of sky pixel size.\n");
        std::printf(
            "Final number of:\n               source events = %10ld\n           background "
            "events = %10ld\n         -------------------------------------\n              "
            "  total events = %10ld\n",
            written_ - background_, background_, written_);
        if (inputs_.observation.dtpileup > 0)
            std::printf("Number of piled-up source events = %ld\n", piledUp_);
        std::puts("");
        tellMissing();
    }

private:
    void writeFirst(std::size_t count) {
        write_(std::span(events_).first(count));
        events_.erase(events_.begin(), events_.begin() + static_cast<long>(count));
        written_ += static_cast<long>(count);
    }

    /// Faint sources may have no events by chance, and those of a background lie beside the
    /// detector, too.
    void tellMissing() const {
        // A Poisson count with a mean of 20 is zero about twice in a billion draws. Above that, a
        // source without events has almost surely lost its photons on the way. An expected 0 means
        // that no energy bin gave any, which is reported too.
        constexpr double surelySeen = 20;
        std::string numbers;
        for (std::size_t i = 0; i < inputs_.listed; ++i) {
            const auto& [expected, events] = yields_[i];
            if (events == 0 && (expected == 0 || expected > surelySeen))
                numbers += (numbers.empty() ? "" : ", ") + std::to_string(i + 1);
        }
        if (!numbers.empty())
            std::printf("WARNING: these sources of the list have no events: number %s\n",
                        numbers.c_str());
    }

    std::vector<double> spectrumOf(const Source& source, std::size_t index,
                                   const Slice& slice) const {
        const double rate =
            relativeRate(source, slice, inputs_.bursts, inputs_.observation.exposure);
        try {
            return build_spectrum(source, rate, inputs_.energies, inputs_.torus, debug_);
        } catch (const simulation::Failure& failure) {
            const bool isUser = source.spec_type == userSpectrum;
            throw simulation::Failure(
                failure.status,
                simulation::formatted("%sERROR: source %zu has no spectrum that can be used%s\n",
                                      failure.what(), index + 1,
                                      isUser ? (": " + source.spec_file).c_str() : ""));
        }
    }

    void addSource(std::size_t index, const Slice& slice) {
        const Source& source = inputs_.sources[index];
        if (debug_)
            std::printf("\n  Processing source %zu of %zu\n  sname = %s\n  iname = %s\n", index + 1,
                        inputs_.sources.size(), source.spec_file.c_str(),
                        source.image_file.c_str());
        // Done anew in each slice, so an image is read again each time, but just one source's
        // image is in memory at once.
        const Origin origin = originOf(source, index);
        const std::vector<double> spectrum = spectrumOf(source, index, slice);
        std::printf("\n  Processing source: %zu\n", index);
        if (debug_) printSource(source);
        std::puts("");
        const ArrivalTimes times =
            arrivalTimes(source, slice, inputs_.bursts, inputs_.observation.exposure);
        lost_ = 0;
        const std::size_t first = events_.size();
        for (std::size_t bin = 0; bin < spectrum.size(); ++bin) {
            // Area times seconds times photons/cm2/s: 500 * 1000 * 2e-6 gives 1 expected photon in
            // this bin. The negated test that follows skips NaN as well as zero.
            const double expected = inputs_.area[bin] * slice.length * spectrum[bin];
            if (!(expected > 0)) continue;
            addPhotons(origin, times, inputs_.energies.centres[bin], expected);
            yields_[index].expected += expected;
        }
        // Counted after addPhotons has dropped the undetected ones. So a yield compares real
        // events with the photons expected before any loss.
        yields_[index].events += events_.size() - first;
        if (debug_)
            std::printf("  nn_source = %ld\n  nn_out = %ld\n  nev = %ld\n  pi_discarded = %ld\n",
                        total() - background_, lost_, total(), undetected_);
    }

    long total() const { return written_ + static_cast<long>(events_.size()); }

    /// Where a source's photons come from.
    struct Origin {
        plane::Vector centre;  ///< in pixels from the pointing direction
        SpatialRow model;
        std::optional<SourceImage> image;  ///< of that model
    };

    Origin originOf(const Source& source, std::size_t index) const {
        Origin origin{telescope_.frames().skyOffset(source.direction()), source.sdmat, {}};
        if (modelOf(source.sdmat) == imageSource) origin.image = readImage(source, index);
        return origin;
    }

    // Gives one photon's offset from the pointing direction, in pixels. A point source takes no
    // random number. An image draws a position on the sky and leaves the origin's centre unused;
    // the other models draw an offset around that centre.
    plane::Vector placeIn(const Origin& origin) {
        switch (modelOf(origin.model)) {
            case pointSource:
                return origin.centre;
            case imageSource:
                return telescope_.frames().skyOffset(sample_image_position(*origin.image, random_));
            default:
                break;
        }
        constexpr double arcminPerDegree = 60;
        const plane::Vector offset = sample_extended_offsets(origin.model, random_);
        // From arcminutes to pixels: with cdltx = 0.001 degrees, 3 arcminutes are 3 / 0.06 = 50
        // pixels. The signs of cdltx and cdlty carry over.
        return origin.centre + plane::Vector{offset.x / (arcminPerDegree * inputs_.mdb.cdltx),
                                             offset.y / (arcminPerDegree * inputs_.mdb.cdlty)};
    }

    /// A part's events stay in memory.
    double drawCount(double expected) {
        constexpr double most = 2e8;
        // Tested before the first photon is traced, so that a wild flux ends the run instead of
        // filling the memory. Photons that would be lost count too. With 1.5e8 events in the list,
        // a draw of 6e7 is refused; a NaN fails the comparison and throws as well.
        const double count = random_.poisson(expected);
        if (static_cast<double>(events_.size()) + count <= most) return count;
        throw simulation::Failure(-1,
                                  "ERROR: a part of the exposure has more than 2e8 events. Check "
                                  "the fluxes, or lower subexposure.\n");
    }

    // Traces one bin's photons, all with the bin's central energy. An event starts with 0 as its
    // time and channel, and both are filled in below from the index first onwards; an iterator
    // wouldn't survive the growth of the vector.
    void addPhotons(const Origin& origin, const ArrivalTimes& times, double energy,
                    double expected) {
        const std::size_t first = events_.size();
        const double count = drawCount(expected);
        for (double photon = 0; photon < count; ++photon)
            if (const auto landing = telescope_.trace(placeIn(origin), energy))
                events_.push_back({0, landing->sky, landing->pixel, 0});
            else
                ++lost_;
        // Channels come before times, since this step removes the undetected events, which then
        // take no random number for a time.
        assignChannels(first, energy);
        assignTimes(first, times);
    }

    void assignTimes(std::size_t first, const ArrivalTimes& times) {
        for (std::size_t i = first; i < events_.size(); ++i) events_[i].time = times.draw(random_);
    }

    /// Without the response matrix, the channel is the one that holds the energy.
    void assignChannels(std::size_t first, double energy) {
        const RmfRecord& matrix = inputs_.response.matrix;
        if (inputs_.observation.skiprmf) {
            // Looks for the first channel whose upper edge reaches the energy. With edges at 0.5,
            // 1 and 1.5 keV, 1.2 keV gives place 2; 3 keV lies past the end and is held at the
            // last channel, also 2. Place 0 has the number TLMIN1.
            const auto channel = std::ranges::lower_bound(matrix.ChannelEmax, energy);
            const long place = std::min(channel - matrix.ChannelEmax.begin(),
                                        static_cast<long>(matrix.ChannelEmax.size()) - 1);
            for (std::size_t i = first; i < events_.size(); ++i)
                events_[i].channel = static_cast<int>(inputs_.response.TLMIN1 + place);
            return;
        }
        for (std::size_t i = first; i < events_.size(); ++i)
            events_[i].channel =
                static_cast<int>(channels_.draw(static_cast<float>(energy), random_));
        // The range begins at first, so events of earlier bins, and those waiting from the
        // previous slice, aren't touched.
        const auto dropped = std::remove_if(
            events_.begin() + static_cast<long>(first), events_.end(),
            [](const Event& event) { return event.channel == ChannelSampler::undetected; });
        undetected_ += events_.end() - dropped;
        events_.erase(dropped, events_.end());
    }

    // Here the position of a rate decides the channel, without the response matrix: the first rate
    // belongs to firstChannel, the next to the one after it. So the channel must advance for a
    // rate of zero, too, or all later ones would shift.
    void addBackground(const Slice& slice) {
        const std::size_t first = events_.size();
        int channel = static_cast<int>(inputs_.background->firstChannel);
        for (const double rate : inputs_.background->rates) {
            const double count = rate > 0 ? drawCount(rate * slice.length) : 0;
            for (double event = 0; event < count; ++event)
                if (const auto landing = telescope_.placeBackground())
                    events_.push_back({0, landing->sky, landing->pixel, channel});
            ++channel;
        }
        assignTimes(first, steadyTimes(slice));
        background_ += static_cast<long>(events_.size() - first);
    }

    SourceImage readImage(const Source& source, std::size_t index) const {
        try {
            const SourceImage image = process_image(source.image_file, source.sdmat, debug_);
            if (debug_) listImage(image, source, index);
            return image;
        } catch (const simulation::Failure& failure) {
            throw simulation::Failure(
                -1, simulation::formatted("%serrstatus %d, could not read image file.\n",
                                          failure.what(), failure.status));
        }
    }

    const Inputs& inputs_;
    Random& random_;
    const EventWriter& write_;
    const bool debug_;
    Telescope telescope_;
    const ChannelSampler channels_;
    std::vector<Event> events_;  // that aren't written yet
    long written_ = 0, background_ = 0, undetected_ = 0, piledUp_ = 0;
    long lost_ = 0;  // of the present source's photons
    struct Yield {
        double expected = 0;  // photons
        std::size_t events = 0;
    };
    // Parallel to inputs_.sources and summed over all slices.
    std::vector<Yield> yields_;  // of each source
};

}  // namespace

// Cuts the exposure into equal slices and leaves the rest to the last one. An exposure that isn't
// above 0, NaN included, gives no slices, and doWork then goes straight to finish.
std::vector<Slice> planExposures(const Inputs& inputs) {
    const double exposure = inputs.observation.exposure;
    if (!(exposure > 0)) return {};
    const double length = sliceLength(inputs);
    constexpr double mostSlices = 1e6;
    if (!(exposure / length <= mostSlices))
        throw simulation::Failure(
            -1,
            simulation::formatted("ERROR: the exposure has %.0e parts, which is too many. Check "
                                  "the fluxes and subexposure.\n",
                                  exposure / length));
    std::vector<Slice> slices;
    // A short rest belongs to the last one.
    constexpr double longest = 1.1;
    double start = 0;
    // With a length of 300, an exposure of 920 gives 300, 300 and 320, while 940 gives 300, 300,
    // 300 and 40. For an exact 900 the loop stops at 600 and the line after it adds the last 300,
    // so no slice is empty.
    for (; exposure - start >= longest * length; start += length) slices.push_back({start, length});
    slices.push_back({start, exposure - start});
    tellPlan(slices, length);
    return slices;
}

void doWork(const Inputs& inputs, Random& random, const EventWriter& write, bool debug) {
    const std::vector<Slice> slices = planExposures(inputs);
    Simulation run(inputs, random, write, debug);
    std::printf("\nProcessing %zu sources (set \"debug=yes\" for more detail)...\n",
                inputs.sources.size());
    int number = 0;
    for (const Slice& slice : slices) {
        std::printf("\n===== Processing exposure %d of %zu (%lds - %lds). =====\n", ++number,
                    slices.size(), static_cast<long>(slice.start), static_cast<long>(slice.stop()));
        run.simulate(slice);
    }
    // Without this the events in the margin of the last slice would never reach the writer.
    run.finish();
}

}  // namespace tarnelc
