#include "mobiletv/base/algorithm_builder.h"

constinit const AlgorithmBuilder algorithm_builder;
