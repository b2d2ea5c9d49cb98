// @vitest-environment happy-dom
import { fireEvent, render, screen, waitFor } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { UserOrganization } from "./session/user";

/**
 * Both mocks push into this one list, so the test also proves the order: the firm is entered
 * before the page changes.
 */
const steps: unknown[] = [];
vi.mock("convex/react", () => ({ useMutation: () => async (to: unknown) => steps.push(to) }));
vi.mock("./platform", () => ({ usePlatform: () => ({ navigate: (to: string) => steps.push(to) }) }));
const { OnlySomeMatters } = await import("./whole-firm");

test("support staff who work in their own place are led to the matters of the firm that let them in", async () => {
  render(<OnlySomeMatters firm={{ _id: "firm", name: "Whitcombe Hale LLP" } as unknown as UserOrganization} />);
  fireEvent.click(screen.getByText("Open Matters"));
  // Navigation follows in the mutation's `then`, after the click has returned, hence the wait.
  await waitFor(() => expect(steps).toEqual([{ organizationId: "firm" }, "/matters"]));
});
