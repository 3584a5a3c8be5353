#include "recognition/vcr/IdxSimArr.h"

void vcr_IdxSimArr::fields(ebs_Fields& fieldsA) {
  ebs_Object::fields(fieldsA);
  fieldsA.version(100, staticClassId());
  fieldsA.text("{\n");
  const int32 count = fieldsA.count("size = ", size(), sizeof(vcr_IdxSim));
  fieldsA.text(" ");
  if (fieldsA.reading()) size(0);
  for (int32 i = 0; i < count; ++i) fieldsA.value(fieldsA.reading() ? append() : (*this)[i]);
  fieldsA.text("\n}\n");
}

int32 vcr_IdxSimArr::find(int32 idxA) const {
  return int32(std::find_if(begin(), end(), [=](const vcr_IdxSim& pair) { return pair.idxE == idxA; }) - begin());
}

void vcr_IdxSimArr::reserve(int32 sizeA) {
  if (sizeA <= allocatedSize()) return;
  const int32 oldSize = size();
  size(sizeA, true);
  size(oldSize);
}

vcr_IdxSim vcr_IdxSimArr::pop() {
  const vcr_IdxSim last = (*this)[size() - 1];
  size(size() - 1);
  return last;
}

void vcr_IdxSimArr::moveUp(int32 positionA) {
  for (int32 i = positionA; i + 1 < size() && (*this)[i].simE > (*this)[i + 1].simE; ++i) {
    std::swap((*this)[i], (*this)[i + 1]);
  }
}

void vcr_IdxSimArr::insertTopN(const vcr_IdxSim& pairA, int32 sizeA) {
  if (size() < sizeA) {
    append(pairA);
    for (int32 i = size() - 1; i > 0 && (*this)[i - 1].simE > (*this)[i].simE; --i) {
      std::swap((*this)[i - 1], (*this)[i]);
    }
  } else if (size() > 0 && pairA.simE > (*this)[0].simE) {
    (*this)[0] = pairA;
    moveUp(0);
  }
}

void vcr_IdxSimArr::updateTopN(const vcr_IdxSim& pairA, int32 sizeA) {
  if (size() == 0 || !(pairA.simE > (*this)[0].simE)) return;
  const int32 position = find(pairA.idxE);
  if (position == size()) return insertTopN(pairA, sizeA);
  (*this)[position] = pairA;
  moveUp(position);
}
