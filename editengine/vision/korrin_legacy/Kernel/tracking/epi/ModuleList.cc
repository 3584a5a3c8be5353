#include "tracking/epi/ModuleList.h"

#include <limits>
#include <string>

#include "foundation/ebs/Fields.h"
#include "foundation/ebs/Nesting.h"

namespace {

// The comment in front of each member in a text.
std::string titleOf(int32 indexA, const epi_Module& moduleA) {
  const std::string line(80, '#'), space = "#" + std::string(78, ' ') + "#";
  std::string title = "#         ( " + std::to_string(indexA) + " )   Module " + moduleA.classId().name();
  if (title.size() < 79) title.resize(79, ' ');
  return "\n" + line + "\n" + space + "\n" + title + "#\n" + space + "\n" + line + "\n";
}

}  // namespace

epi_ModuleList& epi_ModuleList::operator=(const epi_ModuleList& listA) {
  if (this == &listA) return *this;
  free();
  epi_Module::operator=(listA);
  modeE = listA.modeE;
  sharedItemsE = listA.sharedItemsE;
  for (int32 i = 0; i < listA.size(); ++i) insert(i, listA.module(i));
  return *this;
}

bool epi_ModuleList::convertFrom(const ebs_Object& objectA) {
  if (!objectA.isKindOf(ebs_ObjectFList::staticClassId()) && !objectA.isKindOf(ebs_ObjectList::staticClassId())) {
    return false;
  }
  free();
  processApprovedOnlyE = false;
  modeE = epi_SEQUENTIAL_PROCESSING;
  const auto& list = dynamic_cast<const ebs_ObjectCollection&>(objectA);
  for (int32 i = 0; i < list.size(); ++i) {
    const ebs_ObjectPtr object = list.objectPtr(i);
    if (const auto* const module = dynamic_cast<const epi_Module*>(object.ptr())) insert(size(), *module);
  }
  return true;
}

void epi_ModuleList::fields(ebs_Fields& fieldsA) {
  if (fieldsA.reading() && readOtherForm(fieldsA.in())) return;
  epi_Module::fields(fieldsA);
  fieldsA.namedVersion(201, staticClassId());
  fieldsA("module list mode = ", modeE);
  if (fieldsA.writing()) {
    if (!fieldsA.isText()) fieldsA.out() << size();
    for (int32 i = 0; i < size(); ++i) {
      fieldsA.text(titleOf(i, module(i)).c_str()).value(module(i)).text("\n");
    }
    fieldsA.text("\nend_of_list\n");
  } else {
    free();
    readMembers(fieldsA.in());
  }
  if (fieldsA.writing() || fieldsA.version() >= 201) fieldsA("shared item manager = ", sharedItemsE);
  endComment(fieldsA, staticClassId());
}

void epi_ModuleList::readMembers(esm_InStream& inA) {
  const auto readMember = [&] {
    epi_ModulePtr module;
    module.load(inA);
    if (!module) inA.error("epi_ModuleList::read( esm_InStream& inA ): module expected");
    insert(size(), module);
  };
  if (!inA.isText()) {
    for (int32 left = inA.readCount(); left > 0; --left) readMember();
    return;
  }
  while (!inA.check("end_of_list")) {
    if (inA.atEnd()) {
      inA.error("epi_ModuleList::read( esm_InStream& inA ): unexpected end of file; 'end_of_list' expected");
    }
    readMember();
  }
}

// Reads a list that is given by another object, unless the stream has its usual form.
bool epi_ModuleList::readOtherForm(esm_InStream& inA) {
  const ebs_ClassId cid = ebs_ClassId().peek(inA);
  if (cid.isKindOf(staticClassId())) {
    const esm_InStream::Mark mark = inA.mark();
    if (!inA.isText() || !inA.check(cid.name()) || !inA.check("via")) {
      inA.reset(mark);
      return false;
    }
    ebs_ObjectRef object;
    inA >> object;
    copy(object.object<ebs_Object>());
  } else if (cid.isKindOf(ebs_ObjectFList::staticClassId()) || cid.isKindOf(ebs_ObjectList::staticClassId())) {
    ebs_ObjectFList list;
    inA >> list;
    copy(list);
  } else {
    throw ert_Error("esm_InStream& epi_ModuleList::read( esm_InStream& inA ): cannot convert file of '%s' to '%s'",
                    cid.name(), staticClassId().name());
  }
  return true;
}

void epi_ModuleList::init() const {
  for (int32 i = 0; i < size(); ++i) module(i).init();
  sharedItemsE.init();
}

void epi_ModuleList::free() {
  dropResults();
  for (int32 i = 0; i < size(); ++i) module(i).setParent(nullptr);
  membersE.clear();
}

void epi_ModuleList::freeWorkMemory() {
  for (int32 i = 0; i < size(); ++i) module(i).freeWorkMemory();
}

epi_Module& epi_ModuleList::module(int32 indexA) {
  if (indexA >= 0 && indexA < size()) return *membersE[indexA];
  throw ert_RangeError("epi_Module& epi_ModuleList::module( int32 indexA ): indexA = %i is out of range [ 0, %i ] ",
                       indexA, size() - 1);
}

const epi_Module& epi_ModuleList::module(int32 indexA) const {
  if (indexA >= 0 && indexA < size()) return *membersE[indexA];
  throw ert_RangeError(
      "const epi_Module& epi_ModuleList::module( int32 indexA ) const: indexA = %i is out of range [ 0, %i ] ", indexA,
      size() - 1);
}

epi_Module& epi_ModuleList::insert(int32 indexA, const ebs_ClassId& classIdA) {
  if (!classIdA.isKindOf(epi_Module::staticClassId())) {
    throw ert_Error(
        "epi_Module& epi_ModuleList::insert( int32 indexA, const ebs_ClassId& classIdA ): cannot put class '%s' in "
        "module list since it is not derived from epi_Module",
        classIdA.name());
  }
  return insert(indexA, epi_ModulePtr().create(classIdA));
}

epi_Module& epi_ModuleList::insert(int32 indexA, const epi_Module& moduleA) {
  epi_ModulePtr copy;
  copy = moduleA.clone();
  return insert(indexA, copy);
}

epi_Module& epi_ModuleList::insert(int32 indexA, const epi_ModulePtr& modulePtrA) {
  membersE.insert(indexA, modulePtrA);
  modulePtrA->setParent(this);
  return *modulePtrA;
}

epi_DataFlowType epi_ModuleList::dataFlowType() const {
  if (size() == 0) return epi_DATA_PROCESS;
  const epi_DataFlowType first = module(0).dataFlowType();
  if (first == epi_DATA_SOURCE) return first;
  // An only member is asked once: lists in each other would double the questions with each.
  const epi_DataFlowType last = size() == 1 ? first : module(size() - 1).dataFlowType();
  return last == epi_DATA_SINK ? last : epi_DATA_PROCESS;
}

void epi_ModuleList::reset() {
  dropResults();
  for (int32 i = 0; i < size(); ++i) module(i).reset();
}

void epi_ModuleList::setGraphicsPtr(const egr_GraphicsPtr& graphicsPtrA) {
  epi_Module::setGraphicsPtr(graphicsPtrA);
  for (int32 i = 0; i < size(); ++i) module(i).setGraphicsPtr(graphicsPtrA);
}

epi_Module* epi_ModuleList::executor(const ebs_String& commandA, const char* signatureA) const {
  epi_Module* found = nullptr;
  for (int32 i = 0; i < size(); ++i) {
    if (!module(i).canExecute(commandA)) continue;
    if (found) {
      throw ert_Error("%s:\nAmbiguous command '%s' in ModuleList\nMore than one submodule executes command", signatureA,
                      commandA.c_str());
    }
    found = membersE[i].ptr();
  }
  return found;
}

const void* epi_ModuleList::execute(const ebs_String& commandA, const void* argPtrA) {
  epi_Module* const member =
      executor(commandA, "const void* epi_ModuleList::execute( const ebs_String& commandA, const void* argPtrA )");
  return member ? member->execute(commandA, argPtrA) : epi_Module::execute(commandA, argPtrA);
}

ebs_ObjectPtr epi_ModuleList::execute(const ebs_String& commandA, const ebs_ObjectList& objectListA) {
  epi_Module* const member = executor(
      commandA,
      "ebs_ObjectPtr epi_ModuleList::execute( const ebs_String& commandA, const ebs_ObjectList& objectListA )");
  return member ? member->execute(commandA, objectListA) : epi_Module::execute(commandA, objectListA);
}

bool epi_ModuleList::canExecute(const ebs_String& commandA) const {
  for (int32 i = 0; i < size(); ++i) {
    if (module(i).canExecute(commandA)) return true;
  }
  return false;
}

ebs_ObjectPtr epi_ModuleList::sharedObject(const ebs_String& nameA) const {
  if (const epi_SharedItem* const item = sharedItemsE.find(nameA)) return item->sharedRefE;
  return epi_Module::sharedObject(nameA);
}

void epi_ModuleList::inProcess() const {
  if (size() == 0) return;
  epi_CommonDCR& carrier = dcr();
  if (dataFlowType() == epi_DATA_SOURCE) {
    throw ert_Error("void epi_ModuleList::inProcess() const: Data flow type is %s. Module cannot receive data.",
                    epi_name(epi_DATA_SOURCE));
  }
  if (dataFlowType() == epi_DATA_SINK) {
    for (int32 i = 0; i < size() - 1; ++i) carrier >> module(i) >> carrier;
    carrier >> module(size() - 1);
    return;
  }
  switch (modeE) {
    case epi_SEQUENTIAL_PROCESSING:
      runInSequence(carrier);
      break;
    case epi_SELECT_HIGHEST_CONFIDENCE:
    case epi_SELECT_FIRST_APPROVAL:
      selectBest(carrier);
      break;
    case epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT:
      selectBestCopy(carrier);
      break;
    default:
      epi_name(modeE);  // throws
  }
  progressE->next = Progress::FIRST_RESULT;
}

void epi_ModuleList::runInSequence(epi_CommonDCR& carrierA) const {
  for (int32 i = 0; i < size(); ++i) carrierA >> module(i) >> carrierA;
  if (carrierA.approved()) return;
  epi_CommonDCR other;
  if (nextResult(size() - 1, other)) carrierA = other;
}

void epi_ModuleList::selectBest(epi_CommonDCR& carrierA) const {
  epi_CommonDCR best;
  float bestConfidence = -std::numeric_limits<float>::max();
  for (int32 i = 0; i < size(); ++i) {
    // A new one for each, so that none takes over what a loser left.
    epi_CommonDCR carrier;
    carrier.copy(carrierA);
    carrier >> module(i) >> carrier;
    const bool isFirst = modeE == epi_SELECT_FIRST_APPROVAL && carrier.approved();
    if (!isFirst && !(carrier.confidence() >= bestConfidence)) continue;
    best = carrier;
    progressE->winner = membersE[i];
    if (isFirst) break;
    bestConfidence = carrier.confidence();
  }
  if (progressE->winner) {
    carrierA = best;
  } else {
    carrierA.setApproved(false);
  }
}

// The members themselves do not run, so that they need no memory for it.
void epi_ModuleList::selectBestCopy(epi_CommonDCR& carrierA) const {
  const ebs_Nesting nesting(ebs_Nesting::REPETITIONS);
  const auto copyOf = [this](int32 indexA) {
    epi_ModulePtr copy;
    copy = module(indexA).clone();
    copy->setParent(this);
    return copy;
  };
  int32 best = 0;
  float bestConfidence = -std::numeric_limits<float>::max();
  for (int32 i = 0; i < size(); ++i) {
    epi_CommonDCR carrier;
    carrier.copy(carrierA);
    carrier >> *copyOf(i) >> carrier;
    if (!(carrier.confidence() > bestConfidence)) continue;
    best = i;
    bestConfidence = carrier.confidence();
  }
  progressE->winner = copyOf(best);
  carrierA >> *progressE->winner >> carrierA;
}

// The next approved result that the member and those before it have.
bool epi_ModuleList::nextResult(int32 indexA, epi_CommonDCR& carrierA) const {
  const epi_Module& member = module(indexA);
  while (!(carrierA = member.out()).approved()) {
    if (indexA == 0 || !nextResult(indexA - 1, carrierA)) return false;
    member.in(carrierA);
  }
  return true;
}

void epi_ModuleList::outProcess() const {
  if (size() == 0) return;
  if (dataFlowType() == epi_DATA_SINK) {
    throw ert_Error("void epi_ModuleList::outProcess() const: Data flow type is %s. Module cannot submit data.",
                    epi_name(epi_DATA_SINK));
  }
  if (progressE->next == Progress::FIRST_RESULT) {
    progressE->next = Progress::MORE_RESULTS;  // the carrier holds it
    return;
  }
  if (progressE->next == Progress::NOTHING && dataFlowType() != epi_DATA_SOURCE) return;
  epi_CommonDCR carrier;
  if (progressE->winner) {
    carrier = progressE->winner->out();
  } else {
    nextResult(size() - 1, carrier);
  }
  dcr() = carrier;
}
