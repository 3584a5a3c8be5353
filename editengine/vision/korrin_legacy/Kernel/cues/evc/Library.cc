#include "cues/evc/Library.h"

#include "cues/evc/Clusterer.h"
#include "cues/evc/CompactCue.h"
#include "cues/evc/ExtCue.h"
#include "cues/evc/GraphImageRelator.h"
#include "cues/evc/IdCue.h"
#include "images/eim/Library.h"
#include "mathematics/egp/Library.h"

ebs_Object* evc_create(uint32 classIdA) {
  ebs_Factory factory("evc", classIdA);
  factory.make<evc_ArrRelator>();
  factory.make<evc_CompactCue>();
  factory.make<evc_CompactCueRelator>();
  factory.make<evc_CueArr>();
  factory.make<evc_CueCollectionRelator>();
  factory.make<evc_CueGraph>();
  factory.make<evc_CueInfo>();
  factory.make<evc_CueInfoArr>();
  factory.make<evc_DispSimRelator>();
  factory.make<evc_ExtCue>();
  factory.make<evc_ExtRelator>();
  factory.make<evc_FloatCue>();
  factory.make<evc_GraphImageRelator>();
  factory.make<evc_IdCue>();
  factory.make<evc_ObjectCue>();
  factory.make<evc_Relator>();
  factory.make<evc_ScanDispGraphImageRelator>();
  return factory.object();
}

void evc_initLib() { static const ebs_Library library("evc", evc_create, {eim_initLib, egp_initLib}); }
