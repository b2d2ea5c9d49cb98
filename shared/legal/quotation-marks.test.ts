/*
 * Checks which marks pair up as quotations and how many opening marks are left over.
 */
import { expect, test } from "vitest";
import { scanQuotations } from "./quotation-marks";

// In the last row the second straight mark follows a blank, so it opens anew and leaves the first
// unpaired.
test.each<[name: string, text: string, inner: string[], unpaired: number]>([
  ["straight and curly", 'He said "yes" and “no”.', ["yes", "no"], 0],
  ["a straight mark does not close a curly one", '“one" two” three', ['one" two'], 0],
  ["inches and feet", `It is 5'10" tall and 12" wide.`, [], 0],
  ["after a bracket, before a comma", '("alpha beta," he said)', ["alpha beta,"], 0],
  ["an opening mark that never closes", 'a "first and "second one"', ["second one"], 1],
])("quotations: %s", (_name, text, inner, unpaired) => {
  const scan = scanQuotations(text);
  expect(scan.paired.map((quotation) => quotation.inner)).toEqual(inner);
  expect(scan.unpairedOpens).toHaveLength(unpaired);
});
