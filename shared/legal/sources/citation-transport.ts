/**
 * The research sources as the citation verifier and the statute tools ask them. Every failure carries a code,
 * so that an outage is never taken for a citation that the source does not know.
 */
import { candidatesFromClusters } from "../verifier/cases/case-lookup";
import { parseCaseByNameResults } from "../verifier/cases/case-resolver-answer";
import type { CaseLookupRow, CitationTransport, TransportFailure } from "../verifier/transport";
import { gatewayFailureText, gatewayRefusal } from "./failures";

const NOT_SIGNED_IN: TransportFailure = { error: "Not signed in.", code: "not_configured" };

/**
 * The body is unparsed text: some readers below parse it as JSON, others hand it on as it came.
 */
export type GatewayAnswer = { status: number; ok: boolean; body: string };

/** Posts to a research route of the gateway; throws only when the network fails. */
type ResearchPost = (route: string, accessToken: string, payload: unknown) => Promise<GatewayAnswer>;

/**
 * Each method names a route and a reader for its answer; the token, refusals and thrown errors are
 * dealt with once, in ask.
 */
export function createCitationTransport({
  post,
  getAccessToken,
  reportError,
}: {
  post: ResearchPost;
  /** The stored token, whether or not it has run out. */
  getAccessToken: () => string | null | undefined;
  reportError: (area: string, error: unknown) => void;
}): Required<CitationTransport> {
  /** Asks one route and reads its answer; whatever goes wrong on the way is an outage. */
  const ask = async <Result>(
    { route, payload, area, label }: { route: string; payload: unknown; area: string; label: string },
    read: (answer: GatewayAnswer) => Result | TransportFailure,
  ): Promise<Result | TransportFailure> => {
    // Read anew for each request, so a sign-in after the transport was created counts from the
    // next call on.
    const token = getAccessToken();
    // An empty token counts as none; nothing is posted and nothing reported.
    if (!token) return NOT_SIGNED_IN;
    // The reader runs inside the try as well: a body that isn't valid JSON is reported and comes
    // back as "unreachable", just like a network failure.
    try {
      const answer = await post(`/research/${route}`, token, payload);
      // Only a failing status is checked for a refusal. When there is none, the failing answer
      // still reaches the reader, which must handle it.
      return (!answer.ok && gatewayRefusal(answer.status, answer.body)) || read(answer);
    } catch (error) {
      reportError(area, error);
      return { error: `${label} unreachable.`, code: "unreachable" };
    }
  };

  return {
    lookupCaseCitations: (citations) => {
      const label = "Citation lookup";
      return ask({ route: "citation-lookup", payload: { citations }, area: "citation-lookup", label }, (answer) => {
        // A body of "null" gives an empty list. The cast checks nothing, so toLookupRow tests the
        // loose fields itself.
        if (answer.ok) return ((JSON.parse(answer.body) ?? []) as AnswerRow[]).map(toLookupRow);
        const isSignIn = answer.status === 401 || answer.status === 403;
        return failure(label, answer, isSignIn ? "not_configured" : "http_error");
      });
    },

    resolveCaseByName: (query) => {
      const label = "Case lookup";
      return ask({ route: "case-by-name", payload: query, area: "case-by-name", label }, (answer) =>
        answer.ok
          ? parseCaseByNameResults(answer.body)
          : failure(label, answer, answer.status === 400 ? "unsupported_key" : "http_error"),
      );
    },

    // Failing statuses are passed on here too, so the caller has to look at the status before
    // using the body.
    citationForms: () =>
      ask(
        { route: "citation-forms", payload: { query: "all" }, area: "citation-forms", label: "Citation forms" },
        ({ status, body }) => ({ status, body }),
      ),

    readOpinion: (clusterId) =>
      ask({ route: "opinion", payload: { clusterId }, area: "opinion", label: "Opinion" }, (answer) => {
        // Must come before the parsing: a 500 is an outage, while a 404 that is no refusal ends as
        // {}, an answer without text.
        if (answer.status >= 500) return failure("Opinion", answer, "http_error");
        const { text } = answer.ok ? (JSON.parse(answer.body) as { text?: unknown }) : {};
        return typeof text === "string" ? { text } : {};
      }),

    // The connector serves as the route itself. Apart from refusals, 400 and 401, any status goes
    // back to the caller, a 404 included.
    probe: (connector, key) =>
      ask(
        { route: connector, payload: { query: key }, area: "citation-probe", label: "Citation verifier" },
        (answer) => {
          if (answer.status === 400) return failure("Verifier", answer, "unsupported_key");
          if (answer.status === 401) return failure("Verifier", answer, "not_configured");
          return { status: answer.status, body: answer.body };
        },
      ),
  };
}

type Cluster = { absolute_url?: string; case_name?: string; court?: unknown; date_filed?: string };
type AnswerRow = {
  citation?: string | null;
  status?: unknown;
  normalized_citations?: string[];
  clusters?: Cluster[] | null;
  reason?: unknown;
  source?: unknown;
  next_case_at?: unknown;
};

/**
 * Name, court and year come from the first cluster alone, the candidates from all. A status that
 * is no number becomes 0, and a court, reason or source of the wrong kind is left out.
 */
function toLookupRow(row: AnswerRow): CaseLookupRow {
  const { citation, status, normalized_citations, clusters, reason, source, next_case_at: nextCaseAt } = row;
  const court = clusters?.[0]?.court;
  return {
    citation: citation ?? "",
    status: typeof status === "number" ? status : 0,
    caseName: clusters?.[0]?.case_name,
    ...yearOf(clusters?.[0]),
    ...(typeof court === "string" && { court }),
    ...(typeof nextCaseAt === "number" && { nextCaseAt }),
    normalized: normalized_citations,
    candidates: candidatesFromClusters(clusters),
    ...(typeof reason === "string" && { reason }),
    ...((source === "stattera" || source === "courtlistener") && { source }),
  };
}

/**
 * "2007-05-21" and "2007" both give 2007; "20070521" gives no year, since a hyphen or the end must
 * follow the fourth digit. A missing cluster or date gives none either.
 */
function yearOf({ date_filed: day = "" }: Cluster = {}): { year?: number } {
  return /^\d{4}(?:-|$)/.test(day) ? { year: Number(day.slice(0, 4)) } : {};
}

const failure = (label: string, { status, body }: GatewayAnswer, code: string): TransportFailure => ({
  error: gatewayFailureText(label, status, body),
  code,
});
