// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Link, MemoryRouter, Route, Routes } from "react-router";
import { afterEach, expect, test, vi } from "vitest";
import { reportCaught } from "../kit/report";
import { connectCrashReports } from "./crash-reports";
import { ErrorBoundary, ScreenBoundary } from "./error-screen";

afterEach(cleanup);

/**
 * The message holds a path with a matter's name, which lets the test check that the report carries
 * "<path>" in its stead.
 */
function Broken(): never {
  throw new TypeError("no title in '/home/ann/Smith v. Jones.docx'");
}

test("a window that fails says so, names its report, and tells nothing of the matter", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const report = vi.fn(async (..._report: unknown[]) => "ab12cd34ef56");
  vi.stubGlobal("api", { crash: { report } });
  // Installs the reporter that turns reportCaught into a call of api.crash.report, so the caught
  // failure below reaches the mock.
  connectCrashReports();
  reportCaught("matter-header", "refused", { matterId: "m1" });

  render(
    <ErrorBoundary>
      <Broken />
    </ErrorBoundary>,
  );

  expect(screen.getByRole("heading").textContent).toBe("This window needs a reload");
  // The reference is drawn only once the report's promise has resolved, hence the wait. It is the
  // first eight characters of the id in capitals.
  await screen.findByText("Reference AB12CD34");
  // Comparing the whole list of calls also proves that the failed window was reported once. The
  // last argument is false for the caught failure and true for the one that took the window down.
  expect(report.mock.calls).toEqual([
    ['[matter-header] refused {"matterId":"m1"}', { area: "matter-header", caught: "true" }, false],
    ["[window] TypeError", { err_msg: "no title in '<path>'" }, true],
  ]);
});

// The link stands outside the boundary and so outlives the failure. The boundary is keyed by the
// pathname, so going to /tools mounts a new one without the error; with a constant key the alert
// could stay over a working screen.
test("a screen that fails leaves the way to the next one", () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  render(
    <MemoryRouter initialEntries={["/matters"]}>
      <Link to="/tools">Tools</Link>
      <ScreenBoundary>
        <Routes>
          <Route path="/matters" element={<Broken />} />
          <Route path="/tools" element="All well" />
        </Routes>
      </ScreenBoundary>
    </MemoryRouter>,
  );
  expect(screen.getByRole("alert").textContent).toContain("Try again");
  fireEvent.click(screen.getByText("Tools"));
  expect(screen.queryByRole("alert")).toBeNull();
  screen.getByText("All well");
});
