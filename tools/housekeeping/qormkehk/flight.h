#pragma once

#include <string>

#include "kelvaro.h"
#include "libtrasvfits/orbitfile.h"
#include "qortime.h"
#include "timespan.h"

/// A mission time on the calendar.
struct CalendarTime {
    qortime::QorDateTime utc;
    double mjd = 0;  ///< UTC
};

/// Where the satellite is at a mission time, and how the Earth and the Sun stand then. An orbit
/// file that doesn't cover a time ends the run.
class Flight {
public:
    /// The epoch of the mission times is midnight UTC of the day mjdrefi. remedy ends the message
    /// about a time that the orbit file doesn't cover.
    Flight(GENORBFILE* orbit, std::string orbitName, std::string remedy,
           qortime::leapsec::LeapSecTable& leapSeconds, long mjdrefi);

    const qortime::QorDateTime& epoch() const { return epoch_; }
    CalendarTime missionTimeToMJD(double time) const;

    AtVect position(double time) const;  ///< km, in the celestial frame
    AtPolVect earthFixedPosition(double time) const;
    double sunElevationAt(double time) const;  ///< above the Earth's limb; degrees

    /// What a search from a time may look at: a day on either side, within the orbit file and not
    /// before the epoch.
    TimeSpan searchSpan(double time) const;

private:
    GENORBFILE* const orbit_;
    const std::string orbitName_, remedy_;
    qortime::leapsec::LeapSecTable& leapSeconds_;
    qortime::QorDateTime epoch_;
};

/// The Sun's elevation above the Earth's limb, in degrees, seen from a celestial position.
double sunElevation(const AtVect& position, double mjd);
AtPolVect toEarthFixed(const AtVect& position, double mjd);
