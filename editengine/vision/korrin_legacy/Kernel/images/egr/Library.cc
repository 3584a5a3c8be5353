/*
 * Makes this library's objects from class ids and registers the library once, on the first call.
 */
#include "images/egr/Library.h"

#include "images/egr/Bitmap.h"
#include "mathematics/ets/Library.h"

ebs_Object* egr_create(uint32 classIdA) {
  ebs_Factory factory("egr", classIdA);
  factory.make<egr_BitmapObj>();
  return factory.object();
}

void egr_initLib() { static const ebs_Library library("egr", egr_create, {ets_initLib}); }
