/** Which pages and addresses the product's web site has, and which of them need a sign-in. */
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../../shared/is-record";
import type { Clock } from "../clock";
import { projectFolder } from "../files";
import {
  type Exchange,
  HttpError,
  readJson,
  requireOwnPage,
  requireProgram,
  type Server,
  sendJson,
  serve,
} from "../http";
import { type AccountPages, createAccountPages } from "./account-pages";
import { changelog } from "./changelog";
import { type DropBox, sendDropScript } from "./file-request-page";
import type { Markup } from "./html";
import { type Letter, openOutbox, outboxPage } from "./outbox";
import { changelogPage, downloadPage, helpPage, homePage, notFoundPage, redirect, sendPage } from "./pages";
import { createSignIns } from "./sign-in-pages";
import { openPeople, type Person } from "./sign-ins";
import { openTokens, type VerifyToken } from "./tokens";

export type WebSite = Server & {
  /** Where outsiders' files go. It comes later: what is behind it needs this site to start. */
  openDropBox(box: DropBox): void;
  /** Pages that need the backend at this address, which comes later too. */
  openAccountPages(backend: string): void;
  /**
   * Gives an identity, or a string when it refuses the token, which is how sendFeed tells the two
   * apart.
   */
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
  // Comes before the people, tokens and outbox are opened, which are all given this folder. With
  // recursive, a folder that exists is no error.
  mkdirSync(options.data, { recursive: true });
  const people = openPeople(options.data, options.people, options.clock);
  const tokens = await openTokens(options.data, options.clock);

  const outbox = openOutbox(options.data, options.clock);

  const signIns = createSignIns(people, tokens);
  // Taken out of their object, as the handlers in routes are, so these functions must not rely on
  // this.
  const { requirePerson, secretOf, visitor } = signIns;

  const sendFeed = async (exchange: Exchange) => {
    // Strips the word Bearer in any case. Without the header, verify gets an empty text.
    const identity = await tokens.verify(exchange.request.headers.authorization?.replace(/^Bearer /i, "") ?? "");
    if (typeof identity === "string") throw new HttpError(401, "Sign in to read the changelog.", "unauthenticated");
    sendJson(exchange, { entries: changelog });
  };

  const takeMail = async (exchange: Exchange) => {
    requireProgram(exchange);
    const letter = await readJson(exchange);
    // All three parts must be texts, so a letter without a subject gets a 400. The cast to Letter
    // below rests on this check.
    const isLetter =
      isRecord(letter) && [letter.to, letter.subject, letter.text].every((part) => typeof part === "string");
    if (!isLetter) throw new HttpError(400, "A letter needs an address, a subject and a text.");
    outbox.keep(letter as Letter);
    // Logs the address and the subject, but not the text.
    console.log(`[mail] to ${letter.to}: ${letter.subject}`);
    sendJson(exchange, {});
  };
  const showMail = (exchange: Exchange) => {
    requireProgram(exchange);
    sendJson(exchange, outbox.list());
  };

  // The order matters: first who is asking, then whether a posted form came from the site's own
  // page, and only then open, which may change something.
  const showAccount = async (exchange: Exchange, pages: AccountPages) => {
    const { pathname, search } = exchange.url;
    const person = visitor(exchange);
    // Encoded so that the page's own query stays part of one value: /welcome?later=a becomes
    // %2Fwelcome%3Flater%3Da.
    if (!person) return redirect(exchange, `/sign-in?returnTo=${encodeURIComponent(pathname + search)}`);
    if (exchange.request.method === "POST") requireOwnPage(exchange);
    const shown = await pages.open(exchange, person);
    // Covers a refused form too, whose page is sent at once with its problem and without a
    // redirect.
    if (shown) return sendPage(exchange, shown.title, shown.body, { person });
    // A 303 makes the browser fetch the page with GET, so reloading it doesn't send the form
    // again. The old query is dropped, and done tells the page that the form was taken.
    exchange.response.writeHead(303, { location: `${pathname}?done` }).end();
  };

  // Sends visitors without a sign-in away, which show below does not.
  const showChangelog = (exchange: Exchange) => {
    const person = visitor(exchange);
    if (!person) return redirect(exchange, "/sign-in?returnTo=/changelog");
    sendPage(exchange, "What's new", changelogPage, { person });
  };

  // The body is the same for each request; only the person is looked up anew.
  const show = (title: string, body: Markup) => (exchange: Exchange) =>
    sendPage(exchange, title, body, { person: visitor(exchange) });

  // Keys are the method and the exact path, so a known path with another method gets the 404 page.
  const routes: Record<string, (exchange: Exchange) => unknown> = {
    "GET /": show("Home", homePage),
    "GET /help": show("Help", helpPage),
    "GET /download": show("Download", downloadPage),
    "GET /outbox": (exchange) => sendPage(exchange, "Outbox", outboxPage(outbox.list()), { person: visitor(exchange) }),
    "GET /changelog": showChangelog,
    "GET /sign-in": signIns.show,
    "POST /sign-in": signIns.take,
    "POST /sign-out": signIns.end,
    "GET /desktop-auth": signIns.handOver,
    "POST /api/desktop/refresh": signIns.refresh,
    "GET /api/changelog": sendFeed,
    "POST /local/mail": takeMail,
    "GET /local/mail": showMail,
    "GET /site.css": sendStyle,
    "GET /drop.js": sendDropScript,
    "GET /fonts/sans.woff2": sendFont,
  };
  // Until these two are set, their addresses fall through to routes and get the 404 page.
  let dropBox: DropBox | undefined;
  let accountPages: AccountPages | undefined;
  const server = await serve(
    "the web site",
    (exchange) => {
      // Drop links and account pages are matched by path alone, before routes, because they tell
      // GET from POST themselves.
      if (dropBox && exchange.url.pathname.startsWith("/drop/")) return dropBox(exchange);
      if (accountPages?.has(exchange.url.pathname)) return showAccount(exchange, accountPages);
      const route = routes[`${exchange.request.method} ${exchange.url.pathname}`];
      return route ? route(exchange) : sendPage(exchange, "Not found", notFoundPage, { status: 404 });
    },
    options.port,
  );
  return {
    ...server,
    // The handler reads the variable at each request, so the box works from the next one on,
    // without a restart.
    openDropBox: (box) => {
      dropBox = box;
    },
    openAccountPages: (backend) => {
      accountPages = createAccountPages({
        backend,
        tokenFor: (email) => tokens.issue(requirePerson(email)),
        // The browser's secret goes along so that its own sign-in can be told from the person's
        // others.
        signIns: (exchange, person) => people.signIns(person, secretOf(exchange)),
        endSignIns: (exchange, person, id) => people.endSignIns(person, secretOf(exchange), id),
      });
    },
    verifyToken: tokens.verify,
    tokenFor: (email) => tokens.issue(requirePerson(email)),
  };
}

function sendStyle({ response }: Exchange): void {
  // The window's own values, so that both look alike; its imports are for the bundler.
  const theme = readFileSync(join(projectFolder, "renderer/kit/theme.css"), "utf8").replace(/^@import.*$/gm, "");
  response.writeHead(200, { "content-type": "text/css; charset=utf-8" });
  response.end(`${theme}\n${readFileSync(join(projectFolder, "local/services/web/site.css"), "utf8")}`);
}

/**
 * Read from the installed package; browsers may keep it for 86400 seconds, which is one day.
 */
function sendFont({ response }: Exchange): void {
  const file = "node_modules/@fontsource-variable/ibm-plex-sans/files/ibm-plex-sans-latin-wght-normal.woff2";
  response.writeHead(200, { "content-type": "font/woff2", "cache-control": "max-age=86400" });
  response.end(readFileSync(join(projectFolder, file)));
}
