/// A run of the ray-trace tool.
#pragma once

#include <memory>

#include "aperture.h"
#include "engine/raytracer.h"
#include "historyfile.h"
#include "model/photons.h"
#include "model/scattering.h"
#include "model/surfacetables.h"
#include "pathstatistics.h"

struct Run {
    model::Param param;
    model::Photons photons;
    model::Scattering scattering;
    model::Telescope telescope;
    model::ReflectTransGrids grids;
    model::SurfaceProperties surfaces;
    Aperture aperture;
    StatResults statistics;

    std::unique_ptr<HistoryFile> history;
    qorfits::FilePtr psfFile = nullptr, eaFile = nullptr;
};

/// Reads all that describes the telescope and the photons, and creates the outputs.
void initialize(Run& run);
/// Traces the photons and writes the outputs.
void doWork(Run& run);
/// Closes all outputs, whatever happens with one of them.
void finalize(Run& run);
