/* Growing texts, and the two forms in which Windows and JSON write them. */
#ifndef TEXT_H
#define TEXT_H

#include <stddef.h>
#include <wchar.h>

typedef struct {
  char *data;
  size_t length, capacity;
} Buffer;

/* Memory that can't be had ends the runner: there is no run without it. */
void *allocate(size_t bytes);
void append(Buffer *buffer, const char *bytes, size_t length);
void append_text(Buffer *buffer, const char *text);

wchar_t *widen(const char *utf8);
char *narrow(const wchar_t *text, int length);

/* Answers that the runner itself failed, with the system's words for the code, and ends it. */
_Noreturn void fail(const char *what, unsigned long code);

#endif
