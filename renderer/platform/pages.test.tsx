// @vitest-environment happy-dom
import { act, cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { SectionErrorBoundary } from "../kit";
import { lazyPart } from "./pages";

afterEach(cleanup);

const Hearing = ({ on }: { on: string }) => <p>Hearing on {on}</p>;

test("a part stands there as soon as its code does, the next time at once, and a failed load is told", async () => {
  // A counted mock, so that the last check can prove that the second showing fetched nothing.
  const load = vi.fn(async () => ({ Hearing }));
  const Lazy = lazyPart(load, "Hearing", () => <p>Wait</p>);
  const first = render(<Lazy on="Monday" />);
  screen.getByText("Wait");
  // Lets the promise of `load` settle and the part be drawn before it is looked for.
  await act(async () => {});
  screen.getByText("Hearing on Monday");
  first.unmount();
  render(<Lazy on="Friday" />);
  // No `act` comes before this: the part must stand in the very first drawing, taken from what the
  // first load kept.
  screen.getByText("Hearing on Friday");
  expect(load).toHaveBeenCalledTimes(1);

  // React logs what a boundary catches, which would clutter the output here.
  vi.spyOn(console, "error").mockImplementation(() => {});
  const Broken = lazyPart(() => Promise.reject<{ Hearing: typeof Hearing }>(new Error("gone")), "Hearing");
  render(
    <SectionErrorBoundary quiet section="test" fallback="Not here">
      <Broken on="Monday" />
    </SectionErrorBoundary>,
  );
  await act(async () => {});
  screen.getByText("Not here");
});
