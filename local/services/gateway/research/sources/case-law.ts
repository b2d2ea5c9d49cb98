/** Case law and court dockets from CourtListener. */
import { DAY_MS } from "../../../../../shared/day-ms";
import { HttpError } from "../../../http";
import { readHtml } from "../web/html";
import { readCourt } from "./court-ids";
import type { Kept } from "./kept-answers";
import { type Ask, createService, Outage, readRecord } from "./service";

const NAME = "The case-law service";
/** Of one request. */
const MAX_CITATIONS = 250;
/**
 * Measured over the joined text of one request, with one character added per citation for its line
 * break.
 */
const MAX_CHARACTERS = 64_000;

type Place = { volume?: number | string; reporter?: string; page?: number | string };
type Cluster = {
  id?: number;
  case_name?: string;
  date_filed?: string;
  absolute_url?: string;
  docket_number?: string;
  citations?: Place[];
  sub_opinions?: string[];
};
type CitationRow = {
  citation: string;
  status: number;
  normalized_citations?: string[];
  /**
   * Offset in the posted text at which the citation was seen; `askFor` needs it to match rows to
   * citations.
   */
  start_index?: number;
  error_message?: string;
  clusters?: Cluster[];
};
type FoundCase = {
  caseName?: string;
  citation?: string[];
  cluster_id?: number;
  court?: string;
  court_id?: string;
  dateFiled?: string;
  docketNumber?: string;
  absolute_url?: string;
  docket_absolute_url?: string;
  docket_id?: number;
  opinions?: { snippet?: string }[];
};

export type LookedUp = ReturnType<typeof toRow>;

export function createCaseLaw({ token, origin, kept }: { token: string; origin: string; kept: Kept }) {
  const service = createService(NAME);
  const ask: Ask = (path, request) =>
    service(`${origin}/api/rest/v4/${path}`, { ...request, headers: { authorization: `Token ${token}` } });

  /** What is known of each citation; missing where the service can't be asked. */
  const lookUp = async (citations: readonly string[]): Promise<(LookedUp | undefined)[]> => {
    // Keyed by the citation's text, so a repeated citation is asked for once, while the final
    // mapping still returns one entry for each input in its order.
    const known = new Map(citations.map((citation) => [citation, findRow(kept, citation)]));
    const open = [...known].flatMap(([citation, row]) => (row ? [] : [citation]));
    for (const batch of batchesOf(open)) {
      const rows = await askFor(ask, batch).catch((error) => {
        if (error instanceof Outage) return undefined;
        throw error;
      });
      // An outage ends the loop, and later batches are not tried. Rows from earlier batches and
      // from the store are still returned; the rest stay undefined.
      if (!rows) break;
      for (const row of rows) {
        // Past the limit of one request nothing was looked up.
        if (row.status !== 429) known.set(row.citation, kept.keep(keyOf(row.citation), row));
      }
    }
    return citations.map((citation) => known.get(citation));
  };

  const search = async (query: Record<string, string>): Promise<{ count: number; results: FoundCase[] }> => {
    // The same string is the request path and the key of the kept answer, so the same parameters
    // in another order would be a separate entry.
    const key = `search/?${new URLSearchParams(query)}`;
    const known = kept.find<{ count: number; results: FoundCase[] }>(key, DAY_MS);
    if (known) return known;
    const { status, body } = await ask(key);
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    const { count = 0, results = [] } = readRecord<{ count?: number; results?: FoundCase[] }>(NAME, body);
    return kept.keep(key, { count, results });
  };

  const readPart = async <Part extends object>(path: string): Promise<Part | undefined> => {
    const { status, body } = await ask(path);
    // A missing part is left to the caller: a missing cluster becomes a 404, a missing opinion an
    // empty text.
    if (status === 404) return undefined;
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    return readRecord<Part>(NAME, body);
  };

  const opinion = async ({ clusterId, citation }: { clusterId?: number; citation?: string }) => {
    const id = clusterId ?? (await clusterOf(citation ?? ""));
    // Of a new case some opinions may have no words yet.
    const [whole, soFar] = [`opinion ${id}`, `opinion ${id} so far`];
    // A complete opinion is looked for without an age limit, an incomplete one with a limit of a
    // day, so that texts added later are picked up.
    const known = kept.find<Opinion>(whole) ?? kept.find<Opinion>(soFar, DAY_MS);
    if (known) return known;
    const cluster = await readPart<Cluster>(`clusters/${id}/`);
    if (!cluster) throw notFound();
    const texts: string[] = [];
    for (const address of cluster.sub_opinions ?? []) {
      // Takes the number at the end of the address, with or without a closing slash:
      // "opinions/123/" gives "123".
      const part = /(\d+)\/?$/.exec(address)?.[1];
      const found =
        part && (await readPart<{ plain_text?: string; html_with_citations?: string }>(`opinions/${part}/`));
      texts.push(found ? opinionText(found) : "");
    }
    // The length is tested because `every` is true for an empty list, and a cluster without
    // opinions would otherwise be kept for good as complete.
    const isWhole = texts.length > 0 && texts.every(Boolean);
    return kept.keep(isWhole ? whole : soFar, toOpinion(id, cluster, texts.filter(Boolean).join("\n\n")));
  };
  const clusterOf = async (citation: string): Promise<number> => {
    const [row] = await lookUp([citation]);
    if (!row) throw new Outage(`${NAME} can't be asked at the moment.`);
    // Only the first cluster is used, even where several share the citation. If it has no id, the
    // number is read from a path such as "/opinion/123/"; if that fails too, `Number(undefined)`
    // is NaN and the result is a 404.
    const id = row.clusters[0]?.id ?? Number(/\/opinion\/(\d+)\//.exec(row.clusters[0]?.absolute_url ?? "")?.[1]);
    if (!Number.isFinite(id)) throw notFound();
    return id;
  };

  return {
    lookUp,
    opinion,
    search: async (query: string) => {
      const { count, results } = await search({ type: "o", q: query });
      return {
        count,
        results: results.map((row) => ({ ...toCase(row), snippet: snippetOf(row) })),
      };
    },
    byName: async ({ name, court, year }: { name: string; court: string; year?: number }) => {
      const { ids, fits } = readCourt(court);
      const { results } = await search({
        type: "o",
        q: name,
        ...(ids.length > 0 && { court: ids.join(" ") }),
        ...(year && { filed_after: `${year}-01-01`, filed_before: `${year}-12-31` }),
      });
      // The answered rows are checked again for court and year, since `ids` may be empty and the
      // search then went out without a court.
      const inPlace = results.filter(
        (row) => fits(row.court_id ?? "") && (!year || row.dateFiled?.startsWith(`${year}`)),
      );
      return { results: inPlace.slice(0, 10).map(toCase) };
    },
    // The docket's own id and address replace those that `toCase` took from the opinion, so the
    // spread has to come first.
    dockets: async (query: string) => {
      const { count, results } = await search({ type: "r", q: query });
      return {
        count,
        results: results.map((row) => ({
          ...toCase(row),
          id: row.docket_id,
          absolute_url: row.docket_absolute_url,
          snippet: [row.court ?? row.court_id, row.docketNumber && `No. ${row.docketNumber}`]
            .filter(Boolean)
            .join(" · "),
        })),
      };
    },
  };
}

const notFound = () => new HttpError(404, "No such opinion is on file.", "not_found");

// Citations

const keyOf = (citation: string) => `citation ${citation}`;

/** A case that was found stays; one that wasn't may be added any day. */
function findRow(kept: Kept, citation: string): LookedUp | undefined {
  // Rows with one or several cases are returned whatever their age. Any other status is looked up
  // again with a limit of a day, after which the citation counts as open.
  const row = kept.find<LookedUp>(keyOf(citation));
  return row && (row.status === 200 || row.status === 300) ? row : kept.find<LookedUp>(keyOf(citation), DAY_MS);
}

function batchesOf(citations: readonly string[]): string[][] {
  const batches: string[][] = [];
  let characters = 0;
  for (const citation of citations) {
    const length = citation.length + 1;
    const batch = batches.at(-1);
    // There is no batch at first, so the first citation opens one. A citation longer than the
    // limit still gets a batch of its own instead of being dropped.
    const fits = batch && batch.length < MAX_CITATIONS && characters + length <= MAX_CHARACTERS;
    if (fits) batch.push(citation);
    else batches.push([citation]);
    // A new batch starts its count with the citation that opened it: after "1 U.S. 1" the count is
    // 9, eight characters and the line break.
    characters = fits ? characters + length : length;
  }
  return batches;
}

async function askFor(ask: Ask, citations: readonly string[]): Promise<LookedUp[]> {
  const { status, body } = await ask("citation-lookup/", { form: { text: citations.join("\n") } });
  const rows = status === 200 ? readRecord<CitationRow[]>(NAME, body) : undefined;
  // Any status but 200 leaves `rows` undefined, so it ends as an outage just like a body that is
  // not a list.
  if (!Array.isArray(rows)) throw new Outage(`${NAME} answered ${status}.`);
  let start = 0;
  return citations.map((citation) => {
    const end = start + citation.length;
    // Each citation owns the span of its own line. With "1 U.S. 1" and "2 U.S. 2" the first covers
    // offsets 0 to 7, the line break is 8, and the second starts at 9. A row without an offset
    // gets -1 and matches nothing.
    const row = rows.find(({ start_index: at = -1 }) => at >= start && at < end);
    start = end + 1;
    return toRow(citation, row);
  });
}

const toCitation = ({ volume, reporter, page }: Place) => `${volume} ${reporter} ${page}`;

/** Without a row the service saw no citation in the words. */
function toRow(citation: string, row: CitationRow | undefined) {
  // The defaults turn a missing row into status 400 with no clusters, so callers can read
  // `clusters[0]` without a check for the list.
  const { status = 400, normalized_citations = [], clusters = [] } = row ?? {};
  return {
    citation,
    status,
    normalized_citations,
    clusters: clusters.map(({ id, absolute_url, case_name, date_filed, citations }) => ({
      id,
      absolute_url,
      case_name,
      date_filed,
      ...(citations && { citations: citations.map(toCitation) }),
    })),
    source: "courtlistener" as const,
  };
}

// Cases

const toCase = ({
  cluster_id,
  caseName,
  citation = [],
  court,
  court_id,
  dateFiled,
  docketNumber,
  absolute_url,
}: FoundCase) => ({
  id: cluster_id,
  case_name: caseName,
  court: court ?? court_id,
  date_filed: dateFiled,
  ...(docketNumber && { docket_number: docketNumber }),
  citation,
  absolute_url,
});

/**
 * Uses the first opinion that has a snippet, reduced from markup to its text.
 */
const snippetOf = ({ opinions = [] }: FoundCase): string =>
  readHtml(opinions.find(({ snippet }) => snippet)?.snippet ?? "").text;

type Opinion = ReturnType<typeof toOpinion>;

/**
 * An empty text becomes null, as in the local corpus, so a reader can tell that the case is known
 * but its words are not.
 */
function toOpinion(id: number, { case_name, absolute_url, date_filed, citations = [] }: Cluster, text: string) {
  return {
    id,
    case_name,
    absolute_url,
    date_filed,
    citations: citations.map(toCitation),
    text: text || null,
  };
}

/** Only the marked-up text tells where the pages of the reporter begin. */
function opinionText({
  plain_text: plain = "",
  html_with_citations: html = "",
}: {
  plain_text?: string;
  html_with_citations?: string;
}) {
  // Plain text is preferred, but not when the marked-up text has page marks, which would be lost.
  // With neither text the result is empty, which marks the opinion as incomplete.
  if (plain.trim() && !html.includes("star-pagination")) return plain.trim();
  // Page marks have to be rewritten before the markup is removed, because the class name is what
  // identifies them. A marked span holding "*483" becomes " *483 ", with spaces so that it does
  // not run into the words beside it.
  return readHtml(html.replace(/<span[^>]{0,200}star-pagination[^>]{0,200}>\s*\*?(\d+)\s*<\/span>/g, " *$1 ")).text;
}
