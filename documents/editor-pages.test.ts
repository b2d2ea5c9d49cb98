/** The editor's pages against those of the Word file that is built from the same paper, as an office program breaks them. */
import { execFileSync, spawnSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { resolve } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openEditorPage } from "../bench/lib/bench-page.mjs";
import { courtFonts } from "../local/services/texts/conversion/court-fonts";
import { makeOfficeProfile } from "../local/services/texts/conversion/office-profile";
import { plainText } from "../shared/editor/inline-runs";
import { courtPage, type PaperSpec, paperToDoc } from "../shared/editor/paper";
import { toBuilderRecord } from "../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../shared/legal/court-rules/presets";

const OUT = resolve("out/documents/editor");
mkdirSync(OUT, { recursive: true });
const PROFILE = await makeOfficeProfile(`${OUT}/profile`);

/**
 * One editor serves the whole file. Each case opens its own page in it and closes that page once
 * the first words are read.
 */
let editor: Awaited<ReturnType<typeof openEditorPage>>;
beforeAll(async () => {
  editor = await openEditorPage();
});
afterAll(() => editor.close());

/** Without a case number: LibreOffice ends a line between its hyphen and the digit behind it, where Word doesn't. */
const WORDS =
  "The tenant gave notice by courier within thirty days and the landlord, who had received two earlier letters, did not answer before the term ended on May 18, 2026. Under section 12.3(b) of the lease, receipt alone counts; see *Harlow v. Ostrava*, 412 F.3d 19, 24 (2d Cir. 2005). Nothing in the record shows otherwise, and “no dispute of material fact” remains for trial.".split(
    " ",
  );
/** A paragraph of that many words; each begins elsewhere in the text, so that no two are alike. */
const text = (count: number, from: number) =>
  Array.from({ length: count }, (_, index) => WORDS[(from * 7 + index) % WORDS.length]).join(" ");

/**
 * The layout isn't set here: motion() adds it, so that the same parties can be shown in either
 * form.
 */
const CAPTION = {
  court: ["IN THE CIRCUIT COURT OF THE ELEVENTH JUDICIAL CIRCUIT", "IN AND FOR MIAMI-DADE COUNTY, FLORIDA"],
  first: { names: ["ELENA ALVAREZ, as personal representative of the estate of THOMAS ALVAREZ"], label: "Plaintiff" },
  second: { names: ["HARBOR FREIGHT LINES, INC.", "MERIDIAN FOODS CORPORATION"], label: "Defendants" },
  connector: "v.",
  caseLines: ["CASE NO. 2025-CA-014882", "DIVISION 12"],
};

/**
 * An opening section with the caption, then the given number of points, then a closing section
 * with the signature and the service list. The remainders of `at` decide what a point holds, so
 * the mix is the same in every run. Point 2 (`at` 1) gets a level 3 heading and a numbered list;
 * point 3 (`at` 2) gets paragraphs of 114 and 131 words, a quote of 60 words and a table; point 4
 * (`at` 3) gets bullets.
 */
function motion(sections: number, layout: string): PaperSpec["sections"] {
  return [
    {
      heading: "MOTION FOR PARTIAL SUMMARY JUDGMENT",
      headingLevel: 1,
      content: [text(70, 1)],
      caption: { ...CAPTION, layout },
    },
    ...Array.from({ length: sections }, (_, at) => ({
      heading: `Point ${at + 1} stands on the documents`,
      ...(at % 3 === 1 && { headingLevel: 3 }),
      content: [text(40 + ((at * 37) % 90), at + 3), text(25 + ((at * 53) % 130), at + 11)],
      ...(at % 4 === 1 && { numbered: [text(22, at), text(35, at + 5), text(9, at + 2)] }),
      ...(at % 4 === 2 && { quote: text(at % 8 === 2 ? 60 : 25, at + 9) }),
      ...(at % 6 === 2 && {
        table: {
          headers: ["Date", "What happened", "Source"],
          rows: [
            ["May 4, 2026", text(14, at), "Letter"],
            ["May 18, 2026", text(9, at + 2), "Lease"],
          ],
        },
      }),
      ...(at % 5 === 3 && { bullets: [text(12, at), text(30, at + 4)] }),
    })),
    {
      heading: "",
      content: [text(30, 5)],
      wherefore: { lead: "WHEREFORE, Plaintiff asks for an order:", items: [text(25, 2), text(18, 6), text(12, 3)] },
      signature: {
        kind: "filer",
        dateLine: "Dated: May 3, 2026",
        closing: "Respectfully submitted,",
        lines: ["Margaret Whitfield", "Florida Bar No. 184420", "WHITFIELD & LANE LLP", "*Counsel for Plaintiff*"],
      },
      certificateOfService: {
        text: text(40, 8),
        serviceList: [{ lines: ["Thomas Reyes, Esq.", "Reyes & Corrigan", "t.reyes@example.com"] }],
      },
    },
  ];
}

/** Taller than any page: its rows go on over several, under its head. */
const LONG_TABLE: PaperSpec["sections"][number] = {
  heading: "Chronology",
  content: [text(50, 4)],
  table: {
    caption: "What happened when",
    headers: ["Date", "What happened", "Source"],
    rows: Array.from({ length: 45 }, (_, at) => [
      `May ${(at % 28) + 1}, 2026`,
      text(5 + ((at * 11) % 24), at),
      "Letter",
    ]),
  },
};

/** Lines to fill in, choices and authorities, each between paragraphs that would show a line too many or too few. */
const FORMS: PaperSpec["sections"] = Array.from({ length: 8 }, (_, at) => ({
  heading: `Form ${at + 1}`,
  content: at % 3 === 0 ? [] : [text(45 + at * 17, at)],
  ...(at % 4 === 0 && {
    fields: {
      columns: 2,
      items: [{ label: "Name", value: "Elena Alvarez" }, { label: "Date" }, { label: "Address", full: true }],
    },
  }),
  ...(at % 4 === 1 && { checkboxes: { label: "Jury demanded", options: ["Yes", "No", "On some issues"], columns: 2 } }),
  ...(at % 4 === 2 && { citations: [{ cite: "Lease § 4", quote: plainText(text(30, at)) }] }),
  ...(at % 4 === 3 && {
    checkboxes: { options: ["Served by mail", "Served by hand"] },
    table: { headers: ["", ""], rows: Array.from({ length: at * 4 }, (_, row) => [`Item ${row}`, text(9 + row, at)]) },
  }),
}));

// The counts of points vary the length, so that pages break in different places. The last column
// holds extra sections, for tables longer than a page and for forms.
test.each<[court: string, points: number, layout: string, font?: string, more?: PaperSpec["sections"]]>([
  ["fl-trial", 1, "termination-line"],
  ["fl-trial", 12, "parenthesis"],
  ["fl-dca", 4, "termination-line"],
  ["fl-dca", 15, "parenthesis"],
  ["us-district-flsd", 3, "termination-line"],
  ["us-district-flsd", 20, "parenthesis"],
  ["us-district-flmd", 6, "termination-line"],
  ["us-district-flmd", 25, "parenthesis"],
  ["us-cir11", 9, "parenthesis"],
  ["us-cir11", 30, "termination-line"],
  ["us-district-flsd", 9, "parenthesis", "Bookman Old Style"],
  ["fl-trial", 2, "termination-line", undefined, [LONG_TABLE]],
  ["us-district-flmd", 5, "parenthesis", undefined, [LONG_TABLE, LONG_TABLE]],
  ["us-district-flsd", 2, "parenthesis", undefined, FORMS],
  ["fl-dca", 2, "termination-line", undefined, FORMS],
])("%s, %i points, %s: the same pages begin with the same words", async (courtId, points, layout, font, more = []) => {
  const record = presetCourtFormat(courtId);
  if (!record) throw new Error("There is no such court.");
  // The font of a case replaces the one in the court's record. Both sides take it from here: the
  // builder through the spec, the editor through `style`.
  const rules = { ...toBuilderRecord(record), ...(font && { font }) };
  // The extra sections go in before the last one, so the signature and the certificate of service
  // still end the paper.
  const spec: PaperSpec = {
    court_format: courtId,
    court_record: rules,
    sections: motion(points, layout).toSpliced(-1, 0, ...more),
  };
  // This names the output files. Layout and font aren't part of it, so a new case that differs
  // from another in these alone would overwrite that one's files.
  const name = `${courtId}-${points}-${more.length}`;
  // The spec goes in through standard input. With `-I`, Python ignores its own environment
  // variables and the user's site packages, so the setup of a machine has less say in the result.
  const built = spawnSync(
    "/usr/bin/python3",
    ["-I", "local/services/texts/word/build-paper.py", "resources/skills/docx", OUT, `${OUT}/${name}.docx`],
    { input: JSON.stringify(spec), encoding: "utf8" },
  );
  // Even a warning fails the case here, before any page is compared.
  expect(built.stderr).toBe("");
  // The font settings are spread last, so they win over variables of the same name in the process.
  const env = { ...process.env, ...(await courtFonts()) };
  execFileSync("soffice", [PROFILE, "--headless", "--convert-to", "pdf", "--outdir", OUT, `${OUT}/${name}.docx`], {
    env,
  });
  const printed = execFileSync("pdftotext", ["-raw", `${OUT}/${name}.pdf`, "-"], { encoding: "utf8" });
  // The first page is left out, and so is the empty piece behind the last form feed. A file of
  // three pages splits into four pieces and leaves two, with page 2 at index 0.
  const filed = printed.split("\f").slice(1, -1).map(lettersOf);

  const style = { id: courtId, font: rules.font, fontSizePt: rules.font_size, lineSpacing: rules.line_spacing };
  const page = await editor.open();
  // A document node can't cross into the browser page, so it is passed as plain JSON.
  const content = paperToDoc(spec)?.toJSON();
  await page.evaluate(([doc, court]) => globalThis.paper.open(doc, court), [content, courtPage(spec, style)] as const);
  // The first entry belongs to page 2, in step with `filed`; that is why an index plus 2 gives the
  // page and a length plus 1 the count of pages.
  const shown = (await page.evaluate(() => globalThis.paper.firstWords())).map(lettersOf);
  await page.close();
  // Numbers of lists and marks before the words are drawn, not written.
  const others = shown.flatMap((words, index) => {
    // The first 24 letters the editor shows must stand within the first 60 of the printed page, so
    // up to 36 other letters may come before them. A page missing from the PDF counts as empty
    // text and is reported.
    const there = filed[index] ?? "";
    return there.slice(0, 60).includes(words.slice(0, 24))
      ? []
      : [{ page: index + 2, shown: words.slice(0, 40), filed: there.slice(0, 40) }];
  });
  // Both counts and the list of differing pages are in one expectation, so a failure shows them
  // together. If the PDF has more pages than the editor, only the counts tell.
  expect({ pages: shown.length + 1, others }).toEqual({ pages: filed.length + 1, others: [] });
});

/**
 * Digits, spaces and punctuation go, so “12. The tenant” and “The tenant” both become “Thetenant”,
 * however the lines are spaced or hyphenated. It stands below the tests that use it, which works
 * because they run after the whole module has loaded.
 */
const lettersOf = (words: string) => words.replace(/[^\p{L}]/gu, "").slice(0, 120);
