// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { byTeammate } from "../shared/chats/by-teammate";
import { api, internal } from "./_generated/api";
import { openFirm } from "./firm.fixture";

/**
 * All services share one address, so the fetch stub below tells them apart by path alone.
 */
const origin = "http://localhost:9000";

/**
 * The opinions the stub serves, by citation. The first has a page mark, *560, in the middle of the
 * words that the paper and the model quote, so a quote must be found across it. The last holds a
 * dissent after the court's own words.
 */
const OPINIONS: Record<string, { id: number; case_name: string; text: string }> = {
  "504 U.S. 555": {
    id: 1,
    case_name: "Lujan v. Defenders of Wildlife",
    text: "Opening.\n\nThe plaintiff must have suffered an injury *560 in fact, which is concrete and particularized.",
  },
  "259 U.S. 20": {
    id: 2,
    case_name: "Bailey v. Drexel Furniture Co.",
    text: "Opening.\n\nThe so-called tax is a penalty to coerce people of a state, and the act is not valid.",
  },
  "397 U.S. 137": {
    id: 3,
    case_name: "Pike v. Bruce Church, Inc.",
    text: "Opening.\n\nThe burden imposed on such commerce must not be clearly excessive in relation to the local benefits.",
  },
  "326 U.S. 501": {
    id: 4,
    case_name: "Marsh v. Alabama",
    text: "Opening.\n\nReversed.\n\nMr. Justice REED, dissenting.\n\nA state does not have the moral duty to let owners be overrun.",
  },
};
/**
 * The model's answer for each case, by name. The quotes for Lujan and Bailey stand in the court's
 * opinion; the one for Pike stands nowhere in it, and the one for Marsh only in the dissent.
 */
const ANSWERS: Record<string, object> = {
  "Lujan v. Defenders of Wildlife": {
    verdict: "supports",
    explanation: "It says so.",
    quote: "must have suffered an injury in fact, which is concrete",
  },
  "Bailey v. Drexel Furniture Co.": {
    verdict: "contradicts",
    explanation: "The act fell.",
    quote: "The so-called tax is a penalty",
  },
  "Pike v. Bruce Church, Inc.": {
    verdict: "supports",
    explanation: "It says so.",
    quote: "Every burden on commerce is void, whatever its local benefits.",
  },
  "Marsh v. Alabama": {
    verdict: "supports",
    explanation: "It says so.",
    quote: "A state does not have the moral duty",
  },
};

/** What the model was asked, call by call. */
let asked: { case: number; name: string; paper: string; opinion: string }[][];
/**
 * When false, the model's address answers with status 529.
 */
let hasModel: boolean;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  asked = [];
  hasModel = true;
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  const stored = new Map<string, BodyInit>();
  vi.stubGlobal("tolvoServices", services);
  vi.stubGlobal("fetch", async (address: string, { method, body }: { method?: string; body?: string } = {}) => {
    const { pathname } = new URL(address);
    // Stored files come before the services: a PUT is kept under its path and gets its own body
    // back, and later requests for that path get the same.
    if (method === "PUT") stored.set(pathname, body ?? "");
    if (stored.has(pathname)) return new Response(stored.get(pathname));
    if (pathname.endsWith("/citation-lookup")) {
      const { citations } = JSON.parse(body ?? "") as { citations: string[] };
      return Response.json(
        citations.map((citation) => {
          // A citation that isn't among the opinions gives no id, and so status 404 and no
          // clusters.
          const { id, case_name } = OPINIONS[citation] ?? {};
          const clusters = id ? [{ id, case_name, absolute_url: `/opinion/${id}/case/` }] : [];
          return { citation, status: id ? 200 : 404, normalized_citations: [citation], clusters };
        }),
      );
    }
    if (pathname.endsWith("/research/opinion")) {
      const { clusterId } = JSON.parse(body ?? "");
      // Opinions are keyed by citation but asked for by cluster id, so this searches backwards and
      // gets the citation along with the text.
      const [citation, found] = Object.entries(OPINIONS).find(([, { id }]) => id === clusterId) ?? [];
      return Response.json({ ...found, citations: [citation], absolute_url: `/opinion/${clusterId}/case/` });
    }
    // Any other path fails with 503, so that no request leaves the test.
    if (!pathname.endsWith("/messages")) return new Response("", { status: 503 });
    const material = JSON.parse(JSON.parse(body ?? "").messages[0].content) as (typeof asked)[number];
    // Noted before the model can refuse, so that failed attempts are counted too.
    asked.push(material);
    if (!hasModel) return new Response("", { status: 529 });
    const answer = JSON.stringify(material.map((each) => ({ case: each.case, ...ANSWERS[each.name] })));
    // The answer comes as a stream of events: one delta with the whole JSON text, then the stop.
    const frames = [{ delta: { text: answer } }, { type: "message_stop" }];
    return new Response(frames.map((frame) => `data: ${JSON.stringify(frame)}\n\n`).join(""));
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

// One document goes through several versions, and each review builds on what earlier ones left.
// First the model is out of reach, then it answers for four cases, then only a changed passage is
// asked about, and last come quotes that can't be confirmed.
test("a paper's cases are held against their opinions, and a model's word counts only with the court's own", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  const documentId = await backend.run((ctx) =>
    ctx.db.insert("documents", {
      organizationId,
      matterId,
      filename: "Brief.md",
      fileType: "other",
      sizeBytes: 1,
      storageKey: "0",
      source: "generated",
      status: "ready",
      uploadedBy: people.lead,
      updatedAt: 1,
    }),
  );
  let version = 0;
  // Stores the paragraphs as a new version of the document, reviews it to the end, scheduled work
  // included, and returns the report as the lead sees it. Each call has a storage key of its own,
  // "1", "2" and so on, set on the document and passed to the review alike.
  const review = async (...paragraphs: string[]) => {
    const storageKey = `${++version}`;
    await backend.run(async (ctx) => {
      // The old page has to go, or its text would stand beside the new one.
      for (const page of await ctx.db.query("documentPages").collect()) await ctx.db.delete(page._id);
      const text = paragraphs.join("\n\n");
      await ctx.db.insert("documentPages", { documentId, pageNumber: 1, text, extractionMethod: "plain_text" });
      await ctx.db.patch(documentId, { storageKey });
    });
    await backend.action(internal.reviews.run, { documentId, storageKey });
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    return as("lead").query(api.citationReport.getForDocument, { documentId });
  };
  // The full stop inside the quotation marks belongs to the paper's sentence, not to the opinion,
  // and must not keep the quote from being found.
  const lujan =
    'Standing needs harm. The plaintiff must show "an injury in fact, which is concrete." Lujan v. Defenders of Wildlife, 504 U.S. 555, 560 (1992).';
  const bailey = "Congress may tax child labor as it likes. Bailey v. Drexel Furniture Co., 259 U.S. 20 (1922).";
  const pike = "Any burden on commerce is void. Pike v. Bruce Church, Inc., 397 U.S. 137 (1970).";
  const marsh = "Owners may close their streets. Marsh v. Alabama, 326 U.S. 501 (1946).";

  hasModel = false;
  const unread = await review(lujan, bailey, pike);
  expect(unread?.legalCites.map(({ status }) => status)).toEqual(["verified", "verified", "verified"]);
  // Citations are verified without the model, but with no answer from it the report has no
  // holdings at all, not an empty list.
  expect(unread).not.toHaveProperty("holdings");

  // Asked again three times, and then no more.
  expect(asked).toHaveLength(4);

  hasModel = true;
  asked = [];
  const read = await review(lujan, bailey, pike, marsh);
  // All four cases go into a single call, in the order of the paper, so index 1 below is Bailey
  // and index 3 is Marsh.
  expect(asked).toHaveLength(1);
  expect(asked[0]?.[1]).toMatchObject({ paper: bailey, opinion: expect.stringContaining("The so-called tax") });
  // Nobody cites its dissent.
  expect(asked[0]?.[3]?.opinion).toMatch(/Reversed\.$/m);
  expect(asked[0]?.[3]?.opinion).not.toContain("moral duty");
  // What becomes of the model's four answers. Only the supported one counts as grounded; a
  // contradiction stays ungrounded even though its quote is real. A quote that isn't in the
  // opinion turns "supports" into "cannot_determine", and one from the dissent turns it into
  // "partial".
  expect(read?.holdings).toMatchObject([
    {
      cite: "504 U.S. 555",
      verdict: "supports",
      grounded: true,
      draftQuote: "an injury in fact, which is concrete.",
      opinionQuote: "must have suffered an injury in fact, which is concrete",
      url: expect.stringContaining("/opinion/1/"),
      quotesFound: true,
    },
    { cite: "259 U.S. 20", verdict: "contradicts", grounded: false, explanation: "The act fell." },
    { cite: "397 U.S. 137", verdict: "cannot_determine", explanation: expect.stringMatching(/^No passage/) },
    { cite: "326 U.S. 501", verdict: "partial", explanation: expect.stringContaining("separate opinion") },
  ]);
  // The words that the model made up must not reach the report as the court's.
  expect(read?.holdings?.[2]).not.toHaveProperty("opinionQuote");

  asked = [];
  const invented = lujan.replace("which is concrete", "however slight it may be");
  const changed = await review("A new beginning.", bailey, invented, pike);
  // Bailey and Pike keep their earlier answers although their place in the paper has changed. Only
  // the case whose passage reads differently is sent again.
  expect(asked.map((cases) => cases.map(({ name }) => name))).toEqual([["Lujan v. Defenders of Wildlife"]]);
  expect(changed?.holdings).toHaveLength(3);
  // The model still answers "supports" here. The verdict drops to "partial" because the paper
  // itself quotes words that the opinion lacks, and the explanation names them.
  expect(changed?.holdings?.find(({ cite }) => cite === "504 U.S. 555")).toMatchObject({
    verdict: "partial",
    grounded: false,
    explanation: expect.stringContaining("however slight it may be"),
    quotesFound: false,
  });

  // Words whose owner the sentence doesn't tell count as well, and so do those that are too long to be looked for.
  for (const more of [
    'In another matter "the injury may lie in the distant future" was said.',
    `“${"long ".repeat(130)}”`,
  ]) {
    // The second text is one quote of 650 characters. Lujan is cited twice in this paragraph, yet
    // the report must hold exactly one entry for it.
    const report = await review(`${lujan} ${more} Lujan v. Defenders of Wildlife, 504 U.S. 555, 560 (1992).`);
    expect(report?.holdings, more).toMatchObject([{ quotesFound: false }]);
  }
});

// The lead sends both messages, so the sender's account alone can't decide who signs; what counts
// is whether the message is marked as a teammate's words.
test("who asks a colleague's question again doesn't sign the paper in the colleague's place", async () => {
  const { backend, as, people, organizationId, matterId } = await openFirm();
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  const documentId = await backend.run((ctx) =>
    ctx.db.insert("documents", {
      organizationId,
      matterId,
      filename: "Letter.docx",
      fileType: "docx",
      sizeBytes: 1,
      storageKey: "0",
      source: "generated",
      status: "ready",
      uploadedBy: people.lead,
      updatedAt: 1,
      generatedFromChatId: chatId,
    }),
  );
  // Queues a message in the chat that the letter came from, then reads whom a review would take as
  // its signers. The key "0" is the one the document was stored with.
  const signers = async (content: string) => {
    await as("lead").mutation(api.chats.queueUserMessage, { chatId, content });
    return (await backend.query(internal.reviews.read, { documentId, storageKey: "0" }))?.signature;
  };
  const question = "Draft the letter for my signature.";
  // The order matters, as both messages stay in the same chat: the colleague's request gives no
  // signer, and the same words from the lead then give one.
  expect(await signers(byTeammate("Priya", question))).toEqual([]);
  expect(await signers(question)).toHaveLength(1);
});
