/** Browser sessions: what their windows may load, the response headers, and the words that were learned. */
type Headers = Record<string, string[]>;
type HeadersListener = (
  details: { url: string; responseHeaders?: Headers },
  callback: (response: { responseHeaders?: Record<string, string | string[]> }) => void,
) => void;

type RequestListener = (details: { url: string }, callback: (response: { cancel?: boolean }) => void) => void;

class Session {
  private headersListener: HeadersListener | undefined;
  private requestListener: RequestListener | undefined;
  readonly webRequest = {
    onBeforeRequest: (listener: RequestListener | null): void => {
      this.requestListener = listener ?? undefined;
    },
    onHeadersReceived: (listener: HeadersListener | null): void => {
      this.headersListener = listener ?? undefined;
    },
  };

  addWordToSpellCheckerDictionary = (_word: string): boolean => false;

  /** The browser asks nobody here, and grants what is asked of it to no page without a user. */
  setPermissionRequestHandler(
    _handler: ((page: unknown, permission: string, callback: (isGranted: boolean) => void) => void) | null,
  ): void {}

  get filtersRequests(): boolean {
    return this.requestListener !== undefined;
  }

  /** The listener must answer at once. */
  allows(url: string): boolean {
    let isCancelled = false;
    this.requestListener?.({ url }, ({ cancel = false }) => (isCancelled = cancel));
    return !isCancelled;
  }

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

const partitions = new Map<string, Session>();

export const session = {
  defaultSession: new Session(),
  fromPartition(name: string, _options?: { cache: boolean }): Session {
    const found = partitions.get(name) ?? new Session();
    partitions.set(name, found);
    return found;
  },
};
