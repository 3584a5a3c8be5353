#include "foundation/ebs/Nesting.h"

#include <iterator>

#include "foundation/ert/Error.h"

namespace {

constexpr struct {
  int32 limit;
  const char* name;
} kKinds[] = {{200, "objects"}, {16, "files"}, {8, "templates"}, {8, "repetitions"}};

thread_local int32 depths[std::size(kKinds)];
thread_local int32 withoutFiles;

}  // namespace

ebs_Nesting::ebs_Nesting(Kind kindA) : kindE(kindA) {
  if (kindE == FILES) ebs_WithoutFiles::check();
  const auto& [limit, name] = kKinds[kindE];
  if (depths[kindE] == limit) {
    throw ert_Error("ebs_Nesting::ebs_Nesting( Kind kindA ): more than %i %s in each other", limit, name);
  }
  ++depths[kindE];
}

ebs_Nesting::~ebs_Nesting() { --depths[kindE]; }

ebs_WithoutFiles::ebs_WithoutFiles() { ++withoutFiles; }

ebs_WithoutFiles::~ebs_WithoutFiles() { --withoutFiles; }

void ebs_WithoutFiles::check() {
  if (withoutFiles > 0) throw ert_Error("void ebs_WithoutFiles::check(): this stream may not name files");
}
