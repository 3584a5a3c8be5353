#pragma once

#include "foundation/ebs/Fields.h"

// Work that an application may run elsewhere: a job can be split into parts, its results are merged, a processor
// decides where it runs.

class ebs_JobResult : public ebs_Object {
  ebs_ABSTRACT_CLASS(ebs_JobResult);

  ebs_JobResult() = default;
  ebs_JobResult(const ebs_JobResult&) = default;

  virtual int64 jobId() const { return 0; }
  virtual void clear() = 0;
  // Adds what this result holds to another one of its class.
  virtual void mergeTo(ebs_JobResult& resultA) const = 0;
  // The same, and leaves this one empty.
  virtual void moveTo(ebs_JobResult& resultA) {
    mergeTo(resultA);
    clear();
  }
};

class ebs_Job : public ebs_Object {
  ebs_ABSTRACT_CLASS(ebs_Job);

  ebs_Job() = default;
  ebs_Job(const ebs_Job&) = default;

  virtual int64 jobId() const { return 0; }
  // In the job's own measure; negative when unknown.
  virtual double workEstimate() const { return -1; }
  // The class of its results.
  virtual const ebs_ClassId& resultClassId() const = 0;
  // Makes jobA the part partA of partsA of this job. Throws for a job that cannot be split.
  virtual void createPartialJob(int64 partA, int64 partsA, ebs_Job& jobA) const;
  virtual void run(int64 partA, int64 partsA, ebs_JobResult& resultA) const = 0;
  void run(ebs_JobResult& resultA) const { run(0, 1, resultA); }
};

// Runs jobs at once, on the caller's thread.
class ebs_Processor : public ebs_Object {
  ebs_CLASS(ebs_Processor);

  // False when the job was not done.
  virtual bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const;

 protected:
  bool equals(const ebs_Object& objectA) const override { return objectA.isKindOf(staticClassId()); }
};

// Lets a function of the application run them. Streams do not hold the function.
class ebs_CallbackProcessor : public ebs_Processor {
  ebs_CLASS(ebs_CallbackProcessor);

  using Callback = bool (*)(void* contextA, const ebs_Job& jobA, ebs_JobResult& resultA);

  ebs_CallbackProcessor() = default;
  ebs_CallbackProcessor(Callback callbackA, void* contextA) : callbackE(callbackA), contextE(contextA) {}

  void fields(ebs_Fields& fieldsA) override;
  bool process(const ebs_Job& jobA, ebs_JobResult& resultA) const override;

 private:
  Callback callbackE = nullptr;
  void* contextE = nullptr;  // the application's; given to the callback
};
