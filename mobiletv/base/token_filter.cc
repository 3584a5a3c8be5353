#include "mobiletv/base/token_filter.h"

#include <utility>

#include "mobiletv/base/debug_log.h"
#include "mobiletv/base/utf8.h"

void TokenFilter::run(ByteInStream* input, int character_set) {
  const LanguageTable language(syntax_);
  language_ = &language;
  input_ = input;
  character_set_ = character_set;
  entry_ = column_ = line_number_ = 0;
  while (get_token() != 0) process_token();
}

int TokenFilter::get_token() {
  token_ = String();
  if ((entry_ & 0xFFFF) != 0) take_unit();
  while (get_unit()) {
    entry_ = next_entry(entry_, unit_);
    if (entry_ >> 16 != 0) return end_token();
    take_unit();
  }
  if ((entry_ & 0xFFFF) == 0) return token_id_ = 0;
  // The end closes the last token as a line feed would.
  entry_ = next_entry(entry_, '\n') & 0xFFFF0000;
  return end_token();
}

int TokenFilter::end_token() {
  token_id_ = entry_ >> 16;
  if (token_id_ != 0) on_action();
  return token_id_;
}

bool TokenFilter::get_unit() {
  if (second_ != 0) {
    unit_ = std::exchange(second_, 0);
    return true;
  }
  const uint32_t character = input_->get_char(character_set_);
  if (character == 0 && input_->ended()) return false;
  char16_t units[2];
  if (encode_utf16(character, units) == 2) second_ = units[1];
  unit_ = units[0];
  return true;
}

uint32_t TokenFilter::next_entry(uint32_t from, char16_t unit) const {
  const bool blank = !strings_expected_ && (unit == '"' || unit == '\'');
  return language_->entry(from & 0xFFFF, LanguageTable::column_of(blank ? ' ' : unit));
}

void TokenFilter::take_unit() {
  token_.append(unit_);
  ++column_;
  if (unit_ == '\n' || unit_ == 0) {
    column_ = 0;
    ++line_number_;
  }
}

void TokenFilter::expect_strings(bool expected) {
  strings_expected_ = expected;
  // The unit that ended the token has begun the next one already.
  if ((entry_ & 0xFFFF) != 0) entry_ = (entry_ & 0xFFFF0000) | next_entry(0, unit_);
}

void TokenFilter::put_warning(const char* text, uint32_t colour) {
  debug_log.set_colour(colour);
  debug_log << "(" << line_number_ + 1 << " : " << column_ << ") : warning: " << text << "\r\n";
  debug_log.set_colour(DebugLog::kWhite);
}
