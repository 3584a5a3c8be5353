#include "mobiletv/base/language_table.h"

#include <stddef.h>
#include <string.h>

#include <algorithm>

#include "mobiletv/base/callbacks.h"
#include "mobiletv/base/char_flags.h"

namespace {

uint32_t ends(int id) { return static_cast<uint32_t>(id) << 16; }

String read_text(const char** description) {
  const int length = strlen(*description);
  String text;
  text.append(*description, length);
  *description += length + 1;
  return text;
}

// How many characters of `closing` are matched after `matched` of them and the character `next` (Knuth-Morris-Pratt).
int match_closing(Stringr closing, int matched, char16_t next) {
  for (int length = std::min(matched + 1, closing.length()); length > 0; --length) {
    if (closing[length - 1] == next &&
        std::equal(closing.units(), closing.units() + length - 1, closing.units() + matched - length + 1)) {
      return length;
    }
  }
  return 0;
}

}  // namespace

bool LanguageTable::Syntax::in_word(char16_t character) const {
  return words && (char_is(character, CHAR_UPPER | CHAR_LOWER | CHAR_DIGIT) ||
                   std::count(word_characters.units(), word_characters.units() + word_characters.length(), character));
}

LanguageTable::LanguageTable(const char* description) {
  Syntax syntax;
  syntax.ignore_case = *description++ != 0;
  syntax.words = true;
  syntax.word_characters = read_text(&description);
  StringList strings, comments, tokens;
  description = get_comments(&strings, description);
  description = get_comments(&comments, description);
  while (*description != 0) tokens.append(read_text(&description));
  build_table(&syntax, strings, comments, tokens);
}

LanguageTable::LanguageTable(const StringList& tokens) {
  Syntax syntax;
  build_table(&syntax, {}, {}, tokens);
}

// Reads the three texts of each string or comment and returns the position after the list.
const char* LanguageTable::get_comments(StringList* list, const char* description) {
  while (*description != 0) {
    for (int i = 0; i < 3; ++i) list->append(read_text(&description));
  }
  return description + 1;
}

void LanguageTable::build_table(Syntax* syntax, const StringList& strings, const StringList& comments,
                                const StringList& tokens) {
  Vector<Item> items;
  int next_id = 1;
  for (int i = 0; i < strings.count(); i += 3) {
    items.append({next_id++, strings[i], strings[i + 1], strings[i + 2][0]});
  }
  syntax->word_id = next_id++;
  for (const String& token : tokens) {
    if (syntax->blank_id == 0 && !syntax->in_word(token[0])) syntax->blank_id = next_id++;
    items.append({next_id++, token, {}, 0});
  }
  if (syntax->blank_id == 0) syntax->blank_id = next_id++;
  for (int i = 0; i < comments.count(); i += 3) {
    items.append({syntax->blank_id, comments[i], comments[i + 1], comments[i + 2][0]});
  }
  const auto is_line_feed = [](const Item& item) { return item.text == u"\n"_s; };
  if (std::none_of(items.begin(), items.end(), is_line_feed)) items.append({syntax->blank_id, u"\n"_s, {}, 0});

  const Compare compare = syntax->ignore_case ? Callbacks<String>::compare_nocase0 : Callbacks<String>::compare0;
  heap_sort(items.begin(), items.count(), compare, offsetof(Item, text));
  for (int i = items.count() - 1; i > 0; --i) {
    if (compare(&items[i - 1], &items[i], offsetof(Item, text)) == 0) items.remove(i);
  }
  fill_state(syntax, 0, items.begin(), items.end(), 0);

  // A character that ends a token begins the next one at once.
  for (int column = 0; column < kColumns; ++column) {
    for (int state = 0; state < syntax->state_count; ++state) {
      if ((at(state, column) & 0xFFFF) == 0) at(state, column) |= at(0, column);
    }
    if (at(2, column) == (ends(syntax->blank_id) | 2)) at(2, column) = 2;  // one run of blanks
  }
}

// Fills the state that the first `depth` characters of these sorted items lead to, and those below it: a trie.
void LanguageTable::fill_state(Syntax* syntax, int state, const Item* first, const Item* end, int depth) {
  grow(syntax->state_count);
  if (state == 0) {
    for (int c = 0; c < kColumns; ++c) {
      const bool in_word = syntax->in_word(c);
      at(0, c) = in_word ? 1 : 2;
      at(1, c) = in_word ? 1 : ends(syntax->word_id);
      at(2, c) = ends(syntax->blank_id);
    }
  } else {
    // What these characters are when the next one leads no further.
    const bool word = syntax->in_word(first->text[0]);
    const bool complete = first->text.length() == depth;
    const int id = complete ? first->id : word ? syntax->word_id : syntax->blank_id;
    for (int c = 0; c < kColumns; ++c) at(state, c) = word && syntax->in_word(c) ? 1 : ends(id);
    if (complete && !first->closing.empty()) fill_body(syntax, state, *first);
    if (complete) ++first;
  }

  const auto key = [&](const Item* item) {
    return syntax->ignore_case ? fold_case(item->text[depth]) : item->text[depth];
  };
  while (first < end) {
    const char16_t character = key(first);
    const Item* next = first;
    while (next < end && key(next) == character) ++next;
    const int below = syntax->state_count++;
    at(state, character) = below;
    if (syntax->ignore_case && char_is(character, CHAR_UPPER)) at(state, character + ('a' - 'A')) = below;
    fill_state(syntax, below, first, next, depth + 1);
    first = next;
  }
}

// A string or comment has begun. In its states 0, 1, ... of the closing text's characters have been matched; the first
// of them is `state`, the others are new.
void LanguageTable::fill_body(Syntax* syntax, int state, const Item& item) {
  const int length = item.closing.length(), matched_one = syntax->state_count, escaped = matched_one + length;
  syntax->state_count += length + (item.escape ? 1 : 0);
  grow(syntax->state_count);
  const auto body = [&](int matched) { return matched == 0 ? state : matched_one + matched - 1; };
  for (int c = 0; c < kColumns; ++c) {
    for (int matched = 0; matched < length; ++matched) {
      const int now = match_closing(item.closing, matched, c);
      at(body(matched), c) = now == 0 && item.escape && c == item.escape ? escaped : body(now);
    }
    at(body(length), c) = ends(item.id);
    if (item.escape) at(escaped, c) = state;
  }
  // A comment up to the end of the line ends before the line feed.
  if (item.closing == u"\n"_s) at(state, '\n') = ends(item.id);
}

void LanguageTable::grow(int state_count) {
  pool_resize(&entries_, uint64_t{kColumns} * state_count * sizeof(uint32_t));
}
