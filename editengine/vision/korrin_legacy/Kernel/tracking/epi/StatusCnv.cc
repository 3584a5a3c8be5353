#include "tracking/epi/StatusCnv.h"

#include "foundation/ebs/Fields.h"

void epi_StatusCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(200, staticClassId());
  if (fieldsA.writing()) fieldsA.text("#new status = ( (old status) & (status and) ) ^ (status xor)\n");
  fieldsA("status AND = ", statusAndE);
  fieldsA("status XOR = ", statusXorE);
  endComment(fieldsA, staticClassId());
}

void epi_StatusCnv::inProcess() const { dcr().status() = (dcr().status() & statusAndE) ^ statusXorE; }
