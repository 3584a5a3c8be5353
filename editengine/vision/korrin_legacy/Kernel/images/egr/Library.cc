#include "images/egr/Library.h"

#include "images/egr/Bitmap.h"
#include "mathematics/ets/Library.h"

ebs_Object* egr_create(uint32 classIdA) { return ebs_createOneOf<egr_BitmapObj>("egr", classIdA); }

void egr_initLib() { static const ebs_Library library("egr", egr_create, {ets_initLib}); }
