#include "foundation/ebs/Jobs.h"

void ebs_Job::createPartialJob(int64, int64, ebs_Job&) const {
  throw ert_Error("%s:\nThis function is not available in '%s'",
                  "void ebs_Job::createPartialJob( int64 partA, int64 partsA, ebs_Job& jobA ) const", classId().name());
}

bool ebs_Processor::process(const ebs_Job& jobA, ebs_JobResult& resultA) const {
  jobA.run(resultA);
  return true;
}

bool ebs_CallbackProcessor::process(const ebs_Job& jobA, ebs_JobResult& resultA) const {
  if (!callbackE) {
    throw ert_Error("%s:\nNo callback defined.",
                    "void ebs_CallbackProcessor::process( const ebs_Job& jobA, ebs_JobResult& resultA ) const");
  }
  return callbackE(contextE, jobA, resultA);
}

void ebs_CallbackProcessor::fields(ebs_Fields& fieldsA) {
  ebs_Processor::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.block([] {});
}
