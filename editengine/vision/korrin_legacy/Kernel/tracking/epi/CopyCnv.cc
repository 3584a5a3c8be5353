#include "tracking/epi/CopyCnv.h"

void epi_CopyCnv::Action::fields(ebs_Fields& fieldsA) {
  if (!fieldsA.isText()) {
    ebs_IntArr values{type, static_cast<int32>(source), static_cast<int32>(destination)};
    fieldsA.value(values);
    if (values.size() < 3) {
      fieldsA.error("ebs_String epi_CopyCnv::convert( const ebs_IntArr& actionA ) const:actionA has size '%i' < 3 ",
                    values.size());
    }
    *this = {ActionType(values[0]), epi_DCRID(values[1]), epi_DCRID(values[2])};
  } else if (fieldsA.writing()) {
    const bool removes = destination == epi_UNUSED;
    fieldsA.text(removes ? "remove    " : type == COPY ? "copy      " : "reference ").value(source);
    if (!removes) fieldsA.text("\tto ").value(destination);
    fieldsA.text("\n");
  } else {
    esm_InStream& in = fieldsA.in();
    const bool removes = in.check("remove");
    type = !removes && in.check("reference") ? REFERENCE : COPY;
    if (!removes && type == COPY && !in.check("copy")) {
      std::string line;
      while (in.peek() && in.peek() != '\n') line += static_cast<char>(in.get());
      in.error("unhandled command '%s'", line.c_str());
    }
    in >> source;
    destination = epi_UNUSED;
    if (removes) return;
    in.check("to");
    in >> destination;
  }
}

void epi_CopyCnv::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(200, staticClassId());
  if (!fieldsA.isText()) return fieldsA.lines(actionsE);
  if (fieldsA.reading()) {
    free();
    while (!fieldsA.in().check("end_of_list")) fieldsA.value(actionsE.append());
    return;
  }
  for (Action& action : actionsE) fieldsA.value(action);
  fieldsA.text("end_of_list\n");
  endComment(fieldsA, staticClassId());
}

void epi_CopyCnv::inProcess() const {
  epi_CommonDCR& carrier = dcr();
  for (const Action& action : actionsE) {
    if (action.destination == epi_UNUSED) {
      carrier.remove(action.source);
      continue;
    }
    const ebs_ObjectPtr source(&carrier.object(action.source));
    carrier.set(action.destination).share(action.type == COPY ? source->clone() : source);
  }
}
