/**
 * How people sign in and out in the browser, and how that sign-in reaches the desktop application and is renewed there.
 */
import { isRecord } from "../../../shared/is-record";
import { type Exchange, HttpError, readBody, readJson, requireOwnPage, sendJson } from "../http";
import { html, type Markup } from "./html";
import { redirect, sendPage } from "./pages";
import type { openPeople, Person } from "./sign-ins";
import type { openTokens } from "./tokens";

/**
 * Written by letIn, read by secretOf and cleared by end; under another name the browsers' present
 * sessions would no longer be found.
 */
const SESSION_COOKIE = "tolvo_session";

/**
 * Browser sessions and the application's refresh tokens are both grants in `people`; they differ
 * only in where the secret travels, in a cookie or in a token pair.
 */
export function createSignIns(people: ReturnType<typeof openPeople>, tokens: Awaited<ReturnType<typeof openTokens>>) {
  // Throws instead of returning undefined, so callers can go on with a person. The message lists
  // the known addresses to help with a mistyped one.
  const requirePerson = (email: string): Person => {
    const person = people.find(email);
    if (person) return person;
    const known = people.list().map((each) => each.email);
    throw new HttpError(404, `Nobody signs in as ${email}. Known: ${known.join(", ")}.`);
  };
  // Without `spent` this begins a new sign-in; with it the old one is carried on, and `device`
  // counts only if the old grant has none. If issuing the access token fails, the spent secret is
  // still good for another try.
  const tokenPair = async (person: Person, device: string, spent?: string) => ({
    // First, so that nobody can spend the old one again while the other token is made.
    refreshToken: people.grant(person, device, spent),
    accessToken: await tokens.issue(person),
    user: { id: person.id, email: person.email, firstName: person.firstName, lastName: person.lastName },
  });
  // Cuts the value out of a header such as “a=1; tolvo_session=abc”: 13 characters of name and the
  // equals sign are skipped, which leaves “abc”. Without the cookie the result is empty, which end
  // checks for.
  const secretOf = ({ request }: Exchange): string => {
    const cookie = request.headers.cookie?.split("; ").find((each) => each.startsWith(`${SESSION_COOKIE}=`));
    return cookie?.slice(SESSION_COOKIE.length + 1) ?? "";
  };
  const visitor = (exchange: Exchange): Person | undefined => people.whoHolds(secretOf(exchange));

  // The chosen `as` is passed on to the target, because handOver reads it there too. “/welcome”
  // gets “?as=…”, while a path that already has a query gets “&as=…”.
  const show = (exchange: Exchange) => {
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

  // Serves both forms of the page: a button of the list sends only an e-mail, the other form sends
  // names as well. A known e-mail signs that person in and ignores the names, so no second account
  // arises.
  const take = async (exchange: Exchange) => {
    // Comes before the body is read and before anything is stored.
    requireOwnPage(exchange);
    const form = new URLSearchParams((await readBody(exchange)).toString("utf8"));
    const field = (name: string) => form.get(name)?.trim() ?? "";
    // people.find lowers what it looks for but not what is stored, so an address added with
    // capitals would not be found again.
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

  // Each call makes a grant of its own, so two browsers can be signed out separately. Max-Age is
  // 30 × 24 × 3600 = 2592000 seconds, the 30 days that the grant lasts; change both together.
  // Status 303 makes the browser fetch the target with GET after the posted form.
  const letIn = (exchange: Exchange, person: Person, returnTo: string) => {
    const secret = people.grant(person, `Browser on ${systemOf(exchange)}`);
    const cookie = `${SESSION_COOKIE}=${secret}; Path=/; HttpOnly; SameSite=Lax; Max-Age=2592000`;
    exchange.response.writeHead(303, { location: returnTo, "set-cookie": cookie }).end();
  };

  // Ends only this browser's session; tokens handed to the application are other grants and stay.
  // The clearing cookie needs the same Path as the one set, or the browser would keep the old one.
  const end = (exchange: Exchange) => {
    requireOwnPage(exchange);
    const secret = secretOf(exchange);
    if (secret) people.revoke(secret);
    exchange.response.writeHead(303, { location: "/", "set-cookie": `${SESSION_COOKIE}=; Path=/; Max-Age=0` }).end();
  };

  /** Hands the token pair to the application that asked: by its loopback port, or by a link of its own scheme. */
  const handOver = async (exchange: Exchange) => {
    const { searchParams, pathname, search } = exchange.url;
    const chosen = searchParams.get("as");
    const person = chosen ? requirePerson(chosen) : visitor(exchange);
    // The whole path and query go along as returnTo, so that after signing in the browser comes
    // back here with its port and state. Unencoded, the first “&” would cut them off.
    if (!person) return redirect(exchange, `/sign-in?returnTo=${encodeURIComponent(pathname + search)}`);

    const port = searchParams.get("callbackPort");
    // Only digits may pass, or the value could turn the loopback address below into another host.
    // It is checked before tokenPair, so a refused request leaves no grant behind.
    if (port !== null && !/^[1-9]\d{0,4}$/.test(port)) throw new HttpError(400, "The callback port is not a port.");
    // The state goes back as it came, for the application to match the answer with its request.
    // base64url keeps the tokens free of characters that a query would have to escape.
    const query = new URLSearchParams({
      state: searchParams.get("state") ?? "",
      tokens: Buffer.from(JSON.stringify(await tokenPair(person, `Tolvo Law on ${systemOf(exchange)}`))).toString(
        "base64url",
      ),
    });
    if (port !== null) return redirect(exchange, `http://127.0.0.1:${port}/auth/callback?${query}`);
    sendPage(exchange, "Signed in", handOverPage(`tolvo-law://auth/callback?${query}`), { person });
  };

  // Passing the secret on as spent keeps the renewal within the same sign-in, with its device and
  // starting time. An unknown or expired secret ends in 401.
  const refresh = async (exchange: Exchange) => {
    const body = await readJson(exchange);
    const secret = isRecord(body) && typeof body.refreshToken === "string" ? body.refreshToken : "";
    const person = people.whoHolds(secret);
    if (!person) throw new HttpError(401, "This sign-in is no longer good. Sign in again.", "invalid_grant");
    sendJson(exchange, await tokenPair(person, `Tolvo Law on ${systemOf(exchange)}`, secret));
  };

  return { requirePerson, secretOf, visitor, show, take, end, handOver, refresh };
}

/** The browser that signs somebody in to the application runs on the same computer. */
function systemOf({ request }: Exchange): string {
  // The result is only a label for the list of sign-ins; a missing or unfamiliar agent becomes “a
  // computer”.
  const agent = request.headers["user-agent"] ?? "";
  return /Windows/.test(agent)
    ? "Windows"
    : /Mac OS/.test(agent)
      ? "macOS"
      : /Linux/.test(agent)
        ? "Linux"
        : "a computer";
}

/** Only a path on this site: a full address here would send a fresh sign-in anywhere. */
function localPath(value: string | null): string {
  // A reserved name that no real site can have, so an equal origin proves that the value named no
  // host of its own.
  const base = "http://site.invalid";
  const url = URL.canParse(value ?? "", base) ? new URL(value ?? "", base) : new URL(base);
  // “/help?x=1” stays as it is; “//other” resolves to another origin and becomes “/”. “/.//other”
  // keeps the origin but has the path “//other”, which a browser would take for a host, hence the
  // second test. A fragment is dropped.
  return url.origin === base && !url.pathname.startsWith("//") ? url.pathname + url.search : "/";
}

/**
 * Both forms carry returnTo, since only one of them is sent. A problem opens the part for somebody
 * new, where the missing fields are.
 */
function signInPage(people: readonly Person[], returnTo: string, problem?: string): Markup {
  return html`
<section class="narrow">
  <h1>Sign in</h1>
  <p class="muted">This is the local web site of a development start. Choose who you are; there is no password.</p>
  ${problem && html`<p class="note" role="alert">${problem}</p>`}
  <form method="post" action="/sign-in" class="card people">
    <input type="hidden" name="returnTo" value="${returnTo}">
    ${people.map(
      (person) => html`<button name="email" value="${person.email}">
        <i aria-hidden="true">${initials(person)}</i>
        <span><b>${person.firstName} ${person.lastName}</b><small>${person.email}</small></span>
        <small>${person.title}</small>
      </button>`,
    )}
  </form>
  <details${problem ? html` open` : ""}>
    <summary>Somebody new</summary>
    <form method="post" action="/sign-in" class="fields">
      <input type="hidden" name="returnTo" value="${returnTo}">
      <label>First name<input name="firstName" required autocomplete="given-name"></label>
      <label>Last name<input name="lastName" required autocomplete="family-name"></label>
      <label class="wide">E-mail<input name="email" type="email" required autocomplete="email"></label>
      <button class="button">Create account</button>
    </form>
  </details>
</section>`;
}

/** A browser shows nothing when it hands a link to an application, so a page has to say what happened. */
function handOverPage(link: string): Markup {
  // The refresh opens the link at once; the button is there for a browser that does not follow it.
  return html`
<section class="narrow">
  <meta http-equiv="refresh" content="0;url=${link}">
  <h1>Signed in</h1>
  <p>Tolvo Law should open by itself. You can close this tab.</p>
  <p><a class="button" href="${link}">Open Tolvo Law</a></p>
</section>`;
}

/**
 * Ann Lind gives “AL”. The last name may be empty, as take asks only for a first name, and then
 * one letter remains.
 */
function initials({ firstName, lastName }: Person): string {
  return `${firstName.slice(0, 1)}${lastName.slice(0, 1)}`.toUpperCase();
}
