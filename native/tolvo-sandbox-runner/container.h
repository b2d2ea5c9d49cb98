/* The AppContainer of a workspace: who the program is, and what files that lets it touch. */
#ifndef CONTAINER_H
#define CONTAINER_H

#include <windows.h>

#include "json.h"

/* The identity of this root's container, the same at every run. Makes or mends its rights first. */
PSID open_container(const wchar_t *root, const Json *readable_roots, const Json *immutable_paths);

#endif
