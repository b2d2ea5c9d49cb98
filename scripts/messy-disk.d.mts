/**
 * Gives TypeScript callers the types of makeMessyDisk; both options may be omitted.
 */
export function makeMessyDisk(
  root: string,
  options?: { clients?: number; seed?: number },
): { clients: number; files: number };
