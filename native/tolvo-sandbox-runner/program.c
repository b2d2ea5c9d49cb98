#include "program.h"

#include <process.h>
#include <stdlib.h>
#include <string.h>

#define MAX_PROCESSES 256
#define STRAGGLER_GRACE_MS 200

typedef struct {
  HANDLE pipe;
  Buffer *text;
  BOOL *is_cut;
} Reader;

typedef struct {
  HANDLE pipe;
  const char *text;
} Writer;

static volatile LONG64 bytes_left;

/* Goes on reading when the room is used up: a program that can't write would never end. */
static unsigned __stdcall read_output(void *argument) {
  Reader *reader = argument;
  char chunk[65536];
  DWORD length;
  while (ReadFile(reader->pipe, chunk, sizeof chunk, &length, NULL) && length > 0) {
    LONG64 left = InterlockedExchangeAdd64(&bytes_left, -(LONG64)length);
    DWORD kept = left <= 0 ? 0 : left < (LONG64)length ? (DWORD)left : length;
    append(reader->text, chunk, kept);
    if (kept < length) *reader->is_cut = TRUE;
  }
  return 0;
}

static unsigned __stdcall write_input(void *argument) {
  Writer *writer = argument;
  size_t length = strlen(writer->text);
  DWORD written = 0;
  for (size_t sent = 0; sent < length; sent += written) {
    DWORD piece = length - sent > 65536 ? 65536 : (DWORD)(length - sent);
    if (!WriteFile(writer->pipe, writer->text + sent, piece, &written, NULL)) break;
  }
  CloseHandle(writer->pipe);
  return 0;
}

/* One end for the program, which alone inherits, and one for us. */
static void make_pipe(HANDLE *theirs, HANDLE *ours, BOOL is_input) {
  SECURITY_ATTRIBUTES inheritable = {sizeof inheritable, NULL, TRUE};
  HANDLE read_end, write_end;
  if (!CreatePipe(&read_end, &write_end, &inheritable, 0)) fail("a pipe could not be made", GetLastError());
  *theirs = is_input ? read_end : write_end;
  *ours = is_input ? write_end : read_end;
  SetHandleInformation(*ours, HANDLE_FLAG_INHERIT, 0);
}

/* Quoted so that the program reads each argument back as it was given. */
static void append_argument(Buffer *line, const char *argument) {
  if (line->length) append_text(line, " ");
  if (*argument && !strpbrk(argument, " \t\n\v\"")) {
    append_text(line, argument);
    return;
  }
  append_text(line, "\"");
  for (const char *at = argument;; at++) {
    size_t slashes = strspn(at, "\\");
    at += slashes;
    /* Backslashes count double only before a quotation mark. */
    size_t written = *at == '\0' ? 2 * slashes : *at == '"' ? 2 * slashes + 1 : slashes;
    while (written-- > 0) append_text(line, "\\");
    if (*at == '\0') break;
    append(line, at, 1);
  }
  append_text(line, "\"");
}

static wchar_t *command_line(const Json *request) {
  Buffer line = {0};
  append_argument(&line, text_member(request, "command"));
  for (const Json *argument = list_member(request, "args")->first; argument; argument = argument->next) {
    if (argument->kind != JSON_TEXT) fail("an argument is no text", 0);
    append_argument(&line, argument->text);
  }
  return widen(line.data);
}

static int by_name(const void *one, const void *other) {
  return _wcsicmp(*(wchar_t *const *)one, *(wchar_t *const *)other);
}

/* NAME=value, each ended by a zero, in the order that Windows wants, and a last zero. */
static wchar_t *environment_block(const Json *request) {
  const Json *environment = member(request, "env");
  if (!environment || environment->kind != JSON_RECORD) fail("the request has no valid \"env\"", 0);
  size_t count = 0, length = 2;
  for (const Json *value = environment->first; value; value = value->next) count++;
  wchar_t **entries = allocate(sizeof *entries * count);
  count = 0;
  for (const Json *value = environment->first; value; value = value->next) {
    if (value->kind != JSON_TEXT) continue;
    Buffer entry = {0};
    append_text(&entry, value->key);
    append_text(&entry, "=");
    append_text(&entry, value->text);
    entries[count] = widen(entry.data);
    length += wcslen(entries[count++]) + 1;
  }
  qsort(entries, count, sizeof *entries, by_name);
  wchar_t *block = allocate(sizeof *block * length), *end = block;
  for (size_t place = 0; place < count; place++) {
    wcscpy(end, entries[place]);
    end += wcslen(end) + 1;
  }
  return block;
}

/* Ends with the runner, and keeps the program from the user's screen, clipboard and session. */
static HANDLE make_job(void) {
  HANDLE job = CreateJobObjectW(NULL, NULL);
  JOBOBJECT_EXTENDED_LIMIT_INFORMATION limits = {0};
  limits.BasicLimitInformation.LimitFlags = JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE | JOB_OBJECT_LIMIT_DIE_ON_UNHANDLED_EXCEPTION;
  JOBOBJECT_BASIC_UI_RESTRICTIONS screen = {
      JOB_OBJECT_UILIMIT_DESKTOP | JOB_OBJECT_UILIMIT_DISPLAYSETTINGS | JOB_OBJECT_UILIMIT_EXITWINDOWS |
      JOB_OBJECT_UILIMIT_GLOBALATOMS | JOB_OBJECT_UILIMIT_HANDLES | JOB_OBJECT_UILIMIT_READCLIPBOARD |
      JOB_OBJECT_UILIMIT_SYSTEMPARAMETERS | JOB_OBJECT_UILIMIT_WRITECLIPBOARD};
  if (!job || !SetInformationJobObject(job, JobObjectExtendedLimitInformation, &limits, sizeof limits)) {
    fail("the program's job could not be made", GetLastError());
  }
  SetInformationJobObject(job, JobObjectBasicUIRestrictions, &screen, sizeof screen);
  return job;
}

/* The console window's own process belongs to the job, but the program did not leave it. */
static BOOL is_console_host(ULONG_PTR process_id) {
  static const wchar_t name[] = L"\\conhost.exe";
  wchar_t path[MAX_PATH];
  DWORD length = MAX_PATH;
  HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, (DWORD)process_id);
  if (!process) return TRUE; /* It has ended meanwhile. */
  BOOL is_known = QueryFullProcessImageNameW(process, 0, path, &length);
  CloseHandle(process);
  size_t ending = wcslen(name);
  return is_known && length >= ending && _wcsicmp(path + length - ending, name) == 0;
}

static BOOL has_others(HANDLE job) {
  union {
    JOBOBJECT_BASIC_PROCESS_ID_LIST list;
    char room[sizeof(JOBOBJECT_BASIC_PROCESS_ID_LIST) + MAX_PROCESSES * sizeof(ULONG_PTR)];
  } found = {0};
  if (!QueryInformationJobObject(job, JobObjectBasicProcessIdList, &found, sizeof found, NULL)) {
    return GetLastError() == ERROR_MORE_DATA;
  }
  for (DWORD place = 0; place < found.list.NumberOfProcessIdsInList; place++) {
    if (!is_console_host(found.list.ProcessIdList[place])) return TRUE;
  }
  return FALSE;
}

/* A process that is just ending is none that was left running. */
static BOOL leaves_others(HANDLE job) {
  for (int waited = 0; has_others(job); waited += 20) {
    if (waited >= STRAGGLER_GRACE_MS) return TRUE;
    Sleep(20);
  }
  return FALSE;
}

void run_program(const Json *request, PSID identity, Outcome *outcome) {
  HANDLE theirs[3], ours[3];
  for (int stream = 0; stream < 3; stream++) make_pipe(&theirs[stream], &ours[stream], stream == 0);
  bytes_left = (LONG64)number_member(request, "maxOutputBytes");

  SIZE_T size = 0;
  InitializeProcThreadAttributeList(NULL, 2, 0, &size);
  LPPROC_THREAD_ATTRIBUTE_LIST attributes = allocate(size);
  SECURITY_CAPABILITIES nothing = {identity, NULL, 0, 0};
  BOOL is_ready = InitializeProcThreadAttributeList(attributes, 2, 0, &size) &&
                  UpdateProcThreadAttribute(attributes, 0, PROC_THREAD_ATTRIBUTE_HANDLE_LIST, theirs, sizeof theirs, NULL, NULL);
  if (is_ready && identity) {
    is_ready = UpdateProcThreadAttribute(attributes, 0, PROC_THREAD_ATTRIBUTE_SECURITY_CAPABILITIES, &nothing, sizeof nothing, NULL, NULL);
  }
  if (!is_ready) fail("the program could not be prepared", GetLastError());

  STARTUPINFOEXW start = {0};
  start.StartupInfo.cb = sizeof start;
  start.StartupInfo.dwFlags = STARTF_USESTDHANDLES;
  start.StartupInfo.hStdInput = theirs[0];
  start.StartupInfo.hStdOutput = theirs[1];
  start.StartupInfo.hStdError = theirs[2];
  start.lpAttributeList = attributes;
  PROCESS_INFORMATION program;
  DWORD flags = CREATE_SUSPENDED | CREATE_NO_WINDOW | CREATE_UNICODE_ENVIRONMENT | EXTENDED_STARTUPINFO_PRESENT;
  wchar_t *command = widen(text_member(request, "command")), *folder = widen(text_member(request, "cwd"));
  if (!CreateProcessW(command, command_line(request), NULL, NULL, TRUE, flags, environment_block(request), folder, &start.StartupInfo, &program)) {
    fail("the program could not be started", GetLastError());
  }
  /* It has not run yet, so nothing that it starts can be outside the job. */
  HANDLE job = make_job();
  if (!AssignProcessToJobObject(job, program.hProcess)) {
    DWORD code = GetLastError();
    TerminateProcess(program.hProcess, 1);
    fail("the program could not be put into its job", code);
  }
  for (int stream = 0; stream < 3; stream++) CloseHandle(theirs[stream]);
  const Json *input = member(request, "stdin");
  Writer writer = {ours[0], input && input->kind == JSON_TEXT ? input->text : ""};
  Reader readers[] = {{ours[1], &outcome->out, &outcome->is_out_cut}, {ours[2], &outcome->error, &outcome->is_error_cut}};
  HANDLE threads[] = {
      (HANDLE)_beginthreadex(NULL, 0, read_output, &readers[0], 0, NULL),
      (HANDLE)_beginthreadex(NULL, 0, read_output, &readers[1], 0, NULL),
  };
  _beginthreadex(NULL, 0, write_input, &writer, 0, NULL);
  ResumeThread(program.hThread);

  DWORD limit = (DWORD)number_member(request, "timeoutMs");
  outcome->has_timed_out = WaitForSingleObject(program.hProcess, limit) == WAIT_TIMEOUT;
  outcome->left_stragglers = !outcome->has_timed_out && leaves_others(job);
  GetExitCodeProcess(program.hProcess, &outcome->exit_code);
  TerminateJobObject(job, 1);
  /* The pipes close with the last process that held them. */
  WaitForMultipleObjects(2, threads, TRUE, 5000);
}
