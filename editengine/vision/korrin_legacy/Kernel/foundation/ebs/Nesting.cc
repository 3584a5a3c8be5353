#include "foundation/ebs/Nesting.h"

#include <iterator>

#include "foundation/ert/Error.h"

namespace {

constexpr struct {
  int32 limit;
  const char* name;
} kKinds[] = {{200, "objects"}, {16, "files"}, {8, "templates"}};

thread_local int32 depths[std::size(kKinds)];

}  // namespace

ebs_Nesting::ebs_Nesting(Kind kindA) : kindE(kindA) {
  const auto& [limit, name] = kKinds[kindE];
  if (depths[kindE] == limit) {
    throw ert_Error("ebs_Nesting::ebs_Nesting( Kind kindA ): more than %i %s in each other", limit, name);
  }
  ++depths[kindE];
}

ebs_Nesting::~ebs_Nesting() { --depths[kindE]; }
