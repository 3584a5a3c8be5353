#pragma once

#include <stddef.h>

// The protocol of /dev/iq_mem, whose driver shares one buffer of WCDMA I/Q samples between the modem and user space.
// iqplayback feeds the modem through it, cplogd captures from it. Records are little-endian, numbers have 32 bits.
//
//   request                argument                                    meaning
//   CMD_SET_IQ_CH_TYPE     a mode, by value                            starts or ends capture or playback
//   CMD_GET_IQ_BUF_INFO    {offset, length}                            capture: where the samples lie in the buffer
//   CMD_IQ_BUF_SAVED       none                                        capture: the buffer may be filled again
//   CMD_GET_IQ_PB_REQUEST  {tag, file offset, length, char name[128]}  playback: what the modem asks for
//   CMD_IQ_PB_DATA_READY   the same record, tag and length filled in   playback: the samples are in the buffer
//
// The device becomes readable when a captured buffer is ready, or when the modem asks for a playback.

constexpr const char* IQ_DEVICE = "/dev/iq_mem";
constexpr size_t IQ_BUFFER_SIZE = 0x8000000;  // mapped from offset 0

constexpr unsigned long CMD_GET_IQ_BUF_INFO = 0;
constexpr unsigned long CMD_GET_IQ_PB_REQUEST = 1;
constexpr unsigned long CMD_SET_IQ_CH_TYPE = 128;
constexpr unsigned long CMD_IQ_BUF_SAVED = 130;
constexpr unsigned long CMD_IQ_PB_DATA_READY = 131;

enum IqChannelMode : unsigned long { IQ_MODE_OFF = 0, IQ_MODE_CAPTURE = 1, IQ_MODE_PLAYBACK = 2 };
