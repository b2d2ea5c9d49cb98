/** PDF copies of office files, as an office program makes them for the window. */
import { execFile, execFileSync, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { promisify } from "node:util";
import { expect, test, vi } from "vitest";
import { openObjects } from "../local/services/storage/objects";
import { convertFile } from "../local/services/texts/conversion/convert";

test("a Word file becomes a PDF, and nothing that it links to is asked for", async () => {
  const asked: string[] = [];
  const server = createServer(({ url = "" }, response) => {
    // Each request is noted, whatever its path, so an empty list proves that nobody fetched the
    // picture.
    asked.push(url);
    response.end();
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens. The
  // picture's address is therefore built afterwards.
  await new Promise<void>((done) => server.listen(0, "localhost", done));
  const picture = `http://localhost:${(server.address() as AddressInfo).port}/track.png`;
  const folder = mkdtempSync(join(tmpdir(), "tolvo-convert-"));
  // The library can only embed a picture, so the finished file is rewritten part by part:
  // `r:embed` becomes `r:link`, and the relationship that led to `media/image1.png` leads to the
  // server instead, marked as external. Opening the result would normally fetch the picture.
  const make = `
import io, zipfile, docx
from PIL import Image
image = io.BytesIO(); Image.new("RGB", (200, 100)).save(image, "PNG")
paper = docx.Document(); paper.add_paragraph("Terms of the lease"); paper.add_picture(image)
plain = io.BytesIO(); paper.save(plain)
with zipfile.ZipFile(plain) as source, zipfile.ZipFile("${folder}/linked.docx", "w") as target:
    for name in source.namelist():
        part = source.read(name).replace(b"r:embed=", b"r:link=")
        target.writestr(name, part.replace(b'Target="media/image1.png"', b'Target="${picture}" TargetMode="External"'))`;
  execFileSync("/usr/bin/python3", ["-c", make]);

  const objects = openObjects(join(folder, "objects"));
  await objects.put("a/linked.docx", [readFileSync(join(folder, "linked.docx"))], "");
  expect(await convertFile(objects, "a/linked.docx", "a/copy.pdf")).toEqual({ status: "ready" });
  const copy = await buffer(objects.read("a/copy.pdf"));
  // Reading the text back shows that the copy has the document's content. Without this, an empty
  // PDF would also pass as a conversion that asked for nothing.
  expect(execFileSync("pdftotext", ["-", "-"], { input: copy, encoding: "utf8" })).toContain("Terms of the lease");
  expect(asked).toEqual([]);

  // Making the old file already fetches the picture from the server, so the list is emptied
  // afterwards and before the conversion. Otherwise the check below would count those requests
  // too.
  const old = await makeOldWordFile(picture, folder);
  asked.length = 0;
  await objects.put("a/old.doc", [old], "");
  expect(await convertFile(objects, "a/old.doc", "a/old.pdf")).toEqual({ status: "ready" });
  expect(asked).toEqual([]);
  // Rich text would bring along what lies on this disk.
  const rich = `{\\rtf1 \u0001{\\field{\\*\\fldinst { INCLUDEPICTURE "file://${folder}/private.png" }}{\\fldrslt }}}`;
  // The name says Word, but the content begins as rich text. The expected outcome is a refusal,
  // not a copy that lacks the picture.
  await objects.put("a/rich.doc", [Buffer.from(rich)], "");
  expect(await convertFile(objects, "a/rich.doc", "a/rich.pdf")).toEqual({ status: "failed" });
  server.close();
});

test("slides of the office program's own form, which would show pictures of this disk, aren't opened", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-convert-"));
  // Builds an OpenDocument presentation by hand, with a picture that points to a file on this
  // disk, and gives it the name of a PowerPoint file. Its `mimetype` entry comes first in the
  // archive, where programs look to recognise the format whatever the file is called.
  const make = `
import zipfile
from PIL import Image
Image.new("RGB", (200, 200), "red").save("private.png")
part, kind = "urn:oasis:names:tc:opendocument:xmlns", "application/vnd.oasis.opendocument.presentation"
names = {"office": "office", "draw": "drawing", "svg": "svg-compatible"}
spaces = " ".join(f'xmlns:{name}="{part}:{of}:1.0"' for name, of in names.items())
picture = '<draw:image xmlns:xlink="http://www.w3.org/1999/xlink" xlink:href="file://${folder}/private.png"/>'
slides = f'<office:body><office:presentation><draw:page><draw:frame svg:width="5cm" svg:height="5cm">{picture}</draw:frame></draw:page></office:presentation></office:body>'
entries = "".join(f'<m:file-entry m:full-path="{path}" m:media-type="{type}"/>' for path, type in (("/", kind), ("content.xml", "text/xml")))
with zipfile.ZipFile("curious.pptx", "w") as file:
    file.writestr("mimetype", kind)
    file.writestr("META-INF/manifest.xml", f'<m:manifest xmlns:m="{part}:manifest:1.0">{entries}</m:manifest>')
    file.writestr("content.xml", f'<office:document-content {spaces} office:version="1.3">{slides}</office:document-content>')`;
  execFileSync("/usr/bin/python3", ["-c", make], { cwd: folder });
  const objects = openObjects(join(folder, "objects"));
  // The same bytes are tried under three endings, because an office program may go by the content
  // and not by the name. Each of them has to be refused.
  for (const name of ["curious.pptx", "curious.docx", "curious.doc"]) {
    await objects.put(`a/${name}`, [readFileSync(join(folder, "curious.pptx"))], "");
    expect(await convertFile(objects, `a/${name}`, "a/copy.pdf")).toEqual({ status: "failed" });
  }
});

test("a picture in a Word file reads and deletes nothing, also on a machine without walls", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-convert-"));
  const opened = join(folder, "Settlement.txt");
  writeFileSync(opened, "We accept 4,200,000 dollars at most.");
  // An EPS picture is a PostScript program. This one names the settlement file and calls
  // `deletefile` on it, so an interpreter that ran it without limits would remove the file.
  const program = `%!PS-Adobe-3.0 EPSF-3.0
%%BoundingBox: 0 0 600 200
%%EndComments
(${opened}) deletefile showpage`;
  writeFileSync(join(folder, "picture.eps"), program);
  // The document is first made with a real PNG, whose bytes are then replaced by the PostScript
  // program. The part keeps its `.png` name, so only its content tells what it is.
  const make = `
import io, zipfile, docx
from PIL import Image
image = io.BytesIO(); Image.new("RGB", (600, 200)).save(image, "PNG")
paper = docx.Document(); paper.add_picture(image); paper.save("plain.docx")
with zipfile.ZipFile("plain.docx") as source, zipfile.ZipFile("drawn.docx", "w") as target:
    for name in source.namelist():
        target.writestr(name, open("picture.eps", "rb").read() if name.endswith(".png") else source.read(name))`;
  execFileSync("/usr/bin/python3", ["-c", make], { cwd: folder });
  mkdirSync(join(folder, "bin"));
  // This `bwrap` does nothing but fail, and it stands first on the PATH. A conversion that looks
  // the sandbox program up there finds it unusable, as on a machine that does not permit
  // sandboxes.
  writeFileSync(join(folder, "bin/bwrap"), "#!/bin/sh\nexit 1\n", { mode: 0o755 });
  vi.stubEnv("PATH", `${folder}/bin:${process.env.PATH}`);
  vi.stubEnv("TMPDIR", folder);
  const objects = openObjects(join(folder, "objects"));
  await objects.put("a/drawn.docx", [readFileSync(join(folder, "drawn.docx"))], "");
  // The environment is restored even when the conversion rejects, so later tests do not inherit
  // the failing `bwrap`.
  const copied = await convertFile(objects, "a/drawn.docx", "a/copy.pdf").finally(vi.unstubAllEnvs);
  // Both halves matter: the document is still converted, and the file named in the picture is
  // still there.
  expect([copied, existsSync(opened)]).toEqual([{ status: "ready" }, true]);
});

/** One of the form before 2007, whose picture lies on the web. */
async function makeOldWordFile(picture: string, folder: string): Promise<Buffer> {
  const part = "urn:oasis:names:tc:opendocument:xmlns";
  // Maps each prefix to the name within its namespace, which is not always the same: `svg` stands
  // for `urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0`.
  const names = { office: "office", text: "text", draw: "drawing", svg: "svg-compatible" };
  const spaces = Object.entries(names).map(([name, of]) => `xmlns:${name}="${part}:${of}:1.0"`);
  const frame = `<draw:frame svg:width="5cm" svg:height="2cm" text:anchor-type="as-char"><draw:image xlink:href="${picture}" xlink:type="simple" xlink:show="embed" xlink:actuate="onLoad"/></draw:frame>`;
  const paper = `<?xml version="1.0"?><office:document ${spaces.join(" ")} xmlns:xlink="http://www.w3.org/1999/xlink" office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text"><office:body><office:text><text:p>Terms</text:p><text:p>${frame}</text:p></office:text></office:body></office:document>`;
  writeFileSync(join(folder, "old.fodt"), paper);
  // A profile of its own keeps this run apart from an office program that is already open, which
  // would otherwise take over the job or hold the lock.
  const options = [`-env:UserInstallation=file://${folder}/profile`, "--headless", "--convert-to", "doc"];
  // The office program asks for the picture already here, and this process has to answer.
  await promisify(execFile)("soffice", [...options, "--outdir", folder, join(folder, "old.fodt")]);
  return readFileSync(join(folder, "old.doc"));
}

test("a copy's tables of contents and authorities have their page numbers", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-tables-"));
  const cite = "*Lujan v. Defenders of Wildlife*, 504 U.S. 555 (1992)";
  const noted = "*O'Neil v. Vermont*, 144 U.S. 323 (1892)";
  // The tables fill page 1, and the two breaks put "Standing" on page 2 and "Relief" on page 3.
  // Lujan is cited in full on page 2 and by its short form on page 3, hence "2, 3". O'Neil stands
  // only in the footnote of page 3, hence "3".
  const blocks = [
    { type: "table_of_contents" },
    {
      type: "table_of_authorities",
      groups: [{ heading: "Cases", items: [{ cite, short: "Lujan" }, { cite: noted }, { cite: "Never v. Cited" }] }],
    },
    { type: "page_break" },
    { type: "heading", text: "Standing" },
    { type: "paragraph", text: `${cite}, says so.` },
    { type: "page_break" },
    { type: "heading", text: "Relief" },
    { type: "paragraph", text: "See Lujan, 504 U.S. at 560.[^1]" },
  ];
  writeFileSync(join(folder, "brief.json"), JSON.stringify({ blocks, footnotes: { 1: `See ${noted}.` } }));
  const builder = join(import.meta.dirname, "../resources/skills/docx/make_docx.py");
  const built = spawnSync("/usr/bin/python3", [builder, "brief.json", "brief.docx"], { cwd: folder, encoding: "utf8" });
  // The comparison is exact, so the uncited case must be reported and no other warning may appear.
  expect(built.stderr).toBe("The table of authorities names Never v. Cited, which is cited nowhere in the text.\n");
  const objects = openObjects(join(folder, "objects"));
  await objects.put("a/brief.docx", [readFileSync(join(folder, "brief.docx"))], "");
  expect(await convertFile(objects, "a/brief.docx", "a/copy.pdf")).toEqual({ status: "ready" });
  const input = await buffer(objects.read("a/copy.pdf"));
  const text = execFileSync("pdftotext", ["-", "-"], { input, encoding: "utf8" });
  // Runs of three or more dots, the leaders between an entry and its page number, shrink to one
  // sign, so the expected lines do not depend on how wide the page is set.
  expect(text.replace(/\.{3,}/g, " … ").split("\n")).toEqual(
    expect.arrayContaining([
      "Standing … 2",
      "Relief … 3",
      "Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992) … 2, 3",
      "O’Neil v. Vermont, 144 U.S. 323 (1892) … 3",
    ]),
  );
});

test("a letter in Word's usual faces is shown in faces of their widths, and breaks its pages where Word does", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-faces-"));
  const make = `
import docx
paper = docx.Document()
for face in ("Calibri", "Cambria"): paper.add_paragraph().add_run("The roof leaks. " * 20).font.name = face
paper.save("letter.docx")`;
  execFileSync("/usr/bin/python3", ["-c", make], { cwd: folder });
  const objects = openObjects(join(folder, "objects"));
  await objects.put("a/letter.docx", [readFileSync(join(folder, "letter.docx"))], "");
  expect(await convertFile(objects, "a/letter.docx", "a/letter.pdf")).toEqual({ status: "ready" });
  writeFileSync(join(folder, "letter.pdf"), await buffer(objects.read("a/letter.pdf")));
  const faces = execFileSync("pdffonts", [join(folder, "letter.pdf")], { encoding: "utf8" });
  // An embedded part of a font is listed with a tag and a plus sign before its name, and the
  // pattern takes the word after the plus. Sorting makes the order in the list irrelevant.
  expect([...faces.matchAll(/\+(\w+)/g)].map(([, face]) => face).sort()).toEqual(["Calibri", "Cambria"]);
});

test("a workbook's rows stay whole, and one that is too wide repeats what it is about", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-sheets-"));
  // Three workbooks come from one. `quoted.xlsx` has the same XML with single quotes around
  // attributes, except where a value contains an apostrophe. `odd.xlsx` writes the 1 of `min="1"`
  // as the character reference `&#49;`, which means the same to an XML parser. The sheet title
  // carries an ampersand and an apostrophe, both of which need care in XML and in formulas.
  const make = `
import datetime, openpyxl, re, zipfile
book = openpyxl.Workbook(); ledger = book.active; ledger.title = "Smith & Son's"; ledger.column_dimensions["A"].width = 12
for row in range(70): ledger.append([f"Payee {row}", "What it is for", *["Cost"] * 12, f"{row} dollars"])
months = book.create_sheet("Months")
for row in range(3): months.append([f"Unit {row}", *range(60)])
lost = book.create_sheet("Lost"); lost.append(["Lost profit", datetime.date(2024, 11, 30), 1234567.5, 98765432101234])
lost["C1"].number_format = '"$"#,##0.00'; lost["C1"].alignment = openpyxl.styles.Alignment(wrap_text=True)
book.create_sheet("Empty"); hidden = book.create_sheet("Hidden"); hidden["A1"] = "Secret"; hidden.sheet_state = "hidden"
book.save("ledger.xlsx"); plain = zipfile.ZipFile("ledger.xlsx")
with zipfile.ZipFile("quoted.xlsx", "w") as quoted, zipfile.ZipFile("odd.xlsx", "w") as odd:
    for name in plain.namelist():
        quoted.writestr(name, re.sub(rb'="([^"\\x27]*)"', rb"='\\1'", plain.read(name)))
        odd.writestr(name, plain.read(name).replace(b'min="1"', b'min="&#49;"'))`;
  execFileSync("/usr/bin/python3", ["-c", make], { cwd: folder });
  const objects = openObjects(join(folder, "objects"));
  const print = async (name: string) => {
    await objects.put(`a/${name}.xlsx`, [readFileSync(join(folder, `${name}.xlsx`))], "");
    expect(await convertFile(objects, `a/${name}.xlsx`, `a/${name}.pdf`)).toEqual({ status: "ready" });
    const input = await buffer(objects.read(`a/${name}.pdf`));
    // `-layout` keeps the cells of a row on one line, which the patterns below rely on. pdftotext
    // ends each page with a form feed, so the split gives one entry per page and an empty one at
    // the end.
    return execFileSync("pdftotext", ["-layout", "-", "-"], { input, encoding: "utf8" }).split("\f");
  };
  const pages = await print("ledger");
  expect(await print("quoted")).toEqual(pages);
  // The dot does not cross a line end, and `\1` demands the same number again, so a match is a row
  // whose first and last cells stand on one line. "Payee 7" has to end with "7 dollars", and all
  // 70 rows must do so.
  expect(pages.join("\n").match(/Payee (\d+) .* \1 dollars/g)).toHaveLength(70);
  const months = pages.filter((page) => page.includes("Unit"));
  // Each row has 61 cells, too many for one page. On every page the sheet takes, the first column
  // must come again, so that the numbers can still be told to belong to a unit. The expected list
  // grows with the pages found, which is why their count is checked separately.
  expect(months.map((page) => page.match(/Unit \d/g))).toEqual(months.map(() => ["Unit 0", "Unit 1", "Unit 2"]));
  expect(months).toHaveLength(3);
  // The values must appear as a reader expects them: the date without a time, the amount in its
  // own format, and the long number in full instead of in exponent form.
  expect(pages.join()).toMatch(/Lost profit +2024-11-30 +\$1,234,567\.50 +98765432101234/);
  expect(pages.join()).not.toContain("Secret");
  // `print` still demands that the file is converted, so this spelling may change the layout of
  // the copy but not prevent it.
  expect(await print("odd")).not.toEqual(pages);
});

test("a file is to blame only when the office program is whole", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-half-"));
  const objects = openObjects(join(folder, "objects"));
  const kinds = ["docx", "xlsx", "pptx"];
  // Cut off in the middle, which no office program repairs unasked.
  for (const kind of kinds) await objects.put(`a/damaged.${kind}`, [Buffer.from("PK\x03\x04damaged")], "");
  const convertAll = async () => {
    const outcomes = [];
    for (const kind of kinds) outcomes.push(await convertFile(objects, `a/damaged.${kind}`, "a/copy.pdf"));
    // An outcome without a status becomes `false`, which fails the comparison instead of passing
    // unnoticed.
    return outcomes.map((outcome) => "status" in outcome && outcome.status);
  };
  expect(await convertAll()).toEqual(["failed", "failed", "failed"]);
  // As while it is being installed: it starts, and prints nothing.
  mkdirSync(join(folder, "bin"));
  // This `soffice` exits with success and writes no file, so the exit code alone cannot show that
  // it is broken. The same damaged files must now give "unavailable" where they gave "failed"
  // before.
  writeFileSync(join(folder, "bin/soffice"), "#!/bin/sh\n", { mode: 0o755 });
  const path = process.env.PATH;
  process.env.PATH = `${folder}/bin:${path}`;
  try {
    expect(await convertAll()).toEqual(["unavailable", "unavailable", "unavailable"]);
  } finally {
    // The tests of this file share one process, so the PATH is put back even when the check fails.
    process.env.PATH = path;
  }
});

test("copies are the PDF/A that courts ask for", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-archival-"));
  const make = `
import docx, openpyxl
paper = docx.Document(); paper.add_paragraph("Answer"); paper.save("paper.docx")
book = openpyxl.Workbook(); book.active["A1"] = "Damages"; book.save("sheet.xlsx")`;
  execFileSync("/usr/bin/python3", ["-c", make], { cwd: folder });
  writeFileSync(join(folder, "mail.eml"), "From: otto@example.com\nSubject: Late again\n\nWe ship on Friday.\n");
  const objects = openObjects(join(folder, "objects"));
  for (const name of ["paper.docx", "sheet.xlsx", "mail.eml"]) {
    await objects.put(`a/${name}`, [readFileSync(join(folder, name))], "");
    expect(await convertFile(objects, `a/${name}`, "a/copy.pdf")).toEqual({ status: "ready" });
    const input = await buffer(objects.read("a/copy.pdf"));
    // The metadata names the part of the standard that the file claims to follow, here PDF/A-2.
    expect(execFileSync("pdfinfo", ["-meta", "-"], { input, encoding: "utf8" })).toContain("<pdfaid:part>2<");
    // Latin-1 maps each byte to one character, so a binary file can be searched as text without
    // loss. The pattern looks for the output intent that PDF/A uses to fix the meaning of colours.
    expect(input.toString("latin1")).toMatch(/\/OutputIntents?\b[\s\S]*GTS_PDFA1/);
    const fonts = execFileSync("pdffonts", ["-"], { input, encoding: "utf8" }).trim().split("\n").slice(2);
    // Fields are counted from the end, because a font type such as "CID TrueType" contains a
    // space. A line ends with embedded, subset, unicode and the two numbers of the object, so in
    // "yes yes no 12 0" the fifth from the end says whether the font is embedded.
    expect(fonts.map((font) => font.trim().split(/\s+/).at(-5))).toEqual(fonts.map(() => "yes"));
  }
});
