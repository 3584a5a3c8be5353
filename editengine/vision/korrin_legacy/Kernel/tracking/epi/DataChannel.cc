#include "tracking/epi/DataChannel.h"

#include "foundation/ebs/Fields.h"

epi_DataChannel& epi_DataChannel::operator=(const epi_DataChannel& channelA) {
  if (this == &channelA) return *this;
  epi_Module::operator=(channelA);
  suppressCopyE = channelA.suppressCopyE;
  maxBufferSizeE = channelA.maxBufferSizeE;
  storedE.clear();
  for (const epi_CommonDCR& carrier : channelA.storedE) storedE.emplace_back().copy(carrier);
  return *this;
}

void epi_DataChannel::fields(ebs_Fields& fieldsA) {
  epi_Module::fields(fieldsA);
  int32 maxSize = maxBufferSizeE, size = bufferSize();
  fieldsA("max buffer size = ", maxSize);
  fieldsA("buffer size =     ", size);
  fieldsA("suppress copy =   ", suppressCopyE);
  if (fieldsA.reading()) {
    clearBuffer();
    maxBufferSize(maxSize);
  }
  for (int32 i = 0; i < size; ++i) {
    if (fieldsA.writing()) {
      fieldsA.value(storedE[i]);
    } else {
      epi_CommonDCR carrier;
      fieldsA.value(carrier);
      in(carrier);
    }
  }
}

void epi_DataChannel::free() {
  clearBuffer();
  maxBufferSizeE = 0;
  suppressCopyE = false;
}

void epi_DataChannel::maxBufferSize(int32 sizeA) {
  if (sizeA < 0) {
    throw ert_Error("void epi_DataChannel::maxBufferSize( int32 sizeA ): sizeA = %i < 0", sizeA);
  }
  if (sizeA != maxBufferSizeE) clearBuffer();
  maxBufferSizeE = sizeA;
}

epi_CommonDCR epi_DataChannel::operator[](int32 indexA) const {
  if (indexA >= 0 && indexA < bufferSize()) return storedE[indexA];
  throw ert_RangeError(
      "epi_CommonDCR epi_DataChannel::operator[]( int32 indexA ) const: indexA = '%i' is out of range [0,%i]", indexA,
      bufferSize() - 1);
}

void epi_DataChannel::inProcess() const {
  if (full()) return;
  epi_CommonDCR& incoming = epi_Module::dcr();
  if (suppressCopyE) {
    storedE.push_back(incoming);
    incoming.free();
  } else {
    storedE.emplace_back().copy(incoming);
  }
}

void epi_DataChannel::outProcess() const {
  outDcrE.setApproved(false);
  if (empty()) return;
  outDcrE = storedE.front();
  outDcrE.setApproved(true);
  storedE.pop_front();
}
