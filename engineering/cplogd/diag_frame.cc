#include "engineering/cplogd/diag_frame.h"

#include "engineering/little_endian.h"

namespace cplogd {
namespace {

constexpr uint8_t kFlag = 0x7E;
constexpr uint8_t kEscape = 0x7D;
constexpr uint8_t kEscapeBit = 0x20;
constexpr size_t kMaxMessageSize = 65536;

}  // namespace

std::vector<uint8_t> encode_diag_frame(uint8_t type, uint8_t subtype, std::span<const uint8_t> payload) {
  std::vector<uint8_t> message(kDiagHeaderSize);
  put_le16(&message[4], static_cast<uint16_t>(kDiagHeaderSize + payload.size()));
  message[6] = type;
  message[7] = subtype;
  message.insert(message.end(), payload.begin(), payload.end());

  std::vector<uint8_t> frame = {kFlag};
  for (const uint8_t byte : message) {
    const bool escape = byte == kFlag || byte == kEscape;
    if (escape) frame.push_back(kEscape);
    frame.push_back(escape ? byte ^ kEscapeBit : byte);
  }
  frame.push_back(kFlag);
  return frame;
}

bool DiagDecoder::decode(std::span<const uint8_t>& input) {
  if (complete_) message_.clear();
  complete_ = false;
  for (size_t i = 0; i < input.size(); ++i) {
    const uint8_t byte = input[i];
    if (byte == kFlag) {
      // The end of a message, and perhaps the start of the next: memory dumps need not be cut into proper frames.
      complete_ = state_ == kInside && message_.size() >= kDiagHeaderSize;
      state_ = kInside;
      if (complete_) {
        input = input.subspan(i + 1);
        return true;
      }
      message_.clear();
    } else if (state_ == kInside && byte == kEscape) {
      state_ = kEscaped;
    } else if (state_ != kWaiting && message_.size() < kMaxMessageSize) {
      message_.push_back(state_ == kEscaped ? byte ^ kEscapeBit : byte);
      state_ = kInside;
    } else {
      message_.clear();
      state_ = kWaiting;
    }
  }
  input = {};
  return false;
}

}  // namespace cplogd
