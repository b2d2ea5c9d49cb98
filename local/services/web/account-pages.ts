/** The web site's pages for people who are signed in: welcome, account, usage, referrals, and access for support. */
import { ConvexHttpClient } from "convex/browser";
import { ConvexError } from "convex/values";
import { api } from "../../../backend/_generated/api";
import { periodBounds } from "../../../shared/billing-period";
import { SAY } from "../../../shared/edition-words";
import { editionProfile } from "../../../shared/editions";
import { STATES } from "../../../shared/legal/courts/forum-rows";
import { counted } from "../../../shared/text/counted";
import { withStop } from "../../../shared/text/with-stop";
import { type Exchange, readBody } from "../http";
import { html, type Markup } from "./html";
import { acceptInvitation, invitationList, openInvitations } from "./invitations";
import type { Person, SignIn } from "./sign-ins";

/**
 * Made anew for each request and handed to both take and show, so that a problem which take ran
 * into reaches the show that follows it.
 */
type Visit = {
  client: ConvexHttpClient;
  person: Person;
  /** What stands behind the page's address. */
  query: URLSearchParams;
  /**
   * The sentence of a refusal from take. It is unset unless a form was refused in this same
   * request.
   */
  problem?: string;
  /**
   * Set by the mere presence of done in the address, which is where a browser is sent after a form
   * was taken.
   */
  isDone: boolean;
  signIns: () => SignIn[];
  /** One of them, or all but this one. */
  endSignIns: (id?: string) => void;
};
/**
 * A page without take is simply shown, even when a form is posted to it.
 */
type Page = {
  title: string;
  show: (visit: Visit) => Promise<Markup> | Markup;
  /** Does what the page's form asks for. */
  take?: (visit: Visit, field: (name: string) => string) => Promise<unknown>;
};

/**
 * The caller asks has first, which needs no person, and calls open once it knows who is signed in.
 */
export type AccountPages = {
  has(path: string): boolean;
  /** A page, or nothing when a form was taken and the page is to be shown anew. */
  open(exchange: Exchange, person: Person): Promise<{ title: string; body: Markup } | undefined>;
};

/**
 * Ties the pages to one backend. The two sign-in functions get the whole exchange, while the pages
 * only see them through a Visit, already bound to the request and the person.
 */
export function createAccountPages(options: {
  backend: string;
  tokenFor: (email: string) => Promise<string>;
  signIns: (exchange: Exchange, person: Person) => SignIn[];
  endSignIns: (exchange: Exchange, person: Person, id?: string) => void;
}): AccountPages {
  const pages: Record<string, Page> = {
    "/welcome": welcomePage,
    "/settings": settingsPage,
    "/usage": usagePage,
    "/refer": referPage,
    "/staff": staffPage,
  };
  return {
    // Only the table's own keys count, so a name inherited from Object is never taken for a page.
    has: (path) => Object.hasOwn(pages, path),
    async open(exchange, person) {
      // The path must match exactly. The undefined for an unknown path looks like that for a taken
      // form, so callers have to ask has before.
      const page = pages[exchange.url.pathname];
      if (!page) return undefined;
      // One client for each request, because the token set on it belongs to one person. A shared
      // client would mix up people whose requests overlap.
      const client = new ConvexHttpClient(options.backend);
      // The token has to be set before the first call, since the calls below, account creation
      // included, are made in this person's name.
      client.setAuth(await options.tokenFor(person.email));
      // Whoever comes here first has no account yet.
      await client.action(api.usersNode.syncFromWorkos, {});
      const visit: Visit = {
        client,
        person,
        query: exchange.url.searchParams,
        isDone: exchange.url.searchParams.has("done"),
        // These read the sign-ins when called, not when the visit is made, so a page that doesn't
        // need them causes no lookup.
        signIns: () => options.signIns(exchange, person),
        endSignIns: (id) => options.endSignIns(exchange, person, id),
      };
      if (exchange.request.method === "POST" && page.take) {
        // The pages' forms name no encoding, so browsers send them URL-encoded, the same format as
        // a query string.
        const form = new URLSearchParams((await readBody(exchange)).toString("utf8"));
        try {
          // A field that is absent and one that holds only spaces both arrive as "", so the pages
          // can test them by truth alone. " hale " arrives as "hale".
          await page.take(visit, (name) => form.get(name)?.trim() ?? "");
          return undefined;
        } catch (error) {
          // A refusal falls through to show below, which asks the backend again and prints the
          // sentence. A fault is thrown on from messageOf and shows no page.
          visit.problem = messageOf(error);
        }
      }
      return { title: page.title, body: await page.show(visit) };
    },
  };
}

/** The backend's refusals carry a sentence; anything else is a fault. */
function messageOf(error: unknown): string {
  // A ConvexError may carry any data. Only an object with a text under message counts as a
  // refusal; plain text as data has no message and is thrown on.
  const message = error instanceof ConvexError ? error.data?.message : undefined;
  if (typeof message !== "string") throw error;
  return message;
}

/**
 * Without a problem this gives undefined, for which html prints nothing, so pages can call it
 * unconditionally.
 */
const note = (problem?: string) => problem && html`<p class="note" role="alert">${problem}</p>`;
const openApplication = html`<p class="row"><a class="button" href="tolvo-law://open?path=/today">Open Tolvo Law</a><a class="button second" href="/download">Download it</a></p>`;

/**
 * Its one field, handle, is what tells this form from the others when the welcome page takes it.
 */
const joinByHandle = html`<h2>Or join one that uses Tolvo</h2>
  <form method="post" class="fields">
    <label class="wide">The firm's handle<input name="handle" required placeholder="whitcombe-hale"></label>
    <p class="wide muted"><small>A colleague finds it under Firm admin, General. Into a legal department its admins invite you.</small></p>
    <button class="button second">Ask to join</button>
  </form>`;

/** Anybody can write a link to the page, which must not repeat their sentences as its own. */
const ADDRESS = /^[\w.!#$%&'*+/=?^`{|}~-]{1,64}@[a-z\d.-]{1,255}$/i;

/**
 * Shows open invitations first, and otherwise the person's firms, shared matters, requests to join
 * and the forms to found or join a firm. All its forms post to the same address, and take tells
 * them apart by their fields.
 */
const welcomePage: Page = {
  title: "Welcome",
  async show({ client, person, problem, query }) {
    const invitations = await openInvitations(client);
    // The address may name later several times, once for each invitation put off. With invitations
    // a and b, ?later=a leaves b waiting. With both put off none waits, and the full page below
    // lists the two again.
    const later = query.getAll("later");
    const waiting = invitations.filter(({ key }) => !later.includes(key));
    // The pattern covers the whole value, so an address followed by a space and a sentence gives
    // undefined and is treated as if no address had been named.
    const invited = ADDRESS.exec(query.get("for") ?? "")?.[0];
    // Case is ignored, as people type their address either way.
    const isOther = invited && invited.toLowerCase() !== person.email.toLowerCase();
    // Three cases: another address was invited; this one was, but nothing is open; or there is
    // nothing to say. The second keeps silent when there is a problem, whose own sentence is shown
    // instead.
    const aboutLetter = isOther
      ? html`<p class="note">The invitation went to ${invited}, and you are signed in as ${person.email}. <a href="/sign-in?returnTo=/welcome">Sign in as ${invited}</a>, or ask whoever invited you for one to ${person.email}.</p>`
      : invited &&
        invitations.length === 0 &&
        !problem &&
        html`<p class="note">No invitation to ${person.email} is open. Unless you have accepted it, it has ended: ask whoever invited you for a new one.</p>`;
    // Returns before the queries below, which only the full page needs.
    if (waiting.length > 0) {
      return html`
<section class="narrow">
  <h1>You are invited, ${person.firstName}</h1>
  ${aboutLetter}
  ${note(problem)}
  ${invitationList(waiting, later)}
</section>`;
    }
    const places = await client.query(api.organizations.listForUser, {});
    const firms = places.filter((firm) => !firm.isPersonal);
    const own = places.find((place) => place.isPersonal);
    // Shared matters are asked for through the personal organization. Without one the list is
    // empty and no query is made.
    const shared = own ? await client.query(api.projects.list, { organizationId: own._id, withShared: true }) : [];
    const asked = await client.query(api.joinRequests.myPending, {});
    // Asked only of somebody with neither a firm nor a pending request. In the other cases this is
    // false, which prints nothing.
    const declined = firms.length === 0 && !asked && (await client.query(api.joinRequests.myDeclined, {}));
    // The wording follows the first firm's edition, and that of a law firm when there is none.
    const say = SAY[firms[0]?.edition ?? "firm"];
    // Whoever works for a company alone looks for no law firm.
    const isInDepartment = firms.length > 0 && firms.every(({ edition }) => edition === "in_house");
    // The conditions compare counts with 0 because html leaves out false but prints 0: a bare
    // firms.length before && would put a "0" on the page.
    return html`
<section class="narrow">
  <h1>Welcome, ${person.firstName}</h1>
  ${aboutLetter}
  ${firms.length > 0 && html`<p>You work in ${withStop(firms.map((firm) => firm.name).join(" and "))}${firms.length > 1 && say(" Choose the firm at the top left of the window.")}</p>`}
  ${firms.length === 0 && shared.length > 0 && html`<p>${counted(shared.length, "matter")} ${shared.length === 1 ? "is" : "are"} shared with you. You need no firm of your own for that.</p>`}
  ${firms.length + shared.length > 0 && openApplication}
  ${!invited && firms.length + shared.length + invitations.length === 0 && html`<p>Were you invited? An invitation opens for the address it was mailed to, and you are signed in as ${person.email}. <a href="/sign-in?returnTo=/welcome">Use another address</a></p>`}
  ${invitations.length > 0 && html`<h2>Invitations that wait for you</h2>${invitationList(invitations)}`}
  ${asked && html`<p>You asked to join <b>${withStop(asked.firmName)}</b> Its owners and admins decide on it.</p>`}
  ${declined && html`<p><b>${declined.firmName}</b> declined your request to join. If you belong there, ask an admin to invite ${person.email}.</p>`}
  ${note(problem)}
  <h2>${firms.length > 0 ? say("Set up another firm") : "Set up your firm or legal department"}</h2>
  <form method="post" class="fields">
    <label class="wide">Name<input name="name" required placeholder="Whitcombe Hale LLP"></label>
    <label>Who you are<select name="edition">
      <option value="firm">A law firm</option>
      <option value="in_house">A company's legal department</option>
    </select></label>
    <label>Primary state<select name="state">
      <option value="">Choose later</option>
      ${STATES.map(({ name }) => html`<option>${name}</option>`)}
    </select></label>
    <button class="button">Create it</button>
  </form>
  ${!isInDepartment && joinByHandle}
</section>`;
  },
  // The order decides: an invitation goes before a handle, and a form with neither founds an
  // organization.
  async take({ client }, field) {
    if (field("invitation")) return acceptInvitation(client, field("invitation"));
    if (field("handle")) return client.mutation(api.joinRequests.ask, { handle: field("handle") });
    // Whatever is not exactly in_house becomes firm, so no other text reaches the backend as an
    // edition.
    const edition = field("edition") === "in_house" ? "in_house" : "firm";
    // "Choose later" arrives as an empty primaryState.
    return client.mutation(api.organizations.found, { name: field("name"), edition, primaryState: field("state") });
  },
};

/**
 * Names no time zone, so the times are those of the machine on which the site runs, not the
 * visitor's.
 */
const day = (time: number) => new Date(time).toLocaleString("en-US", { dateStyle: "medium", timeStyle: "short" });

const settingsPage: Page = {
  title: "Your account",
  // Each other sign-in has its own form, whose button sends the id as signIn. This browser's row
  // has no button, and the form below the list sends no field at all.
  show: ({ person, isDone, signIns }) => html`
<section class="narrow">
  <h1>Your account</h1>
  <p>${person.firstName} ${person.lastName}<br><span class="muted">${person.email}</span></p>
  <h2 id="security">Where you are signed in</h2>
  ${isDone && html`<p role="status">Signed out there. An open window of Tolvo Law notices it within five minutes.</p>`}
  <ul class="card sent">${signIns().map(
    ({ id, device, since, usedAt, isThis }) => html`<li>
      <span><b>${device}</b><br><small>Since ${day(since)}, last used ${day(usedAt)}</small></span>
      ${
        isThis
          ? html`<small>This browser</small>`
          : html`<form method="post"><button class="button second" name="signIn" value="${id}" aria-label="Sign out ${device}, since ${day(since)}">Sign out</button></form>`
      }
    </li>`,
  )}</ul>
  <form method="post"><button class="button second">Sign out everywhere else</button></form>
  <h2>Delete</h2>
  <p>This is the local web site of a development start: it deletes no account and no organization. All they hold lies in the folder that <code>--data</code> names; end Tolvo Law and delete that folder.</p>
</section>`,
  // The form for everywhere else gives "" here, which becomes undefined and so ends all sign-ins
  // but this one. An id ends that one alone.
  take: async ({ endSignIns }, field) => endSignIns(field("signIn") || undefined),
};

/**
 * Only reads, so it has no take.
 */
const usagePage: Page = {
  title: "Usage",
  async show({ client }) {
    const me = await client.query(api.users.me, {});
    const firms = (await client.query(api.organizations.listForUser, {})).filter((firm) => !firm.isPersonal);
    // Personal organizations were filtered out above, so when one of these is active, or no user
    // is found, the first firm is shown.
    const firm = firms.find(({ _id }) => _id === me?.activeOrganizationId) ?? firms[0];
    // Covers both having no firm and being a plain member. From here on firm is set and its role
    // is not member.
    if (!firm || firm.role === "member") {
      return html`<section class="narrow"><h1>Usage</h1><p>${SAY[firm?.edition ?? "firm"]("What a firm uses is open to its owners and admins.")}</p></section>`;
    }
    const say = SAY[firm.edition];
    // A firm without an anchor day is counted from day 1.
    const { sinceMs, untilMs } = periodBounds(firm.billingAnchorDay ?? 1, "this");
    // Both reports get the same span, so that the turns, the total and the rows speak of one
    // period.
    const span = { organizationId: firm._id, sinceMs, untilMs };
    const { turns, byUser } = await client.action(api.usageBilling.firmUsageReport, span);
    // The total comes from this report and the rows from the other, so it is not the sum of what
    // is listed.
    const { totalSellingCents } = await client.action(api.spendLimits.firmMatterCosts, span);
    // Printed in UTC: a start at midnight UTC would read as the day before on a machine set to New
    // York time.
    const since = new Date(sinceMs).toLocaleDateString("en-US", { dateStyle: "long", timeZone: "UTC" });
    // A row is labelled by name, else by e-mail, else as the firm's own jobs.
    return html`
<section class="narrow">
  <h1>Usage of ${firm.name}</h1>
  <p>Since ${since}: ${turns.toLocaleString("en-US")} ${turns === 1 ? "turn" : "turns"}, ${dollars(totalSellingCents)}.</p>
  <ul class="card sent">${byUser.map(
    (row) => html`<li><b>${row.name ?? row.email ?? say("Firm jobs")}</b><span>${dollars(row.costCents)}</span></li>`,
  )}</ul>
  <p class="row"><a class="button second" href="tolvo-law://open?path=/firm-admin%3Fsection%3Dbilling">See it by matter</a>
  ${editionProfile(firm.edition).surfaces.clients && html`<a class="button second" href="tolvo-law://open?path=/firm-admin%3Ftab%3Dclients">See costs by client</a>`}</p>
</section>`;
  },
};

/**
 * Turns 123456 into $1,234.56 and 5 into $0.05. It stands below its user, which works because show
 * runs only after the module has loaded.
 */
const dollars = (cents: number) => (cents / 100).toLocaleString("en-US", { style: "currency", currency: "USD" });

const referPage: Page = {
  title: "Refer a colleague",
  async show({ client, problem, isDone }) {
    const { open } = await client.query(api.referrals.mine, {});
    const terms = await client.query(api.referrals.terms, {});
    // The form needs both an open program and terms to show, since agreeing to them is one of its
    // fields.
    if (!open || !terms) {
      return html`<section class="narrow"><h1>Refer a colleague</h1><p>The referral program has not opened yet.</p></section>`;
    }
    return html`
<section class="narrow">
  <h1>Refer a colleague</h1>
  ${isDone && html`<p>Thank you. You can follow it under Settings, Referrals.</p>`}
  ${note(problem)}
  <form method="post" class="fields">
    <label class="wide">Their firm<input name="firmName" required></label>
    <label>Their name<input name="contactName" required></label>
    <label>Their e-mail<input name="contactEmail" type="email" required></label>
    <label class="wide tick"><input type="checkbox" name="consent" value="yes" required> They know that I give you their name</label>
    <label class="wide tick"><input type="checkbox" name="terms" value="yes" required> I agree to the terms below</label>
    <button class="button">Refer them</button>
  </form>
  <details><summary>${terms.title}</summary><blockquote>${terms.text}</blockquote></details>
</section>`;
  },
  async take({ client }, field) {
    // A mutation of its own, before the referral: if refer then refuses, the terms stay accepted.
    if (field("terms") === "yes") await client.mutation(api.referrals.acceptTerms, {});
    const [firmName, contactName, contactEmail] = [field("firmName"), field("contactName"), field("contactEmail")];
    // A ticked box sends yes and an unticked one sends nothing, which becomes false.
    const consent = field("consent") === "yes";
    return client.mutation(api.referrals.refer, {
      firmName,
      contactName,
      contactEmail,
      consent,
      introRequested: false,
    });
  },
};

const staffPage: Page = {
  title: "Support access",
  async show({ client, problem }) {
    const me = await client.query(api.users.me, {});
    // A missing user is treated like an ordinary one, and the grants below are not asked for.
    if (!me || me.role === "user") {
      return html`<section class="narrow"><h1>For Tolvo's staff</h1><p>This page is for the people who help firms.</p></section>`;
    }
    const grants = await client.query(api.supportAccess.listMine, {});
    // Grants have two wordings: active ones are open, and any other status reads as waiting for
    // the firm.
    return html`
<section class="narrow">
  <h1>Support access</h1>
  ${grants.length === 0 && html`<p>You have proposed no access, and no firm is open to you.</p>`}
  <ul class="card sent">${grants.map(
    (grant) =>
      html`<li><b>${grant.firmName}</b><span>${grant.status === "active" ? "open to you" : "waits for the firm"}</span></li>`,
  )}</ul>
  <h2>Propose access to a firm</h2>
  ${note(problem)}
  <form method="post" class="fields">
    <label>The firm's handle<input name="handle" required placeholder="whitcombe-hale"></label>
    <label>For how many days<input name="days" inputmode="numeric" placeholder="until revoked"></label>
    <label class="wide">Reason, which the firm reads<input name="reason" required></label>
    <button class="button">Propose it</button>
  </form>
</section>`;
  },
  async take({ client }, field) {
    // A blank field leaves days out altogether, which the form calls "until revoked". Converted
    // directly, a blank would become 0 days. "14" gives { days: 14 }.
    const days = field("days") ? { days: Number(field("days")) } : {};
    return client.mutation(api.supportAccess.propose, { handle: field("handle"), reason: field("reason"), ...days });
  },
};
