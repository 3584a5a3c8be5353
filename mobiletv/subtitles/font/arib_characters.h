#pragma once

// Characters that Japanese broadcasts have beyond the national standard, by their codes of two bytes.

#include <stdint.h>

// Kanji: rows 75 and 76, from column 21 on.
inline constexpr char32_t kAdditionalKanji[] =
    U"㐂𠅘份仿侚俉傜儞冼㔟匇卡卬詹𠮷呍咖咜咩唎啊噲囤圳圴塚墀姤娣婕寬﨑㟢庬弴彅垷怗恵愰昤曈曙曺曻桒"
    U"鿄椑椻橅檑櫛𣏌𣏾𣗄毱泠洮海涿淊淸渚潞濹灤𤋮𤋮煇燁爀玟玨珉珖琛琡琢琦琪琬琹瑋㻚畵疁睲䂓磈磠祇禮"
    U"鿆䄃鿅秚稞筿簱䉆綋羡脘脺舘芮葛蓜蓬蕙藎蝕蟬蠋裵角諶跎辻迶郝鄧鄭醲鈳銈錡鍈閒雞餃饀髙鯖鷗麴麵";
static_assert(sizeof kAdditionalKanji / 4 == 94 + 43 + 1);

// Symbols: the texts of successive codes, divided by single blanks. Where Unicode has a character that fonts have, too,
// it is that one; others are written in brackets. Some codes aren't used.
struct SymbolRange {
  int first, last;
  const char16_t* texts;
};
inline constexpr SymbolRange symbols_tbl[] = {
    {0x7A50, 0x7A74,
     u"[HV] [SD] [P] [W] [MV] [手] [字] [双] [デ] [S] [二] [多] [解] [SS] [B] [N] ■ ● [天] "
     u"[交] [映] [無] [料] ⚿ [前] [後] [再] [新] [初] [終] [生] [販] [声] [吹] [PPV] ㊙ "
     u"[ほか]"},
    {0x7C21, 0x7C7B,
     u"→ ← ↑ ↓ ⬯ ⬮ 年 月 日 円 ㎡ ㎥ ㎝ ㎠ ㎤ 0. ⒈ ⒉ ⒊ ⒋ ⒌ ⒍ ⒎ ⒏ ⒐ [氏] [副] [元] [故] "
     u"[前] [新] 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, ㈳ ㈶ ㈲ ㈱ ㈹ ㉄ ▶ ◀ 〖 〗 ⟐ ² ³ (CD) (vn) "
     u"(ob) (cb) (ce mb) (hp) (br) (p) (s) (ms) (t) (bs) (b) (tb) (tp) (ds) (ag) (eg) (vo) "
     u"(fl) (ke y) (sa x) (sy n) (or g) (pe r) (R) (C) ㉇ [DJ] [演] ℻"},
    {0x7D21, 0x7D7B,
     u"㈪ ㈫ ㈬ ㈭ ㈮ ㈯ ㈰ ㈷ ㍾ ㍽ ㍼ ㍻ № ℡ 〶 ⚾ 〔本〕 〔三〕 〔二〕 〔安〕 〔点〕 "
     u"〔打〕 〔盗〕 〔勝〕 〔敗〕 〔S〕 [投] [捕] [一] [二] [三] [遊] [左] [中] [右] [指] "
     u"[走] [打] ℓ ㎏ ㎐ ㏊ ㎞ ㎢ ㍱   ½ ↉ ⅓ ⅔ ¼ ¾ ⅕ ⅖ ⅗ ⅘ ⅙ ⅚ ⅐ ⅛ ⅑ ⅒ ☀ ☁ ☂ ⛄ ☖ ☗ ⛉ ⛊ ♦ "
     u"♥ ♣ ♠ ⛋ ⨀ ‼ ⁉ ⛅ ☔ ⛆ ☃ ⛇ ⚡ ⛈  ⚞ ⚟ ♬ ☎"},
    {0x7E21, 0x7E7D,
     u"Ⅰ Ⅱ Ⅲ Ⅳ Ⅴ Ⅵ Ⅶ Ⅷ Ⅸ Ⅹ Ⅺ Ⅻ ⑰ ⑱ ⑲ ⑳ ⑴ ⑵ ⑶ ⑷ ⑸ ⑹ ⑺ ⑻ ⑼ ⑽ ⑾ ⑿ ㉑ ㉒ ㉓ ㉔ (A) (B) (C) (D) "
     u"(E) (F) (G) (H) (I) (J) (K) (L) (M) (N) (O) (P) (Q) (R) (S) (T) (U) (V) (W) (X) (Y) "
     u"(Z) ㉕ ㉖ ㉗ ㉘ ㉙ ㉚ ① ② ③ ④ ⑤ ⑥ ⑦ ⑧ ⑨ ⑩ ⑪ ⑫ ⑬ ⑭ ⑮ ⑯ ❶ ❷ ❸ ❹ ❺ ❻ ❼ ❽ ❾ ❿ ⓫ ⓬ ㉛"},
};
