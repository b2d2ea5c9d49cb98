/** The frame of every page of the web site, and its fixed pages: home, help, download, release notes. */
import type { Exchange } from "../http";
import { changelog } from "./changelog";
import { html, type Markup } from "./html";
import type { Person } from "./sign-ins";

/**
 * Drawn inline, so the header needs no further request for it, and hidden from screen readers
 * because the brand name stands beside it as text.
 */
const MARK = html`<svg width="24" height="24" viewBox="0 0 24 24" fill="none" stroke="#181c22" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M12 3.5V20M4.5 6.5h15" stroke="#f59e0b" stroke-width="2"/><path d="M4.5 6.5 2 13.5h5zM19.5 6.5 17 13.5h5zM8 20.5h8"/><path d="M2 13.5a2.5 2.5 0 0 0 5 0M17 13.5a2.5 2.5 0 0 0 5 0"/></svg>`;

/** `outsider`: somebody who came over a link and has no use for the rest of the site. */
export function page(title: string, body: Markup, visitor?: Person | "outsider"): Markup {
  // The visitor decides the header: a person gets their own links and a sign-out, undefined gets
  // the sign-in button, and “outsider” gets no navigation at all.
  return html`<!doctype html>
<html lang="en" class="tolvo-tokens">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title} · Tolvo Law</title>
<link rel="stylesheet" href="/site.css">
</head>
<body>
<header>
  <a class="brand" href="/">${MARK}<b>Tolvo</b><span>LAW</span></a>
  ${visitor !== "outsider" && navigation(visitor)}
</header>
<main>${body}</main>
</body>
</html>`;
}

/**
 * Answers with a whole page and finishes the response, so a caller must write nothing before or
 * after it. Without a person the header offers to sign in, even if the browser holds a session:
 * the caller has to look that up and pass it.
 */
export function sendPage(
  { response }: Exchange,
  title: string,
  body: Markup,
  { person, status = 200 }: { person?: Person; status?: number } = {},
): void {
  // A stored copy could show one person's page after somebody else has signed in, hence no-store.
  response.writeHead(status, {
    "content-type": "text/html; charset=utf-8",
    "cache-control": "no-store",
    // Another page could lay its own buttons over these.
    "content-security-policy": "frame-ancestors 'none'",
  });
  response.end(page(title, body, person).text);
}

/**
 * The location goes out as given, so callers encode and check it first. It must not be cached
 * either, since the target can carry fresh tokens, as in the hand-over of a sign-in.
 */
export function redirect({ response }: Exchange, location: string): void {
  response.writeHead(302, { location, "cache-control": "no-store" }).end();
}

/**
 * Signing out is a form that posts rather than a link, so that merely following or preloading an
 * address cannot end a session.
 */
function navigation(person?: Person): Markup {
  return html`<nav><a href="/help">Help</a><a href="/changelog">What's new</a><a href="/download">Download</a><a href="/outbox">Outbox</a>${person && html`<a href="/welcome">Where you work</a>`}</nav>
  ${person ? html`<form method="post" action="/sign-out"><button class="plain">Sign out ${person.firstName}</button></form>` : html`<a class="button second" href="/sign-in?returnTo=/welcome">Sign in</a>`}`;
}

/**
 * Built once when the module loads and shared by all visitors, so nothing about a person can go in
 * here; that belongs in the frame. The second button works only where the application has
 * registered its link scheme.
 */
export const homePage = html`
<section class="hero">
  <h1>The matter, the record and the next step, on one desk.</h1>
  <p>Tolvo Law keeps a legal team's matters, documents, calendar and tasks together, with an assistant that reads the file before it writes.</p>
  <p class="row"><a class="button" href="/download">Download</a><a class="button second" href="tolvo-law://open?path=/home">Open Tolvo Law</a></p>
</section>`;

/**
 * Entries appear in the order of the changelog itself, without sorting. The version brings its own
 * separator, so an entry without one ends at the date.
 */
export const changelogPage = html`
<section class="text">
  <h1>What's new</h1>
  ${changelog.map(
    (entry) => html`<article class="card">
      <p class="caps">${entry.tag} · ${entry.date}${entry.version && ` · ${entry.version}`}</p>
      <h2>${entry.title}</h2>
      <p>${entry.body}</p>
    </article>`,
  )}
</section>`;

export const downloadPage = html`
<section class="text">
  <h1>Download Tolvo Law</h1>
  <p>The installers are served by the product's download server. On this machine the application runs from its source:</p>
  <pre>npm start</pre>
</section>`;

/**
 * This is only the body: the caller has to pass status 404 to sendPage, which otherwise answers
 * 200.
 */
export const notFoundPage = html`
<section class="narrow"><h1>Page not found</h1><p>There is nothing at this address.</p><p><a class="button" href="/">Go to the start page</a></p></section>`;

/**
 * The guide names controls such as New matter and Details by their labels, so a label changed in
 * the application has to be changed here too.
 */
export const helpPage = html`
<section class="text">
  <h1>Help and guides</h1>
  <h2>Start a matter</h2>
  <p>Choose <b>New matter</b>, and drop the files you have into the window. Tolvo reads them in the background and proposes names, parties and dates for you to confirm.</p>
  <h2>Ask Tolvo</h2>
  <p>Open the matter's chat and ask as you would ask a colleague who has read the file: "What notice did the landlord give, and was it in time?" Every statement from a document links to its page.</p>
  <h2>Draft a paper</h2>
  <p>Say what you need and for whom. The draft opens beside the chat; you edit it there, and Tolvo checks its citations before you file it.</p>
  <h2>Work together</h2>
  <p>A matter is open to its team. Add people under <b>Details</b>; a guest sees that one matter only.</p>
</section>`;
