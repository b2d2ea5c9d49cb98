/** Sections of the Code of Federal Regulations from the eCFR. */
import { DAY_MS } from "../../../../../shared/day-ms";
import { readHtml } from "../web/html";
import type { Kept } from "./kept-answers";
import { type FoundSection, NoSuchSection, STATUS } from "./section";
import { createService, Outage, readRecord } from "./service";

const NAME = "The eCFR";
/** Older editions aren't there. */
const FIRST_DAY = "2017-01-03";

type FoundRegulation = {
  hierarchy?: { title?: string; section?: string | null };
  headings?: { section?: string | null };
  full_text_excerpt?: string | null;
};

export function createRegulations({ origin, kept }: { origin: string; kept: Kept }) {
  const ask = createService(NAME);
  const latestDay = async (title: string): Promise<string | undefined> => {
    const known = kept.find<Record<string, string>>("ecfr titles", DAY_MS);
    if (known) return known[title];
    const { status, body } = await ask(`${origin}/versioner/v1/titles.json`);
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    const { titles = [] } = readRecord<{ titles?: { number: number; up_to_date_as_of?: string }[] }>(NAME, body);
    const days = titles.flatMap((row) => (row.up_to_date_as_of ? [[`${row.number}`, row.up_to_date_as_of]] : []));
    return kept.keep<Record<string, string>>("ecfr titles", Object.fromEntries(days))[title];
  };

  const find = async (title: string, number: string, date?: string): Promise<FoundSection> => {
    const citation = `${title} C.F.R. § ${number}`;
    const latest = await latestDay(title);
    if (!latest) throw new NoSuchSection(citation);
    const day = date && date >= FIRST_DAY && date < latest ? date : latest;
    const address = `${origin}/versioner/v1/full/${day}/title-${title}.xml?section=${encodeURIComponent(number)}`;
    const known = kept.find<FoundSection>(address);
    const section = known ?? kept.keep(address, await read());
    return date && date < FIRST_DAY ? { ...section, isOtherDate: true } : section;

    async function read(): Promise<FoundSection> {
      const { status, body } = await ask(address);
      if (status === 404) throw new NoSuchSection(citation);
      const head = /<HEAD>([\s\S]*?)<\/HEAD>/i.exec(body);
      if (status !== 200 || !head) throw new Outage(`${NAME} answered something that can't be read.`);
      const heading = plain(head[1] ?? "").replace(/^§+\s*[\d.a-z–-]+\s*/i, "");
      const history = /<CITA\b[^>]*>([\s\S]*?)<\/CITA>/i.exec(body)?.[1];
      const text = body.slice(head.index + head[0].length).replace(/<(CITA|EDNOTE|AUTH|SOURCE)\b[\s\S]*?<\/\1>/gi, "");
      return {
        key: `${title}-${number}`,
        citation,
        heading,
        text: readHtml(text).text.replace(/\n{2,}/g, "\n"),
        ...(STATUS.test(heading) && { status: STATUS.exec(heading)?.[1]?.toLowerCase() ?? "" }),
        ...(history && { history: plain(history) }),
        version: day,
      };
    }
  };

  const search = async (words: string) => {
    const { status, body } = await ask(`${origin}/search/v1/results?${new URLSearchParams({ query: words })}`);
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    const { results = [] } = readRecord<{ results?: FoundRegulation[] }>(NAME, body);
    const found = results.flatMap(({ hierarchy, headings, full_text_excerpt: excerpt }) => {
      const { title, section } = hierarchy ?? {};
      if (!title || !section) return [];
      const place = { jurisdiction: "us", corpus: "regulations", citationKey: `${title}-${section}` };
      const catchline = plain(headings?.section ?? "");
      return [{ ...place, citation: `${title} C.F.R. § ${section}`, catchline, snippet: plain(excerpt ?? "") }];
    });
    return { results: found };
  };
  return { find, search };
}

const plain = (html: string) => readHtml(html).text.replace(/\s+/g, " ");
