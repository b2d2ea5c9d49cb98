#include "container.h"

#include <aclapi.h>
#include <bcrypt.h>
#include <sddl.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <userenv.h>

#define READ_RIGHTS (FILE_GENERIC_READ | FILE_GENERIC_EXECUTE)
/*
 * Without FILE_DELETE_CHILD: a file goes by its own right to be deleted, so that an entry without that right stays,
 * whatever may be done to the folder around it.
 */
#define WRITE_RIGHTS (READ_RIGHTS | FILE_GENERIC_WRITE | DELETE)
#define INHERITED (OBJECT_INHERIT_ACE | CONTAINER_INHERIT_ACE)
#define NAME_CHARS 64

typedef struct {
  DWORD rights, flags;
} Grant;

/*
 * A file beside the user's other local data says that the rights of a workspace are complete. It is taken away before
 * they change: a runner that is killed then leaves none, and the next run sets them all anew.
 */
static wchar_t *mark;
static BOOL is_complete;

static void name_container(const wchar_t *root, wchar_t name[NAME_CHARS]) {
  unsigned char digest[32];
  BCRYPT_ALG_HANDLE sha256;
  NTSTATUS status = BCryptOpenAlgorithmProvider(&sha256, BCRYPT_SHA256_ALGORITHM, NULL, 0);
  char *path = narrow(root, -1);
  if (status == 0) status = BCryptHash(sha256, NULL, 0, (PUCHAR)path, (ULONG)strlen(path), digest, sizeof digest);
  if (status != 0) fail("the workspace could not be named", (unsigned long)status);
  BCryptCloseAlgorithmProvider(sha256, 0);
  free(path);
  wcscpy(name, L"tolvo-m-");
  for (int byte = 0; byte < 24; byte++) swprintf(name + 8 + 2 * byte, 3, L"%02x", digest[byte]);
}

static PSID container_identity(const wchar_t *name) {
  PSID identity = NULL;
  HRESULT result = CreateAppContainerProfile(name, name, L"Keeps programs inside one matter", NULL, 0, &identity);
  if (result == HRESULT_FROM_WIN32(ERROR_ALREADY_EXISTS)) {
    result = DeriveAppContainerSidFromAppContainerName(name, &identity);
  }
  if (FAILED(result)) fail("the AppContainer could not be made", (unsigned long)result);
  return identity;
}

/* Whether the path's own list gives the identity exactly these grants. What it inherits is the folder's matter. */
static BOOL has_grants(PACL list, PSID identity, const Grant *grants, int count) {
  int found = 0;
  for (DWORD place = 0; list && place < list->AceCount; place++) {
    ACCESS_ALLOWED_ACE *entry;
    if (!GetAce(list, place, (void **)&entry) || entry->Header.AceFlags & INHERITED_ACE) continue;
    if (entry->Header.AceType != ACCESS_ALLOWED_ACE_TYPE || !EqualSid((PSID)&entry->SidStart, identity)) continue;
    BOOL is_wanted = FALSE;
    for (int grant = 0; grant < count; grant++) {
      is_wanted |= entry->Mask == grants[grant].rights && entry->Header.AceFlags == grants[grant].flags;
    }
    if (!is_wanted) return FALSE;
    found++;
  }
  return found == count;
}

/* The system's folders, and programs installed for everybody, are readable in every container. */
static BOOL is_open_to_containers(PACL list) {
  BYTE everybody[SECURITY_MAX_SID_SIZE];
  DWORD size = sizeof everybody;
  if (!CreateWellKnownSid(WinBuiltinAnyPackageSid, NULL, everybody, &size)) return FALSE;
  for (DWORD place = 0; list && place < list->AceCount; place++) {
    ACCESS_ALLOWED_ACE *entry;
    if (!GetAce(list, place, (void **)&entry) || entry->Header.AceType != ACCESS_ALLOWED_ACE_TYPE) continue;
    BOOL is_for_all = EqualSid((PSID)&entry->SidStart, everybody) && !(entry->Header.AceFlags & INHERIT_ONLY_ACE);
    if (is_for_all && (entry->Mask & READ_RIGHTS) == READ_RIGHTS) return TRUE;
  }
  return FALSE;
}

static PSECURITY_DESCRIPTOR read_rights(const wchar_t *path, PACL *list) {
  PSECURITY_DESCRIPTOR descriptor = NULL;
  DWORD status =
      GetNamedSecurityInfoW(path, SE_FILE_OBJECT, DACL_SECURITY_INFORMATION, NULL, NULL, list, NULL, &descriptor);
  if (status != ERROR_SUCCESS) fail("the rights of a folder could not be read", status);
  return descriptor;
}

/*
 * Gives the identity these grants on a path and nothing else. A sealed path takes no rights from the folder above it;
 * those it had for others become its own.
 */
static void grant(const wchar_t *path, PSID identity, const Grant *grants, int count, BOOL sealed) {
  PACL list = NULL;
  PSECURITY_DESCRIPTOR descriptor = read_rights(path, &list);
  SECURITY_DESCRIPTOR_CONTROL control = 0;
  DWORD revision;
  GetSecurityDescriptorControl(descriptor, &control, &revision);
  BOOL is_sealed = (control & SE_DACL_PROTECTED) != 0;
  if (is_complete && (is_sealed || !sealed) && has_grants(list, identity, grants, count)) {
    LocalFree(descriptor);
    return;
  }
  if (mark) DeleteFileW(mark);

  DWORD bytes = (list ? list->AclSize : sizeof(ACL)) + (DWORD)count * (sizeof(ACCESS_ALLOWED_ACE) + GetLengthSid(identity));
  PACL renewed = allocate(bytes);
  BOOL is_written = InitializeAcl(renewed, bytes, ACL_REVISION);
  for (DWORD place = 0; list && place < list->AceCount; place++) {
    ACE_HEADER *entry;
    if (!GetAce(list, place, (void **)&entry)) continue;
    BOOL is_plain = entry->AceType == ACCESS_ALLOWED_ACE_TYPE || entry->AceType == ACCESS_DENIED_ACE_TYPE;
    if (is_plain && EqualSid((PSID) & ((ACCESS_ALLOWED_ACE *)entry)->SidStart, identity)) continue;
    /* What an unsealed path inherits comes again from above. */
    if (entry->AceFlags & INHERITED_ACE && !sealed) continue;
    entry->AceFlags &= (BYTE)~INHERITED_ACE;
    is_written = is_written && AddAce(renewed, ACL_REVISION, MAXDWORD, entry, entry->AceSize);
  }
  for (int place = 0; place < count; place++) {
    const Grant *wanted = &grants[place];
    is_written = is_written && AddAccessAllowedAceEx(renewed, ACL_REVISION, wanted->flags, wanted->rights, identity);
  }
  if (!is_written) fail("the rights of a folder could not be written", GetLastError());
  SECURITY_INFORMATION parts = DACL_SECURITY_INFORMATION | (sealed ? PROTECTED_DACL_SECURITY_INFORMATION : 0);
  DWORD status = SetNamedSecurityInfoW((wchar_t *)path, SE_FILE_OBJECT, parts, NULL, NULL, renewed, NULL);
  if (status != ERROR_SUCCESS) fail("the rights of a folder could not be set", status);
  free(renewed);
  LocalFree(descriptor);
}

static void let_read(const wchar_t *path, PSID identity, const Grant *readable) {
  PACL list = NULL;
  PSECURITY_DESCRIPTOR descriptor = read_rights(path, &list);
  BOOL is_open = is_open_to_containers(list);
  LocalFree(descriptor);
  if (!is_open) grant(path, identity, readable, 1, FALSE);
}

static BOOL exists(const wchar_t *path) { return GetFileAttributesW(path) != INVALID_FILE_ATTRIBUTES; }
static BOOL is_folder(const wchar_t *path) { return exists(path) && GetFileAttributesW(path) & FILE_ATTRIBUTE_DIRECTORY; }
static BOOL is_link(const wchar_t *path) { return exists(path) && GetFileAttributesW(path) & FILE_ATTRIBUTE_REPARSE_POINT; }

/* The folders above a protected path can be filled, but neither deleted nor renamed, so nobody can move it away. */
static void pin_folders_above(const wchar_t *root, const wchar_t *path, PSID identity) {
  static const Grant pinned[] = {{WRITE_RIGHTS & ~DELETE, 0}, {WRITE_RIGHTS, INHERITED | INHERIT_ONLY_ACE}};
  size_t start = wcslen(root);
  if (_wcsnicmp(path, root, start) != 0) fail("a protected path lies outside the workspace", 0);
  wchar_t *folder = _wcsdup(path);
  for (size_t place = start + 1; folder[place]; place++) {
    if (folder[place] != L'\\' && folder[place] != L'/') continue;
    wchar_t separator = folder[place];
    folder[place] = L'\0';
    if (is_link(folder)) fail("a protected folder of the workspace is a link", 0);
    grant(folder, identity, pinned, 2, TRUE);
    folder[place] = separator;
  }
  free(folder);
}

static void find_mark(const wchar_t *name) {
  wchar_t folder[MAX_PATH];
  DWORD length = GetEnvironmentVariableW(L"LOCALAPPDATA", folder, MAX_PATH - 20);
  if (length == 0 || length >= MAX_PATH - 20) return;
  wcscat(folder, L"\\Tolvo-sandbox");
  CreateDirectoryW(folder, NULL);
  size_t size = wcslen(folder) + NAME_CHARS + 2;
  mark = allocate(sizeof(wchar_t) * size);
  swprintf(mark, size, L"%ls\\%ls", folder, name);
  is_complete = exists(mark);
}

static void set_mark(void) {
  if (!mark) return;
  HANDLE file = CreateFileW(mark, GENERIC_WRITE, 0, NULL, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL, NULL);
  if (file != INVALID_HANDLE_VALUE) CloseHandle(file);
}

/* Runs may overlap; their rights are set one after another. */
static HANDLE lock_container(const wchar_t *name) {
  HANDLE lock = CreateMutexW(NULL, FALSE, name);
  if (lock) WaitForSingleObject(lock, INFINITE);
  return lock;
}

PSID open_container(const wchar_t *root, const Json *readable_roots, const Json *immutable_paths) {
  static const Grant writable[] = {{WRITE_RIGHTS, INHERITED}};
  static const Grant readable_folder[] = {{READ_RIGHTS, INHERITED}}, readable_file[] = {{READ_RIGHTS, 0}};
  wchar_t name[NAME_CHARS];
  name_container(root, name);
  PSID identity = container_identity(name);
  HANDLE lock = lock_container(name);
  find_mark(name);

  grant(root, identity, writable, 1, FALSE);
  for (const Json *path = immutable_paths->first; path; path = path->next) {
    wchar_t *wide = path->kind == JSON_TEXT ? widen(path->text) : NULL;
    if (wide && exists(wide)) {
      if (is_link(wide)) fail("a protected path of the workspace is a link", 0);
      pin_folders_above(root, wide, identity);
      grant(wide, identity, is_folder(wide) ? readable_folder : readable_file, 1, TRUE);
    }
    free(wide);
  }
  for (const Json *path = readable_roots->first; path; path = path->next) {
    wchar_t *wide = path->kind == JSON_TEXT ? widen(path->text) : NULL;
    if (wide && exists(wide)) let_read(wide, identity, is_folder(wide) ? readable_folder : readable_file);
    free(wide);
  }
  set_mark();
  if (lock) {
    ReleaseMutex(lock);
    CloseHandle(lock);
  }
  return identity;
}
