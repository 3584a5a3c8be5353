#include "engineering/autotestd/daemon_fixture.h"

namespace autotestd {
namespace {

using Calls = std::vector<std::string>;

class RadiosTest : public DaemonTest {
 protected:
  // Asks as the PC does, until the reply comes.
  bool Becomes(int command, const std::vector<int>& payload, const std::string& reply) const {
    return platform::Eventually([&] { return Ask(command, payload) == reply; });
  }
};

TEST_F(RadiosTest, ListsTheAccessPointsOfTheSupplicant) {
  const std::string found =
      "ap 00:09:5b:95:e0:4e\t2412\t208\t[WPA-PSK-CCMP]\tjkm private\n"
      "ap 02:55:24:33:77:a3\t2462\t-45\t[WPA-PSK-TKIP]\t\n"
      "ap 00:09:5b:95:e0:4f\t2412\t209\t\tjkm guest\n";
  handset_.Script("wifi", found);
  StartDaemon();
  EXPECT_EQ(Ask(16, {2}), "-1");
  EXPECT_EQ(Ask(16, {1}), "0");
  EXPECT_EQ(Ask(16, {3}), "-1");
  EXPECT_TRUE(Becomes(16, {2}, "0"));
  EXPECT_EQ(Ask(16, {3}), "18: 00 09 5B 95 E0 4E 02 55 24 33 77 A3 00 09 5B 95 E0 4F");
  EXPECT_EQ(Ask(16, {5}),
            "30: 00 09 5B 95 E0 4E D0 00 00 00 02 55 24 33 77 A3 D3 FF FF FF 00 09 5B 95 E0 4F D1 00 00 00");
  EXPECT_EQ(Ask(16, {4}), "0");
  EXPECT_EQ(Ask(16, {3}), "-1");

  std::string many;
  for (int copy = 0; copy < 5; ++copy) many += found;
  handset_.Script("wifi", many);
  EXPECT_EQ(Ask(16, {1}), "0");
  EXPECT_TRUE(Becomes(16, {2}, "0"));
  EXPECT_TRUE(Ask(16, {3}).starts_with("60: "));

  // The driver goes while a scan waits for its end.
  EXPECT_EQ(Ask(16, {4}), "0");
  handset_.Script("wifi", found + "scan silent\n");
  EXPECT_EQ(Ask(16, {1}), "0");
  EXPECT_EQ(Ask(16, {2}), "-1");
  ASSERT_TRUE(platform::Eventually([&] { return handset_.Calls("wifi command IFNAME=wlan0 SCAN").size() >= 5; }));
  EXPECT_EQ(Ask(16, {4}), "0");
  EXPECT_EQ(Ask(16, {3}), "-1");
  EXPECT_EQ(handset_.Calls("wifi").back(), "wifi close");
}

TEST_F(RadiosTest, SearchesBluetoothDevicesStepByStep) {
  handset_.Script("bluetooth", "discovery 50\n");
  StartDaemon();
  handset_.Script("calls", "");
  EXPECT_EQ(Ask(15, {4}), "0");
  EXPECT_EQ(Ask(15, {3}), "-1");
  EXPECT_EQ(Ask(15, {1}), "0");
  EXPECT_EQ(Ask(15, {2}), "-1");
  ASSERT_TRUE(Logs("BT_DISCOVERY_STOPPED"));
  EXPECT_EQ(Ask(15, {2}), "-1");  // none was found: the next one searches again
  handset_.Script("bluetooth", "device 5 11:22:33:44:55:66 -60 a lamp\ndevice 10 11:22:33:44:55:66 -50 again\n");
  EXPECT_TRUE(Becomes(15, {2}, "0"));
  EXPECT_EQ(Ask(15, {3}), "6: 66 55 44 33 22 11");
  EXPECT_EQ(Ask(15, {5}), "10: 66 55 44 33 22 11 C4 FF FF FF");
  EXPECT_EQ(Ask(15, {4}), "0");
  EXPECT_EQ(handset_.Calls("bluetooth"),
            (Calls{"bluetooth init", "bluetooth set callouts", "bluetooth enable", "bluetooth start discovery",
                   "bluetooth start discovery", "bluetooth disable"}));

  handset_.Script("bluetooth", "enable silent\n");
  EXPECT_EQ(Ask(15, {1}), "-1");
  EXPECT_EQ(Ask(15, {2}), "-1");
  EXPECT_TRUE(Logs("Device is not available"));
}

TEST_F(RadiosTest, CountsSatellitesOnceTheReceiverIsReady) {
  std::string crowd = "report 0";
  for (int satellite = 0; satellite < 40; ++satellite) crowd += " 9";
  handset_.Script("gps", "init 300\n" + crowd + "\nreport 500 20 25 30 35.7\n");
  StartDaemon();
  handset_.Script("calls", "");
  EXPECT_EQ(Ask(22, {2}), "-1");
  EXPECT_EQ(Ask(22, {1}), "0");
  EXPECT_EQ(Ask(22, {2}), "0");
  EXPECT_EQ(Ask(22, {5}), "1: 00");
  EXPECT_TRUE(Becomes(22, {3}, "1: 20"));
  EXPECT_TRUE(Becomes(22, {5}, "5: 04 14 19 1E 23"));
  EXPECT_EQ(Ask(22, {4}), "0");
  EXPECT_EQ(handset_.Calls("gps"), (Calls{"gps init", "gps start", "gps stop", "gps cleanup"}));

  // Closed before it was ready, it is not started any more; one that takes long does not keep the PC waiting.
  handset_.Script("calls", "");
  EXPECT_EQ(Ask(22, {1}), "0");
  EXPECT_EQ(Ask(22, {2}), "0");
  EXPECT_EQ(Ask(22, {4}), "0");
  EXPECT_EQ(handset_.Calls("gps"), (Calls{"gps init", "gps cleanup"}));
  handset_.Script("gps", "init 1300\ninit-result -1\n");
  EXPECT_EQ(Ask(22, {1}), "0");
  EXPECT_EQ(Ask(22, {4}), "0");
  EXPECT_EQ(Ask(22, {1}), "-1");
  handset_.Script("gps", "init-result -1\n");
  EXPECT_TRUE(Becomes(22, {1}, "0"));
  EXPECT_TRUE(Becomes(22, {2}, "-1"));
}

}  // namespace
}  // namespace autotestd
