#include "mobiletv/player/player.h"

ObjectPtr<Player> (*build_player)() = nullptr;
std::atomic<bool> app_quiting = false;
