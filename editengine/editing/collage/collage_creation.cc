#include "editing/collage/collage_creation.h"

#include <vector>

#include "base/log_message.h"
#include "editing/collage/encode_collage_image.h"
#include "editing/collage/mix_layout_computation.h"
#include "thread/thread_pool.h"

namespace lumora_editing_collage {
namespace {

constexpr int kDrawingThreads = 4;

}  // namespace

void CreateCollage(const PhotoList& photo_list, CollageClient* client, std::string* output) {
  CHECK(client);
  output->clear();

  std::vector<TilePlacement> placements;
  const float canvas_ratio = static_cast<float>(client->GetOutputWidth()) / client->GetOutputHeight();
  if (!ComputeMixLayout(photo_list, canvas_ratio, &placements)) {
    client->SetError("Fail to compute the layout.");
    return;
  }
  OutputImage* const image = client->CreateOutputImage(client->GetOutputWidth(), client->GetOutputHeight());
  if (!image) {
    client->SetError("Client fails to create an output image.");
    return;
  }

  {
    ThreadPool pool(kDrawingThreads);
    pool.StartWorkers();
    for (size_t i = 0; i < placements.size(); ++i) {
      pool.Add(
          NewCallback(client, &CollageClient::DrawTile, i, placements[i].crop, DestinationRect(placements[i]), image));
    }
  }  // waits for all tiles

  if (!EncodeCollageImage(client->GetOutputPixels(image), client->GetOutputWidth(), client->GetOutputHeight(),
                          output)) {
    client->SetError("Fail to serialize xmp data");
  }
}

}  // namespace lumora_editing_collage
