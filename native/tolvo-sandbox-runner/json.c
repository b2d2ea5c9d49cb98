#include "json.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <windows.h>

#define MAX_DEPTH 16

static const char *at;

static Json *read_value(int depth);
static _Noreturn void refuse(void) { fail("the request is no valid JSON", 0); }

static void skip_space(void) {
  while (*at == ' ' || *at == '\t' || *at == '\n' || *at == '\r') at++;
}

static void expect(char character) {
  skip_space();
  if (*at++ != character) refuse();
}

static unsigned read_unit(void) {
  unsigned unit = 0;
  for (int digit = 0; digit < 4; digit++, at++) {
    if (*at >= '0' && *at <= '9') unit = unit * 16 + (unsigned)(*at - '0');
    else if (*at >= 'a' && *at <= 'f') unit = unit * 16 + (unsigned)(*at - 'a' + 10);
    else if (*at >= 'A' && *at <= 'F') unit = unit * 16 + (unsigned)(*at - 'A' + 10);
    else refuse();
  }
  return unit;
}

static void append_code_point(Buffer *buffer, unsigned code) {
  char bytes[4];
  size_t length = code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4;
  static const unsigned char lead[] = {0, 0x00, 0xC0, 0xE0, 0xF0};
  for (size_t place = length - 1; place > 0; place--, code >>= 6) bytes[place] = (char)(0x80 | (code & 0x3F));
  bytes[0] = (char)(lead[length] | code);
  append(buffer, bytes, length);
}

static char *read_text(void) {
  Buffer buffer = {0};
  append(&buffer, "", 0);
  expect('"');
  while (*at != '"') {
    if ((unsigned char)*at < ' ') refuse();
    if (*at != '\\') {
      append(&buffer, at++, 1);
      continue;
    }
    static const char names[] = "\"\\/bfnrt", values[] = "\"\\/\b\f\n\r\t";
    char escape = at[1];
    at += 2;
    const char *known = escape ? strchr(names, escape) : NULL;
    if (known) {
      append(&buffer, values + (known - names), 1);
    } else if (escape == 'u') {
      unsigned code = read_unit();
      if (code >= 0xD800 && code < 0xDC00 && at[0] == '\\' && at[1] == 'u') {
        at += 2;
        code = 0x10000 + ((code - 0xD800) << 10) + (read_unit() - 0xDC00);
      }
      /* A text of Windows ends at its first zero; what follows would escape every check. */
      if (code == 0) fail("the request holds a zero character", 0);
      append_code_point(&buffer, code);
    } else {
      refuse();
    }
  }
  at++;
  return buffer.data;
}

static Json *read_members(Json *parent, char end, int depth) {
  Json **place = &parent->first;
  skip_space();
  if (*at == end) {
    at++;
    return parent;
  }
  for (;;) {
    char *key = NULL;
    if (parent->kind == JSON_RECORD) {
      key = read_text();
      expect(':');
    }
    Json *value = *place = read_value(depth + 1);
    value->key = key;
    place = &value->next;
    skip_space();
    char character = *at++;
    if (character == end) return parent;
    if (character != ',') refuse();
  }
}

static Json *read_value(int depth) {
  static const struct {
    const char *word;
    JsonKind kind;
  } words[] = {{"null", JSON_NULL}, {"true", JSON_TRUE}, {"false", JSON_FALSE}};
  if (depth > MAX_DEPTH) refuse();
  Json *value = allocate(sizeof *value);
  skip_space();
  if (*at == '{' || *at == '[') {
    char end = *at++ == '{' ? '}' : ']';
    value->kind = end == '}' ? JSON_RECORD : JSON_LIST;
    return read_members(value, end, depth);
  }
  if (*at == '"') {
    value->kind = JSON_TEXT;
    value->text = read_text();
    return value;
  }
  for (size_t word = 0; word < sizeof words / sizeof *words; word++) {
    size_t length = strlen(words[word].word);
    if (strncmp(at, words[word].word, length) == 0) {
      at += length;
      value->kind = words[word].kind;
      return value;
    }
  }
  char *end;
  value->kind = JSON_NUMBER;
  value->number = strtod(at, &end);
  if (end == at) refuse();
  at = end;
  return value;
}

Json *read_json(const char *text) {
  at = text;
  Json *value = read_value(0);
  skip_space();
  if (*at) refuse();
  return value;
}

const Json *member(const Json *record, const char *key) {
  for (const Json *value = record->first; value; value = value->next) {
    if (value->key && strcmp(value->key, key) == 0) return value;
  }
  return NULL;
}

static const Json *require(const Json *record, const char *key, JsonKind kind) {
  const Json *value = member(record, key);
  if (value && value->kind == kind) return value;
  char complaint[100];
  snprintf(complaint, sizeof complaint, "the request has no valid \"%s\"", key);
  fail(complaint, 0);
}

const char *text_member(const Json *record, const char *key) { return require(record, key, JSON_TEXT)->text; }
double number_member(const Json *record, const char *key) { return require(record, key, JSON_NUMBER)->number; }
const Json *list_member(const Json *record, const char *key) { return require(record, key, JSON_LIST); }

void write_json_text(Buffer *buffer, const char *bytes, size_t length) {
  /* There and back: the system puts a replacement character for what is no UTF-8. */
  int units = length ? MultiByteToWideChar(CP_UTF8, 0, bytes, (int)length, NULL, 0) : 0;
  wchar_t *wide = allocate(sizeof(wchar_t) * (size_t)(units + 1));
  if (units) MultiByteToWideChar(CP_UTF8, 0, bytes, (int)length, wide, units);
  char *text = units ? narrow(wide, units) : allocate(1);
  size_t size = units ? (size_t)WideCharToMultiByte(CP_UTF8, 0, wide, units, NULL, 0, NULL, NULL) : 0;
  append_text(buffer, "\"");
  for (size_t place = 0; place < size; place++) {
    unsigned char character = (unsigned char)text[place];
    char escaped[8];
    if (character == '"' || character == '\\') {
      snprintf(escaped, sizeof escaped, "\\%c", character);
      append_text(buffer, escaped);
    } else if (character < ' ') {
      snprintf(escaped, sizeof escaped, "\\u%04x", character);
      append_text(buffer, escaped);
    } else {
      append(buffer, text + place, 1);
    }
  }
  append_text(buffer, "\"");
  free(wide);
  free(text);
}
