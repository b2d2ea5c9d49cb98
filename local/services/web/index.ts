import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../../shared/is-record";
import type { Clock } from "../clock";
import { projectFolder } from "../files";
import { type Exchange, HttpError, readBody, readJson, requireProgram, type Server, sendJson, serve } from "../http";
import { type AccountPages, createAccountPages } from "./account";
import { changelog } from "./changelog";
import { type DropBox, sendDropScript } from "./drop";
import type { Markup } from "./html";
import { type Letter, openOutbox, outboxPage } from "./outbox";
import { changelogPage, downloadPage, handOverPage, helpPage, homePage, notFoundPage, page, signInPage } from "./pages";
import { openPeople, type Person } from "./people";
import { openTokens, type VerifyToken } from "./tokens";

const SESSION_COOKIE = "tolvo_session";

export type WebSite = Server & {
  /** Where outsiders' files go. It comes later: what is behind it needs this site to start. */
  openDropBox(box: DropBox): void;
  /** Pages that need the backend at this address, which comes later too. */
  openAccountPages(backend: string): void;
  verifyToken: VerifyToken;
  /** An access token without the browser's road, for tests of the other services. */
  tokenFor(email: string): Promise<string>;
};

/** The product's web site: sign-in for the desktop application, token refresh, and the pages it links to. */
export async function startWebSite(options: {
  data: string;
  people: Person[];
  clock: Clock;
  port?: number;
}): Promise<WebSite> {
  mkdirSync(options.data, { recursive: true });
  const people = openPeople(options.data, options.people, options.clock);
  const tokens = await openTokens(options.data, options.clock);

  const outbox = openOutbox(options.data, options.clock);

  const requirePerson = (email: string): Person => {
    const person = people.find(email);
    if (person) return person;
    const known = people.list().map((each) => each.email);
    throw new HttpError(404, `Nobody signs in as ${email}. Known: ${known.join(", ")}.`);
  };
  const tokenPair = async (person: Person, device: string, spent?: string) => ({
    // First, so that nobody can spend the old one again while the other token is made.
    refreshToken: people.grant(person, device, spent),
    accessToken: await tokens.issue(person),
    user: { id: person.id, email: person.email, firstName: person.firstName, lastName: person.lastName },
  });
  const secretOf = ({ request }: Exchange): string => {
    const cookie = request.headers.cookie?.split("; ").find((each) => each.startsWith(`${SESSION_COOKIE}=`));
    return cookie?.slice(SESSION_COOKIE.length + 1) ?? "";
  };
  const visitor = (exchange: Exchange): Person | undefined => people.whoHolds(secretOf(exchange));

  const showSignIn = (exchange: Exchange) => {
    const returnTo = localPath(exchange.url.searchParams.get("returnTo"));
    const chosen = exchange.url.searchParams.get("as");
    // With `as`, whoever starts the application signs somebody in without showing a browser.
    if (chosen)
      return letIn(
        exchange,
        requirePerson(chosen),
        `${returnTo}${returnTo.includes("?") ? "&" : "?"}as=${encodeURIComponent(chosen)}`,
      );
    sendPage(exchange, "Sign in", signInPage(people.list(), returnTo));
  };

  const takeSignIn = async (exchange: Exchange) => {
    const form = new URLSearchParams((await readBody(exchange)).toString("utf8"));
    const field = (name: string) => form.get(name)?.trim() ?? "";
    const email = field("email").toLowerCase();
    const returnTo = localPath(form.get("returnTo"));
    let person = people.find(email);
    if (!person) {
      if (!email.includes("@") || !field("firstName")) {
        return sendPage(
          exchange,
          "Sign in",
          signInPage(people.list(), returnTo, "Enter a name and an e-mail address."),
          { status: 400 },
        );
      }
      person = people.add({ email, firstName: field("firstName"), lastName: field("lastName") });
    }
    letIn(exchange, person, returnTo);
  };

  const letIn = (exchange: Exchange, person: Person, returnTo: string) => {
    const secret = people.grant(person, `Browser on ${systemOf(exchange)}`);
    const cookie = `${SESSION_COOKIE}=${secret}; Path=/; HttpOnly; SameSite=Lax; Max-Age=2592000`;
    exchange.response.writeHead(303, { location: returnTo, "set-cookie": cookie }).end();
  };

  const signOut = (exchange: Exchange) => {
    const secret = secretOf(exchange);
    if (secret) people.revoke(secret);
    exchange.response.writeHead(303, { location: "/", "set-cookie": `${SESSION_COOKIE}=; Path=/; Max-Age=0` }).end();
  };

  /** Hands the token pair to the application that asked: by its loopback port, or by a link of its own scheme. */
  const handOver = async (exchange: Exchange) => {
    const { searchParams, pathname, search } = exchange.url;
    const chosen = searchParams.get("as");
    const person = chosen ? requirePerson(chosen) : visitor(exchange);
    if (!person) return redirect(exchange, `/sign-in?returnTo=${encodeURIComponent(pathname + search)}`);

    const port = searchParams.get("callbackPort");
    if (port !== null && !/^[1-9]\d{0,4}$/.test(port)) throw new HttpError(400, "The callback port is not a port.");
    const query = new URLSearchParams({
      state: searchParams.get("state") ?? "",
      tokens: Buffer.from(JSON.stringify(await tokenPair(person, `Tolvo Law on ${systemOf(exchange)}`))).toString(
        "base64url",
      ),
    });
    if (port !== null) return redirect(exchange, `http://127.0.0.1:${port}/auth/callback?${query}`);
    sendPage(exchange, "Signed in", handOverPage(`tolvo-law://auth/callback?${query}`), { person });
  };

  const refresh = async (exchange: Exchange) => {
    const body = await readJson(exchange);
    const secret = isRecord(body) && typeof body.refreshToken === "string" ? body.refreshToken : "";
    const person = people.whoHolds(secret);
    if (!person) throw new HttpError(401, "This sign-in is no longer good. Sign in again.", "invalid_grant");
    sendJson(exchange, await tokenPair(person, `Tolvo Law on ${systemOf(exchange)}`, secret));
  };

  const sendFeed = async (exchange: Exchange) => {
    const identity = await tokens.verify(exchange.request.headers.authorization?.replace(/^Bearer /i, "") ?? "");
    if (typeof identity === "string") throw new HttpError(401, "Sign in to read the changelog.", "unauthenticated");
    sendJson(exchange, { entries: changelog });
  };

  const takeMail = async (exchange: Exchange) => {
    requireProgram(exchange);
    const letter = await readJson(exchange);
    const isLetter =
      isRecord(letter) && [letter.to, letter.subject, letter.text].every((part) => typeof part === "string");
    if (!isLetter) throw new HttpError(400, "A letter needs an address, a subject and a text.");
    outbox.keep(letter as Letter);
    console.log(`[mail] to ${letter.to}: ${letter.subject}`);
    sendJson(exchange, {});
  };
  const showMail = (exchange: Exchange) => {
    requireProgram(exchange);
    sendJson(exchange, outbox.list());
  };

  const showAccount = async (exchange: Exchange, pages: AccountPages) => {
    const { pathname, search } = exchange.url;
    const person = visitor(exchange);
    if (!person) return redirect(exchange, `/sign-in?returnTo=${encodeURIComponent(pathname + search)}`);
    const shown = await pages.open(exchange, person);
    if (shown) return sendPage(exchange, shown.title, shown.body, { person });
    exchange.response.writeHead(303, { location: `${pathname}?done` }).end();
  };

  const showChangelog = (exchange: Exchange) => {
    const person = visitor(exchange);
    if (!person) return redirect(exchange, "/sign-in?returnTo=/changelog");
    sendPage(exchange, "What's new", changelogPage, { person });
  };

  const show = (title: string, body: Markup) => (exchange: Exchange) =>
    sendPage(exchange, title, body, { person: visitor(exchange) });

  const routes: Record<string, (exchange: Exchange) => unknown> = {
    "GET /": show("Home", homePage),
    "GET /help": show("Help", helpPage),
    "GET /download": show("Download", downloadPage),
    "GET /outbox": (exchange) => sendPage(exchange, "Outbox", outboxPage(outbox.list()), { person: visitor(exchange) }),
    "GET /changelog": showChangelog,
    "GET /sign-in": showSignIn,
    "POST /sign-in": takeSignIn,
    "POST /sign-out": signOut,
    "GET /desktop-auth": handOver,
    "POST /api/desktop/refresh": refresh,
    "GET /api/changelog": sendFeed,
    "POST /local/mail": takeMail,
    "GET /local/mail": showMail,
    "GET /site.css": sendStyle,
    "GET /drop.js": sendDropScript,
    "GET /fonts/sans.woff2": sendFont,
  };
  let dropBox: DropBox | undefined;
  let accountPages: AccountPages | undefined;
  const server = await serve(
    "the web site",
    (exchange) => {
      if (dropBox && exchange.url.pathname.startsWith("/drop/")) return dropBox(exchange);
      if (accountPages?.has(exchange.url.pathname)) return showAccount(exchange, accountPages);
      const route = routes[`${exchange.request.method} ${exchange.url.pathname}`];
      return route ? route(exchange) : sendPage(exchange, "Not found", notFoundPage, { status: 404 });
    },
    options.port,
  );
  return {
    ...server,
    openDropBox: (box) => {
      dropBox = box;
    },
    openAccountPages: (backend) => {
      accountPages = createAccountPages({
        backend,
        tokenFor: (email) => tokens.issue(requirePerson(email)),
        signIns: (exchange, person) => people.signIns(person, secretOf(exchange)),
        endSignIns: (exchange, person, id) => people.endSignIns(person, secretOf(exchange), id),
      });
    },
    verifyToken: tokens.verify,
    tokenFor: (email) => tokens.issue(requirePerson(email)),
  };
}

function sendPage(
  { response }: Exchange,
  title: string,
  body: Markup,
  { person, status = 200 }: { person?: Person; status?: number } = {},
): void {
  response.writeHead(status, { "content-type": "text/html; charset=utf-8", "cache-control": "no-store" });
  response.end(page(title, body, person).text);
}

function sendStyle({ response }: Exchange): void {
  // The window's own values, so that both look alike; its imports are for the bundler.
  const theme = readFileSync(join(projectFolder, "renderer/kit/theme.css"), "utf8").replace(/^@import.*$/gm, "");
  response.writeHead(200, { "content-type": "text/css; charset=utf-8" });
  response.end(`${theme}\n${readFileSync(join(projectFolder, "local/services/web/site.css"), "utf8")}`);
}

function sendFont({ response }: Exchange): void {
  const file = "node_modules/@fontsource-variable/ibm-plex-sans/files/ibm-plex-sans-latin-wght-normal.woff2";
  response.writeHead(200, { "content-type": "font/woff2", "cache-control": "max-age=86400" });
  response.end(readFileSync(join(projectFolder, file)));
}

/** The browser that signs somebody in to the application runs on the same computer. */
function systemOf({ request }: Exchange): string {
  const agent = request.headers["user-agent"] ?? "";
  return /Windows/.test(agent)
    ? "Windows"
    : /Mac OS/.test(agent)
      ? "macOS"
      : /Linux/.test(agent)
        ? "Linux"
        : "a computer";
}

function redirect({ response }: Exchange, location: string): void {
  response.writeHead(302, { location, "cache-control": "no-store" }).end();
}

/** Only a path on this site: a full address here would send a fresh sign-in anywhere. */
function localPath(value: string | null): string {
  const base = "http://site.invalid";
  const url = URL.canParse(value ?? "", base) ? new URL(value ?? "", base) : new URL(base);
  return url.origin === base && !url.pathname.startsWith("//") ? url.pathname + url.search : "/";
}
