/*
 * Stands in for container.c where there are no AppContainers, such as under Wine, to try everything else.
 * Never part of a build that ships.
 */
#include "../container.h"

PSID open_container(const wchar_t *root, const Json *readable_roots, const Json *immutable_paths) {
  (void)root, (void)readable_roots, (void)immutable_paths;
  return NULL;
}
