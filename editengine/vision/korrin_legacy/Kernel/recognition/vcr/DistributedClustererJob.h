#pragma once

#include "foundation/ebs/Jobs.h"
#include "recognition/vcr/ClustererCache.h"

// The matrix of similarities, or a part of it, that a job gave.
class vcr_DistributedClustererJobResult : public ebs_JobResult {
  ebs_CLASS(vcr_DistributedClustererJobResult);

  void fields(ebs_Fields& fieldsA) override;

  int64 jobId() const override { return jobIdE; }
  void clear() override;
  // Throws for results of another job.
  void mergeTo(ebs_JobResult& resultA) const override;
  void moveTo(ebs_JobResult& resultA) override;

  // Throws when this is the result of another job.
  void checkJob(int64 jobIdA, const ebs_String& functionNameA, const char* signatureA) const;

  int64 jobIdE = 0;  // 0 for none yet
  ebs_String functionNameE;
  vcr_ClustererCache cacheE;

 private:
  vcr_DistributedClustererJobResult& target(ebs_JobResult& resultA) const;
};

// Compares the records of one run with each other. In streams it takes along all that this needs, so that another
// process can do it, or a part of it. Until then cues and relator stay the caller's.
class vcr_DistributedClustererJob : public ebs_Job {
  ebs_CLASS(vcr_DistributedClustererJob);

  vcr_DistributedClustererJob() = default;
  // For "createClusters", "assignClusters" or "mergeClusters".
  vcr_DistributedClustererJob(float thrA, const vcr_CueInfoBase& baseA, const ebs_String& functionNameA,
                              int32 threadsA);
  vcr_DistributedClustererJob(const vcr_DistributedClustererJob& jobA) : ebs_Job(jobA) { *this = jobA; }
  vcr_DistributedClustererJob& operator=(const vcr_DistributedClustererJob& jobA);

  // Streams that name files are refused.
  void fields(ebs_Fields& fieldsA) override;

  // Depends on the records, the threshold and the function.
  int64 jobId() const override { return jobIdE; }
  double workEstimate() const override { return double(baseE.size()) * baseE.size() / double(jobPartsE); }
  const ebs_ClassId& resultClassId() const override { return vcr_DistributedClustererJobResult::staticClassId(); }
  // Parts can be split again.
  void createPartialJob(int64 partA, int64 partsA, ebs_Job& jobA) const override;
  using ebs_Job::run;
  void run(int64 partA, int64 partsA, ebs_JobResult& resultA) const override;
  // Gives a relator that came through a stream what it needs from this process.
  void setPlugin(const ebs_Object& pluginA);

 private:
  void cueFields(ebs_Fields& fieldsA);
  void relatorField(ebs_Fields& fieldsA);
  void useOwnObjects();

  int64 jobIdE = 0;
  ebs_String functionNameE;
  vcr_CueInfoBase baseE;
  ebs_ObjectArrOf<evc_Cue> cuesE;  // one for each record, and the relator, when they came through a stream
  ebs_RefTo<evc_Relator> relatorE;
  float thrE = 0;
  int32 threadsE = 0;
  int64 jobPartE = 0;
  int64 jobPartsE = 1;
};
