export const pass = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

const LOOK_MS = 50;

/** Waits for something on the screen; false when it has not come in time. */
export async function becomes(isSo: () => boolean, withinMs: number): Promise<boolean> {
  for (let waited = 0; !isSo(); waited += LOOK_MS) {
    if (waited >= withinMs) return false;
    await pass(LOOK_MS);
  }
  return true;
}
