#pragma once

// Everything that a host calls.
#include "norvane/api/Buildings.h"
#include "norvane/api/Defaults.h"
#include "norvane/api/Lidar.h"
#include "norvane/api/Pipes.h"
#include "norvane/api/Planes.h"
#include "norvane/api/PointData.h"
#include "norvane/api/PointDataOperations.h"
#include "norvane/api/Profiles.h"
#include "norvane/api/Progress.h"
#include "norvane/api/Records.h"
#include "norvane/api/Segments.h"
#include "norvane/api/Shapes.h"
#include "norvane/api/Slices.h"
#include "norvane/api/Splines.h"
