/** What somebody is invited to, on the web site: whole firms and single matters, to accept or to leave for later. */
import type { ConvexHttpClient } from "convex/browser";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { SAY } from "../../../shared/edition-words";
import { JOINING_AS_GUEST } from "../../../shared/matters/joining-as-guest";
import { html, type Markup } from "./html";

/** `key` says what to accept, as the page's form sends it. */
export type Invitation = { key: string; firmName: string; inviterEmail: string; text: string };

const ROLE_WORD: Partial<Record<string, string>> = { owner: "an owner", admin: "a firm admin" };

export async function openInvitations(client: ConvexHttpClient): Promise<Invitation[]> {
  const toFirms = await client.query(api.teamInvites.listMyPending, {});
  const toMatters = await client.query(api.projectInvites.listMyPending, {});
  return [
    ...toFirms.map(({ _id, firmName, inviterName, inviterEmail, role, edition, isGuest }) => ({
      key: `firm ${_id}`,
      firmName,
      inviterEmail,
      text: `${inviterName ?? "A colleague"} invites you to work there as ${SAY[edition](ROLE_WORD[role] ?? "a member")}.${isGuest ? ` ${SAY[edition](JOINING_AS_GUEST)}` : ""}`,
    })),
    ...toMatters.map(({ _id, firmName, inviterName, inviterEmail, matterName }) => ({
      key: `matter ${_id}`,
      firmName,
      inviterEmail,
      text: `${inviterName || "A colleague"} shares the matter “${matterName}” with you.`,
    })),
  ];
}

export async function acceptInvitation(client: ConvexHttpClient, key: string): Promise<unknown> {
  const [kind, id = ""] = key.split(" ");
  if (kind === "firm") return client.mutation(api.teamInvites.acceptOwn, { inviteId: id as Id<"teamInvites"> });
  return client.mutation(api.projectInvites.acceptOwn, { inviteId: id as Id<"projectInvites"> });
}

/** With `later` each can be left for later, too: these are the keys of those that were. */
export const invitationList = (invitations: readonly Invitation[], later?: readonly string[]): Markup => html`
  <ul class="card sent">${invitations.map(
    ({ key, firmName, inviterEmail, text }) => html`<li>
      <span><b>${firmName}</b><br>${text}<br><small>${inviterEmail}</small></span>
      <form method="post" class="row">
        <button class="button" name="invitation" value="${key}" aria-label="Accept the invitation of ${firmName}">Accept</button>
        ${later && html`<a class="button second" href="/welcome?${new URLSearchParams([...later, key].map((each) => ["later", each]))}">Not now</a>`}
      </form>
    </li>`,
  )}</ul>`;
