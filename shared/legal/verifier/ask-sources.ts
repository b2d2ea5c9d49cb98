/**
 * Stands in front of all sources for one verification: asks side by side, asks nothing twice, stops asking a source
 * that is down, and ends in time with what it has.
 */
import { SILENT_DETAIL } from "./laws/statute-verdicts";
import type { CitationTransport, SourceAnswer, TransportFailure } from "./transport";

const ASKED_AT_ONCE = 8;
const TIME_LIMIT_MS = 40_000;
/** One may have had bad luck; the transport itself has tried each of them several times. */
const FAILURES_OF_AN_OUTAGE = 2;

/**
 * `source` is the name under which failures are counted, so asks that share a name also share an
 * outage.
 */
type Ask = <Result>(
  source: string,
  ask: () => Promise<Result | TransportFailure>,
) => Promise<Result | TransportFailure>;

export function createSourceDesk(
  transport: CitationTransport,
  timeLimitMs = TIME_LIMIT_MS,
): CitationTransport & { close: () => void } {
  // Keeps the promise and not its result, so a second probe for the same key joins one still on
  // its way. A failure that was returned is kept like an answer.
  const answered = new Map<string, Promise<SourceAnswer | TransportFailure>>();
  const { ask, close } = createQueue(ASKED_AT_ONCE, timeLimitMs);
  const { resolveCaseByName, readOpinion } = transport;

  return {
    close,
    probe(connector, key) {
      const id = `${connector} ${key}`;
      const known = answered.get(id) ?? ask(connector, () => transport.probe(connector, key));
      answered.set(id, known);
      return known;
    },
    lookupCaseCitations: (citations) => ask("citation-lookup", () => transport.lookupCaseCitations(citations)),
    ...(resolveCaseByName && {
      resolveCaseByName: (query) => ask("case-by-name", () => resolveCaseByName(query)),
    }),
    ...(readOpinion && { readOpinion: (clusterId) => ask("opinion", () => readOpinion(clusterId)) }),
  };
}

function createQueue(atOnce: number, timeLimitMs: number): { ask: Ask; close: () => void } {
  const waiting: (() => void)[] = [];
  const failures = new Map<string, number>();
  const outages = new Map<string, TransportFailure>();
  let free = atOnce;
  let isLate = false;
  let endWait = () => {};
  const late: TransportFailure = { error: "The source did not answer in time.", code: "timeout" };
  // One promise for all asks: when the time is up, it ends every race still running with the same
  // failure.
  const timeIsUp = new Promise<TransportFailure>((resolve) => {
    endWait = () => resolve(late);
  });
  const timer = setTimeout(() => {
    // Has to be set before the waiting asks wake, since they read it to return the failure instead
    // of starting a request.
    isLate = true;
    endWait();
    for (const next of waiting.splice(0)) next();
  }, timeLimitMs);

  /** No answer from the network is everybody's outage; a status is the source's own. */
  const note = (source: string, answer: unknown) => {
    const outage = outageOf(answer);
    // Counts run until an answer that is no outage clears them: 503, 200, 503 leaves a count of 1,
    // while 503 twice in a row closes the source. An outage once entered stays for the life of the
    // queue.
    const place = outage?.code === "unreachable" ? "*" : source;
    if (!outage) {
      failures.delete(source);
      failures.delete("*");
      return;
    }
    const count = (failures.get(place) ?? 0) + 1;
    failures.set(place, count);
    if (count >= FAILURES_OF_AN_OUTAGE) outages.set(place, outage);
  };

  return {
    close: () => clearTimeout(timer),
    async ask(source, ask) {
      // A finished ask hands its place straight to the longest waiting one without raising `free`,
      // so a newcomer can't slip in between and exceed the limit.
      if (free === 0) await new Promise<void>((resolve) => waiting.push(resolve));
      else free--;
      try {
        // Read after the wait, because the source may have gone down or the time run out
        // meanwhile.
        const outage = isLate ? late : (outages.get("*") ?? outages.get(source));
        if (outage) return outage;
        const answer = await Promise.race([ask(), timeIsUp]);
        note(source, answer);
        return answer;
      } finally {
        const next = waiting.shift();
        if (next) next();
        else free++;
      }
    },
  };
}

function outageOf(answer: unknown): TransportFailure | undefined {
  const { error, code, status } = answer as Partial<TransportFailure & SourceAnswer>;
  // An unsupported key says nothing about the source's health, and neither do 404 or 501; 500 or
  // 503 does. Lists of rows have neither field and count as answers.
  if (error !== undefined) return code === "unsupported_key" ? undefined : { error, ...(code && { code }) };
  if (status === undefined || status < 500 || status === 501) return undefined;
  return { error: SILENT_DETAIL, code: "http_error" };
}
