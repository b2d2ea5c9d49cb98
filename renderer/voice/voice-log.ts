/**
 * Writes down what the voice does, in development runs. `words` are what people said or read: the desktop process keeps
 * only their lengths, unless whoever runs it has asked for more.
 */
export function vlog(event: string, fields: Record<string, unknown> = {}, words: Record<string, string> = {}): void {
  try {
    api.voice.log(JSON.stringify({ t: Math.round(performance.now()), event, ...fields, words }));
  } catch {
    // The log is for whoever builds the voice; nobody who uses it may notice.
  }
}
