// Turns a model's text, and the files that it names, into the one binary stream that applications load:
// pack_model MODEL.txt MODEL.emd

#include <cstdio>
#include <fstream>

#include "foundation/ebs/ObjectRef.h"
#include "foundation/esm/FileStreams.h"
#include "patch_detectors/vlf/Library.h"

int main(int argc, char** argv) {
  if (argc != 3) return std::fprintf(stderr, "usage: pack_model MODEL.txt MODEL.emd\n"), 2;
  try {
    vlf_initLib();
    esm_InFStream in(argv[1], esm_IO_TEXT);
    ebs_ObjectRef model;
    in >> model;
    ert_TmplArr<uint8> bytes;
    model->writeBytes(bytes, esm_IO_BINARY);
    std::ofstream out(argv[2], std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    out.close();
    return out ? 0 : 1;
  } catch (const ert_Error& error) {
    return std::fprintf(stderr, "%s\n", error.message()), 1;
  }
}
