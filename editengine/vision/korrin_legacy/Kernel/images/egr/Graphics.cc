/*
 * Converts a general object pointer to a graphics pointer with a run-time class check; null stays
 * null, and a refused object leaves the old pointer in place.
 */
#include "images/egr/Graphics.h"

egr_GraphicsPtr& egr_GraphicsPtr::operator=(const ebs_ObjectPtr& objectPtrA) {
  egr_Graphics* const graphics = dynamic_cast<egr_Graphics*>(objectPtrA.ptr());
  if (objectPtrA && !graphics) {
    throw ert_Error(
        "egr_GraphicsPtr& egr_GraphicsPtr::operator=( const ebs_ObjectPtr& objectPtrA ): cannot convert class '%s*' to "
        "'%s*'",
        objectPtrA->classId().name(), egr_Graphics::staticClassId().name());
  }
  ert_TmplPtr<egr_Graphics>::operator=(graphics);
  return *this;
}
