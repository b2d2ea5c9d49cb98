/*
 * Checks the borders of the window's page: what its content policy allows, which addresses open
 * inside or outside, how mail links are rebuilt, which page gets the bridge, which files load,
 * what the application's own links mean and what the right-click menu offers. Plain functions are
 * mostly run over tables of input and expected result. Where a result hangs on the kind of build
 * or on the environment, the test stubs that first, resets the modules and imports them again,
 * because values settled at load would otherwise stay as they were.
 */
import { pathToFileURL } from "node:url";
import { session } from "electron";
import { afterEach, describe, expect, test, vi } from "vitest";
import { cspFor } from "./content-policy";
import { contextMenuItems } from "./context-menu";
import { readLink } from "./deep-links";
import { isAppOrigin, isVettedExternal, keepFromOtherFiles, plainMailLink } from "./navigation";
import { PAGE_FILE } from "./page";

/**
 * The capitals in the backend and the path in `web` are there on purpose: the policy must name the
 * host in lower case and the origin without its path.
 */
const SERVICES = {
  backend: "https://Happy-Otter-1.convex.cloud",
  storage: "https://tolvo-documents.s3.us-east-1.amazonaws.com",
  web: "https://tolvo.example/start",
  gatewaySocket: "wss://gateway.example",
};
/**
 * Each service has a port of its own, so the expected policy shows which address ended up where.
 */
const LOCAL = {
  backend: "http://localhost:1111",
  storage: "http://localhost:2222",
  web: "http://localhost:3333",
  gatewaySocket: "ws://localhost:4444",
};

// Stubbed globals and reloaded modules must not reach the next test. Stubbed environment variables
// are not undone here; the test that sets them does it.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

describe("the content policy", () => {
  // Finds one directive by the start of its text; a missing one gives an empty string, so the
  // check fails on its content and not with an exception.
  const sourcesOf = (policy: string, name: string) =>
    policy.split("; ").find((directive) => directive.startsWith(name)) ?? "";

  test("names the services and nothing wider", () => {
    const policy = cspFor(false, SERVICES);
    // Compared whole, so that an extra source fails too. The backend yields three: https, wss and
    // the same name under `.convex.site`.
    expect(sourcesOf(policy, "connect-src")).toBe(
      "connect-src 'self' blob: https://happy-otter-1.convex.cloud wss://happy-otter-1.convex.cloud https://happy-otter-1.convex.site https://tolvo-documents.s3.us-east-1.amazonaws.com https://tolvo.example wss://gateway.example",
    );
    expect(sourcesOf(policy, "media-src")).toBe(`media-src 'self' blob: ${SERVICES.storage}`);
    expect(sourcesOf(policy, "script-src")).toBe("script-src 'self' blob:");
    // An absent socket is left out with its space, so the list ends at the web origin.
    expect(sourcesOf(cspFor(false, { ...SERVICES, gatewaySocket: undefined }), "connect-src")).toMatch(
      / https:\/\/tolvo\.example$/,
    );
    expect(sourcesOf(cspFor(true, SERVICES), "script-src")).toContain("'unsafe-eval'");
  });

  test("knows services of this machine only in development builds", async () => {
    // For a service on this machine the port is kept, and the backend's socket source is its
    // origin with `http` turned into `ws`.
    expect(sourcesOf(cspFor(false, LOCAL), "connect-src")).toBe(
      "connect-src 'self' blob: http://localhost:1111 ws://localhost:1111 http://localhost:2222 http://localhost:3333 ws://localhost:4444",
    );

    vi.stubGlobal("__DEVELOPMENT_BUILD__", false);
    vi.resetModules();
    const packaged = await import("./content-policy");
    // The packaged build falls back to https for these addresses, and `https:` does not contain
    // `http:`, so the check finds only plain http.
    expect(packaged.cspFor(false, { ...LOCAL, gatewaySocket: undefined })).not.toContain("http:");
    const { isOwnPage } = await import("./page");
    expect(isOwnPage("http://localhost:1111/index.html")).toBe(false);
  });
});

const PAGE = "file:///app/renderer/index.html";
// Pages on this machine open outside in development only, under either name. Plain http to any
// other host opens nowhere, and a file counts as the app's page only when it is the page itself,
// whatever follows the `#`.
test.each([
  // address, in development: app page, opens outside; packaged: app page, opens outside
  [`${PAGE}#/home`, true, false, true, false],
  ["file:///etc/passwd", false, false, false, false],
  ["http://localhost:5173/", false, true, false, false],
  ["http://127.0.0.1:5173/", false, true, false, false],
  ["https://court.example/", false, true, false, true],
  ["mailto:clerk@court.example", false, true, false, true],
  ["http://court.example/", false, false, false, false],
  ["javascript:alert(1)", false, false, false, false],
  ["not an address", false, false, false, false],
])("a link to %s", (address, appInDevelopment, outsideInDevelopment, appPackaged, outsidePackaged) => {
  expect([
    isAppOrigin(address, true, PAGE),
    isVettedExternal(address, true),
    isAppOrigin(address, false, PAGE),
    isVettedExternal(address, false),
  ]).toEqual([appInDevelopment, outsideInDevelopment, appPackaged, outsidePackaged]);
});

test.each([
  ["mailto:o'brien@court.example", "mailto:o'brien@court.example"],
  ["mailto:a=b@court.example,c/d@e.example", "mailto:a=b@court.example"],
  ["MAILTO:Clerk%20%3Ca+b@c.example%3E,d@e.example", "mailto:a+b@c.example,d@e.example"],
  [
    "mailto:a@b.example?cc=c@d.example&subject=1%2B1%20%26%20more&body=a%0D%0Ab",
    "mailto:a@b.example?cc=c%40d.example&subject=1%2B1%20%26%20more&body=a%0D%0Ab",
  ],
  ["mailto:a@b.example?attach=/home/ann/will.pdf&subject=Hi", "mailto:a@b.example?subject=Hi"],
  ["mailto:a@b.example%27,attachment=%27/home/ann/will.pdf", "mailto:"],
  [
    "mailto:a@b.example?subject=Hi,attachment='/home/ann/will.pdf'",
    "mailto:a@b.example?subject=Hi%2Cattachment%3D%27%2Fhome%2Fann%2Fwill.pdf%27",
  ],
])("%s opens as %s", (address, opened) => expect(plainMailLink(address)).toBe(opened));

test("only its own server's pages open in a window that a server of this machine fills", () => {
  const page = "http://localhost:5173/index.html?window=1";
  // The whole origin counts, not the path: port 5173 matches whatever page is named, port 8080
  // does not, and a packaged build accepts neither.
  expect(isAppOrigin("http://localhost:5173/index.html#/home", true, page)).toBe(true);
  expect(isAppOrigin("http://localhost:8080/", true, page)).toBe(false);
  expect(isAppOrigin("http://localhost:5173/", false, page)).toBe(false);
});

test("no page of another server gets the bridge", async () => {
  // Loads the page module afresh for each question, so that it sees the environment and `process`
  // as they are stubbed at that moment.
  const own = async (address: string) => {
    vi.resetModules();
    return (await import("./page")).isOwnPage(address);
  };
  expect(await own("http://localhost:1111/index.html")).toBe(true); // here a browser plays the shell
  vi.stubEnv("TOLVO_PAGE_URL", "http://localhost:5173/");
  // Once a page address is set, its server replaces the one accepted above.
  expect(await own("http://localhost:5173/index.html")).toBe(true);
  expect(await own("http://localhost:1111/index.html")).toBe(false);
  vi.unstubAllEnvs();
  // The new object inherits everything from the real `process` and shadows only `versions`, which
  // makes the module believe it runs in Electron.
  vi.stubGlobal("process", Object.create(process, { versions: { value: { electron: "45" } } }));
  expect(await own("http://localhost:1111/index.html")).toBe(false);
});

test("a page that lies in a file reads no other files, of this computer or of one that a document names", () => {
  vi.stubGlobal("process", Object.create(process, { versions: { value: { electron: "45" } } }));
  const listen = vi.spyOn(session.defaultSession.webRequest, "onBeforeRequest").mockReturnValue();
  keepFromOtherFiles();
  // The mocked registration keeps the listener from being installed; it is taken from the recorded
  // call and asked directly.
  const [decide] = listen.mock.lastCall as unknown as [
    (request: { url: string }, answer: (verdict: { cancel: boolean }) => void) => void,
  ];
  const page = pathToFileURL(PAGE_FILE).href;
  // These must load: the page with a query, a file from its own folder with an encoded space in
  // the name, and two addresses that are not files.
  const addresses = [
    `${page}?window=1`,
    new URL("assets/My%20font.woff2", page).href,
    "https://a.example",
    "blob:file:///1",
  ];
  // These must not: a system file, a file on a host named in the address, and the program's own
  // code, which lies next to the page's folder and not inside it.
  const others = ["file:///etc/passwd", "file://evil.example/share/a.png", new URL("../main/main.js", page).href];
  const loaded: string[] = [];
  // Only an address that is not cancelled is recorded, so the list holds what loads, in the order
  // asked.
  for (const url of [...addresses, ...others]) decide({ url }, ({ cancel }) => cancel || loaded.push(url));
  expect(loaded).toEqual(addresses);
});

test.each([
  ["tolvo-law://open?path=/settings", { kind: "open", path: "/settings" }],
  ["tolvo-law:///open?path=%2Fteam%3Ftab%3Dinvites", { kind: "open", path: "/team?tab=invites" }],
  ["tolvo-law://open?path=/settings/profile", { kind: "open", path: "" }],
  ["tolvo-law://open?path=/home%3Fa%3D%2525", { kind: "open", path: "" }],
  ["tolvo-law://open", { kind: "open", path: "" }],
  ["tolvo-law://invite/abc", { kind: "invite" }],
  ["tolvo-law://auth/callback?state=s&tokens=t", { kind: "sign-in", state: "s", tokens: "t" }],
  ["tolvo-law://[", { kind: "sign-in", state: "" }],
  ["https://tolvo.example/open?path=/home", undefined],
])("the link %s", (link, meaning) => expect(readLink(link)).toEqual(meaning));

describe("the context menu", () => {
  // A click on nothing in particular; each case overlays only the fields it is about.
  const plain = {
    isEditable: false,
    misspelledWord: "",
    dictionarySuggestions: [] as string[],
    selectionText: "",
    editFlags: { canCut: true, canCopy: true, canPaste: false, canSelectAll: true },
    x: 1,
    y: 2,
  };
  const actions = { replaceMisspelling: vi.fn(), addToDictionary: vi.fn(), inspect: vi.fn() };
  // Names each item by its label, else its role, else its type, so that separators show up in the
  // lists as well.
  const labels = (clicked: Partial<typeof plain>, isDevelopment = false) =>
    contextMenuItems({ ...plain, ...clicked }, actions, isDevelopment).map(
      ({ label, role, type }) => label ?? role ?? type,
    );

  test("fits what was clicked", () => {
    expect(labels({})).toEqual([]);
    // Alone in the menu, the development item has no separator above it.
    expect(labels({}, true)).toEqual(["Inspect Element"]);
    expect(labels({ selectionText: "  " })).toEqual([]);
    expect(labels({ selectionText: "lien" })).toEqual(["copy"]);
    const edit = ["cut", "copy", "paste", "separator", "selectAll"];
    const misspelled = { isEditable: true, misspelledWord: "leen" };
    expect(labels(misspelled)).toEqual(["No spelling suggestions", "Add to dictionary", "separator", ...edit]);
    const dictionarySuggestions = [..."abcdefghij"];
    // Ten suggestions go in and six come out. Seven entries are read, so the last one shows that
    // the dictionary item follows directly.
    expect(labels({ ...misspelled, dictionarySuggestions }).slice(0, 7)).toEqual([..."abcdef", "Add to dictionary"]);
  });
});
