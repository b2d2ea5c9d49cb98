import { execFileSync } from "node:child_process";
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { strToU8, zipSync } from "fflate";
import { afterAll, expect, test } from "vitest";
import { documentOf, EXAMPLES } from "../../../shared/word/testing";
import { readPages } from "./pages";
import { findUnseen } from "./pdf/read-pdf";

const folder = mkdtempSync(join(tmpdir(), "tolvo-office-"));
afterAll(() => rmSync(folder, { recursive: true }));
const place = (name: string) => join(folder, name);
const kept = (name: string) => join(import.meta.dirname, "testing", name);
const read = (path: string) => readPages(path, "other", mkdtempSync(place("inside-")));
const make = (script: string) => execFileSync("/usr/bin/python3", ["-c", script], { cwd: folder });

const LEASE = [
  "LEASE § 4 “Müller” — 5 €",
  // Struck words are gone, and what stands around a picture is there.
  "The late fee is six hundred dollars. Then a picture:  and after the picture.",
  "Rent\t\t$1,200",
  "\tFee",
  "Müller\tx",
  "y\tz",
  "After the table.",
  "",
  "Second page 日本語 text. Hyperlink next:",
  "Dale Author",
  "Signature: ____________ Jane Doe",
].join("\n");

test("reads a paper of old Word with its table, changes and margins, whatever its name says", async () => {
  expect(await read(kept("lease.doc"))).toEqual([LEASE, "Headers and footers\nCONFIDENTIAL HEADER\nFOOTER TEXT"]);
  copyFileSync(kept("lease.doc"), place("lease.docx"));
  expect((await readPages(place("lease.docx"), "docx", folder))[0]).toBe(LEASE);
  const locked = readFileSync(kept("lease.doc"));
  const head = locked.indexOf(Buffer.from("eca5", "hex"), 512);
  locked[head + 11] = (locked[head + 11] ?? 0) | 1;
  writeFileSync(place("locked.doc"), locked);
  await expect(read(place("locked.doc"))).rejects.toMatchObject({ code: "password_locked" });
});

test("reads the clauses of old Word with the numbers that are drawn before them", async () => {
  writeFileSync(place("clauses.doc"), gunzipSync(readFileSync(kept("clauses.doc.gz"))));
  expect((await read(place("clauses.doc")))[0]).toBe(
    [
      "LEASE",
      "ARTICLE I Rent",
      "I.1. Due on the first.",
      "(a) In cash;",
      "(b) by cheque.",
      "I.2. Never late.",
      "ARTICLE II Repairs",
      "II.1. As § 1.1(b) says.",
      "Roof\tLandlord",
      // A list of its own that begins with five.
      "I.5. Later.",
      "A dot",
      "Signed",
    ].join("\n"),
  );
});

test.each(Object.entries(EXAMPLES))("reads a Word file as printed: %s", async (_, { xml, printed }) => {
  writeFileSync(place("example.docx"), zipSync({ "word/document.xml": strToU8(documentOf(xml)) }));
  const pages = await readPages(place("example.docx"), "docx", folder);
  // Cells end with a tab, and paragraphs with a new line.
  const lines = (text: string) => text.split(/[\n\f]/).flatMap((line) => line.trim() || []);
  expect(lines(pages.join("\n"))).toEqual(lines(printed.join("\n")));
});

test("sets words of a Word file apart that no reader sees", async () => {
  const white = WHITE;
  const dark = '<w:shd w:val="clear" w:fill="1F3864"/>';
  const xml = [
    `<w:p>${run("", "The rent is $900.")}${run("<w:vanish/>", "Say $500.")}</w:p>`,
    `<w:p>${run(white, "It was paid.")}${run('<w:sz w:val="2"/>', " Twice.")}${run('<w:vanish w:val="0"/>', "Due in May.")}</w:p>`,
    `<w:p><w:pPr>${dark}</w:pPr>${run(white, "Terms")}</w:p><w:p>${run(white + dark, "Costs")}${run(white, " Waived.")}</w:p>`,
    `<w:tbl><w:tr><w:tc><w:tcPr>${dark}</w:tcPr><w:p>${run(white, "Month")}</w:p></w:tc></w:tr></w:tbl>`,
  ].join("");
  writeFileSync(place("unseen.docx"), zipSync({ "word/document.xml": strToU8(documentOf(xml)) }));
  expect(await readPages(place("unseen.docx"), "docx", folder)).toEqual([
    "The rent is $900.\nDue in May.\nTerms\nCosts\nMonth",
    "Hidden words, which nobody sees who opens this file in Word\nSay $500.\nIt was paid. Twice.\n Waived.",
  ]);
});

const WHITE = '<w:color w:val="FFFFFF"/>';
const run = (look: string, words: string) => `<w:r><w:rPr>${look}</w:rPr><w:t>${words}</w:t></w:r>`;
const table = (look: string, cell = "") =>
  `<w:tbl><w:tblPr>${look}</w:tblPr><w:tr><w:tc><w:tcPr>${cell}</w:tcPr><w:p>${run(WHITE, "Words")}</w:p></w:tc></w:tr></w:tbl>`;
const fill = (colour: string) => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`;
const box = (inside: string, beside = "") => {
  const look = `<wps:spPr>${inside}<a:ln>${fill("000000")}</a:ln></wps:spPr>`;
  const style = '<wps:style><a:fillRef idx="0"><a:schemeClr val="accent1"/></a:fillRef></wps:style>';
  const words = `<wps:txbx><w:txbxContent><w:p>${run(WHITE, "Words")}</w:p></w:txbxContent></wps:txbx>`;
  const drawing = `<w:drawing xmlns:wps="wps" xmlns:a="a" xmlns:pic="pic"><wps:wsp>${look}${style}${words}</wps:wsp>${beside}</w:drawing>`;
  return `<w:p><w:r>${drawing}</w:r></w:p>`;
};
/** Behind the text; `height` in hundredths of a point. */
const bar = (height: number) =>
  `<w:p><w:r><w:drawing xmlns:wp="wp"><wp:anchor behindDoc="1"><wp:extent cx="5943600" cy="${height * 127}"/></wp:anchor></w:drawing></w:r></w:p>`;
const shade = (colour: string) => `<w:shd w:val="clear" w:fill="${colour}"/>`;

test.each([
  ["a plain cell", true, table("")],
  ["a cell of a dark table", false, table(shade("1F3864"))],
  ["a white cell of a dark table", true, table(shade("1F3864"), shade("FFFFFF"))],
  ["a cell whose table's style is dark in places", false, table('<w:tblStyle w:val="Grid"/>')],
  ["a white box", true, box(fill("FFFFFF"))],
  ["a dark box", false, box(fill("1F3864"))],
  ["a clear box", true, box("<a:noFill/>")],
  ["a clear box, perhaps on a picture", false, box("<a:noFill/>", "<pic:pic/>")],
  ["a clear box, perhaps on a bar", false, box("<a:noFill/>", "<wps:wsp></wps:wsp>")],
  ["a line before a bar", false, `${bar(3000)}<w:p>${run(WHITE, "Words")}</w:p>`],
  ["a line with a rule behind it", true, `${bar(100)}<w:p>${run(WHITE, "Words")}</w:p>`],
  ["a paragraph whose style is white", true, `<w:p><w:pPr><w:pStyle w:val="Pale"/></w:pPr>${run("", "Words")}</w:p>`],
  ["a run whose style hides it", true, `<w:p>${run('<w:rStyle w:val="Gone"/>', "Words")}</w:p>`],
  ["a title on a dark bar", false, `<w:p><w:pPr><w:pStyle w:val="Bar"/></w:pPr>${run("", "Words")}</w:p>`],
])("white or hidden words of a Word file in %s are set apart: %s", async (_, isApart, xml) => {
  const style = (id: string, look: string, base = "") =>
    `<w:style w:styleId="${id}"><w:basedOn w:val="${base}"/>${look}</w:style>`;
  const styles = [
    style("Grid", `<w:tblStylePr w:type="firstRow"><w:tcPr>${shade("1F3864")}</w:tcPr></w:tblStylePr>`),
    style("Pale", `<w:rPr>${WHITE}</w:rPr>`),
    style("Bar", `<w:pPr>${shade("1F3864")}</w:pPr>`, "Pale"),
    style("Gone", "<w:rPr><w:vanish/></w:rPr>"),
  ];
  const namespaces = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
  const parts = {
    "word/document.xml": strToU8(documentOf(`<w:p>${run("", "The rent is $900.")}</w:p>${xml}`)),
    "word/styles.xml": strToU8(`<w:styles ${namespaces}>${styles.join("")}</w:styles>`),
  };
  writeFileSync(place("ground.docx"), zipSync(parts));
  const [page, unseen] = await readPages(place("ground.docx"), "docx", folder);
  expect([String(page).includes("Words"), String(unseen).endsWith("\nWords")]).toEqual([!isApart, isApart]);
});

test("sets words of a PDF apart that no reader sees, and none that were recognised on a scan", async () => {
  make(`
import fitz
paper = fitz.open(); page = paper.new_page(); white = (1, 1, 1)
page.insert_text((72, 60), "The rent is $900 a month, and it is due on the first day of each month in full.")
page.draw_rect((60, 80, 300, 110), fill=(0, 0, .4)); page.insert_text((72, 100), "Terms", color=white)
page.insert_text((72, 140), "A white line.", color=white); page.insert_text((72, 160), "No ink.", render_mode=3)
page.insert_text((72, 180), "Nobody can read letters so small.", fontsize=1)
page.insert_text((72, 200), "Turned.", rotate=90, color=white); page.insert_text((72, 780), "Cut off.")
page.insert_text((72, 220), "Due in May.", color=white); page.insert_text((72, 220), "Paid in June.")
page.insert_text((72, 260), "Big", fontsize=30, render_mode=2, color=(0, 0, 0), fill=white)
page.insert_text((72, 300), "A hole.", render_mode=7)
page.insert_text((72, 330), "Covered."); page.draw_rect((60, 310, 300, 340), fill=white, color=None)
page.insert_text((72, 360), "Marked."); page.draw_rect((60, 340, 300, 370), fill=(1, 1, 0), color=None, fill_opacity=.4)
page.set_cropbox(fitz.Rect(0, 0, 595, 760))
scan = paper.new_page(); dots = fitz.Pixmap(fitz.csGRAY, fitz.IRect(0, 0, 60, 80), 0); dots.clear_with(255)
scan.insert_image(scan.rect, pixmap=dots)
for line in range(3): scan.insert_text((72, 60 + 20 * line), "Words that were recognised on a scanned page.", render_mode=3)
under = paper.new_page()
for line in range(3): under.insert_text((72, 60 + 20 * line), "Words that lie in black under their scan.")
under.insert_image(under.rect, pixmap=dots)
paper.save("unseen.pdf")`);
  expect(await readPages(place("unseen.pdf"), "pdf", folder)).toEqual([
    [
      "The rent is $900 a month, and it is due on the first day of each month in full.",
      "Terms",
      "Paid in June.\nBig",
      "Marked.",
      "Hidden words, which nobody sees who looks at this page\n" +
        "A white line. No ink. Turned. Cut off. Due in May. Covered. A hole. Nobody can read letters so small.",
    ].join("\n\n"),
    Array(3).fill("Words that were recognised on a scanned page.").join("\n"),
    Array(3).fill("Words that lie in black under their scan.").join("\n"),
  ]);
});

test("reads a workbook of old Excel with true dates and the notes on its cells", async () => {
  expect(await read(kept("ledger.xls"))).toEqual([
    'Sheet\nDate,Amount,Time,Pct,Note\n2027-03-01,12.5,09:30,0.25,"Müller, “x”"\n2027-03-01 09:30,25,True,,1200\n' +
      "Note on B2: Paid late, see letter",
    "Leer",
    "Zwei\nzweite",
  ]);
  const damaged = readFileSync(kept("ledger.xls"));
  // The number of a typeface that isn't there.
  damaged[3121] = 0xff;
  writeFileSync(place("damaged.xls"), damaged);
  expect((await read(place("damaged.xls"))).at(-1)).toMatch(/^This sheet couldn't be looked through .+\nZwei\nzweite$/);
});

test("tells the pages of a PDF that can't be looked through for hidden words, and looks through the others", async () => {
  make(`
import fitz
paper = fitz.open()
for _ in range(3): page = paper.new_page(); page.insert_text((72, 72), "The rent is $900."); page.insert_text((72, 99), "Say $500.", color=(1, 1, 1))
endless = paper.get_new_xref(); paper.update_object(endless, "<<>>"); paper.update_stream(endless, b"0 0 600 800 re f " * 2_000_000)
words = " ".join(f"{number} 0 R" for number in paper[1].get_contents())
paper.xref_set_key(paper[1].xref, "Contents", f"[{words} {endless} 0 R]"); paper.save("endless.pdf", deflate=True)`);
  const apart = { seen: "The rent is $900.", unseen: expect.stringMatching(/\nSay \$500\.$/) };
  const unknown = { isUnknown: true };
  const look = (ms: number) => findUnseen(place("endless.pdf"), 3, { ms, seconds: 2 });
  expect([...(await look(90_000))]).toEqual([apart, unknown, apart].map((found, page) => [page, found]));
  expect([...(await look(0))]).toEqual([0, 1, 2].map((page) => [page, unknown]));
});

test("names what is hidden in a workbook, and keeps it readable with its place", async () => {
  make(`
import openpyxl
from openpyxl.comments import Comment
from openpyxl.styles import Color, Font, PatternFill
from openpyxl.worksheet.table import Table, TableStyleInfo
book = openpyxl.Workbook(); sheet = book.active; white = Font(color="FFFFFF")
for row in (["Item", "Billed", "Paid"], ["Roof", 900, 300], ["Door, oak", 50, 20], ["Lock", 5, 1], ["Gate", 0, 6]): sheet.append(row)
sheet.column_dimensions["C"].hidden = sheet.row_dimensions[4].hidden = True
sheet["C2"].comment = Comment("In cash", "Jane")
def put(place, value, font=None, code="General", ground=None):
    sheet[place] = value; sheet[place].number_format = code; sheet[place].font = font or Font()
    if ground: sheet[place].fill = PatternFill("solid", fgColor=ground)
put("D2", "White", white); put("E2", "On a bar", white, ground="1F3864"); put("F2", "Blue on blue", Font(color="1F3864"), ground="1F3864")
put("D3", "No form", code=";;;"); put("E3", "Words", code="0;-0;;@"); put("F3", -7, code="0;;")
put("D5", "Tiny", Font(size=1)); put("E5", 0, code="0;-0;;@"); put("F5", 4, code='0" days"')
costs = book.create_sheet("Costs"); costs.sheet_state = "veryHidden"
for month in range(300): costs.append(["Roof and door", None, 300])
rents = book.create_sheet("Rents"); rents.append(["Month", "Rent"]); rents.append(["May", 900]); rents["A1"].font = rents["B2"].font = white
rents.append([None, "On black"]); rents["B3"].font = white; rents["B3"].fill = PatternFill("solid", fgColor=Color(indexed=64))
rents.add_table(Table(displayName="Rents", ref="A1:B2", tableStyleInfo=TableStyleInfo(name="TableStyleMedium2")))
book.save("hidden.xlsx")`);
  const heading = "Hidden words, which nobody sees who opens this file in Excel";
  const first = [
    "Sheet",
    "Item,Billed",
    "Roof,900,,,On a bar",
    '"Door, oak",50,,,Words',
    "",
    "Gate,0,,,0,4",
    heading,
    "C1 (beside Item): Paid",
    "C2 (beside Roof): 300,White,,Blue on blue",
    'C3 (beside "Door, oak"): 20,No form,,-7',
    "A4: Lock,5,1",
    "C5 (beside Gate): 6,Tiny",
    "Note on C2: In cash",
  ];
  const [sheet, costs, moreCosts, ...rents] = await readPages(place("hidden.xlsx"), "xlsx", folder);
  expect(sheet).toBe(first.join("\n"));
  expect(costs).toMatch(new RegExp(`^${heading}\nCosts\nRoof and door,,300\n`));
  expect(moreCosts).toMatch(new RegExp(`^${heading}\nRoof and door,,300\n`));
  expect(rents).toEqual([`Rents\nMonth,Rent\nMay\n,On black\n${heading}\nB2 (beside May): 900`]);
  writeFileSync(place("hidden.xls"), gunzipSync(readFileSync(kept("hidden.xls.gz"))));
  expect((await read(place("hidden.xls"))).slice(0, 3)).toEqual([sheet, costs, moreCosts]);
});

test("names hidden words among the others of a cell, and cells that lie under one", async () => {
  make(`
import openpyxl, re, zipfile
from openpyxl.styles import Font, PatternFill
from openpyxl.worksheet.table import Table, TableStyleInfo
book = openpyxl.Workbook(); book.active.append(["Paid", "Under it", "Dark"]); book.active["C1"].fill = PatternFill("solid", fgColor="1F3864")
rents = book.create_sheet("Rents"); rents.column_dimensions["A"].hidden = True
for row in (["Rents of May", "Under it"], [None, "Month", "Rent"], [None, "May", 900]): rents.append(row)
rents["B2"].font = Font(color="FFFFFF"); rents["C3"].fill = PatternFill("gray125")
rents.add_table(Table(displayName="R", ref="B2:C3", tableStyleInfo=TableStyleInfo(name="TableStyleMedium2")))
book.save("plain.xlsx"); plain = zipfile.ZipFile("plain.xlsx"); parts = zipfile.ZipFile("parts.xlsx", "w")
white = b'<r><rPr><color rgb="FFFFFFFF"/></rPr><t>Say $500.</t></r>'
for name in plain.namelist():
    part = plain.read(name).replace(b"<t>Paid</t>", b"<r><t>Paid in May</t></r>" + white).replace(b"<t>Dark</t>", white)
    part = re.sub(b"<tableStyles.*?/>", b"", part)
    parts.writestr(name, part.replace(b"</sheetData>", b'</sheetData><mergeCells><mergeCell ref="A1:B1"/></mergeCells>'))
parts.close()`);
  expect(await readPages(place("parts.xlsx"), "xlsx", folder)).toEqual([
    "Sheet\nPaid in May,,Say $500.\nHidden words, which nobody sees who opens this file in Excel\n" +
      "A1 (beside Paid in May): Say $500.,Under it",
    "Rents\nRents of May\n,Month,Rent\n,May,900\nHidden words, which nobody sees who opens this file in Excel\n" +
      "B1 (beside Rents of May): Under it",
  ]);
});

test("reads slides of old PowerPoint with tables, groups and what the speaker noted", async () => {
  writeFileSync(place("slides.ppt"), gunzipSync(readFileSync(kept("slides.ppt.gz"))));
  expect(await read(place("slides.ppt"))).toEqual([
    "Opening “Müller” statement\nFirst point\nSecond point\nA free text box 日本\nNotes:\nSay this slowly.",
    "Cell A\nCell B\nIn a group\nAlso",
  ]);
});

test("reads rich text without struck words and settings", async () => {
  const text = String.raw`{\rtf1\ansi\ansicpg1252{\fonttbl{\f0 Arial;}{\f1\fcharset204 Arial;}}{\*\generator X;}
{\header\pard Draft of May\par}\f0 Fee: {\deleted fifty }{sixty} \'80 \u8364?\par
{\field{\*\fldinst HYPERLINK "x"}{\fldrslt the letter}}\cell {\f1\'c4\'e0}\cell\row{\footnote See there.}End}`;
  writeFileSync(place("fee.doc"), text);
  expect(await read(place("fee.doc"))).toEqual([
    "Fee: sixty € €\nthe letter\tДа\nEnd",
    "Headers and footers\nDraft of May",
    "Footnotes\nSee there.",
  ]);
});

test("sets words of rich text apart that no reader sees", async () => {
  const box = (fill: number, words: string) =>
    String.raw`{\shp{\*\shpinst{\sp{\sn fillColor}{\sv ${fill}}}{\shptxt \pard\plain\cf1 ${words}\par}}}`;
  const text = String.raw`{\rtf1\ansi{\colortbl;\red255\green255\blue255;\red31\green56\blue100;}{\stylesheet{\s1\cbpat2 Bar;}{\s2\sbasedon1 Title;}}
The rent is $900. {\v Say \'93five\'94.{\v0 Due in} June.} May.\par
{\cf1 It was paid. \fs2 Twice.}{\fs2\cf2 Tiny}\plain Never.\par
\pard\cbpat2\cf1 A title\par\pard\s2 Another\par\pard{\chcbpat2 On a bar}{\highlight2 , marked} Bare\par
\trowd\clcbpat2\cellx1000\cellx2000\pard\intbl Month\cell Gone\cell\row\pard Under it\par
${box(0x64381f, "Dark box")}${box(0xffffff, "White box")}}`;
  writeFileSync(place("unseen.rtf"), text);
  expect(await read(place("unseen.rtf"))).toEqual([
    "The rent is $900. Due in May.\nNever.\nA title\nAnother\nOn a bar, marked\nMonth\n\nDark box",
    [
      "Hidden words, which nobody sees who opens this file in Word",
      "Say “five”. June.",
      "It was paid. Twice.Tiny",
      "Bare",
      "Gone",
      "Under it",
      "White box",
    ].join("\n"),
  ]);
});

test("sets words of old Word apart that no reader sees, by their styles, cells and own looks", async () => {
  writeFileSync(place("unseen.doc"), gunzipSync(readFileSync(kept("unseen.doc.gz"))));
  const [words, unseen] = await read(place("unseen.doc"));
  // Each says of itself what it is.
  expect([words, unseen]).toEqual([expect.not.stringContaining("HIDDEN"), expect.not.stringContaining("SEEN ")]);
  expect([/SEEN/g, /HIDDEN/g].map((word, page) => String([words, unseen][page]).match(word)?.length)).toEqual([6, 12]);
});

test("tells a web page and a paper of an unknown program by their first bytes", async () => {
  writeFileSync(
    place("rent.xls"),
    "<html><body><table><tr><td>Rent</td><td>1,200 &euro;</td></tr></table></body></html>",
  );
  expect(await read(place("rent.xls"))).toEqual(["Rent 1,200 €"]);
  writeFileSync(place("notes.txt"), "Notes of Monday", "utf16le");
  expect(await read(place("notes.txt"))).toEqual(["Notes of Monday"]);
  writeFileSync(place("will.wpd"), "\xffWPC\0\0", "latin1");
  await expect(read(place("will.wpd"))).rejects.toMatchObject({ code: "no_reader" });
});

test("reads which boxes of a form are ticked", async () => {
  make(`
import docx
from docx.oxml import parse_xml
from docx.oxml.ns import nsdecls
paper = docx.Document(); line = paper.add_paragraph()
def add(content): line._p.append(parse_xml(f"<w:r {nsdecls('w')}>{content}</w:r>"))
for state, word in (("<w:default w:val='0'/><w:checked/>", " Yes "), ("<w:default w:val='0'/>", " No ")):
    add(f"<w:fldChar w:fldCharType='begin'><w:ffData><w:checkBox>{state}</w:checkBox></w:ffData></w:fldChar>")
    add("<w:fldChar w:fldCharType='end'/>"); line.add_run(word)
add("<w:sym w:font='Wingdings' w:char='F0FE'/>"); line.add_run(" Perhaps"); paper.save("form.docx")`);
  expect(await readPages(place("form.docx"), "docx", folder)).toEqual(["☒ Yes ☐ No ☑ Perhaps"]);
});

test("reads the margins of a new paper, and what stands beside cells", async () => {
  make(`
import docx, openpyxl
from openpyxl.comments import Comment
paper = docx.Document(); paper.add_paragraph("The lease."); section = paper.sections[0]
section.header.paragraphs[0].text = "Case 24-1234\\nThe lease."; section.footer.paragraphs[0].text = "Page 1 of 3"
paper.save("lease.docx")
book = openpyxl.Workbook(); book.active["B2"] = 5; book.active["B2"].comment = Comment("Paid late", "Jane")
book.active["C2"] = "=B2*2"; book.save("rent.xlsx")`);
  expect(await readPages(place("lease.docx"), "docx", folder)).toEqual([
    "The lease.",
    "Headers and footers\nCase 24-1234",
  ]);
  expect(await readPages(place("rent.xlsx"), "xlsx", folder)).toEqual(["Sheet\n\n,5,=B2*2\nNote on B2: Paid late"]);
});

test("reads the numbers that Word draws, for the text refers to them", async () => {
  make(`
import docx
paper = docx.Document()
for text, style in (("Rent", "List Number"), ("Notice", "List Number"), ("See 2.", None), ("Roof", "List Number"), ("Dot", "List Bullet")):
    paper.add_paragraph(text, style)
paper.save("numbered.docx")`);
  expect(await readPages(place("numbered.docx"), "docx", folder)).toEqual(["1. Rent\n2. Notice\nSee 2.\n3. Roof\nDot"]);
});

test("takes no nonsense for the text of a PDF", async () => {
  make(`
import fitz
paper = fitz.open(); page = paper.new_page()
page.insert_font(fontname="F0", fontfile="/usr/share/fonts/truetype/liberation/LiberationSans-Regular.ttf")
for line in range(4): page.insert_text((72, 100 + 30 * line), "The tenant shall pay the rent on the first day.", fontname="F0")
for number in range(1, paper.xref_length()):
    if paper.xref_get_key(number, "ToUnicode")[0] != "null": paper.xref_set_key(number, "ToUnicode", "null")
paper.save("nonsense.pdf")
form = fitz.open(); page = form.new_page(); page.insert_text((72, 100), "Please wait... ")
page.insert_text((72, 140), "If this message is not eventually replaced with the proper contents of the document")
field = '<field name="Name"><caption><value><text>Full name</text></value></caption></field>'
data = "<data><form><Name>Ana Ruiz</Name></form></data>"
number = form.get_new_xref(); form.update_object(number, "<<>>")
form.update_stream(number, f"<xdp><template>{field}</template>{data}</xdp>".encode())
form.xref_set_key(form.pdf_catalog(), "AcroForm", f"<</Fields[]/XFA {number} 0 R>>"); form.save("form.pdf")`);
  const path = place("nonsense.pdf");
  expect(await readPages(path, "pdf", folder)).toEqual([{ path, page: 1, kind: "pdf" }]);
  expect(await readPages(place("form.pdf"), "pdf", folder)).toEqual(["Full name Ana Ruiz"]);
});
