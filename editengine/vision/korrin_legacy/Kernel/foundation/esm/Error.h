#pragma once

#include "foundation/ert/Error.h"

ert_ERROR_CLASS(esm_Error, ert_Error);
// Opening a file fails with one of these.
ert_ERROR_CLASS(esm_AccessError, esm_Error);
ert_ERROR_CLASS(esm_HandleError, esm_Error);
ert_ERROR_CLASS(esm_NotFoundError, esm_Error);
// A position outside the file.
ert_ERROR_CLASS(esm_BoundsError, esm_Error);
