/* A program to run: says what reached it, or misbehaves as its first argument tells it to. */
#include <fcntl.h>
#include <io.h>
#include <stdio.h>
#include <string.h>
#include <windows.h>

int wmain(int count, wchar_t **arguments) {
  const wchar_t *task = count > 1 ? arguments[1] : L"";
  _setmode(_fileno(stdout), _O_BINARY);
  if (wcscmp(task, L"sleep") == 0) Sleep(60000);
  if (wcscmp(task, L"flood") == 0) {
    for (int line = 0; line < 20000; line++) puts("0123456789");
  }
  if (wcscmp(task, L"spawn") == 0) {
    wchar_t line[MAX_PATH + 20];
    STARTUPINFOW start = {.cb = sizeof start};
    PROCESS_INFORMATION child;
    swprintf(line, MAX_PATH + 20, L"\"%ls\" sleep", _wpgmptr);
    CreateProcessW(NULL, line, NULL, NULL, FALSE, 0, NULL, NULL, &start, &child);
  }
  if (wcscmp(task, L"read") == 0) {
    char input[1000];
    size_t length = fread(input, 1, sizeof input, stdin);
    fwrite(input, 1, length, stdout);
  }
  if (wcscmp(task, L"fail") == 0) ExitProcess(0xC0000135);
  if (wcscmp(task, L"arguments") == 0) {
    for (int place = 2; place < count; place++) {
      char text[1000];
      WideCharToMultiByte(CP_UTF8, 0, arguments[place], -1, text, sizeof text, NULL, NULL);
      printf("[%s]", text);
    }
  }
  return 0;
}
