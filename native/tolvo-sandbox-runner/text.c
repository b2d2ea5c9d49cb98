#include "text.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <windows.h>

#include "json.h"

void *allocate(size_t bytes) {
  void *memory = calloc(1, bytes ? bytes : 1);
  if (!memory) {
    fputs("{\"error\":\"out of memory\"}", stdout);
    exit(1);
  }
  return memory;
}

void append(Buffer *buffer, const char *bytes, size_t length) {
  size_t needed = buffer->length + length + 1;
  if (needed > buffer->capacity) {
    size_t capacity = needed * 2;
    char *data = allocate(capacity);
    if (buffer->data) memcpy(data, buffer->data, buffer->length);
    free(buffer->data);
    buffer->data = data;
    buffer->capacity = capacity;
  }
  memcpy(buffer->data + buffer->length, bytes, length);
  buffer->length += length;
  buffer->data[buffer->length] = '\0';
}

void append_text(Buffer *buffer, const char *text) { append(buffer, text, strlen(text)); }

wchar_t *widen(const char *utf8) {
  int length = MultiByteToWideChar(CP_UTF8, 0, utf8, -1, NULL, 0);
  wchar_t *text = allocate(sizeof(wchar_t) * (size_t)(length + 1));
  MultiByteToWideChar(CP_UTF8, 0, utf8, -1, text, length);
  return text;
}

char *narrow(const wchar_t *text, int length) {
  int bytes = WideCharToMultiByte(CP_UTF8, 0, text, length, NULL, 0, NULL, NULL);
  char *utf8 = allocate((size_t)bytes + 1);
  WideCharToMultiByte(CP_UTF8, 0, text, length, utf8, bytes, NULL, NULL);
  return utf8;
}

void fail(const char *what, unsigned long code) {
  wchar_t *words = NULL;
  DWORD flags = FORMAT_MESSAGE_ALLOCATE_BUFFER | FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS;
  DWORD length = code ? FormatMessageW(flags, NULL, code, 0, (wchar_t *)&words, 0, NULL) : 0;
  while (length > 0 && (words[length - 1] <= L' ' || words[length - 1] == L'.')) words[--length] = L'\0';

  char number[32];
  snprintf(number, sizeof number, " (0x%lX)", code);
  Buffer reason = {0}, reply = {0};
  append_text(&reason, what);
  if (length > 0) {
    append_text(&reason, ": ");
    append_text(&reason, narrow(words, -1));
  }
  if (code) append_text(&reason, number);
  append_text(&reply, "{\"error\":");
  write_json_text(&reply, reason.data, reason.length);
  append_text(&reply, "}");
  fwrite(reply.data, 1, reply.length, stdout);
  fflush(stdout);
  exit(1);
}
