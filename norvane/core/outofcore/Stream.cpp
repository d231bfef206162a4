/*
 * Holds the one instantiation of both record files declared extern.
 */
#include "norvane/core/outofcore/Stream.h"

namespace Norvane::Ko {

template class RecordFile<StreamHeader<PointHead>, PointData>;
template class RecordFile<StreamHeader<Point3d>, Point3d>;

}  // namespace Norvane::Ko
