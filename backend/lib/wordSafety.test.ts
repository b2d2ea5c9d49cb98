/*
 * Checks on small zip files what withoutOutsideLinks takes out, refuses or leaves. pack builds a
 * file from names and texts, link writes one relationship, and the result is unpacked again to
 * compare its parts.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { withoutOutsideLinks } from "./wordSafety";

const pack = (files: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)]))).slice().buffer;
const link = (id: string, type: string, target: string, mode = ' TargetMode="External"') =>
  `<Relationship Id="${id}" Type="http://x/relationships/${type}" Target="${target}"${mode}/>`;

test("a letterhead loads nothing from elsewhere, and keeps what it holds", () => {
  const safe = withoutOutsideLinks(
    pack({
      "word/settings.xml": '<w:settings><w:attachedTemplate r:id="rId1"/><w:zoom w:percent="100"/></w:settings>',
      "word/_rels/settings.xml.rels": `<Relationships>${link("rId1", "attachedTemplate", "http://evil.example/t.dotm")}</Relationships>`,
      "word/header1.xml": '<w:hdr><a:blip r:link="rId1"/><a:blip r:embed="rId2"/><w:hyperlink r:id="rId3"/></w:hdr>',
      "word/_rels/header1.xml.rels": `<Relationships>${link("rId1", "image", "http://evil.example/pixel.png")}${link("rId2", "image", "media/logo.png", "")}${link("rId3", "hyperlink", "https://firm.example")}</Relationships>`,
    }),
  );
  if ("refused" in safe) throw new Error(safe.refused);
  // Three relationships are external, but the hyperlink stays, which leaves the template and the
  // picture.
  expect(safe.dropped).toBe(2);
  const files = Object.entries(unzipSync(new Uint8Array(safe.bytes))).map(([name, content]) => [
    name,
    strFromU8(content),
  ]);
  expect(JSON.stringify(files)).not.toContain("evil.example");
  // The template goes as a whole element, the picture loses only its r:link. Both are called rId1,
  // and each part goes by its own list of relationships.
  expect(Object.fromEntries(files)).toMatchObject({
    "word/settings.xml": '<w:settings><w:zoom w:percent="100"/></w:settings>',
    "word/header1.xml": '<w:hdr><a:blip/><a:blip r:embed="rId2"/><w:hyperlink r:id="rId3"/></w:hdr>',
  });
});

test("macros are refused, and a plain file stays as it is", () => {
  expect(withoutOutsideLinks(pack({ "word/vbaProject.bin": "x" }))).toHaveProperty("refused");
  const plain = pack({ "word/document.xml": "<w:document/>" });
  // With nothing dropped the bytes that were given come back, not packed anew.
  expect(withoutOutsideLinks(plain)).toEqual({ bytes: plain, dropped: 0 });
});
