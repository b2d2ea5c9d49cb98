/** Reads what the case-law service answers when a case is looked up by its name and court. */

/** A case that the resolver found by its caption and court. */
export type CaseByNameRow = {
  clusterId: number;
  caseName: string;
  court?: string;
  dateFiled?: string;
  docketNumber?: string;
  url?: string;
  /** The pages at which it is known to stand. */
  citations?: readonly string[];
};

/** Where the public case-law service shows an opinion: its paths are appended. */
export const CASE_LAW_SITE = "https://www.courtlistener.com";

type AnswerRow = {
  id?: unknown;
  absolute_url?: string;
  case_name?: string;
  court?: string;
  date_filed?: string;
  docket_number?: string;
  citation?: unknown;
};

/** Reads the resolver's answer; throws when the body is no JSON. */
export function parseCaseByNameResults(body: string): CaseByNameRow[] {
  const { results } = JSON.parse(body) as { results?: AnswerRow[] };
  return (results ?? []).flatMap((row) => {
    const clusterId =
      typeof row.id === "number" ? row.id : Number(/\/opinion\/([^/]+)\//.exec(row.absolute_url ?? "")?.[1]);
    if (!Number.isFinite(clusterId) || !row.case_name) return [];
    return [
      {
        clusterId,
        caseName: row.case_name,
        ...(row.court && { court: row.court }),
        ...(row.date_filed && { dateFiled: row.date_filed }),
        ...(row.docket_number && { docketNumber: row.docket_number }),
        ...(row.absolute_url && { url: CASE_LAW_SITE + row.absolute_url }),
        ...(Array.isArray(row.citation) && row.citation.length > 0 && { citations: row.citation.map(String) }),
      },
    ];
  });
}
