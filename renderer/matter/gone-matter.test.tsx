// @vitest-environment happy-dom
import { cleanup, render, renderHook, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { PassingNotices } from "../kit/layers/passing-notices";
import { deletedHere, useLeaveGoneMatter } from "./gone-matter";

/**
 * Vitest lifts vi.mock above the imports, so what the factories use has to be hoisted too.
 * endedSeat is read at each call, which lets the test change it between renders.
 */
const server = vi.hoisted(() => ({ endedSeat: null as object | null, navigate: vi.fn() }));
vi.mock("../platform/session/user", () => ({ useEndedSeat: () => server.endedSeat }));
vi.mock("../platform/platform", () => ({ usePlatform: () => ({ navigate: server.navigate }) }));
afterEach(cleanup);

test("whoever loses a matter reads why, unless they deleted it or read already that they lost the firm", () => {
  render(<PassingNotices />);
  const notices = () => screen.queryAllByText(/isn’t open to you/).length;
  const lose = () => renderHook(() => useLeaveGoneMatter("m", true, true));
  // The first loss uses this mark up, so the second one is silent only because of the ended seat.
  deletedHere.add("m");
  lose();
  server.endedSeat = { firmName: "Hale LLP" };
  lose();
  // Both losses led away from the matter, though neither gave a notice.
  expect([server.navigate.mock.calls.length, notices()]).toEqual([2, 0]);
  server.endedSeat = null;
  lose();
  expect(notices()).toBe(1);
});
