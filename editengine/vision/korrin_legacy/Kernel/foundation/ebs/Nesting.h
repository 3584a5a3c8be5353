#pragma once

#include "foundation/ert/Types.h"

// Bounds how deep readers may go, so that a small stream cannot end the process by recursion. ebs_Object::read counts
// the objects in each other; whoever opens a file that a stream names holds one of kind FILES meanwhile.
class ebs_Nesting {
 public:
  enum Kind { OBJECTS, FILES };

  // Throws an ert_Error beyond 200 objects or 16 files on this thread.
  explicit ebs_Nesting(Kind kindA);
  ~ebs_Nesting();
  ebs_Nesting(const ebs_Nesting&) = delete;
  ebs_Nesting& operator=(const ebs_Nesting&) = delete;

 private:
  const Kind kindE;
};
