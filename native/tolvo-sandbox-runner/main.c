/*
 * Runs one program inside an AppContainer that sees one workspace and no network. Reads the request as JSON from
 * standard input until it closes, and prints one reply.
 */
#include <fcntl.h>
#include <io.h>
#include <stdio.h>

#include "container.h"
#include "program.h"

static Json *read_request(void) {
  Buffer text = {0};
  append(&text, "", 0);
  char chunk[65536];
  size_t length;
  while ((length = fread(chunk, 1, sizeof chunk, stdin)) > 0) append(&text, chunk, length);
  return read_json(text.data);
}

static void write_member(Buffer *reply, const char *name, const Buffer *text) {
  append_text(reply, name);
  write_json_text(reply, text->data ? text->data : "", text->length);
}

static void write_flag(Buffer *reply, const char *name, BOOL value) {
  append_text(reply, name);
  append_text(reply, value ? "true" : "false");
}

static void write_reply(const Outcome *outcome) {
  char code[40];
  Buffer reply = {0};
  snprintf(code, sizeof code, outcome->has_timed_out ? "null" : "%lu", (unsigned long)outcome->exit_code);
  append_text(&reply, "{\"exitCode\":");
  append_text(&reply, code);
  write_member(&reply, ",\"stdout\":", &outcome->out);
  write_member(&reply, ",\"stderr\":", &outcome->error);
  write_flag(&reply, ",\"timedOut\":", outcome->has_timed_out);
  write_flag(&reply, ",\"truncatedStdout\":", outcome->is_out_cut);
  write_flag(&reply, ",\"truncatedStderr\":", outcome->is_error_cut);
  write_flag(&reply, ",\"stragglersKilled\":", outcome->left_stragglers);
  append_text(&reply, "}");
  fwrite(reply.data, 1, reply.length, stdout);
  fflush(stdout);
}

int main(void) {
  _setmode(_fileno(stdin), _O_BINARY);
  _setmode(_fileno(stdout), _O_BINARY);
  const Json *request = read_request();
  wchar_t *root = widen(text_member(request, "root"));
  PSID identity = open_container(root, list_member(request, "readableRoots"), list_member(request, "immutablePaths"));
  Outcome outcome = {0};
  run_program(request, identity, &outcome);
  write_reply(&outcome);
  return 0;
}
