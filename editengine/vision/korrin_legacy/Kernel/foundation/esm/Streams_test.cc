#include <fcntl.h>
#include <unistd.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>
#include <random>
#include <tuple>
#include <vector>

#include "foundation/ert/ErrorTest.h"
#include "foundation/esm/FileStreams.h"
#include "foundation/esm/MemStreams.h"
#include "foundation/esm/StreamRefs.h"

namespace {

using testing::HasSubstr;

// A file that goes with its test.
struct TestFile {
  explicit TestFile(const std::string& contentA, const std::string& extensionA = ".txt")
      : name(testing::TempDir() + "kernel_streams_" + std::to_string(getpid()) + extensionA) {
    std::ofstream(name, std::ios::binary) << contentA;
  }
  ~TestFile() { unlink(name.c_str()); }
  const std::string name;
};

std::string bytesOf(const esm_OutMemStream& outA) {
  return {reinterpret_cast<const char*>(outA.data()), size_t(outA.size())};
}

// 200 KB of labelled numbers in every notation, with comments and line ends between them, against the C library's own
// reading. The blanks in front move the tokens across the edges of the file's window.
TEST(InStream, ReadsTextAsTheCLibraryDoes) {
  std::mt19937 random(1);
  std::vector<std::pair<std::string, std::string>> fields;
  std::string text;
  const char* const gaps[] = {" ", "\n", "\r\n", "\t", " # label = 1\n", "\n#\n\n"};
  const char* const formats[] = {"%.17g", "%+.3E", "%.40f", "%.0f", "%a"};
  while (text.size() < 200000) {
    const std::string label = "label " + std::to_string(random() % 1000) + " =";
    const char* const format = formats[random() % 5];
    const double value = std::ldexp(random() - 2147483648.0, int(random() % 200) - 100);
    char number[128];
    if (format[1] == 'a') {
      std::snprintf(number, sizeof number, "0x%x", uint32(random()));
    } else {
      std::snprintf(number, sizeof number, format, value);
    }
    text += label + gaps[random() % 6] + number + gaps[random() % 6];
    fields.emplace_back(label, number);
  }
  const auto expectFields = [&](esm_InStream& inA) {
    for (const auto& [label, number] : fields) {
      double value = 0;
      inA.expect(label.c_str());
      inA >> value;
      ASSERT_EQ(value, std::strtod(number.c_str(), nullptr)) << number;
    }
    EXPECT_TRUE(inA.atEnd());
  };
  for (size_t shift = 0; shift < 24; ++shift) {
    const TestFile file(std::string(shift, ' ') + text);
    esm_InFStream in(file.name, esm_IO_DETECT);
    expectFields(in);
  }
  esm_InMemStream in(text.data(), text.size(), esm_IO_DETECT);
  expectFields(in);
}

// One value of each type; the text that Python prints for them and the bytes of its struct.pack('<?BbHhIiqfd', ...).
using Values = std::tuple<bool, uint8, int8, uint16, int16, uint32, int32, int64, float, double>;
const Values kValues = {true,        200,      -100, 60000, -30000, 4000000000, -2000000000, -9000000000000000000,
                        3.14159265f, -2.5e-300};
const std::string kText = "true 200 -100 60000 -30000 4000000000 -2000000000 -9000000000000000000 3.14159 -2.5e-300 ";
constexpr unsigned char kPacked[] = {0x01, 0xc8, 0x9c, 0x60, 0xea, 0xd0, 0x8a, 0x00, 0x28, 0x6b, 0xee, 0x00,
                                     0x6c, 0xca, 0x88, 0x00, 0x00, 0x7c, 0x1d, 0xaf, 0x93, 0x19, 0x83, 0xdb,
                                     0x0f, 0x49, 0x40, 0x2f, 0x30, 0xb7, 0xb3, 0xa7, 0xc9, 0xba, 0x81};

Values readValues(esm_InStream& inA) {
  Values values;
  std::apply([&](auto&... valuesA) { (inA >> ... >> valuesA); }, values);
  return values;
}

TEST(Streams, CarryEachTypeInBothForms) {
  const std::string packed(reinterpret_cast<const char*>(kPacked), sizeof kPacked);
  esm_OutMemStream text(esm_IO_TEXT), binary(esm_IO_BINARY);
  std::apply([&](const auto&... valuesA) { ((text << valuesA << " "), ...); }, kValues);
  std::apply([&](const auto&... valuesA) { (binary << ... << valuesA); }, kValues);
  EXPECT_EQ(bytesOf(text), kText);
  EXPECT_EQ(bytesOf(binary), packed);

  esm_InMemStream textIn(kText.data(), kText.size(), esm_IO_TEXT);
  Values values = readValues(textIn);
  EXPECT_FLOAT_EQ(std::get<float>(values), 3.14159f);  // six digits
  std::get<float>(values) = std::get<float>(kValues);
  EXPECT_EQ(values, kValues);

  const TestFile file(packed);
  esm_InFStream fileIn(file.name, esm_IO_BINARY);
  EXPECT_EQ(readValues(fileIn), kValues);
  for (size_t size = 0; size < packed.size(); ++size) {
    esm_InMemStream in(packed.data(), size, esm_IO_BINARY);
    EXPECT_THAT(ert_messageOf([&] { readValues(in); }), HasSubstr("could not read binary value")) << size;
  }
}

template <class Number>
Number numberIn(const char* textA) {
  esm_InMemStream in(textA, std::strlen(textA), esm_IO_TEXT);
  Number number = 7;
  in >> number;
  return number;
}

TEST(InStream, ReadsEveryNotationOfANumber) {
  EXPECT_EQ(numberIn<int32>(" # 5\n 0x1F"), 31);
  EXPECT_EQ(numberIn<uint32>("12e3"), 12000u);
  EXPECT_EQ(numberIn<uint32>("-5"), 0u);
  EXPECT_EQ(numberIn<int64>("1e2000000000"), 0);
  EXPECT_EQ(numberIn<uint8>("256"), 0);
  EXPECT_EQ(numberIn<int32>("x"), 0);
  EXPECT_EQ(numberIn<float>("0x1F"), 31);
  EXPECT_EQ(numberIn<double>("1.05"), 1.05);
  EXPECT_EQ(numberIn<double>("1e2000000000"), std::numeric_limits<double>::infinity());
  EXPECT_EQ(numberIn<double>("0.1e-2000000000"), 0);
  EXPECT_EQ(numberIn<bool>("TRUE"), true);
  EXPECT_EQ(numberIn<bool>("0"), false);
  EXPECT_THROW(numberIn<bool>("True"), esm_Error);
}

TEST(InStream, ALiteralThatDoesNotMatchStaysWhereItIs) {
  const std::string text = "#\n size = 1\n ab";
  esm_InMemStream in(text.data(), text.size(), esm_IO_TEXT);
  EXPECT_FALSE(in.check("sizes"));
  EXPECT_TRUE(in.peekCheck("size"));
  EXPECT_EQ(ert_messageOf([&] { in.expect("size  ="); }),
            "ert_Error esm_InStream parse error in line 2:\nreading  'size = 1'\nexpected 'size  ='\n");
  EXPECT_FALSE(in.check("abc"));  // at the end of the data
  EXPECT_TRUE(in.check("ab"));
  EXPECT_EQ(in.get(), 0);
  in.putBack(0);
  EXPECT_TRUE(in.eof());
}

TEST(InStream, RefusesCountsBeyondItsData) {
  const int32 counts[] = {-1, 3, 2, 0, 0};
  esm_InMemStream in(counts, sizeof counts, esm_IO_BINARY);
  EXPECT_THROW(in.readCount(), ert_Error);
  EXPECT_THROW(in.readCount(8), ert_Error);
  EXPECT_EQ(in.readCount(4), 2);
}

TEST(InStream, DetectsItsForm) {
  const std::pair<std::string, int32> cases[] = {
      {"", 2},
      {{0, 3}, 3},
      {{1, 0}, 3},
      {{3, 0}, 5},
      {{'I', 'I', '*', 0}, 6},
      {{'M', 'M', 0, '*'}, 6},
      {{'B', 'M', 1, 1, 1, 1, 0}, 7},
      {"BM11111", 2},
      {"ebs_IntObj 1", 2},
  };
  for (const auto& [bytes, ioType] : cases) {
    EXPECT_EQ(esm_InMemStream(bytes.data(), bytes.size(), esm_IO_DETECT).ioType(), ioType) << bytes;
  }
  EXPECT_EQ(esm_InFStream(TestFile("text", ".BMP").name, esm_IO_DETECT).ioType(), esm_IO_BMP);
}

TEST(FileStreams, SayWhyAFileDoesNotOpen) {
  EXPECT_EQ(ert_messageOf([] { esm_InFStream("no\\file", esm_IO_TEXT); }),
            "esm_NotFoundError void esm_InFStream::open( const ert_String& fileA, esm_IOType ioTypeA ): (File "
            "'no\\file') File not found");
  EXPECT_THROW(esm_InFStream("/", esm_IO_TEXT), esm_AccessError);
}

TEST(FileStreams, WriteThroughADescriptor) {
  const TestFile file("");
  const int32 fd = open(file.name.c_str(), O_RDWR);
  {
    esm_OutFStream out(fd, esm_IO_BINARY);
    for (int32 i = 0; i < 10000; ++i) out << i;
    out.seekp(4 * 5000, esm_SEEK_START);
    out << int32(-1);
    EXPECT_EQ(out.length(), 40000);
    EXPECT_THROW(out.seekp(1, esm_SEEK_END), esm_BoundsError);
  }
  esm_InFStream in(fd, esm_IO_BINARY);
  std::vector<int32> numbers(10000);
  in.read(numbers.data(), sizeof(int32), 10000);
  EXPECT_EQ(numbers[4999], 4999);
  EXPECT_EQ(numbers[5000], -1);
  EXPECT_EQ(numbers[9999], 9999);
  close(fd);
}

// What the window holds costs no call of the system: it is there when the file is empty.
TEST(FileStreams, ReadSmallValuesThroughTheWindow) {
  std::string content = "-";  // so that a value lies across the window's edge
  for (int32 i = 0; i < 10000; ++i) content.append(reinterpret_cast<const char*>(&i), sizeof i);
  const TestFile file(content);
  esm_InFStream in(file.name, esm_IO_BINARY);
  in.get();
  for (int32 i = 0; i < 8000; ++i) {
    if (i == 5000) std::ofstream(file.name).close();  // empties the file
    int32 number = -1;
    in >> number;
    ASSERT_EQ(number, i);
  }
}

TEST(FileStreams, AFullDiskIsAnError) {
  const int32 fd = open("/dev/full", O_WRONLY);
  esm_OutFStream out(fd, esm_IO_TEXT);
  out << "lost";
  EXPECT_THROW(out.sync(), esm_Error);
  close(fd);
}

TEST(OutStream, IndentsTheLinesOfText) {
  esm_OutMemStream out(esm_IO_TEXT);
  out.incIndent();
  out.incIndent();
  out << "a\n\nb";
  EXPECT_EQ(bytesOf(out), "\t\ta\n\n\t\tb");
}

TEST(StreamRefs, ForwardToWhatIsAttached) {
  EXPECT_THAT(ert_messageOf([] { esm_OutStreamRef().write("a"); }),
              HasSubstr("_put( uint8 byteA ): no output stream attached"));
  const TestFile file("size = 5");
  const int32 fd = open(file.name.c_str(), O_RDWR);
  esm_InStreamRef in(fd);
  EXPECT_TRUE(in.check("size ="));
  int32 size = 0;
  in >> size;
  EXPECT_EQ(size, 5);
  close(fd);
}

}  // namespace
