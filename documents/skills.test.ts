/** What the skills build, as an office program shows it. The pages stay in `out/documents/` to be looked at. */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { basename, join, resolve } from "node:path";
import { expect, test } from "vitest";
import { makeOfficeProfile } from "../local/services/texts/conversion/office-profile";
import { toBuilderRecord } from "../shared/legal/court-rules/builder-record";
import { presetCourtFormat } from "../shared/legal/court-rules/presets";

const OUT = resolve("out/documents/skills");
const SKILLS = resolve("resources/skills");
// A builder leaves alone what another version of it has built.
rmSync(OUT, { recursive: true, force: true });
// This also creates OUT itself, which was just removed, so it has to come before the profile and
// the records are written.
mkdirSync(`${OUT}/.tolvo/court-formats`, { recursive: true });
const PROFILE = await makeOfficeProfile(`${OUT}/profile`);
// The builders run with OUT as their working and home directory, and these records lie beneath it.
// An unknown court would leave nothing to write, and writeFileSync would throw before any test
// runs.
for (const court of ["us-district-flsd", "us-district-flmd"]) {
  const record = presetCourtFormat(court);
  writeFileSync(`${OUT}/.tolvo/court-formats/${court}.json`, JSON.stringify(record && toBuilderRecord(record)));
}

/**
 * Relative names given to a program resolve in OUT. Python is kept from writing its bytecode
 * caches next to the scripts in the skills. A program that ends with an error code makes this
 * throw, which fails the test.
 */
const run = (program: string, ...args: string[]) => {
  const env = { ...process.env, HOME: OUT, PYTHONDONTWRITEBYTECODE: "1" };
  return execFileSync(program, args, { cwd: OUT, env, encoding: "utf8" });
};

/**
 * These are just the fields that the tests change. Filings hold their blocks inside `papers`,
 * while the letter and the memo have them at the top.
 */
type Example = {
  court_format?: string;
  caption?: object;
  papers?: { blocks: object[]; signature?: object }[];
  blocks: object[];
  letterhead?: object;
  sender?: string[];
};

/** Builds the example of a skill, changed, and answers the text of each page. */
function print(skill: string, script: string, file: string, change: (example: Example) => void): string[] {
  // The example is the first JSON block in the skill's own description, so the description is
  // tested along with the script. Without such a block the empty text makes JSON.parse throw.
  const example = /```json\n([\s\S]+?)\n```/.exec(readFileSync(`${SKILLS}/${skill}/SKILL.md`, "utf8"))?.[1] ?? "";
  const spec = JSON.parse(example);
  // The example is changed in place and what the callback returns is ignored, so a bare push will
  // do.
  change(spec);
  writeFileSync(join(OUT, "spec.json"), JSON.stringify(spec));
  // make_filing.py gets no output name, so for filings `file` must be the path that the script
  // itself chooses. The other scripts are told where to write.
  run("/usr/bin/python3", `${SKILLS}/${script}`, "spec.json", ...(script.includes("make_filing") ? [] : [file]));
  run("soffice", PROFILE, "--headless", "--convert-to", "pdf", "--outdir", OUT, file);
  // The PDF lands directly in OUT, whatever folder the document is in: “Generated Documents/Motion
  // to Compel.docx” becomes “Motion to Compel.pdf”. Hence only the base name is used.
  return run("pdftotext", "-layout", basename(file).replace(/docx$/, "pdf"), "-").split("\f").slice(0, -1);
}

const paragraphs = Array.from({ length: 40 }, (_, number) => ({
  type: "paragraph",
  text: `Fact ${number + 1}. ${"The dispatcher kept a record of every shift. ".repeat(4)}`,
}));

test("a long motion is numbered, and its signature never stands alone", () => {
  const pages = print(
    "court-filing",
    "court-filing/make_filing.py",
    "Generated Documents/Motion to Compel.docx",
    (spec) => spec.papers?.[0]?.blocks.push(...paragraphs),
  );
  // The last line of each page must be nothing but its number, counted from 1 without a gap.
  expect(pages.map((page) => Number(page.trimEnd().split("\n").at(-1)))).toEqual(pages.map((_, index) => index + 1));
  expect(pages.length).toBeGreaterThan(3);
  // The page with the closing must also hold some of the text that comes before it or goes with
  // it. If no page has the closing, `find` gives undefined and the match fails.
  expect(pages.find((page) => page.includes("Respectfully submitted"))).toMatch(
    /WHEREFORE|award|Certificate of Conferral/,
  );
});

test("what a witness signs stands with the signature, also where a paper just outgrows its page", () => {
  const pages = print(
    "court-filing",
    "court-filing/make_filing.py",
    "Generated Documents/Declaration of Elena Alvarez.docx",
    (spec) => {
      spec.court_format = "us-district-flmd";
    },
  );
  // The exact count matters: on one page or on three, the paper would no longer test a break just
  // before the signature.
  expect(pages).toHaveLength(2);
  expect(pages[1]).toMatch(/penalty of perjury[\s\S]+Elena Alvarez/);
});

test("a notary's certificate at the end of a page goes on to the next one whole", () => {
  const pages = print(
    "court-filing",
    "court-filing/make_filing.py",
    "Generated Documents/Declaration of Elena Alvarez.docx",
    (spec) => {
      // Nine rows, four of them blank, make the caption tall. Together with the six numbered items
      // below, they push the certificate to the end of the page.
      const left = ["ELENA ALVAREZ,", "", "Plaintiff,", "", "v.", "", "DANIEL PIKE,", "", "Defendant."];
      spec.caption = { court: ["UNITED STATES DISTRICT COURT"], rows: { left, right: ["CASE NO. 0:25-cv-61234"] } };
      const affidavit = spec.papers?.[1];
      affidavit?.blocks.push({ type: "numbered", items: Array(6).fill("I kept a record of my hours.") });
      const jurat = { text: ["STATE OF FLORIDA", "COUNTY OF BROWARD", "Sworn to and subscribed before me."] };
      // The certificate is added to the signature the example already has, so the signer's details
      // stay.
      Object.assign(affidavit?.signature ?? {}, { jurat });
    },
  );
  // If the example gets shorter or longer, the items above have to be adjusted until the
  // certificate meets the page's end again.
  expect(pages).toHaveLength(2);
  expect(pages[1]).toMatch(/STATE OF FLORIDA[\s\S]+Notary Public/);
});

test("a long letter names its recipient on later pages", () => {
  const pages = print("demand-letter", "demand-letter/make_letter.py", "letter.docx", (spec) => {
    delete spec.letterhead;
    spec.sender = ["WHITFIELD & LANE LLP"];
    spec.blocks.push(...paragraphs);
  });
  expect(pages[0]).toMatch(/^\s*WHITFIELD & LANE LLP/);
  // Without the `m` flag, `^` matches only at the start of the page, so the recipient, the date
  // and the page number must come before any text of the letter.
  expect(pages[1]).toMatch(/^\s*Thomas Reyes, Esq\.\s+March 9, 2026\s+Page 2/);
  // Text of the body must stand on the last page above the name, so the signature isn't left there
  // alone.
  expect(pages.at(-1)).toMatch(/record of every shift[\s\S]+Margaret Whitfield[\s\S]+cc:/);
});

test("a memo shows its lines, its notes and the number of its pages", () => {
  const pages = print("legal-memo", "docx/make_docx.py", "memo.docx", (spec) => spec.blocks.push(...paragraphs));
  expect(pages[0]).toMatch(/PRIVILEGED & CONFIDENTIAL[\s\S]+To:\s+File[\s\S]+The agreement was signed on June 3, 2024/);
  // The total printed in the last footer must equal the number of pages counted in the PDF.
  expect(pages.at(-1)?.trimEnd()).toMatch(new RegExp(`Page ${pages.length} of ${pages.length}$`));
});
