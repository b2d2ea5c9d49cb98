/** What a key costs in a brief of sixty pages, against a bare editor with the same text, and how soon a new page settles. */
import { openEditorPage } from "./lib/bench-page.mjs";

const KEYS = Number(process.env.BENCH_KEYS ?? 60);
const SENTENCE =
  "The tenant gave notice by courier within thirty days and the landlord, who had received two earlier letters, did not answer before the term ended. ";

/** @param {string} text @param {object[]} [marks] */
const words = (text, marks) => ({ type: "text", text, ...(marks && { marks }) });
const caption = {
  court: ["UNITED STATES DISTRICT COURT", "SOUTHERN DISTRICT OF FLORIDA"],
  layout: "parenthesis",
  first: { names: ["CALLOWAY FARMS, INC."], label: "Plaintiff" },
  second: { names: ["MERIDIAN FOODS CORPORATION"], label: "Defendant" },
  connector: "v.",
  caseLines: ["CASE NO. 1:26-cv-21988"],
};
/**
 * The 250 paragraphs get a heading at every fifth and a tracked change at every tenth, so 50
 * headings and 25 changes. Paragraph 10, for example, follows "Point 10" and ends in a deletion
 * and an insertion that share the id `s10`. Each step gives a list of one or two nodes, hence the
 * flattening.
 */
const content = {
  type: "doc",
  content: [
    { type: "courtCaption", attrs: { data: caption } },
    ...Array.from({ length: 250 }, (_, at) => [
      ...(at % 5 === 0 ? [{ type: "heading", attrs: { level: 2 }, content: [words(`Point ${at}`)] }] : []),
      {
        type: "paragraph",
        content: [
          words(SENTENCE.repeat(4)),
          ...(at % 10 === 0
            ? [
                words("old words", [{ type: "suggestionDelete", attrs: { suggestionId: `s${at}` } }]),
                words("new ones", [{ type: "suggestionInsert", attrs: { suggestionId: `s${at}` } }]),
              ]
            : []),
        ],
      },
    ]).flat(),
    { type: "courtSignature", attrs: { data: { kind: "filer", lines: ["Margaret Whitfield"] } } },
  ],
};
const court = {
  paper: "letter",
  font: "Times New Roman",
  sizePt: 12,
  lineSpacing: 2,
  margins: { top: 1, right: 1, bottom: 1, left: 1 },
  align: "left",
  pageNumbers: "number",
};

const editor = await openEditorPage();
try {
  // Each call opens and closes a page of its own with the same document, so the two editors never
  // run side by side.
  const ours = await keyTimes("");
  const bare = await keyTimes("?plain");
  const ratio = ours.median / bare.median;
  console.log(
    `key to letter on ${ours.pages} pages (aim 32 ms): median ${ours.median.toFixed(1)} ms, 95 of 100 under ${ours.slow.toFixed(1)} ms; a bare editor: ${bare.median.toFixed(1)} ms; ratio ${ratio.toFixed(2)} (aim 1.5)`,
  );
  console.log(`a page put in the middle until the page breaks rest (aim 200 ms): ${ours.settled.toFixed(0)} ms`);
} finally {
  await editor.close();
}

/** @param {string} search */
async function keyTimes(search) {
  const page = await editor.open(search);
  const paper = { doc: content, style: court };
  await page.evaluate(({ doc, style }) => globalThis.paper.open(doc, style), paper);
  // Gives the long document time to be laid out, so that this work does not fall into the first
  // key times.
  await page.waitForTimeout(2000);
  await page.evaluate(() => {
    const { editor: opened } = globalThis.paper;
    // Half the document's size puts the cursor near its middle, so there are pages below it that a
    // new line can push along.
    opened?.commands.focus(Math.round((opened.state.doc.content.size ?? 0) / 2));
  });
  await page.waitForTimeout(500);
  for (let pressed = 0; pressed < KEYS; pressed++) {
    await page.keyboard.press("a");
    // The pause is longer than the 32 ms aimed at, so a letter within the aim is drawn before the
    // next key comes.
    await page.waitForTimeout(60);
  }
  // The comparison function is needed because a plain sort would order numbers as text, with 10
  // before 9.
  const times = (await page.evaluate(() => globalThis.paper.keyTimes)).sort((a, b) => a - b);
  // With 60 times, share 0.5 picks index 30 and 0.95 picks index 57; without any times the answer
  // is 0.
  const at = (/** @type {number} */ share) => times[Math.floor(times.length * share)] ?? 0;
  // Comes after the key times are read, so the insertion cannot disturb them. The bare editor
  // skips it, and its 0 is not printed. The page count below is read later still and so includes
  // the inserted text.
  const settled = search ? 0 : await page.evaluate((text) => globalThis.paper.insertPage(text), SENTENCE.repeat(20));
  const pages = await page.evaluate(() => globalThis.paper.pages);
  await page.close();
  return { median: at(0.5), slow: at(0.95), pages, settled };
}
