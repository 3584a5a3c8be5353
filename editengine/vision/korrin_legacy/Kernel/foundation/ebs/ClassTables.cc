#include "foundation/ebs/ClassTables.h"

#include <cstring>

#include "foundation/ert/Error.h"

const ebs_ClassTable& ebs_classTable(const char* prefixA) {
  for (const ebs_ClassTable& table : prefixA[0] == 'v' ? ebs_vClassTables() : ebs_eClassTables()) {
    if (!std::strncmp(table.prefix, prefixA, 3)) return table;
  }
  throw ert_Error("const ebs_ClassTable& ebs_classTable( const char* prefixA ): no class table for '%s'", prefixA);
}

const ebs_ClassId& ebs_tableEntry(const char* classNameA) {
  if (const ebs_ClassId* const classId = ebs_findIn(ebs_classTable(classNameA).classes, classNameA)) return *classId;
  throw ert_Error("const ebs_ClassId& ebs_tableEntry( const char* classNameA ): no class table has '%s'", classNameA);
}
