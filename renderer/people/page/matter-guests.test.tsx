// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { MatterGuests } from "./matter-guests";

/**
 * `vi.mock` is lifted above the imports, so the mock its factory returns has to be created through
 * `vi.hoisted`.
 */
const create = vi.hoisted(() => vi.fn(async (_invitation: unknown) => null));
// Both lists stay empty and every mutation is the same `create`.
vi.mock("convex/react", () => ({ useQuery: () => [], useMutation: () => create }));
vi.mock("../../platform/firm", () => ({ useSay: () => (text: string) => text }));
afterEach(cleanup);

test("the next guest is invited to what the last one may do", async () => {
  render(<MatterGuests matterId={"matter" as Id<"projects">} readOnly={false} mayInvite />);
  fireEvent.click(screen.getByText("+ Invite"));
  fireEvent.change(screen.getByLabelText("Invite role"), { target: { value: "member" } });
  // The role is picked once, before the loop, so the second call can only carry "member" if it
  // outlived the closed form. The spaces around the address show that it is trimmed.
  for (const email of ["ann@counsel.example", "bo@counsel.example"]) {
    fireEvent.change(screen.getByLabelText("Invite email address"), { target: { value: ` ${email} ` } });
    fireEvent.submit(screen.getByLabelText("Invite email address"));
    await waitFor(() => expect(create).toHaveBeenLastCalledWith({ matterId: "matter", email, role: "member" }));
    // This button is back once the form has closed, so finding it also proves that.
    fireEvent.click(await screen.findByText("+ Invite"));
  }
});
