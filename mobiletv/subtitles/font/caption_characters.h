#pragma once

// The characters of EIA-608 captions by their codes in the cells of an overlay: from 0x20 those of one byte, from 0x80
// the special ones, from 0x90 the extended ones. 0 stands for none.
inline constexpr char16_t kCaptionCharacters[] =
    u"\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
    u" !\"#$%&'()á+,-./0123456789:;<=>?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[é]íóúabcdefghijklmnopqrstuvwxyzç÷Ññ█"
    u"®°½¿™¢£♪à èâêîôû"
    u"ÁÉÓÚÜü‘¡*’—©℠•“”ÀÂÇÈÊËëÎÏïÔÙùÛ«»"
    u"ÃãÍÌìÒòÕõ{}\\^_|~ÄäÖöß¥¤¦ÅåØø┌┐└┘";
static_assert(sizeof kCaptionCharacters / 2 == 0xD0 + 1);
