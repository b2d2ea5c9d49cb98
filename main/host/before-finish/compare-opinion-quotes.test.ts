/*
 * Runs compareOpinionQuotes on short papers with ready-made verdicts and a reader that has one
 * opinion to give. The expectations separate words that a readable opinion lacks from words that
 * could not be compared.
 */
import { expect, test } from "vitest";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { compareOpinionQuotes } from "./compare-opinion-quotes";

/**
 * The position in this object becomes the cluster id: Goodyear is 0, Hickman 1.
 */
const CASES = { "581 U.S. 101": "Goodyear v. Haeger", "329 U.S. 495": "Hickman v. Taylor" };
const verdicts = Object.entries(CASES).map(([raw, caseName], clusterId) => ({
  raw,
  caseName,
  clusterId,
  kind: "case",
  verdict: "verified",
})) as CitationVerdict[];

test("words that a paper puts into a court's mouth are held against its opinion", async () => {
  const paper = [
    'Goodyear v. Haeger, 581 U.S. 101 (2017) ("limited to the fees the innocent party incurred").',
    'An award is no punishment. Goodyear v. Haeger, 581 U.S. 101 (2017) ("Discovery is the lifeblood of justice.").',
    'Hickman v. Taylor, 329 U.S. 495 (1947) ("Mutual knowledge of all the relevant facts is essential.").',
  ].join("\n");
  // The page mark *108 stands inside the quoted words and must not make them count as invented.
  const opinion = "We hold that such an order is limited to the fees the *108 innocent party incurred.";
  const readOpinion = async ({ clusterId }: { clusterId?: number }) => ({
    caseName: null,
    url: null,
    clusterId: null,
    text: clusterId === 0 ? opinion : null,
  });
  expect(await compareOpinionQuotes(paper, verdicts, readOpinion)).toEqual({
    invented: [{ caseName: "Goodyear v. Haeger", quote: "Discovery is the lifeblood of justice." }],
    unread: ["Hickman v. Taylor"],
  });
  // The second quotation has 700 characters, too many to be compared, so its case is unread and
  // nothing is called invented.
  const long = `${paper.split("\n")[0]} Goodyear v. Haeger, 581 U.S. 101 (2017) ("${"It is so. ".repeat(70)}").`;
  expect(await compareOpinionQuotes(long, verdicts, readOpinion)).toEqual({
    invented: [],
    unread: ["Goodyear v. Haeger"],
  });

  // Either case may be the source. Words found in one clear both; words found in neither accuse no
  // one.
  const both = "In Goodyear v. Haeger, 581 U.S. 101 (2017), and Hickman v. Taylor, 329 U.S. 495 (1947), the Court said";
  const compare = (quote: string) => compareOpinionQuotes(`${both} “${quote}.”`, verdicts, readOpinion);
  expect(await compare("limited to the fees the innocent party incurred")).toEqual({ invented: [], unread: [] });
  expect(await compare("Discovery is the lifeblood of all justice")).toEqual({
    invented: [],
    unread: ["Goodyear v. Haeger", "Hickman v. Taylor"],
  });
});
