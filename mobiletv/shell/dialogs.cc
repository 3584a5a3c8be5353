#include "mobiletv/shell/dialogs.h"

#include "mobiletv/demux/demuxer.h"

void ScanDialog::stop() {
  av_scanning = false;
  if (scan_thread.joinable()) scan_thread.join();
}

void ScanDialog::on_ok() {
  stop();
  Dialog2::on_ok();
}

void ScanDialog::on_cancel() {
  stop();
  Dialog2::on_cancel();
}

void ScanDialog::on_draw(DC& dc) {
  current_text.text = String() + current.load();
  channels_text.text = String() + channels_.count();
  Dialog2::on_draw(dc);
}

void DVBScanDlg::on_draw(DC& dc) {
  const int64_t percent = muldiv_round(100, int64_t{current} - start, int64_t{end} - start);
  progress_text.text = av_scanning ? String() + percent + '%' : String(u"Progress Percent"_s);
  ScanDialog::on_draw(dc);
}

void AnalogScanDlg::on_draw(DC& dc) {
  ScanDialog::on_draw(dc);
  if (av_scanning && !scan_thread.joinable()) on_cancel();
}
