/** The public services of the law as the research routes ask them. */
import { openCorpus } from "../corpus";
import { lookUpCitation, nextCaseBehind } from "../look-up-case";
import { createCaseLaw } from "./case-law";
import { createFederalRegister } from "./federal-register";
import { openKept } from "./kept-answers";
import { createRegulations } from "./regulations";
import { NoSuchSection, toLookup } from "./section";
import { createUsCode } from "./us-code";

const ORIGINS = {
  cases: "https://www.courtlistener.com",
  code: "https://uscode.house.gov",
  regulations: "https://www.ecfr.gov/api",
  register: "https://www.federalregister.gov/api/v1",
};

type Request = { query: string; body: Record<string, unknown> };
type Answer = { status: number; body: unknown };
/** Answers undefined for what these services don't hold, such as the laws of the states. */
export type Source = (request: Request) => Promise<Answer | undefined>;
const found = (body: unknown): Answer => ({ status: 200, body });

export function createLaw({
  token,
  folder,
  origins = ORIGINS,
}: {
  token: string;
  folder: string;
  origins?: typeof ORIGINS;
}): Record<string, Source> {
  const kept = openKept(folder);
  const cases = createCaseLaw({ token, origin: origins.cases, kept });
  const code = createUsCode({ origin: origins.code, kept });
  const regulations = createRegulations({ origin: origins.regulations, kept });
  const register = createFederalRegister({ origin: origins.register, kept });

  const confirm = async (query: string, find: typeof code) => {
    const [title = "", number = ""] = query.split(":");
    return orMissing(async () => {
      const { citation, heading } = await find(title, number);
      // Readers take these words, wherever they stand, for the answer that there is no such section.
      return found(/not found/i.test(heading) ? `${citation}.` : `${citation}. ${heading}`);
    });
  };

  return {
    "citation-lookup": async ({ body }) => {
      const citations = (Array.isArray(body.citations) ? body.citations : []).map(String);
      const rows = await cases.lookUp(citations);
      return found(citations.map((citation, at) => rowOf(citation, rows[at])));
    },
    "case-by-name": async ({ body: { name, court, year } }) =>
      found(
        await cases.byName({
          name: String(name ?? ""),
          court: String(court ?? ""),
          ...(typeof year === "number" && { year }),
        }),
      ),
    opinion: async ({ body: { clusterId, citation } }) =>
      found(await cases.opinion(typeof clusterId === "number" ? { clusterId } : { citation: String(citation ?? "") })),
    courtlistener: async ({ query }) => found(await cases.search(query)),
    "court-dockets": async ({ query }) => found(await cases.dockets(query)),
    federalregister: async ({ query }) => found(await register.search(query)),
    "federalregister-document": async ({ query }) => found(await register.read(query)),
    "usc-section": ({ query }) => confirm(query, code),
    "ecfr-section": ({ query }) => confirm(query, regulations.find),
    "statutes-lookup": async ({ query }) => {
      const [, corpus, title = "", number = "", date] =
        /^us:(statutes|regulations):(\d+)-([^:]+)(?::(\d{4}-\d\d-\d\d))?$/.exec(query) ?? [];
      const find = corpus === "statutes" ? code : regulations.find;
      return corpus ? orMissing(async () => found(toLookup(await find(title, number, date)))) : undefined;
    },
    "statutes-search": async ({ query }) => {
      const [jurisdiction, corpus, , ...words] = query.split(":");
      const isHere = corpus === "regulations" && (jurisdiction === "us" || jurisdiction === "all");
      return isHere ? found(await regulations.search(words.join(":"))) : undefined;
    },
  };
}

/** The service's own answer holds, also that there is no such case; the bundled selection speaks while it can't be asked. */
function rowOf(citation: string, row: Awaited<ReturnType<ReturnType<typeof createCaseLaw>["lookUp"]>>[number]) {
  if (row) return { ...row, ...nextCaseBehind(openCorpus(), citation) };
  const own = lookUpCitation(openCorpus(), citation);
  if (own.status === 200 || own.status === 300) return own;
  return { citation, status: 503, normalized_citations: [], clusters: [] };
}

/** Only a record in the answer says that the law has no such section; any other 404 comes from something on the way. */
async function orMissing(ask: () => Promise<Answer>): Promise<Answer> {
  try {
    return await ask();
  } catch (error) {
    if (!(error instanceof NoSuchSection)) throw error;
    return { status: 404, body: { error: { code: error.code, message: error.message } } };
  }
}
