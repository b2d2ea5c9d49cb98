/*
 * Turns a research post into an answer by the name of its connector. The outside sources are
 * opened once, when the handler is created; after that a scripted reply comes first, then the
 * outside source, then the local handler over the corpus. When a source reports an outage, the
 * same request goes to the local handler, and the outage is raised after all if that has nothing
 * to offer. Handlers return a status and a body or throw an `HttpError`, and one function writes
 * the result.
 */
import { isRecord } from "../../../../shared/is-record";
import { escapeXml } from "../../../../shared/xml";
import { type Exchange, HttpError, readJson, sendJson } from "../../http";
import type { ConnectorAnswer } from "../scripted-replies";
import { type Corpus, openCorpus } from "./corpus";
import { courtFormats } from "./court-formats";
import { findCaseByName, lookUpCitation, readOpinion, searchCases } from "./look-up-case";
import { searchTexts } from "./search";
import { createLaw, type Source } from "./sources/public-law-services";
import { createWebSearch } from "./sources/searxng";
import { Outage } from "./sources/service";
import type { SourceSettings } from "./sources/settings";
import { confirmSection, coverage, lookUpSection, searchSections } from "./statute-answers";
import { createWebPages } from "./web";

type Answer = { status: number; body: unknown };
type Request = { query: string; body: Record<string, unknown> };

/** Answers research posts from the public services that are switched on, else from the local corpus. */
export function createResearch(settings: SourceSettings = {}) {
  const sources = openSources(settings);
  /** A miss is a 404 or an empty list, never a failure. */
  return async (exchange: Exchange, connector: string, scripted: ConnectorAnswer | undefined): Promise<void> => {
    // The posted body is read even when a scripted reply is waiting and will not look at it.
    const body = await readJson(exchange);
    if (scripted) {
      return send(exchange, { status: scripted.status, body: scripted.body ?? failureText(scripted.status) });
    }
    // A connector needs a local entry even if an outside source serves it, since a name missing
    // from `CONNECTORS` ends in a 404. That is why the web connectors are listed there as out of
    // reach.
    const [source, local] = [sources[connector], CONNECTORS[connector]];
    if (!local) throw new HttpError(404, `There is no research connector "${connector}".`, "not_found");
    if (!isRecord(body)) throw new HttpError(400, "The request must be a record.", "bad_request");
    const request = { query: typeof body.query === "string" ? body.query : "", body };
    // Without a source the whole chain yields undefined, and the next line asks the corpus. The
    // local call is wrapped in a function so that the corpus is opened only if the source fails.
    const answer = await source?.(request).catch((error) => answerInstead(error, () => local(openCorpus(), request)));
    send(exchange, answer ?? local(openCorpus(), request));
  };
}

/** While a service is out of reach, the corpus tells what it has. What it lacks says nothing: that stays an outage. */
export function answerInstead(error: unknown, ask: () => Answer): Answer {
  // Other errors, such as a 404 from the source itself, are answers in their own right and pass
  // through.
  if (!(error instanceof Outage)) throw error;
  try {
    const { status, body } = ask();
    // Only a body with an empty `results` list counts as empty; a body of another shape is taken
    // as an answer.
    const isEmpty = isRecord(body) && Array.isArray(body.results) && body.results.length === 0;
    if (status === 200 && !isEmpty) return { status, body };
  } catch (inner) {
    // A local 404 or 501 is dropped here, so the caller gets the original outage and not a false
    // "not found".
    if (!(inner instanceof HttpError)) throw inner;
  }
  throw error;
}

/**
 * The law services need both a token and a folder. The web connectors depend on `searchUrl`:
 * without it `ownWeb` has no effect.
 */
function openSources({ lawToken, searchUrl, ownWeb, folder }: SourceSettings): Record<string, Source> {
  const law = lawToken && folder ? createLaw({ token: lawToken, folder }) : {};
  if (!searchUrl) return law;
  const search = createWebSearch(searchUrl);
  const pages = createWebPages(ownWeb);
  return {
    ...law,
    "web-search": async ({ query }) => found(await search(query)),
    "web-fetch": async ({ body }) => found(await pages.fetch(String(body.url ?? ""))),
    "web-capture": async ({ body }) => found(await pages.capture(String(body.url ?? ""))),
  };
}

const CONNECTORS: Record<string, (corpus: Corpus, request: Request) => Answer> = {
  "citation-lookup": (corpus, { body }) =>
    found((Array.isArray(body.citations) ? body.citations : []).map((each) => lookUpCitation(corpus, String(each)))),
  "case-by-name": (corpus, { body }) =>
    found(
      findCaseByName(corpus, {
        name: String(body.name ?? ""),
        court: String(body.court ?? ""),
        ...(typeof body.year === "number" && { year: body.year }),
      }),
    ),
  opinion: (corpus, { body }) => found(readOpinion(corpus, body)),
  courtlistener: (corpus, { query }) => found(searchCases(corpus, query)),
  federalregister: (corpus, { query }) => found(searchNotices(corpus, query)),
  "federalregister-document": (corpus, { query }) => {
    // The query has to be the publication date and the document number joined by a colon, exactly
    // as stored.
    const notice = corpus.notices.find((each) => `${each.publicationDate}:${each.documentNumber}` === query);
    if (!notice) throw new HttpError(404, "The Federal Register has no such document.", "not_found");
    return found(`<html><body><pre>\n${escapeXml(notice.text)}\n</pre></body></html>`);
  },
  "statutes-lookup": (corpus, { query }) => lookUpSection(corpus, query),
  "statutes-search": (corpus, { query }) => searchSections(corpus, query),
  "statutes-coverage": (corpus, { query }) => found(coverage(corpus, query || "all")),
  "usc-section": (corpus, { query }) => confirmSection(corpus, "statutes", query),
  "ecfr-section": (corpus, { query }) => confirmSection(corpus, "regulations", query),
  "citation-forms": () => found({ version: "local", forms: [] }),
  "court-format": (_, { query }) => courtFormats(query),
  "court-dockets": outOfReach("Court dockets"),
  "irs-drop": outOfReach("IRS rulings"),
  "web-search": outOfReach("The web"),
  "web-fetch": outOfReach("The web"),
  "web-capture": outOfReach("The web"),
  "business-lookup": outOfReach("The business directory"),
};

/** Not a status that is tried again: no repetition brings a source into a local start. A lawyer reads the words. */
function outOfReach(source: string): () => Answer {
  // The error is thrown when the connector is called, not while the table is being built.
  return () => {
    throw new HttpError(501, `${source} cannot be reached from this installation.`, "source_out_of_reach");
  };
}

function searchNotices({ notices }: Corpus, query: string) {
  const results = searchTexts(notices, query, ({ title, text }) => ({ title, text })).map(({ item }) => ({
    document_number: item.documentNumber,
    publication_date: item.publicationDate,
    type: item.type,
    title: item.title,
    abstract: item.abstract,
    citation: item.citation,
    agencies: item.agencies.map((name) => ({ name })),
  }));
  // Counts the hits returned, which `searchTexts` caps at 20 by default, not all that match.
  return { count: results.length, results };
}

function found(body: unknown): Answer {
  return { status: 200, body };
}

function failureText(status: number): object {
  return { code: "scripted_failure", error: `The source failed as scripted (${status}).` };
}

function send(exchange: Exchange, { status, body }: Answer): void {
  // Text goes out as plain text, including the HTML page built for a Federal Register document.
  if (typeof body === "string") {
    exchange.response.writeHead(status, { "content-type": "text/plain; charset=utf-8" }).end(body);
  } else {
    sendJson(exchange, body, status);
  }
}
