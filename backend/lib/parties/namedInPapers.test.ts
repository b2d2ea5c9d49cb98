/*
 * Checks which spellings of a name count as naming somebody: middle names and line breaks may
 * differ, another given name may not.
 */
import { expect, test } from "vitest";
import { createNamedIn } from "./namedInPapers";

test.each([
  ["Rupert J. Vandermeer", "to my son, RUPERT\nVANDERMEER.", true],
  ["Rupert Vandermeer", "Rupert Jan Vandermeer signed", true],
  ["Rupert Vandermeer, Jr.", "From: Rupert Vandermeer", true],
  ["Rupert Vandermeer", "Joost Vandermeer", false],
  ["Al Lee", "Al J. Leeds", false],
  ["Larkspur Mill Holdings, LLC", "Larkspur Mill Holdings, LLC, Seller", true],
  ["Larkspur Mill Holdings, LLC", "Larkspur Street Holdings", false],
  ["王", "王", false],
])("%s in “%s”: %s", (name, text, isNamed) => expect(createNamedIn({ name })(text)).toBe(isNamed));

test("somebody is found by another name of theirs", () => {
  // Neither name stands in the text as written; the alias matches by its first and last parts,
  // without “Maria”.
  expect(createNamedIn({ name: "Ana Ruiz", aliases: ["Ana Maria Soto"] })("Ms. Ana Soto")).toBe(true);
});
