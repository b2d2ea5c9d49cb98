/** Writes down what the voice does, in development runs: numbers and states, never words. */
export function vlog(event: string, fields: Record<string, unknown> = {}): void {
  try {
    api.voice.log(JSON.stringify({ t: Math.round(performance.now()), event, ...fields }));
  } catch {
    // The log is for whoever builds the voice; nobody who uses it may notice.
  }
}
