#include "engineering/cplogd/text.h"

#include <fcntl.h>
#include <stdio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>

#include "platform/device.h"

namespace cplogd {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";

std::optional<uint32_t> parse_number(std::string_view digits, int base) {
  uint32_t number;
  const char* end = digits.data() + digits.size();
  const auto result = std::from_chars(digits.data(), end, number, base);
  if (result.ec != std::errc() || result.ptr != end) return std::nullopt;
  return number;
}

bool write_all(int fd, std::string_view contents) {
  while (!contents.empty()) {
    const ssize_t count = TEMP_FAILURE_RETRY(write(fd, contents.data(), contents.size()));
    if (count < 0) return false;
    contents.remove_prefix(count);
  }
  return true;
}

}  // namespace

std::string_view next_token(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  const std::string_view token = text.substr(0, text.find_first_of(kBlanks));
  text.remove_prefix(token.size());
  return token;
}

std::optional<uint32_t> parse_c_number(std::string_view token) {
  if (token.starts_with("0x") || token.starts_with("0X")) return parse_number(token.substr(2), 16);
  return parse_number(token, token.starts_with("0") ? 8 : 10);
}

std::optional<uint32_t> parse_decimal(std::string_view token) { return parse_number(token, 10); }

int read_config_lines(
    const std::string& path,
    const std::function<void(int number, std::string_view keyword, std::string_view arguments)>& line) {
  const int fd = open(platform::DevicePath(path).c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
  FILE* file = fd < 0 ? nullptr : fdopen(fd, "r");
  if (!file) return -1;
  char buffer[1024];
  for (int number = 1; fgets(buffer, sizeof buffer, file); ++number) {
    std::string_view text = buffer;
    const std::string_view keyword = next_token(text);
    if (!keyword.empty() && keyword[0] != '#') line(number, keyword, text);
  }
  fclose(file);
  return 0;
}

int replace_file(const std::string& path, std::string_view contents) {
  const std::string target = platform::DevicePath(path), aside = target + ".new";
  mkdir(target.substr(0, target.rfind('/')).c_str(), 0770);
  const int fd = open(aside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0644);
  if (fd < 0) return -1;
  const bool written = write_all(fd, contents) && fsync(fd) == 0;
  if (close(fd) == 0 && written && rename(aside.c_str(), target.c_str()) == 0) return 0;
  unlink(aside.c_str());
  return -1;
}

}  // namespace cplogd
