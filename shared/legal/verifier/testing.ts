/** Research for tests: the transport's answers as the real law of the local gateway gives them, or as a test says. */
import { candidatesFromClusters } from "./case-lookup";
import { parseCaseByNameResults } from "./case-resolver-answer";
import type { CaseLookupRow, CitationTransport, SourceAnswer, TransportFailure } from "./transport";

type Row = Partial<CaseLookupRow> & {
  clusters?: { absolute_url?: string; case_name?: string; date_filed?: string }[];
  normalized_citations?: string[];
};

/** `asked` lists what went out, as "connector key". */
export function transportTo(gateway: string, key: string): CitationTransport & { asked: string[] } {
  const asked: string[] = [];
  const post = async (connector: string, body: Record<string, unknown>): Promise<SourceAnswer> => {
    asked.push(`${connector} ${Object.values(body).flat().join(", ")}`);
    const answer = await fetch(`${gateway}/v1/research/${connector}`, {
      method: "POST",
      headers: { authorization: `Bearer ${key}` },
      body: JSON.stringify(body),
    });
    return { status: answer.status, body: await answer.text() };
  };
  const failed = ({ status }: SourceAnswer): TransportFailure => ({
    error: `Lookup failed (${status}).`,
    code: status === 400 ? "unsupported_key" : "http_error",
  });
  return {
    asked,
    probe: (connector, query) => post(connector, { query }),
    async lookupCaseCitations(citations) {
      const answer = await post("citation-lookup", { citations });
      if (answer.status !== 200) return failed(answer);
      return (JSON.parse(answer.body) as Row[]).map(({ clusters, normalized_citations: normalized = [], ...row }) => ({
        citation: "",
        status: 0,
        ...row,
        ...(clusters?.[0]?.case_name && { caseName: clusters[0].case_name }),
        ...(clusters?.[0]?.date_filed && { year: Number(clusters[0].date_filed.slice(0, 4)) }),
        normalized,
        candidates: candidatesFromClusters(clusters),
      }));
    },
    async resolveCaseByName(query) {
      const answer = await post("case-by-name", query);
      return answer.status === 200 ? parseCaseByNameResults(answer.body) : failed(answer);
    },
  };
}

/** A source that never answers. */
export const silentTransport: CitationTransport = {
  probe: async () => ({ error: "Citation verifier unreachable.", code: "unreachable" }),
  lookupCaseCitations: async () => ({ error: "Citation lookup unreachable.", code: "unreachable" }),
  resolveCaseByName: async () => ({ error: "Case lookup unreachable.", code: "unreachable" }),
  citationForms: async () => ({ error: "Citation forms unreachable.", code: "unreachable" }),
};
