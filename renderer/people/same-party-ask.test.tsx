// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import type { Id } from "../../backend/_generated/dataModel";
import { SamePartyAsk } from "./same-party-ask";

// Unmounts what a test has rendered, so that a later one doesn't find its buttons on the screen.
afterEach(cleanup);

// The first two share the name "Ann Lee", so each button adds a way to reach them, or says that
// there is none. "Anne Lee" differs by a letter and stands alone.
test("people of one name are told apart by how to reach them", () => {
  const party = (id: string, name: string, email?: string) => ({ _id: id as Id<"parties">, name, email, phones: [] });
  const candidates = [party("1", "Ann Lee", "ann@mail.example"), party("2", "Ann Lee"), party("3", "Anne Lee")];
  const nothing = () => {};
  render(
    <SamePartyAsk
      noun="party"
      candidates={candidates}
      onUseExisting={nothing}
      onCreateNew={nothing}
      createNewLabel="new"
      creating={false}
    />,
  );
  // The pattern leaves out the button that answers no.
  expect(screen.getAllByRole("button", { name: /^Yes/ }).map(({ textContent }) => textContent)).toEqual([
    "Yes — use Ann Lee · ann@mail.example",
    "Yes — use Ann Lee · No contact on file",
    "Yes — use Anne Lee",
  ]);
});
