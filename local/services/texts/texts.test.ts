/*
 * Checks the readers of documents against real files, most of them written on the spot by short
 * Python scripts, the others taken from the seed files and the `testing` folder. A file goes
 * through `readPages`, which answers with a string for a page of text and with a description for a
 * page that is a picture; such a page is then given to `readWords`. One temporary folder holds
 * everything and is deleted at the end. Several tests write to the same name in it, such as
 * page.html, so they have to run one after another.
 */
import { execFileSync } from "node:child_process";
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { afterAll, expect, test } from "vitest";
import type { FileType } from "../../../backend/lib/documents/fileTypes";
import { openFile, readPages } from "./pages";
import { withTableRows } from "./pdf/pdf-table-rows";
import { runProgram } from "./programs/run-program";
import { readWords, withPronouns } from "./scans/pictures";

const folder = mkdtempSync(join(tmpdir(), "tolvo-texts-"));
afterAll(() => rmSync(folder, { recursive: true }));

const place = (name: string) => join(folder, name);
/** Makes a file with a few lines of Python. */
const make = (name: string, script: string) => {
  // The path is written as a JSON string, which Python reads as a string of its own, quotes and
  // backslashes included. A script that fails throws here, so a test never goes on with a file
  // that wasn't made.
  execFileSync("/usr/bin/python3", ["-c", `target = ${JSON.stringify(place(name))}\n${script}`]);
  return place(name);
};
/**
 * A new folder for each read, so that what one read leaves there can't be taken for the result of
 * another.
 */
const read = (path: string, fileType: FileType) => readPages(path, fileType, mkdtempSync(place("inside-")));
const seeded = (path: string) => join(import.meta.dirname, "../seed/files", path);

test("reads a message with its attachments, whatever they are", async () => {
  const path = make(
    "mail.eml",
    `
from email.message import EmailMessage
import io, zipfile
from reportlab.pdfgen import canvas
mail = EmailMessage()
mail["Subject"], mail["From"], mail["To"] = "Müller v. Aço", "A <a@firm.example>", "b@x.example"
mail.set_content("<style>p {}</style><p>The café is <b>open</b>.</p><p>Regards</p>", subtype="html", charset="iso-8859-1")
paper = io.BytesIO(); page = canvas.Canvas(paper); page.drawString(72, 700, "Terms of the lease"); page.save()
mail.add_attachment(paper.getvalue(), maintype="application", subtype="pdf", filename="Lease.pdf")
mail.add_attachment(b"PK damaged", maintype="application", subtype="zip", filename="../Ledger.xlsx")
mail.add_attachment(b"GIF", maintype="image", subtype="gif", filename="logo.gif")
inner = EmailMessage(); inner["Subject"] = "Earlier"; inner.set_content("An earlier word.")
mail.add_attachment(inner)
open(target, "wb").write(mail.as_bytes())`,
  );
  // The picture is named in the head of the message but gets no page. The damaged workbook gets a
  // page that says so and doesn't spoil the rest, and the message without a file name is given
  // one. The style sheet's text must not show up among the words.
  expect(await read(path, "eml")).toEqual([
    "From: A <a@firm.example>\nTo: b@x.example\nSubject: Müller v. Aço\n" +
      "Attachments: Lease.pdf, ../Ledger.xlsx, logo.gif, Attached message.eml\n\nThe café is open.\nRegards",
    "Attachment: Lease.pdf\n\nTerms of the lease",
    "Attachment: ../Ledger.xlsx\n\nThe file is damaged: its text cannot be read.",
    "Attachment: Attached message.eml\n\nSubject: Earlier\n\nAn earlier word.",
  ]);
});

test("names attachments for which there was no time left", async () => {
  const path = make(
    "many.eml",
    `
from email.message import EmailMessage
mail = EmailMessage(); mail["Subject"] = "Many"; mail.set_content("See there.")
for name in ("a.txt", "b.txt"): mail.add_attachment(b"words", maintype="text", subtype="plain", filename=name)
open(target, "wb").write(mail.as_bytes())`,
  );
  // With -1 as the last argument the time is over before it begins. The message's own words come
  // all the same, and each attachment keeps a page that says it was not read, so that nobody takes
  // it for empty.
  expect(await readPages(path, "eml", mkdtempSync(place("inside-")), -1)).toEqual([
    "Subject: Many\nAttachments: a.txt, b.txt\n\nSee there.",
    ...["a", "b"].map((name) => expect.stringMatching(`^Attachment: ${name}.txt\n\nNot read`)),
  ]);
});

test("reads a message whose plain form is empty", async () => {
  const path = make(
    "alternative.eml",
    `
from email.message import EmailMessage
mail = EmailMessage()
mail["Subject"] = "Rent"
mail.set_content(" ")
mail.add_alternative("<div>Owed:</div>May<table><tr><td>Rent</td><td>$1,200</td></tr></table>Thanks", subtype="html")
open(target, "wb").write(mail.as_bytes())`,
  );
  // A plain form of a single space counts as none, so the markup is read. Blocks get lines of
  // their own, and the cells of a row stay on one line.
  expect(await read(path, "eml")).toEqual(["Subject: Rent\n\nOwed:\nMay\nRent $1,200\nThanks"]);
});

/**
 * The heading before words that were set apart. The reader adds "page" or "message" to it.
 */
const HIDDEN = "Hidden words, which nobody sees who opens this";

// Each case has words to be set apart, "Gone", next to words that must stay, "Seen". The latter
// are near misses: half opacity, a small negative indent, a child that is made visible again, or a
// rule that holds for narrow screens alone.
test.each([
  ["without room", '<b style="display:none">Gone</b><b style="display: inline">Seen</b>'],
  ["white", '<font color="#FFF">Gone</font><table bgcolor="#1F3864"><tr><td><font color="white">Seen</font></table>'],
  ["tiny", '<p style="font-size:1px">Gone<b style="font-size:11pt">Seen</b></p>'],
  ["clear", '<i style="color:rgba(0, 0, 0, 0)">Gone</i><i style="opacity:.5">Seen</i>'],
  ["invisible", '<div style="visibility:hidden">Gone<p style="visibility:visible">Seen</p></div>'],
  ["beside the page", '<p style="position:absolute;left:-9999px">Gone</p><p style="text-indent:-.25in">Seen</p>'],
  ["in a box without height", '<div style="max-height:0;overflow:hidden">Gone</div>Seen'],
  ["in elements that end by themselves", "<ul><li hidden>Gone<li>Seen</ul><p hidden>Gone<p>Seen"],
  [
    "hidden by a sheet",
    "<style><!-- .a p, #b { display: none } @media (max-width: 480px) { .c { display: none } } --></style>" +
      '<div class="a"><p>Gone</p></div><div id="b">Gone</div><p class="c">Seen</p>',
  ],
])("sets words of a message or page apart that are %s", async (_, markup) => {
  writeFileSync(place("page.html"), `<html><head><title>Rent</title><body>${markup}`);
  const [seen, unseen, ...others] = await read(place("page.html"), "other");
  // Bullets and white space don't matter here. The title "Rent" would break the pattern, and a
  // third page would land in `others`, which has to be empty.
  expect([String(seen).replace(/• |\s/g, ""), others]).toEqual([expect.stringMatching(/^(?:Seen)+$/), []]);
  // One "Gone" to a line up to the very end, so a "Seen" that was set apart by mistake fails as
  // well.
  expect(unseen).toMatch(new RegExp(`^${HIDDEN} page(?:\nGone)+$`));
});

/**
 * One message in both of its forms. The plain one has what mail programs put in for markup: stars
 * for bold, the address behind a link, signs before quoted lines, and a picture's description in
 * brackets. None of this may count as a difference in what is said.
 */
const QUOTED = [
  [
    "The rent is *$900*, see x.example <https://x.example>.",
    "",
    "Ann <a@x.example> wrote:",
    "> What is",
    "> the rent?",
    "[Our logo,",
    "in blue]",
  ],
  '<div>The rent is <b>$900</b>, see <a href="https://x.example">x.example</a>.</div><br>' +
    "<div>Ann &lt;a@x.example&gt; wrote:<blockquote>What is the rent?</blockquote></div>" +
    '<img alt="Our logo,\n\nin blue">',
] as const;

// The opposite of the cases above: words that a careless reading of colours and sizes would take
// for hidden. White at a fifth of its strength over #123 is still dark, so white words on it can
// be seen; in "is set anew" the element's own style overrules the white ground and the size of 0
// in the sheet.
test.each([
  ["shines through", '<body bgcolor="#123" text="#fff"><p style="background:rgba(255,255,255,.2)">Seen</p>'],
  ["is clear", '<p style="background-color:#0000">Seen</p>'],
  [
    "isn't named",
    '<div style="color:#fff"><p style="background:var(--a)">Seen</p><p style="color:var(--b)">Seen</p></div>',
  ],
  [
    "is set anew",
    '<style>p{background-color:#fff;font-size:0}</style><p style="background:#123;color:#fff;font:9pt a">Seen</p>',
  ],
  ["has no picture", '<table><td bgcolor="#123456" style="background-image:none;color:#fff">Seen</table>'],
  ["has conditions", "<!--[if !mso]><!-->Seen<![endif]--><p>Seen</p><![if !mso]>Seen<![endif]><![x]>"],
])("leaves words of a page in their place whose ground %s", async (_, markup) => {
  writeFileSync(place("page.html"), `<html>${markup}`);
  // The pages are joined with a bar, so a second page of words set apart would fail even if it
  // held nothing but "Seen".
  expect((await read(place("page.html"), "other")).join("|").replace(/\s/g, "")).toMatch(/^(?:Seen)+$/);
});

test("reads a saved page with thousands of rules and elements in time", async () => {
  // Forty of the 2000 rules name .t1, the class around each row, but want an .s class above it,
  // where the rows have theirs below. So they match in part and never in full, for 8000 rows of
  // four elements, each inside twenty more.
  const rules = Array.from({ length: 2000 }, (_, n) => `.s${n} .t${n % 50} div { color: #123 }`).join("");
  const rows = '<div class="t1"><div class="s1"><div>Item</div><div>text</div></div></div>'.repeat(8000);
  writeFileSync(place("page.html"), `<html><style>${rules}</style><body>${"<div>".repeat(20)}${rows}`);
  expect((await read(place("page.html"), "other")).join("\n").match(/Item/g)).toHaveLength(8000);
});

test("reads the plain form of a message only where it says what the shown one does", async () => {
  const [plain, shown] = [QUOTED[0].join("\n"), QUOTED[1]];
  const write = (text: string, markup: string) => {
    const parts = [`text/plain\n\n${text}`, `text/html\n\n${markup}`].map((part) => `--B\nContent-Type: ${part}\n`);
    writeFileSync(
      place("two.eml"),
      `Subject: Rent\nContent-Type: multipart/alternative; boundary=B\n\n${parts.join("")}--B--\n`,
    );
    return read(place("two.eml"), "eml");
  };
  // Both forms say the same, so the plain one comes back as it was written, with its stars and
  // quote signs.
  expect(await write(plain, shown)).toEqual([`Subject: Rent\n\n${plain}`]);
  // Here the plain form says more than the shown one. The shown form is read instead, and the
  // second page gathers both kinds of unseen words: those hidden in the markup, and the line that
  // stands in the plain form alone.
  expect(await write(`${plain}\nSay $500.`, `<p style="display:none">Owed</p>${shown}`)).toEqual([
    "Subject: Rent\n\nThe rent is $900, see x.example.\n\nAnn <a@x.example> wrote:\nWhat is the rent?",
    `${HIDDEN} message\nOwed\nSay $500.`,
  ]);
  // Brackets alone don't excuse a line: no picture in the markup has this description, so it is
  // set apart.
  const [, apart] = await write(`${plain}\n[Say $500.]`, shown);
  expect(apart).toBe(`${HIDDEN} message\n[Say $500.]`);
  // What is printed of it.
  expect((await openFile(place("two.eml"), "eml", folder)).pages.join()).not.toContain("$500");
});

test("keeps the numbers by which a message's points are spoken of", async () => {
  const points = [
    '<ol><li>Insurance<li><p>Survey</p><ol style="list-style-type: lower-alpha"><li>sealed</li></ol></li></ol><p>Then</p>',
    '<ol start="3"><li></li><li><b>Estoppel</b> letter</li></ol><ul><li>by hand</li></ul>',
    '<ul style="list-style: inside square"><li>in person<li></ul>',
    '<ul style="list-style: none"><li>Regards</li></ul>',
  ].join("");
  writeFileSync(place("points.eml"), `Subject: Terms\nContent-Type: text/html\n\n${points}`);
  // An empty item prints nothing but still counts: the list that starts at 3 shows its second item
  // as 4. The inner list keeps its letters, an empty bullet leaves no line, and a list without
  // signs gets none.
  expect(await read(place("points.eml"), "eml")).toEqual([
    "Subject: Terms\n\n1. Insurance\n2. Survey\na. sealed\nThen\n4. Estoppel letter\n• by hand\n• in person\nRegards",
  ]);
});

test("reads what a telephone wrote behind a picture", async () => {
  const path = make(
    "telephone.eml",
    `
from email.message import EmailMessage
mail = EmailMessage(); mail["Subject"] = "Leak"
mail.set_content("The ceiling:"); mail.add_attachment(b"GIF", maintype="image", subtype="gif", filename="leak.gif", disposition="inline")
last = EmailMessage(); last.set_content("It fell on May 3."); mail.attach(last)
open(target, "wb").write(mail.as_bytes())`,
  );
  const [message] = await read(path, "eml");
  // The text part after the picture has no file name. It is joined to the message's words and
  // neither listed nor given a page as an attachment.
  expect(message).toBe("Subject: Leak\nAttachments: leak.gif\n\nThe ceiling:\n\nIt fell on May 3.");
});

test("reads messages that keep to no standard", async () => {
  // The first name has an encoded line break (=0A) in it, which must not split the line of
  // recipients in what is read. The second is 95 characters long.
  const to = `To: =?utf-8?Q?Bob_M=C3=BCller=0A?= <b@x.example>, "${"A long name ".repeat(8).trim()}" <c@x.example>`;
  // It claims to have several parts but doesn't say what separates them; its body has to be read
  // as it stands.
  const withoutBoundary = `${to}\nContent-Type: multipart/mixed\n\nThe offer stands.`;
  // Cut off in the middle of a letter.
  const encoded = `${Buffer.from("Subject: Café\n\nCome at 5.").toString("base64").replace(/=+$/, "")}A`;
  // Two of the attached messages claim this encoding, and the last of them isn't encoded at all:
  // its words must come through unchanged.
  const asBase64 = "Content-Transfer-Encoding: base64\n\n";
  const isMessage = "Content-Type: message/rfc822\n";
  const parts = [
    "\nThe “Café” is open.",
    `${isMessage}\n${withoutBoundary}`,
    `${isMessage}${asBase64}${encoded}`,
    `${isMessage}${asBase64}Subject: Plain\n\nNot encoded.`,
  ];
  // The sender's name stands in the head as bare UTF-8, without the encoding that the recipient's
  // name has.
  const head = `From: José <a@x.example>\n${to}\nContent-Type: multipart/mixed; boundary=B\n\n`;
  writeFileSync(place("odd.eml"), `${head}${parts.map((part) => `--B\n${part}\n`).join("")}--B--\n`);
  const [message, first, second, third] = await read(place("odd.eml"), "eml");
  expect(message).toMatch(/^From: José <a@x\.example>\nTo: Bob Müller <b@x\.example>, .+\n\nThe “Café” is open\.$/s);
  expect(first).toMatch(/\nTo: Bob Müller <b@x\.example>, .+\n\nThe offer stands\.$/s);
  expect(second).toMatch(/\nSubject: Café\n\nCome at 5\./);
  expect(third).toMatch(/\nSubject: Plain\n\nNot encoded\.$/);
});

test("reads a message that Outlook saved", async () => {
  // One of the test documents of Apache Tika (Apache License 2.0).
  const pages = await read(join(import.meta.dirname, "testing/outlook.msg"), "msg");
  expect(pages[0]).toBe(
    "From: Nicolas1 23456 <nicolas1.23456@free.fr>\nTo: 'nicolas1.23456@free.fr'\n" +
      "Date: Wed, 22 Apr 2009 14:36:33 +0000\nSubject: test pièce jointe 1\n" +
      "Attachments: test-unicode.doc, pj1.txt\n\ncontenu",
  );
  // It is enough that some words follow the name: this shows that the old Word format inside the
  // message was read, whatever it says.
  expect(pages[1]).toMatch(/^Attachment: test-unicode\.doc\n\n\S/);
});

test("reads a message that hangs on one of Outlook's", async () => {
  writeFileSync(
    place("forwarded.msg"),
    gunzipSync(readFileSync(join(import.meta.dirname, "testing/forwarded.msg.gz"))),
  );
  const [, inner] = await read(place("forwarded.msg"), "msg");
  // The attachment is a message itself, so its page has a head of its own below the name, and
  // nothing may follow its last words.
  expect(inner).toMatch(/^Attachment: Weitergeleitet\n\nFrom: [\s\S]+\nSubject: Innerer Betreff\n\nInnere Worte$/);
});

test("reads a sheet as rows, empty cells kept and dates readable", async () => {
  const [sheet] = await read(seeded("hartwell/Rent ledger 2026.xlsx"), "xlsx");
  expect(sheet).toContain("Rent 2026\nMonth,Base rent,Operating costs,Patio,Paid on,Note");
  // A value with a comma in it is put in quotes, so the amount in the note doesn't become two
  // columns.
  expect(sheet).toContain('September,10073.3,640,425,2026-09-01,"Plus $1,612.60 for 2025, under reservation"');
  const dated = make(
    "dates.xlsx",
    `
import datetime, openpyxl
book = openpyxl.Workbook(); book.active.append([None, datetime.datetime(2027, 3, 1), datetime.datetime(2027, 3, 1, 9, 30)])
book.save(target)`,
  );
  // The empty first cell leaves its comma, which keeps the dates in their columns. A date at
  // midnight is written without a time.
  expect(await read(dated, "xlsx")).toEqual(["Sheet\n,2027-03-01,2027-03-01 09:30"]);
});

test("keeps the rows of a PDF's table together, and adds none to a page of prose", async () => {
  const [bills] = await read(seeded("reyes/Treatment summary.pdf"), "pdf");
  expect(bills).toContain(
    "March 7, 2026\tHoward Street Medical Center\tOpen reduction and internal fixation, left tibial plateau\t$61,875.00\n",
  );
  // Once, in its place.
  expect(String(bills).match(/61,875\.00/g)).toHaveLength(1);
  // The order of the page holds: the heading, a blank line, the table with tabs between its cells,
  // a blank line, and the prose after it.
  expect(bills).toMatch(/^TREATMENT SUMMARY\nElena Reyes.*\n\nDate\tProvider\t[\s\S]+103,405\.00\n\nThe surgeon, Dr\./);
  const pages = await read(seeded("hartwell/Retail Lease Agreement.pdf"), "pdf");
  expect(pages.join("\n")).not.toContain("The rows of");
});

test("keeps the numbers of a transcript's lines beside them", async () => {
  const transcript = make(
    "transcript.pdf",
    `
import fitz
paper = fitz.open(); page = paper.new_page()
page.insert_text((520, 40), "47")
for line in range(1, 26):
    page.insert_text((60, 40 + line * 26), str(line))
    said = {13: "had been switched off?", 14: "A.    Marcus told me on March 4th."}.get(line, "Q.    And then?")
    if line != 7: page.insert_text((100, 40 + line * 26), said)
paper.save(target)`,
  );
  const [page] = await read(transcript, "pdf");
  // The page's number, 47, stands at the top right and keeps a line of its own; it must not run
  // into the numbers of the lines.
  expect(page).toMatch(/^47\n1 Q\. And then\?\n/);
  expect(page).toContain("\n7\n8 Q. And then?\n");
  expect(page).toContain("\n13 had been switched off?\n14 A. Marcus told me on March 4th.\n15 Q.");
});

test("keeps a page's words when the rows of its table can't be laid out", async () => {
  const words = ["Paid\n61,875.00\n1,240.50\n310.00\n75.25"];
  // No file of this name is ever made, so there is nothing to lay the rows out from. The words
  // handed in must come back as they were, not an error.
  expect(await withTableRows(place("damaged.pdf"), words)).toEqual(words);
});

// The dash and the euro sign tell Windows-1252 from Latin-1, which has neither: read as Latin-1,
// their bytes would turn into control characters.
test.each([
  ["utf-8", "Müller — 5 €"],
  ["utf-16", "Müller — 5 €"],
  ["cp1252", "Müller — 5 €"],
])("reads a text file in %s", async (encoding, text) => {
  const path = make(`${encoding}.txt`, `open(target, "w", encoding="${encoding}").write(${JSON.stringify(text)})`);
  expect(await read(path, "other")).toEqual([text]);
});

test("reads words off scans, also beside pages of text and upside down", async () => {
  const letter = seeded("meridian/Rejection letter 2026-05-22.pdf");
  const path = make(
    "mixed.pdf",
    `
import fitz
letter = fitz.open(${JSON.stringify(letter)})
paper = fitz.open(); paper.insert_pdf(letter)
scan = paper.new_page(); scan.insert_image(scan.rect, stream=letter[0].get_pixmap(dpi=150).tobytes(), rotate=180)
scan.insert_text((400, 780), "DEF 000123"); paper.new_page()
paper.save(target)`,
  );
  const pages = await read(path, "pdf");
  // The stamp on the second page is real text, yet the page still counts as a picture, or the
  // letter on it would be lost. The blank page stays as an empty string, so that places in the
  // list go on matching page numbers.
  expect(pages).toEqual([expect.stringContaining("We reject"), { path, page: 2, kind: "pdf" }, ""]);
  const [, scan = ""] = pages;
  // The check above has already failed if this is a string; the line is there for the compiler,
  // which can't know that.
  if (typeof scan === "string") return;
  const { text, confidence } = await readWords(scan, place("words"));
  expect(text).toContain("We reject your delivery of 41,200 pounds of almonds");
  expect(confidence).toBeGreaterThan(0.8);
});

test("what was read as a line before a word is the word I", () => {
  // Each "I" is found in another way: after a full stop, before a verb from the list, before an
  // apostrophe, and at the start of a line. In the last line the bars stay: "base" is no such
  // verb, and "May" with a capital isn't "may".
  expect(withPronouns("A. | saw it, and | never “|’ve paid,” he said.\n| rented it\nrent | base | May")).toBe(
    "A. I saw it, and I never “I’ve paid,” he said.\nI rented it\nrent | base | May",
  );
});

test("reads a telephone's photograph and a scan of several pages", async () => {
  const drawn = `
from PIL import Image, ImageDraw, ImageFont
font = ImageFont.truetype("/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf", 48)
def page(words):
    image = Image.new("RGB", (1200, 500), "white"); ImageDraw.Draw(image).text((80, 200), words, font=font, fill=0); return image
`;
  const photo = make("photo.png", `${drawn}page("Unit 4 is closed today").save(target)`);
  // The same photograph is read under two names. With .jpg at its end, just its first bytes tell
  // what it is, so a reader that trusted names would fail here.
  execFileSync("heif-enc", [photo, "-o", place("photo.heic")]);
  // Telephones also send it under the name that everybody knows.
  copyFileSync(place("photo.heic"), place("photo.jpg"));
  const scan = make(
    "scan.tif",
    `${drawn}page("Page one").save(target, save_all=True, append_images=[page("Page two")])`,
  );
  // A large drawing of 234 million pixels, which packs into a small file because it is almost all
  // white. It has to be read, while the one of 900 million pixels in the next test is refused.
  const plan = make(
    "plan.tif",
    `${drawn}plan = Image.new("1", (13_000, 18_000), 1)
ImageDraw.Draw(plan).text((900, 900), "FLOOR PLAN", font=font.font_variant(size=600), fill=0)
plan.save(target, compression="group4")`,
  );
  for (const [path, words] of [
    [place("photo.heic"), ["Unit 4 is closed today"]],
    [place("photo.jpg"), ["Unit 4 is closed today"]],
    [scan, ["Page one", "Page two"]],
    [plan, ["FLOOR PLAN"]],
  ] as const) {
    const pages = await read(path, "image");
    // The pages of a scan are read at the same time, so the page number goes into the name: with
    // one name for both, they would write over each other's files.
    const texts = pages.map((page) => (typeof page === "string" ? page : readWords(page, `${path}-${page.page}`)));
    expect(await Promise.all(texts)).toMatchObject(words.map((text) => ({ text })));
  }
});

// Damaged files and files that grow when opened have to end in different codes. The bomb unpacks
// to 150 million bytes; the one with page breaks is under 2 MB of markup but makes some 60,000
// pages. In the laughs, fifteen entities each repeat the one before twenty times, and that is
// refused as unreadable. The cut photograph has the right first bytes, so it gets as far as the
// converter.
test.each<[string, FileType, string, string]>([
  ["cut.pdf", "pdf", "open(target, 'w').write('%PDF-1.4 damaged')", "unreadable"],
  ["cut.docx", "docx", "open(target, 'w').write('PK')", "unreadable"],
  [
    "endless.tif",
    "image",
    "from PIL import Image; Image.new('1', (30_000, 30_000), 1).save(target, compression='group4')",
    "too_large",
  ],
  ["cut.heic", "image", "open(target, 'wb').write(b'\\0\\0\\0 ftypheic' + b'\\0' * 99)", "unreadable"],
  [
    "breaks.docx",
    "docx",
    `import zipfile; z = zipfile.ZipFile(target, "w", 8)
z.writestr("word/document.xml", "<d>" + "<t>a</t><lastRenderedPageBreak/>" * 60_000 + "</d>")`,
    "too_large",
  ],
  [
    "bomb.docx",
    "docx",
    "import zipfile; z = zipfile.ZipFile(target, 'w', 8); z.writestr('word/document.xml', bytes(150_000_000))",
    "too_large",
  ],
  [
    "laughs.docx",
    "docx",
    `
import zipfile
names = "abcdefghijklmnop"
entities = "".join(f'<!ENTITY {b} "{(chr(38) + a + ";") * 20}">' for a, b in zip(names, names[1:]))
xml = f'<!DOCTYPE x [<!ENTITY a "ha">{entities}]><x><t>&p;</t></x>'
zipfile.ZipFile(target, "w").writestr("word/document.xml", xml)`,
    "unreadable",
  ],
  ["program.bin", "other", "open(target, 'wb').write(bytes(100))", "unsupported_type"],
])("%s is refused", async (name, fileType, script, code) => {
  await expect(read(make(name, script), fileType)).rejects.toMatchObject({ code });
});

test("a program that hangs or takes too much memory ends, with all that it started", async () => {
  // One sleeper in the background and one in front. Ending the shell alone would leave both alive,
  // with the output open, and the call would go on waiting for them.
  writeFileSync(place("hang.sh"), "sleep 600 & sleep 600");
  // One second of the processor's time allows four on the clock, which ends the first. The second
  // is looked at twice a second and ended once it has done next to nothing for a whole one. The
  // third asks for a billion bytes where it may have 300 megabytes; Python reports that itself and
  // leaves with code 1, an ordinary failure.
  const [hanging, waiting, greedy] = await Promise.all([
    // Its output stays open as long as anything that it started is alive.
    runProgram("sh", [place("hang.sh")], { seconds: 1 }),
    // It could work for minutes, but doesn't.
    runProgram("sh", [place("hang.sh")], { seconds: 600, stalledSeconds: 1 }),
    runProgram("/usr/bin/python3", ["-c", "bytes(10 ** 9)"], { megabytes: 300 }),
  ]);
  expect([hanging.isOverLimit, waiting.isOverLimit]).toEqual([true, true]);
  expect(greedy).toMatchObject({ code: 1, problem: expect.stringContaining("MemoryError") });
  // The shell starts well even when the program doesn't exist; its exit code 127 is what becomes
  // this error.
  await expect(runProgram("no-such-program", [])).rejects.toThrow("The program no-such-program is missing.");
});
