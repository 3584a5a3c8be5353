#pragma once

#include <stdint.h>

#include <memory>
#include <vector>

// Images that the application ships for the renderer. They are read before there is a GL surface and wait here; every
// new surface uploads them again. Any thread.
namespace lumora_editing_mobile {

struct PendingImage {
  int width = 0;
  int height = 0;
  int look_count = 0;         // the tables of a look strip lie side by side; 0 for other images
  std::vector<uint8_t> rgba;  // rows from top to bottom without gaps
};

void SetLookupTableData(int width, int height, int look_count, std::vector<uint8_t> rgba);
void SetEasterEggImage(int width, int height, std::vector<uint8_t> rgba);

// Null until the image is set. It stays valid when another one replaces it.
std::shared_ptr<const PendingImage> GetLookupTableData();
std::shared_ptr<const PendingImage> GetEasterEggImage();

}  // namespace lumora_editing_mobile
