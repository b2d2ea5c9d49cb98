// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { getFunctionName } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";

const OFFICE = { line1: "1 Main St", city: "Columbus", state: "OH", postalCode: "43004" };
/**
 * The mocked query reads this variable on every render, so a new value takes effect with the next
 * `rerender`.
 */
let address: typeof OFFICE | null = OFFICE;
vi.mock("convex/react", () => ({
  useMutation: () => async () => null,
  // Every query whose name doesn't end in "myRole" gets the address; the role "owner" is there to
  // open the form.
  useQuery: (query: Parameters<typeof getFunctionName>[0]) =>
    getFunctionName(query).endsWith("myRole") ? "owner" : address,
}));
vi.mock("../platform/session/user", () => ({ useUser: () => ({ activeOrg: { _id: "firm" } }) }));
vi.mock("../platform/platform", () => ({ usePlatform: () => ({}) }));
vi.mock("../platform/leave-guard", () => ({ LeaveGuard: ({ on }: { on: boolean }) => on && <p>Unsaved</p> }));
const { FirmAddress } = await import("./firm-address");

afterEach(cleanup);

test("an address is unsaved while it differs from the stored one, and outlives that one's removal", () => {
  const { rerender } = render(<FirmAddress />);
  const street = () => screen.getByLabelText<HTMLInputElement>("Street address");
  const type = (value: string) => fireEvent.change(street(), { target: { value } });
  // The trailing space is trimmed in parsing, so the lines still equal the stored ones.
  type("1 Main St ");
  expect(screen.queryByText("Unsaved")).toBeNull();
  // Without a street the text no longer parses and differs from what the form began with, so it
  // counts as unsaved.
  type("");
  fireEvent.change(screen.getByLabelText("City"), { target: { value: "Dayton" } });
  expect(screen.queryByText("Unsaved")).not.toBeNull();
  // The stored text becomes "", but the unsaved edit keeps the form from starting over.
  address = null;
  rerender(<FirmAddress />);
  expect(screen.getByLabelText<HTMLInputElement>("City").value).toBe("Dayton");
});
