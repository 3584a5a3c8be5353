#include "recognition/vpi/Library.h"

#include "foundation/vbs/Library.h"
#include "images/eim/Library.h"
#include "recognition/vpi/JpvPreImage.h"

ebs_Object* vpi_create(uint32 classIdA) {
  ebs_Factory factory("vpi", classIdA);
  factory.make<vpi_Jpv>();
  factory.make<vpi_JpvParam>();
  factory.make<vpi_JpvPreImage>();
  factory.make<vpi_JpvPreImageCreator>();
  factory.make<vpi_PreImageTest>();
  return factory.object();
}

void vpi_initLib() { static const ebs_Library library("vpi", vpi_create, {vbs_initLib, eim_initLib}); }
