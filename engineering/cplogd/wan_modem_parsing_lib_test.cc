#include <cutils/properties.h>
#include <gmock/gmock.h>

#include "engineering/cplogd/test_storage.h"
#include "engineering/cplogd/wan_modem_log_handler.h"

namespace cplogd {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;
using ::testing::Pair;

std::string word(uint32_t value) {
  std::string bytes;
  for (int i = 0; i < 4; ++i) bytes += static_cast<char>(value >> 8 * i);
  return bytes;
}

std::string section(char type, char flags, uint32_t offset, uint32_t size) {
  return std::string{type, flags, 0, 0} + word(offset) + word(size);
}

const std::string kDigest = "\x01\x23\x45\x67\x89\xAB\xCD\xEF" + std::string(12, '\xFA');
const std::string kDigestText = "0123456789ABCDEFFAFAFAFAFAFAFAFAFAFAFAFA";
const std::string kDatabase = random_bytes(100'000);
const std::string kHead = "QXM1" + std::string(8, 0);

TEST(SaveLogParsingLib, CopiesTheDatabaseOfTheModemImage) {
  TestStorage test;
  property_set("ro.product.partitionpath", "/dev/block/");
  property_set("persist.modem.lf.nvp", "l_");
  const std::string top = "/data/modem_log";
  std::filesystem::create_directories(test.handset.Path(top));
  const auto save = [&](const std::string& image) {
    test.handset.Write("/dev/block/l_modem", image);
    return WanModemLogHandler::save_log_parsing_lib(top, CT_4MODE);
  };

  const uint32_t size = 20 + kDatabase.size();
  for (const std::string& bad : {
           std::string("QXM1"), "QXM2" + std::string(8, 0) + section(2, 5, 24, size) + kDigest + kDatabase,
           kHead + section(1, 1, 24, size) + kDigest + kDatabase,                    // no database
           kHead + section(2, 1, 24, size) + kDigest + kDatabase,                    // without a digest
           kHead + section(2, 5, 24, 19) + kDigest + kDatabase,                      // smaller than its digest
           kHead + section(2, 5, 24, size) + kDigest + kDatabase.substr(0, 99'999),  // cut
       }) {
    EXPECT_EQ(save(bad), -1);
    EXPECT_THAT(test.files(), IsEmpty());
  }

  const std::string image = kHead + section(1, 0, 0, 7) + section(2, 5, 40, size) + "gap." + kDigest + kDatabase;
  const auto is_saved = ElementsAre(Pair("modem_db.gz", kDatabase), Pair("sha1.txt", kDigestText));
  EXPECT_EQ(save(image), 0);
  EXPECT_THAT(test.files(), is_saved);

  // What fits the image is left alone, what does not is copied again.
  const std::string other(kDatabase.size(), 'x');
  test.handset.Write(top + "/modem_db.gz", other);
  EXPECT_EQ(save(image), 0);
  EXPECT_EQ(test.handset.Read(top + "/modem_db.gz"), other);
  test.handset.Write(top + "/sha1.txt", kDigestText.substr(1));
  EXPECT_EQ(save(image), 0);
  EXPECT_THAT(test.files(), is_saved);
}

}  // namespace
}  // namespace cplogd
