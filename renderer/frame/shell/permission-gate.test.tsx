// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { PermissionOver, PermissionRequest } from "../../../bridge/records";
import { SAY } from "../../../shared/edition-words";
import { AgentPermissionGate } from "./permission-gate";

// The modal gets its wording from useSay, so the gate can be rendered here without a firm around
// it.
vi.mock("../../platform/firm", () => ({ useSay: () => SAY.in_house }));
afterEach(cleanup);

const write = (path: string): PermissionRequest => ({
  requestId: path,
  matterId: "m1",
  tool: "writeFile",
  site: null,
  reason: `writes ${path} — outside Generated Documents/`,
  input: { path },
});

test("questions come one by one, once each, and a double click allows only the one that was read", async () => {
  const respondPermission = vi.fn(async (..._answer: unknown[]) => {});
  // A placeholder until the gate subscribes in its effect; from then on the test plays the
  // assistant by calling ask, and end further down.
  let ask = (_request: PermissionRequest) => {};
  const onPermissionRequest = (listener: typeof ask) => {
    ask = listener;
    return () => {};
  };
  const pendingPermissions = async () => [write("Asked while loading.md")];
  let end = (_over: PermissionOver) => {};
  const onPermissionOver = (listener: typeof end) => {
    end = listener;
    return () => {};
  };
  vi.stubGlobal("api", { agent: { onPermissionRequest, onPermissionOver, pendingPermissions, respondPermission } });

  render(<AgentPermissionGate />);
  await screen.findByText("Asked while loading.md");
  // The same requestId as the one from pendingPermissions, so the queue must stay at one entry.
  act(() => ask(write("Asked while loading.md")));
  act(() => ask(write("The client's firm.md")));
  fireEvent.click(screen.getByText("Allow once"), { detail: 1 });
  // The first click has already brought up the second question, and its button gets this press.
  // With detail 2 it must count as the rest of a double click and answer nothing.
  fireEvent.click(screen.getByText("Allow once"), { detail: 2 });
  screen.getByText("The client's firm.md");
  screen.getByText("writes The client's firm.md — outside Generated Documents/");
  // Ending the last waiting question takes the dialog away and leaves the note in its place.
  act(() => end({ requestId: "The client's firm.md", why: "unanswered" }));
  expect([screen.queryByRole("dialog"), screen.getByRole("status").textContent]).toEqual([
    null,
    expect.stringContaining("nobody answered"),
  ]);
  // One answer in all: approved, and not for always.
  expect(respondPermission.mock.calls).toEqual([["Asked while loading.md", true, false]]);
});
