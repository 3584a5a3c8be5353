#pragma once

#include "foundation/ebs/Object.h"

// One of several workers, and all of them, as older models describe them. The library starts no threads.
class vcr_Thread : public ebs_Object {
  ebs_CLASS(vcr_Thread);

  void fields(ebs_Fields& fieldsA) override;

  int32 idE = 0;
  int32 poolSizeE = 0;
};

class vcr_ThreadPool : public ebs_Object, public ert_TmplArr<vcr_Thread> {
  ebs_CLASS(vcr_ThreadPool);

  // Streams hold no workers.
  void fields(ebs_Fields& fieldsA) override;
  void free() override { clear(); }
};
