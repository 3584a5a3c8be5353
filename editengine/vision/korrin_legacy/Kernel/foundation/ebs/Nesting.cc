#include "foundation/ebs/Nesting.h"

#include "foundation/ert/Error.h"

namespace {

constexpr int32 kLimits[] = {200, 16};

thread_local int32 depths[2];

}  // namespace

ebs_Nesting::ebs_Nesting(Kind kindA) : kindE(kindA) {
  if (depths[kindE] == kLimits[kindE]) {
    throw ert_Error("ebs_Nesting::ebs_Nesting( Kind kindA ): more than %i %s in each other", kLimits[kindE],
                    kindE == OBJECTS ? "objects" : "files");
  }
  ++depths[kindE];
}

ebs_Nesting::~ebs_Nesting() { --depths[kindE]; }
