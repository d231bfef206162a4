#pragma once

#include "norvane/core/data/PointSpacing.h"
