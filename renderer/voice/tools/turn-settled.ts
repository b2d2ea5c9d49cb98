/** True as soon as the matter's last running turn on this computer has ended; false when that takes too long. */
export function turnSettledFor(matterId: string, ms: number): Promise<boolean> {
  return new Promise((resolve) => {
    const end = (hasSettled: boolean) => {
      clearTimeout(timer);
      stop();
      resolve(hasSettled);
    };
    const stop = api.workspace.onTurnSettled((settled) => {
      if (settled.matterId === matterId) end(true);
    });
    const timer = setTimeout(end, ms, false);
  });
}
