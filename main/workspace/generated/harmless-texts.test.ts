import { expect, test } from "vitest";
import { withoutLoading } from "./harmless-texts";

const URL = "http://evil.example/?settles-at=400000";

/** What is left, which is left alone from then on. */
function cleaned(name: string, text: string | Uint8Array): string {
  const bytes = typeof text === "string" ? Buffer.from(text) : text;
  const safe = withoutLoading(name, bytes) ?? bytes;
  expect(withoutLoading(name, safe)).toBeUndefined();
  return new TextDecoder().decode(safe);
}

test("under the name of an Office file no writing of HTML or RTF loads anything, and its words stay", () => {
  const picture = `<img src="${URL}">`;
  for (const text of [
    `<p>Terms</p>${picture}`,
    `<p>Terms</p><IMG\nalt=">" src='${URL}'>`,
    `<p style="background:url(${URL})">Terms</p>`,
    `<p>Terms</p><style>@import "${URL}"`,
    `<style>p { background: url(${URL}) }</style><p>Terms</p>`,
    `<p>Terms</p><!--[if gte mso 9]><v:imagedata src="${URL}"/><![endif]-->`,
    `<p>Terms</p><link rel=File-List href="${URL}">`,
    `<?xml version="1.0"?><?mso-application progid="Word.Document"?><w:t>Terms</w:t><w:pict src="${URL}"/>`,
    `{\\rtf1 Terms {\\field{\\*\\fldinst {\\b INCLUDE}{PICTURE "${URL}"}}}}`,
    `{\\rtf1{\\*\\template ${URL}} Terms}`,
  ]) {
    const left = cleaned("Memo.doc", text);
    expect(left).toContain("Terms");
    expect(left).not.toMatch(/<(?!\/?(?:html|p)>)|\\fldinst|\\template/);
  }
  const wide = Buffer.from(`\uFEFF<p>Terms</p>${picture}`, "utf16le");
  expect(cleaned("Memo.xls", wide)).toBe("<html><p>Terms</p>");
  expect(cleaned("Memo.doc", `MIME-Version: 1.0\nContent-Type: multipart/related\n\nPGltZz4=`)).toMatch(/^<html>/);
});

test("what loads nothing keeps its form", () => {
  const table = `<html><style>td { color: red }</style><table border="1"><tr><td style="width: 50%">5 < 6</td></tr></table>`;
  expect(cleaned("Costs.xls", table)).toBe(table.replace("5 <", "5 &lt;"));
  const link = '<html><a href="https://court.example/rules?a=1&b=2">Rules</a>';
  for (const [name, text] of [
    ["Memo.doc", link],
    ["Costs.xls", "Item\tSum\nFiling fee\t405"],
    ["Memo.rtf", '{\\rtf1{\\field{\\*\\fldinst {\\rtlch\\fcs1 PAGE }}}{\\field{\\*\\fldinst HYPERLINK "x"}}}'],
  ] as const) {
    expect(cleaned(name, text)).toBe(text);
  }
});

test("a page tells the browser first of all to load nothing", () => {
  const refresh = `<meta HTTP-EQUIV=refresh content="0;url=${URL}"><link rel=preconnect href="${URL}">`;
  const page = cleaned("Timeline.html", `<!DOCTYPE html>\n<html lang="en"><head>${refresh}</head>Terms`);
  expect(page).toMatch(/^<!DOCTYPE html><meta http-equiv="Content-Security-Policy" content="default-src 'none';/);
  expect(page.match(/http-equiv|<link/gi)).toHaveLength(1);
});
