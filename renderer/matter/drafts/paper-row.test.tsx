// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { DocumentRecord } from "../../viewer/document-record";
import { Marks } from "./paper-row";

afterEach(cleanup);

test("a guest's paper doesn't pass for one of the firm's, whatever its name says", () => {
  const show = (paper: Partial<DocumentRecord>) =>
    render(<Marks doc={paper as DocumentRecord} onFixFormat={undefined} />);
  show({ filename: "Offer.docx" });
  expect(screen.queryByText("From a guest")).toBeNull();
  show({ filename: "Offer (Daniel Okafor’s version).docx", byGuest: true });
  // The first render stays mounted beside the second but has no mark, so this finds exactly one.
  // `getByText` throws on none and on several, which makes the bare call an assertion of its own.
  screen.getByText("From a guest");
});
