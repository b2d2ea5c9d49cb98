/*
 * Checks how the findings about a delivered document are worded and linked, and how a cited path
 * under the related matters is matched to a document. The first test sends a whole note through
 * linkReviewNotePlaces and reads one of its links back with parseCiteHref, so that both sides must
 * agree on the form of the link. The others give small inputs to the wording of items and places,
 * and to pickCitedDocument.
 */
import { expect, test } from "vitest";
import { parseCiteHref } from "../../../shared/chats/cite-link";
import { reviewItemText, reviewPlaceLabel } from "../../../shared/documents/review-items";
import { pickCitedDocument, relatedCitePaths } from "./related-cites";
import { linkReviewNotePlaces } from "./review-notes";

const documentOf = (name: string) => ({ "Brief (v2).docx": "brief1" })[name];

test("the places of a note open the document at the words found there", () => {
  // Stands three times in the note below. The repeats follow one another directly, so they fold
  // into one line whose count grows from (×2) to (×3).
  const item = "- paragraph 4 · quoted words not found in the file: the (late) notice …";
  const note = [
    "⚠️ **Brief (v2).docx** was delivered with 5 items needing attorney review",
    item,
    item,
    item,
    "- line 12: [DATE]",
    "- line 13 · requirement for this kind of document",
    "",
    "- line 14: after the note",
  ].join("\n");
  const lines = linkReviewNotePlaces(note, documentOf).split("\n");
  // The header is dropped and link targets are shortened to "(…)". The pattern may stop at the
  // first ")" because hrefPart encodes parentheses: "(late)" stands in the target as "%28late%29".
  // The blank line ends the note, so the item after it gets no link.
  expect(lines.map((line) => line.replace(/\(tolvo-cite[^)]*\)/, "(…)")).slice(1)).toEqual([
    "- quoted words not found in the file: [the (late) notice …](…) (×3)",
    "- [line 12](…): [DATE]",
    "- line 13 · requirement for this kind of document",
    "",
    "- line 14: after the note",
  ]);
  const href = /\((tolvo-cite[^)]*)\)/.exec(lines[1] ?? "")?.[1] ?? "";
  expect(parseCiteHref(href)).toMatchObject({ documentId: "brief1", quote: "the (late) notice", isPlace: true });
  // Without this phrase the text is returned at once, even though its header and items would still
  // match.
  const ordinary = note.replace("needing attorney review", "");
  expect(linkReviewNotePlaces(ordinary, documentOf)).toBe(ordinary);
});

test.each([
  ["citation_unverified", "1 F.3d 2", "citation to check: 1 F.3d 2"],
  ["court_format_margin", "1 in", "court formatting to confirm: 1 in"],
  ["requirement_x", "sig.block-1", "requirement for this kind of document"],
  ["requirement_x", "Sign it.", "Sign it."],
  ["todo", "[NAME]", "drafting placeholder: [NAME]"],
])("an item %s of %j reads %j", (pattern, match, text) => expect(reviewItemText(pattern, match)).toBe(text));

test("only lines are named in a list", () => {
  expect([
    reviewPlaceLabel({ unit: 3, unitKind: "line" }),
    reviewPlaceLabel({ unit: 3, unitKind: "paragraph" }),
  ]).toEqual(["line 3", ""]);
});

test("a cited path under the related matters finds its matter by folder, then its place", () => {
  const [path = ""] = relatedCitePaths("as [Related Matters/Acme: Lease (2)/Pleadings/Complaint.pdf p. 3] says");
  expect(path).toBe("Related Matters/Acme: Lease (2)/Pleadings/Complaint.pdf");
  const of = (documentId: string, relatedMatterName: string, relativePath?: string) => {
    return { documentId, relatedMatterName, relativePath, filename: "Complaint.pdf" };
  };
  const candidates = [
    of("other", "Beta"),
    of("first", "ACME lease"),
    of("placed", "Acme Lease", "Pleadings/Complaint.pdf"),
  ];
  // Differs from the candidates in case and by the "(2)" after the matter's name. The candidate
  // with the same relative path wins; when the list is cut to two, the name of the matter alone
  // decides for "first".
  const cited = "Related Matters/Acme Lease (2)/pleadings/complaint.PDF";
  expect(pickCitedDocument(cited, candidates)).toBe("placed");
  expect(pickCitedDocument(cited, candidates.slice(0, 2))).toBe("first");
  expect(pickCitedDocument("Related Matters/Complaint.pdf", candidates)).toBeUndefined();

  const draft = { ...of("draft", "Acme Lease"), isDraft: true };
  const [filed, drafted] = ["", "Work Product/"].map((folder) => `Related Matters/Acme Lease/${folder}Complaint.pdf`);
  for (const both of [
    [...candidates, draft],
    [draft, ...candidates],
  ]) {
    // Both orders of the list must give the same answer, so the folder "Work Product" has to
    // decide for the draft, not its position.
    expect([pickCitedDocument(`${drafted}`, both), pickCitedDocument(`${filed}`, both)]).toEqual(["draft", "first"]);
  }
});
