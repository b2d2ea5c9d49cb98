/** Notices and rules as the Federal Register publishes them. */
import { HttpError } from "../../../http";
import type { Kept } from "./kept-answers";
import { createService, Outage, readRecord } from "./service";

const NAME = "The Federal Register";

type Notice = {
  document_number?: string;
  publication_date?: string;
  type?: string;
  title?: string;
  abstract?: string | null;
  citation?: string | null;
  agencies?: { name?: string }[];
  raw_text_url?: string;
};

export function createFederalRegister({ origin, kept }: { origin: string; kept: Kept }) {
  const ask = createService(NAME);
  const search = async (term: string) => {
    const query = new URLSearchParams({ "conditions[term]": term, per_page: "20" });
    const { status, body } = await ask(`${origin}/documents.json?${query}`);
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    const { count = 0, results = [] } = readRecord<{ count?: number; results?: Notice[] }>(NAME, body);
    // The assistant sees the beginning of the answer only, so nothing else may take its room.
    const rows = results.map(
      ({ document_number, publication_date, type, title, abstract, citation, agencies = [] }) => {
        const names = agencies.map(({ name }) => ({ name }));
        return { document_number, publication_date, type, title, abstract, citation, agencies: names };
      },
    );
    return { count, results: rows };
  };

  /** `place` is the day of publication and the document's number. */
  const read = async (place: string): Promise<string> => {
    const known = kept.find<string>(`notice ${place}`);
    if (known) return known;
    const [day = "", number = ""] = place.split(":");
    const missing = new HttpError(404, "The Federal Register has no such document.", "not_found");
    const { status, body } = await ask(`${origin}/documents/${encodeURIComponent(number)}.json`);
    if (status === 404) throw missing;
    if (status !== 200) throw new Outage(`${NAME} answered ${status}.`);
    const notice = readRecord<Notice>(NAME, body);
    if (notice.publication_date !== day) throw missing;
    const text = notice.raw_text_url ? await ask(notice.raw_text_url) : undefined;
    if (text?.status !== 200) throw new Outage(`${NAME} doesn't give out the document's text.`);
    return kept.keep(`notice ${place}`, text.body);
  };
  return { search, read };
}
