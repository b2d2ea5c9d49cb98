// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PassingNotices } from "../../kit";
import { FeedbackModal } from "./feedback-modal";

type Sending = { arrive: () => void; fail: (reason: Error) => void };
const sendings: Sending[] = [];
const submit = () => new Promise<void>((arrive, fail) => void sendings.push({ arrive, fail }));
vi.mock("convex/react", async (original) => ({
  ...(await original<typeof import("convex/react")>()),
  useMutation: () => submit,
  useAction: () => submit,
}));
vi.mock("../../platform/session/connection-health", () => ({ useConnectionHealth: () => ({ online: false }) }));

beforeEach(() => {
  sendings.length = 0;
  vi.useFakeTimers();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

function Screen() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        Report
      </button>
      {isOpen && <FeedbackModal variant="bug" host={{ platform: "web" }} onClose={() => setIsOpen(false)} />}
      <PassingNotices />
    </>
  );
}

const pass = () => act(() => vi.advanceTimersByTimeAsync(1000));
const press = async (name: string) => {
  fireEvent.click(screen.getByRole("button", { name, hidden: true }));
  await pass();
};

test("a report that is sent after its form was closed leaves the next form open, and says when it fails", async () => {
  render(<Screen />);
  for (let report = 0; report < 2; report++) {
    await press("Report");
    fireEvent.submit(screen.getByRole("dialog").querySelector("form") as HTMLFormElement);
    await press("Close, and send later");
    expect(screen.queryByRole("dialog")).toBeNull();
  }
  await press("Report");
  sendings[0]?.arrive();
  await pass();
  expect(screen.getByRole("dialog")).toBeTruthy();
  sendings[1]?.fail(new Error("Connection lost"));
  await pass();
  expect(screen.getByText(/Couldn't send your feedback/).closest("[role=dialog]")).toBeNull();
});
