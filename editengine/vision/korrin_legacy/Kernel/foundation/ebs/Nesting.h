#pragma once

#include "foundation/ert/Types.h"

// Bounds how deep recursion may go, so that a small stream can neither end the process nor keep it busy.
// ebs_Object::read counts the objects in each other; whoever opens a file that a stream names holds one of kind FILES
// meanwhile, whoever goes through the members of an exported template one of kind TEMPLATES, and whoever may run the
// same part twice for an image one of kind REPETITIONS.
class ebs_Nesting {
 public:
  enum Kind { OBJECTS, FILES, TEMPLATES, REPETITIONS };

  // Throws an ert_Error beyond 200 objects, 16 files, 8 templates or 8 repetitions on this thread.
  explicit ebs_Nesting(Kind kindA);
  ~ebs_Nesting();
  ebs_Nesting(const ebs_Nesting&) = delete;
  ebs_Nesting& operator=(const ebs_Nesting&) = delete;

 private:
  const Kind kindE;
};

// While there is one, streams on this thread may name no files: for what another process sends.
class ebs_WithoutFiles {
 public:
  ebs_WithoutFiles();
  ~ebs_WithoutFiles();
  ebs_WithoutFiles(const ebs_WithoutFiles&) = delete;
  ebs_WithoutFiles& operator=(const ebs_WithoutFiles&) = delete;

  // Throws an ert_Error when there is one. For whoever takes a file's name from a stream.
  static void check();
};
