#pragma once

#include <span>

#include "engineering/nvstored/nv_store.h"

// The modem's write requests on an open NV channel. All words are little-endian and have 32 bits.
//
// The modem sends packets in blocks of 1,044 bytes; a request is a group of packets:
//      0  "VNMR"
//      4  not used
//      8  group: the number of the request
//     12  sub: the number of the packet in its group, from 0
//     16  size of the payload that follows, up to 1,024 bytes
//
// The payloads of a group contain records:
//      0  kind: 0 head, 1 body, 2 tail
//      4  sequence number, one higher in each record
//      8  image (head)
//     12  first sector (body)
//     16  sector count (body); that many sectors of 512 bytes follow, also across packets
//
// The answer has 36 bytes: the packet's header with size 1, one byte (1 accepted or saved, 0 refused or failed), zeros.
// A packet whose payload ends together with a body gets none, nor does one that is damaged or out of turn.
//
// Only a tail saves. A request that ends otherwise leaves the image as it was.
class NvChannel {
 public:
  NvChannel(int fd, NvStore& store) : fd_(fd), store_(store) {}
  bool serve();  // until a read fails; whether anything was read before

 private:
  static constexpr size_t kHeaderSize = 20, kMaxPayload = 1024;
  static constexpr int kNoResponse = -1;

  enum PacketState { kNewGroup, kNextPacket, kRejected, kReadFailed };
  PacketState _getPacket(std::span<const uint8_t>* payload);

  int process(std::span<const uint8_t> payload);  // the response
  void respond(int code);
  void roll_back();

  struct Request {
    bool is_open = false;
    NvSlot* slot = nullptr;  // null until the head came
    uint32_t sequence = 0;   // of the last record
    size_t offset = 0;       // where the next data goes
    size_t expected = 0;     // data bytes until the next record
  };

  const int fd_;
  NvStore& store_;
  uint8_t packet_[kHeaderSize + kMaxPayload] = {};
  uint32_t group_ = ~0u, sub_ = 0;  // of the last good packet
  Request request_;
};
