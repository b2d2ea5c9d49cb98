/* As much JSON as one request and one reply need. */
#ifndef JSON_H
#define JSON_H

#include "text.h"

typedef enum { JSON_NULL, JSON_TRUE, JSON_FALSE, JSON_NUMBER, JSON_TEXT, JSON_LIST, JSON_RECORD } JsonKind;

typedef struct Json {
  JsonKind kind;
  double number;
  char *text;
  char *key;           /* in a record */
  struct Json *first;  /* of a list or record */
  struct Json *next;   /* beside this one */
} Json;

/* Ends the runner with an error when the text is no JSON. */
Json *read_json(const char *text);

const Json *member(const Json *record, const char *key);
/* These end the runner when the member is missing or of another kind. */
const char *text_member(const Json *record, const char *key);
double number_member(const Json *record, const char *key);
const Json *list_member(const Json *record, const char *key);

/* Takes any bytes: what is no UTF-8 becomes a replacement character. */
void write_json_text(Buffer *buffer, const char *bytes, size_t length);

#endif
