#include "tracking/vde/TrackerModule.h"

#include "tracking/vde/Pose.h"

void vde_TrackerModule::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(102, staticClassId());
  fieldsA("tracker =                  ", trackerE);
  fieldsA.optional("shared data =              ", sharedDataE, 102);
  fieldsA("pass color image =         ", passColorImageE);
  fieldsA("allow region change =      ", allowRegionChangeE);
  fieldsA("allow roll change =        ", allowRollChangeE);
  fieldsA("allow pan change =         ", allowPanChangeE);
  fieldsA("allow tilt change =        ", allowTiltChangeE);
  fieldsA("allow sensitivity change = ", allowSensitivityChangeE);
  fieldsA("allow smoothness change =  ", allowSmoothnessChangeE);
  fieldsA("allow quality change =     ", allowQualityChangeE);
  fieldsA("box param =                ", boxParamE);
  if (fieldsA.reading()) sharesDataE.reset();
}

void vde_TrackerModule::init() const {
  if (trackerE) trackerE->init();
}

void vde_TrackerModule::freeWorkMemory() {
  if (trackerE) trackerE->freeWorkMemory();
}

void vde_TrackerModule::reset() {
  dropResults();
  if (trackerE) tracker("void vde_TrackerModule::reset()").reset();
}

vde_Tracker& vde_TrackerModule::tracker(const char* signatureA) const {
  if (!trackerE) throw ert_Error("%s:\ndetector is missing", signatureA);
  vde_Tracker* const tracker = dynamic_cast<vde_Tracker*>(trackerE.ptr());
  if (!tracker) {
    throw ert_Error("%s:\nincorrect tracker attached (%s); must be vde_Tracker", signatureA,
                    trackerE->classId().name());
  }
  if (sharedDataE && !*sharesDataE) {
    tracker->attachSharedData(*sharedDataE);
    sharesDataE = true;
  }
  return *tracker;
}

vde_Command<vde_Tracker>::Run vde_TrackerModule::command(const ebs_String& commandA) const {
  using Command = vde_Command<vde_Tracker>;
  const Command commands[] = {
      {"set range", Command::limits<&vde_Tracker::setScaleRange>, true},
      {"set scale range", Command::limits<&vde_Tracker::setScaleRange>, true},
      {"set roll", Command::bothSides<&vde_Tracker::setRollRange>, allowRollChangeE},
      {"set roll range", Command::angles<&vde_Tracker::setRollRange>, allowRollChangeE},
      {"set pan range", Command::angles<&vde_Tracker::setPanRange>, allowPanChangeE},
      {"set tilt range", Command::angles<&vde_Tracker::setTiltRange>, allowTiltChangeE},
      {"set sensitivity", Command::value<&vde_Tracker::setSensitivity>, allowSensitivityChangeE},
      {"set smoothness", Command::value<&vde_Tracker::setSmoothness>, allowSmoothnessChangeE},
      {"set quality", Command::value<&vde_Tracker::setQuality>, allowQualityChangeE},
  };
  return Command::find(commandA, commands);
}

bool vde_TrackerModule::canExecute(const ebs_String& commandA) const {
  return commandA == "set region" ? allowRegionChangeE : command(commandA) != nullptr;
}

const void* vde_TrackerModule::execute(const ebs_String& commandA, const void* argPtrA) {
  constexpr char kSignature[] =
      "const void* vde_TrackerModule::execute( const ebs_String& commandA, const void* argPtrA )";
  if (!canExecute(commandA)) return epi_Module::execute(commandA, argPtrA);
  if (const auto run = command(commandA)) {
    run(tracker(kSignature), static_cast<const float*>(argPtrA));
  } else {
    tracker(kSignature).setRegion(vde_commandRegion(argPtrA, kSignature));
  }
  return nullptr;
}

void vde_TrackerModule::inProcess() const {
  const vde_Tracker& tracker = this->tracker("void vde_TrackerModule::inProcess() const");
  const double time = dcr().contains(epi_ACQUISITION_TIME) ? dcr().acquisitionTime() : -1;
  tracker.process(resultsE->begin(dcr(), passColorImageE), time, resultsE->infosE);
}

void vde_TrackerModule::outProcess() const {
  epi_CommonDCR& carrier = dcr();
  const vde_TrackInfo* const info = resultsE->next(carrier);
  if (!info) return;
  resultsE->put(info->confE > 0, info->confE, boxParamE.box(info->graphE), info->graphE, carrier);
  carrier.set<ebs_IntObj>(epi_TRACK_ID).valueE = info->idE;
  const ets_Float3DVec angles = vde_poseVec(info->graphE.principalMatE, vde_ROLL_TILT_PAN);
  carrier.set(epi_POSE_INFO, ebs_FloatArr{angles.x, angles.y, angles.z});
}
