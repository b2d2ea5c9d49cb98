/* Starts the program in its container, keeps its limits and ends whatever it leaves running. */
#ifndef PROGRAM_H
#define PROGRAM_H

#include <windows.h>

#include "json.h"

typedef struct {
  Buffer out, error;
  BOOL is_out_cut, is_error_cut, has_timed_out, left_stragglers;
  DWORD exit_code;
} Outcome;

/* `identity` is the container's; the trial without a container passes none. */
void run_program(const Json *request, PSID identity, Outcome *outcome);

#endif
