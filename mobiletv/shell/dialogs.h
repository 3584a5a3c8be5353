#pragma once

#include <atomic>
#include <thread>

#include "mobiletv/shell/configuration.h"
#include "mobiletv/widgets/dialog.h"
#include "mobiletv/widgets/edit_box.h"
#include "mobiletv/widgets/list_view.h"

// The player's dialogs and what they are made of. Whoever shows one gives its controls their places, texts and
// handlers. Not in use today.

using AboutDlg = Dialog2;

struct FileDialog : Dialog2 {
  ListView2 files;
  ButtonBox2 open_button;
  ComboBox2 name_box;
  String folder;
};

struct DVBTuneDlg : Dialog2 {
  ComboBox2 frequency_box, bandwidth_box;
  SelectBox2 mode_box;
};

// Scans on a thread of its own, which whoever shows the dialog starts, and which is to end when `av_scanning` is false.
// It is over before the dialog closes.
class ScanDialog : public Dialog2 {
 public:
  explicit ScanDialog(const Vector<SavedChannel>& channels) : channels_(channels) {}

  std::atomic<bool> av_scanning = false;
  std::thread scan_thread;
  std::atomic<int> current = 0;  // what is being scanned

  ComboBox2 first_box, last_box;  // what to scan
  ButtonBox2 start_button, stop_button;
  TextBox2 current_text, channels_text;

  void on_ok() override;
  void on_cancel() override;
  void on_draw(DC& dc) override;

 private:
  void stop();

  const Vector<SavedChannel>& channels_;  // those that are known
};

// Goes through frequencies.
struct DVBScanDlg : ScanDialog {
  using ScanDialog::ScanDialog;

  int start = 0, end = 0;
  TextBox2 progress_text;
  SelectBox2 mode_box;

  void on_draw(DC& dc) override;
};

// Goes through channels. Closes by itself when it has no thread to do that.
struct AnalogScanDlg : ScanDialog {
  using ScanDialog::ScanDialog;

  void on_draw(DC& dc) override;
};
