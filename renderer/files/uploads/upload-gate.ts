/** Whether new uploads may begin, and if not, why: an update that has to be installed first holds them back. */

/** Why no upload may begin now; nothing when uploads may go ahead. */
type UploadGate = () => string | null;

let gate: UploadGate | null = null;

/** Installs the one gate that every new upload has to pass, or removes it. */
export function setUploadGate(next: UploadGate | null): void {
  gate = next;
}

export const uploadRefusal: UploadGate = () => gate?.() ?? null;
