#include "mobiletv/player/player.h"

#include "mobiletv/player/av_player.h"

ObjectPtr<Player> (*build_player)() = [] { return ObjectPtr<Player>(new AVPlayer); };
std::atomic<bool> app_quiting = false;
