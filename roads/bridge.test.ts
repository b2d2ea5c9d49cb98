/*
 * Runs a table of cases against the api object on the page's global scope, each case named by its
 * path in that object. One signed-in page and one matter, prepared once, serve all the cases in
 * turn. For each path the member is looked up inside the page and wrapped as something the case
 * can call from Node, or handed over as a plain value. Failures are gathered by path and judged
 * together at the end.
 */
import { mkdtempSync } from "node:fs";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { api } from "../backend/_generated/api";
import type { Id } from "../backend/_generated/dataModel";
import { addresses, unscriptModel } from "./application";
import { bridgeCases, type World } from "./bridge-cases";
import { joinAs } from "./colleague";
import { openMatter } from "./matter";

test("every member of the bridge does its work, and a wrong call changes nothing and hears why", async () => {
  const page = await joinAs("second@firm.example");
  const faults: Record<string, unknown> = {};
  for (const [path, run] of membersOf(bridgeCases(await openWorld(page)))) {
    // The message alone cuts the answer short.
    await run(page, path).catch(({ message, actual }: Error & { actual?: unknown }) => {
      // A failing case is noted under its path and the loop goes on, so a single run reports them
      // all.
      faults[path] = { message, actual };
    });
  }
  expect(faults).toEqual({});
});

async function openWorld(page: Page): Promise<World> {
  const { backend, data } = await addresses();
  await unscriptModel();
  const client = new ConvexHttpClient(backend, { skipConvexDeploymentUrlCheck: true });
  await openMatter(page);
  // Before a matter can be opened, a start may still be signing in.
  client.setAuth((await page.evaluate(() => globalThis.api.auth.getSession())).accessToken ?? "");
  const matterId = (/matters\/(\w+)/.exec(page.url())?.[1] ?? "") as Id<"projects">;
  // What a first try has written would not be new in a second one.
  await page.evaluate(async (id) => {
    for (const name of ["Note.md", "Seen.md"]) {
      await globalThis.api.workspace.deleteFile(id, `Generated Documents/${name}`);
    }
  }, matterId);
  const matter = await client.query(api.projects.get, { matterId });
  const { page: papers } = await client.query(api.documents.listPage, {
    matterId,
    paginationOpts: { numItems: 200, cursor: null },
  });
  const paper = papers.find(({ filename }) => filename.endsWith(".pdf"));
  if (!matter || !paper)
    throw new Error(`The example matter ${matter?.name} holds ${papers.map(({ filename }) => filename)}.`);
  const { downloadUrl } = await client.action(api.storage.requestDownloadUrl, { documentId: paper._id });
  return {
    page,
    matterId,
    paper,
    download: downloadUrl,
    organizationId: matter.organizationId,
    folder: mkdtempSync(join(data, "bridge-")),
    ticketFor: (filename) =>
      client.action(api.storage.requestUploadUrl, { matterId, filename, contentType: "text/plain", sizeBytes: 7 }),
  };
}

type Run = (page: Page, path: string) => Promise<void>;

/**
 * Flattens nested cases into dotted paths: { a: { b: run } } gives one pair under "a.b". The
 * member is looked up only when its case runs, so it is seen as the earlier cases left it.
 */
function membersOf(members: object, prefix = ""): [string, Run][] {
  return Object.entries(members).flatMap(([name, member]): [string, Run][] => {
    const path = prefix + name;
    return typeof member === "function"
      ? [[path, async (page) => member(await reach(page, path))]]
      : membersOf(member, `${path}.`);
  });
}

/** The member as its case takes it: events to listen to, a function to call, or a value. */
async function reach(page: Page, path: string): Promise<unknown> {
  // A handle keeps the member in the page, since a function cannot be copied out to Node.
  const member = await page.evaluateHandle(
    (names) => names.reduce((value, name) => (value as Record<string, unknown>)[name], globalThis.api as unknown),
    path.split("."),
  );
  // The last name decides: "a.onChange" counts as an event, "a.once" does not. Calling the result
  // subscribes, and the function this yields reads the payloads heard so far from an array that
  // stays in the page.
  if (/\bon[A-Z]\w*$/.test(path)) {
    return async () => {
      const heard = await member.evaluateHandle((listen) => {
        const payloads: unknown[] = [];
        (listen as (listener: (payload: unknown) => void) => void)((payload) => payloads.push(payload));
        return payloads;
      });
      return () => heard.jsonValue();
    };
  }
  if ((await member.evaluate((value) => typeof value)) !== "function") return member.jsonValue();
  const ask = (...args: unknown[]) =>
    member.evaluate((call, values) => (call as (...args: unknown[]) => unknown)(...values), args);
  // Turns an error into its message, so that a case can compare it; a call that succeeds gives its
  // result instead.
  const wrongly = (...args: unknown[]) =>
    member.evaluate(async (call, values) => {
      try {
        return await (call as (...args: unknown[]) => unknown)(...values);
      } catch (error) {
        return (error as Error).message;
      }
    }, args);
  return Object.assign(ask, { wrongly });
}
