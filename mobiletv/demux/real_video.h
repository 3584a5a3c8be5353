#pragma once

#include <stdint.h>

#include "mobiletv/codec_base/packet.h"

// RealMedia files cut pictures into slices and put one or more into a packet. A packet is a row of
//
//   kind      2 bits: 0 a slice, 1 a picture alone, 2 the last slice, 3 a picture among others
//   slices    6 bits, half the number of the picture's slices
//   sequence  8 bits, of which the lowest 7 count the slices from 1; not with kind 3
//   size      of the whole picture
//   position  of the slice; with kind 2 its size
//   number    of the picture, 8 bits
//   data
//
// A picture alone has neither size nor position nor number.
//
// Size and position have 14 bits behind the bits 01, or 30 bits behind 00.
//
// Decoders want whole pictures with a table of their slices in front:
//
//   slices - 1                8 bits
//   for each: 1, its offset   32 bits each, little endian
class RealVideoJoiner {
 public:
  // Takes the next packet. Pictures that are complete with it go to the list; the first one has the packet's time.
  void add(const FFAVPacket& packet, PacketList& pictures);

 private:
  struct Header;
  bool add_slice(const Header& header, const uint8_t* data, int size);
  void finish_picture();

  PacketPtr picture_;        // that slices are still missing of; its table has room for all
  int picture_number_ = -1;  // of the last one
  int picture_size_ = 0;     // when it is complete, with the table
  int slices_ = 0;           // in the table
  int used_slices_ = 0;
};
