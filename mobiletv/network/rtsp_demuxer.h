#pragma once

#include "mobiletv/network/rtp_demuxer.h"
#include "mobiletv/network/sdp.h"

// Plays rtsp:// addresses: asks a server for its streams by RTSP 1.0 (RFC 2326) over TCP and receives them by RTP.
//
//   OPTIONS rtsp://10.0.0.5/live RTSP/1.0     a request: method, address, then lines of headers and an empty line
//   CSeq: 1                                   its number, which the reply repeats
//
//   RTSP/1.0 200 OK                           a reply; Content-Length bytes follow its empty line
//
// The requests are OPTIONS, DESCRIBE (which gives an SDP description), SETUP for each stream and PLAY; then OPTIONS now
// and then (keep-alive), so that the server keeps the session, and TEARDOWN at the end.
class RtspDemuxer : public RtpDemuxer {
 public:
  ~RtspDemuxer() override;

  // 0 when the server has begun to play, else -1. Blocks for 3 seconds at most for each request, and for 10 in all. The
  // address has a host in numbers: rtsp://10.0.0.5:554/live
  int open(Stringr url);

  // As in RtpDemuxer; but `ended` is set once the server has gone.
  PacketPtr read_packet() override;

 private:
  struct Reply {
    int number = 0;
    int status = 0;
    int content_length = 0;
    String content_type, content_base, session, transport, rtp_info;
  };

  bool connect_to(Stringr host, int port);
  int open_rtp_stream(const RtpStreamDesc& description);
  void start_clocks();
  int send_cmd(const char* method, Stringr url, Stringr headers);
  int wait_reply();
  bool receive();
  int message_size(Reply* reply) const;
  static void read_headers(Stringr headers, Reply* reply);
  void take_reply(const Reply& reply, const uint8_t* body);
  bool keep_session(int64_t now);

  String url_;  // what was asked for, or the server's name for it
  int socket_ = -1;
  in_addr_t server_ = 0;
  int64_t opening_end_ = 0;  // the latest, whatever the server does
  int last_number_ = 0;      // of a request
  PacketPtr received_;       // bytes of replies that are not complete
  Vector<RtpStreamDesc> descriptions_;
  String session_;
  String transport_, rtp_info_;          // of the last reply
  int64_t keep_alive_interval_ = 30000;  // milliseconds
  int64_t next_keep_alive_ = 0;
  int64_t last_sign_ = 0;  // when the server was last connected or sent something
};
