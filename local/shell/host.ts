/** The browser and the page server that every window of the stand-in shell shares, started when first needed. */
import { mkdirSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { isAlive } from "./alive";
import { Browser, findBrowser } from "./browser";
import { MICROPHONE_FILE, SILENCE } from "./microphone";
import { type PageServer, type PageServerOptions, startPageServer } from "./page-server";

const PROFILE_WAIT_MS = 5_000;

export type Target = { browser: Browser; targetId: string; sessionId: string };
type TargetInfo = { targetId: string; type: string; url: string; attached: boolean; openerId?: string };

export type Host = {
  browser: Browser;
  server: PageServer;
  screen: { width: number; height: number };
  openTarget: (options: { visible: boolean; width: number; height: number }) => Promise<Target>;
  /** The target of a window's page that somebody else opened in the browser, as tests do. */
  findTarget: (windowId: number) => Promise<Target>;
};

export const isHeadless = (): boolean =>
  process.env.TOLVO_HEADLESS === "1" ||
  (process.platform === "linux" && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY);

/** The browser of a killed instance needs a moment to end, and a new one would only hand its window over to it. */
async function releaseProfile(profile: string): Promise<void> {
  const lock = join(profile, "SingletonLock");
  const end = Date.now() + PROFILE_WAIT_MS;
  while (Date.now() < end && isAlive(lockOwner(lock))) await new Promise((done) => setTimeout(done, 20));
  rmSync(lock, { force: true });
}

function lockOwner(lock: string): number {
  try {
    return Number(readlinkSync(lock).split("-").pop());
  } catch {
    return 0; // nobody has the profile open
  }
}

export async function startHost(options: {
  userData: string;
  pages: Omit<PageServerOptions, "portFile" | "runtimeFile">;
}): Promise<Host> {
  mkdirSync(options.userData, { recursive: true });
  const server = await startPageServer({
    ...options.pages,
    portFile: join(options.userData, "shell-port"),
    runtimeFile: join(process.cwd(), "out/shell-page/page.js"),
  });
  const profile = join(options.userData, "browser");
  const headless = isHeadless();
  await releaseProfile(profile);
  const microphone = join(options.userData, MICROPHONE_FILE);
  if (headless) writeFileSync(microphone, SILENCE);
  const browser = new Browser(findBrowser(), {
    profile,
    headless,
    microphone,
    page: server.emptyPage,
    port: process.argv.find((argument) => argument.startsWith("--remote-debugging-port=")),
  });
  void browser.send("Target.setDiscoverTargets", { discover: true });
  // Node loads what `fetch` stands on at its first use. Now there is time, until the browser answers.
  void globalThis.Response;
  // Its jar takes a moment to open; only a page of ours has to wait for that.
  const hasCookie = browser.send("Storage.setCookies", {
    cookies: [{ ...server.cookie, url: server.origin, httpOnly: true, sameSite: "Strict" }],
  });

  const empty = await waitForPage((page) => page.url === server.emptyPage);
  let hiddenBrowser: Browser | undefined;
  let first: Target | undefined = await attach(empty.targetId);
  // Until the application's page is there, the desktop lists the window by this title.
  const expression = "document.title = 'Tolvo Law'; [screen.availWidth, screen.availHeight]";
  const size = await browser.send<{ result: { value: [number, number] } }>(
    "Runtime.evaluate",
    { expression, returnByValue: true },
    first.sessionId,
  );
  const [width, height] = size.result.value;
  await hasCookie;

  return { browser, server, screen: { width, height }, openTarget, findTarget };

  async function openTarget({ visible, width, height }: { visible: boolean; width: number; height: number }) {
    if (visible && first) {
      const target = first;
      first = undefined;
      return target;
    }
    if (visible && !headless) {
      // Only the program's own command line opens a window without tabs and an address field.
      const opened = waitForPage((page) => page.url === server.emptyPage && !page.attached);
      browser.openWindow(profile, server.emptyPage);
      return attach((await opened).targetId);
    }
    // A window that nobody may see can only print in a browser that shows none at all.
    if (!headless) hiddenBrowser ??= new Browser(findBrowser(), { profile: `${profile}-hidden`, headless: true });
    const owner = hiddenBrowser ?? browser;
    const order = { url: server.emptyPage, newWindow: true, width, height };
    const { targetId } = await owner.send<{ targetId: string }>("Target.createTarget", order);
    return attach(targetId, owner);
  }

  async function findTarget(windowId: number) {
    const isItsPage = (page: TargetInfo) =>
      page.url.startsWith(server.origin) && new URL(page.url).searchParams.get("window") === String(windowId);
    return attach((await waitForPage(isItsPage)).targetId);
  }

  async function attach(targetId: string, owner = browser): Promise<Target> {
    const order = { targetId, flatten: true };
    const { sessionId } = await owner.send<{ sessionId: string }>("Target.attachToTarget", order);
    await owner.send("Page.enable", {}, sessionId);
    return { browser: owner, targetId, sessionId };
  }

  async function listPages() {
    const { targetInfos } = await browser.send<{ targetInfos: TargetInfo[] }>("Target.getTargets");
    return targetInfos.filter((target) => target.type === "page");
  }

  async function waitForPage(fits: (page: TargetInfo) => boolean): Promise<TargetInfo> {
    return new Promise((done, fail) => {
      const check = ({ targetInfo }: { targetInfo: TargetInfo }) => {
        if (targetInfo.type === "page" && fits(targetInfo)) finish(() => done(targetInfo));
      };
      const gone = () => finish(() => fail(new Error("The browser ended before its window opened.")));
      const finish = (end: () => void) => {
        browser.off("Target.targetCreated", check).off("Target.targetInfoChanged", check).off("exit", gone);
        end();
      };
      browser.on("Target.targetCreated", check).on("Target.targetInfoChanged", check).on("exit", gone);
      listPages().then((pages) => {
        for (const targetInfo of pages) check({ targetInfo });
      }, gone);
    });
  }
}
