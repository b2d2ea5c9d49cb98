/** The browser session that all windows share: its response headers, and the words it learned. */
type Headers = Record<string, string[]>;
type HeadersListener = (
  details: { url: string; responseHeaders?: Headers },
  callback: (response: { responseHeaders?: Record<string, string | string[]> }) => void,
) => void;

class Session {
  private headersListener: HeadersListener | undefined;
  readonly webRequest = {
    onHeadersReceived: (listener: HeadersListener | null): void => {
      this.headersListener = listener ?? undefined;
    },
  };

  addWordToSpellCheckerDictionary = (_word: string): boolean => false;

  /** What the listener makes of the page server's headers. It must answer at once. */
  responseHeaders(url: string, headers: Headers): Headers {
    let changed = headers;
    this.headersListener?.({ url, responseHeaders: headers }, ({ responseHeaders }) => {
      const entries = Object.entries(responseHeaders ?? headers);
      changed = Object.fromEntries(entries.map(([name, value]) => [name, [value].flat()]));
    });
    return changed;
  }
}

export type { Session };
export const session = { defaultSession: new Session() };
