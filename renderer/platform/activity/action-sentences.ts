/** What each action of the audit log reads as, after the name of whoever did it. */
import type { Say } from "../../../shared/edition-words";
import { courtNameFor, stateNameFor } from "../../../shared/legal/courts/forums";
import { counted } from "../../../shared/text/counted";
import { type EntryMetadata, flag, number, spaced, text } from "./entry-metadata";

/**
 * Looked up by the name of the action. A plain string serves where nothing varies; a function
 * builds the sentence from the entry's metadata. Details may be missing, so the functions have
 * words to fall back on: `||` also replaces an empty text, while `??` replaces only null or
 * undefined. `say` is for words that depend on the edition. Sentences begin in lower case, as a
 * name goes before them.
 */
export const SENTENCES: Readonly<Record<string, string | ((metadata: EntryMetadata, say: Say) => string)>> = {
  "doc.upload": (m) => {
    // Where a paper came from may be asked in court: whoever let it in has not sent it.
    const [filename, sender] = [text(m, "filename") || "a document", text(m, "fromName")];
    // With a sender it reads "accepted brief.pdf from Ann Lee", without one "uploaded brief.pdf".
    return sender ? `accepted ${filename} from ${sender}` : `uploaded ${filename}`;
  },
  "doc.web_capture": (m) => `filed the web page ${text(m, "filename") || ""}`.trimEnd(),
  "doc.delete": (m) => `removed ${text(m, "filename") || "a document"}`,
  "doc.open": (m) => `opened ${text(m, "filename") || "a document"}`,
  "doc.archive": (m) => `${m.archived === false ? "brought back" : "archived"} ${text(m, "filename") || "a document"}`,
  "doc.provenance": (m, say) =>
    `marked ${text(m, "filename") || "a document"} as ${say(spaced(m, "provenance") ?? "of unknown origin")}`,
  "doc.retry_extraction": "re-ran extraction",
  "doc.sound": (m) => `sent the sound of ${text(m, "filename") || "a recording"} to be written down`,
  "doc.ocr_confirm": (m) => `approved reading ${number(m, "documents") || "the"} held documents`,
  "doc.ocr_skip": (m) => `skipped reading ${number(m, "documents") || "the"} held documents`,
  "doc.reprocess_sweep": (m) => {
    // A missing count and a count of 0 both leave the number out: 12 gives "re-processed 12
    // documents after a system interruption", 0 gives "re-processed documents after a system
    // interruption".
    const count = number(m, "count");
    return `re-processed ${count ? `${count} ` : ""}documents after a system interruption`;
  },
  "doc.generated": (m) => `drafted ${text(m, "filename") || "a document"}`,
  "doc.generated.revised": (m) => {
    // The entry holds only the new version, and the one before is worked out from it: 3 gives "v2
    // → v3". Without a version that part is left off, and without a filename the version isn't
    // mentioned either.
    const [filename, version] = [text(m, "filename"), number(m, "versionNumber")];
    if (!filename) return "revised a draft";
    return `revised ${filename}${version ? ` · v${version - 1} → v${version}` : ""}`;
  },
  "doc.privilege_confirm": (m) => {
    // The text under the key "flag" names the privilege; it has nothing to do with the helper
    // `flag`, which reads the yes or no under "bulk". That one decides between proposals accepted
    // together and a single confirmation.
    const privilege = spaced(m, "flag") ?? "privilege";
    return flag(m, "bulk")
      ? `accepted Tolvo's privilege proposals (${privilege})`
      : `confirmed privilege as ${privilege}`;
  },
  "doc.dedup_resolve": (m) => `resolved a duplicate — ${spaced(m, "decision") ?? "resolved"}`,
  "doc.consent.upload_confirmed": (m) => {
    // Tested against undefined and not for truth, so that a recorded 0 is still told as a number.
    const files = number(m, "fileCount");
    return files === undefined ? "confirmed an upload" : `confirmed an upload of ${counted(files, "file")}`;
  },

  "party.create": (m) => `added ${text(m, "name") || "a party"}`,
  "party.alias_added": (m) => {
    // Without the alias the quotation marks would stand around nothing, so the sentence is worded
    // differently and still says whose name it was.
    const [who, alias] = [text(m, "partyName") ?? "a party", text(m, "alias")];
    return alias ? `recorded "${alias}" as another name for ${who}` : `added another name for ${who}`;
  },
  "party.rename": (m) => `renamed ${text(m, "former") ?? "a party"} to ${text(m, "partyName") ?? "another name"}`,
  "party.name_removed": (m) =>
    `removed "${text(m, "removed") ?? ""}" from the other names of ${text(m, "partyName") ?? "a party"}`,
  "party.linked_existing": (m) => {
    // Roles that the person already has go in brackets after the name: "linked existing party Ann
    // Lee (witness) as client". Without any, the brackets go too.
    const others = text(m, "otherRoles");
    const who = `${text(m, "partyName") ?? "an existing person"}${others ? ` (${others})` : ""}`;
    return `linked existing party ${who} as ${spaced(m, "role") ?? "party"}`;
  },
  "party.merge": (m) =>
    `merged ${text(m, "mergedName") ?? "a duplicate record"} into ${text(m, "keepName") ?? "another record"}`,
  "party.contact_change": (m) => {
    // `what` names the detail that changed, and counts as an address when the entry doesn't say.
    // The former value is added only if there was one: "changed the phone of Ann Lee (was
    // 555-0133)".
    const [what, former] = [text(m, "what") ?? "address", text(m, "former")];
    return `changed the ${what} of ${text(m, "partyName") ?? "a party"}${former ? ` (was ${former})` : ""}`;
  },
  "party.archive": (m) => `closed ${text(m, "name") || "a client"}`,
  "party.unarchive": (m) => `reopened ${text(m, "name") || "a client"}`,
  "party.delete": (m) => {
    // Without a name the sentence also drops the remark on recovery.
    const name = text(m, "name");
    return name ? `deleted ${name} (recoverable for 30 days)` : "deleted a party";
  },
  "party.restore": (m) => `restored ${text(m, "name") || "a party"}`,
  "party.hard_delete": (m) => `erased ${text(m, "name") || "a party"} permanently`,
  "client.mark": (m, say) => {
    // `say` is used in two ways: as a template tag when a value goes into the sentence, and as a
    // plain call when the words are fixed.
    const name = text(m, "partyName");
    return name ? say`marked ${name} as a client of the firm` : say("marked a client of the firm");
  },

  "matter_party.add": (m, say) => `added ${inRole(m, say)}${bySetup(m) ? " (matter setup)" : ""}`,
  "matter_party.update": (m, say) => {
    // Only what is noted about them was changed.
    if (text(m, "role") === undefined) return `changed the notes about ${text(m, "partyName") ?? "a party"}`;
    // Reached only when the entry has a role. The parts are joined in a fixed order: "set Ann Lee
    // as client (was witness) — matter setup — reason: …". The former role goes through `say` like
    // the new one, while the reason is given as it was written.
    const [before, reason] = [spaced(m, "fromRole"), text(m, "roleConflictReason")];
    const was = before === undefined ? "" : ` (was ${say(before)})`;
    const why = reason === undefined ? "" : ` — reason: ${reason}`;
    return `set ${inRole(m, say)}${was}${bySetup(m) ? " — matter setup" : ""}${why}`;
  },
  "matter_party.remove": (m) =>
    m.via === "dedupe_backfill" ? "removed a duplicate party link" : "removed a party from the matter",
  "matter_team.assign": (m) => {
    // The same event reads in two ways: "set the paralegal (matter setup)" when setup did it,
    // "assigned a paralegal" when somebody did so by hand.
    const role = spaced(m, "role") ?? "team member";
    return bySetup(m) ? `set the ${role} (matter setup)` : `assigned a ${role}`;
  },
  "matter_team.unassign": (m) => `took ${text(m, "name") || "somebody"} off the team`,

  "matter_guest.invite": (m, say) => say`invited ${text(m, "email") ?? "somebody"} from outside the firm`,
  "matter_guest.uninvite": (m) => `withdrew the invitation of ${text(m, "email") ?? "somebody"}`,
  "matter_guest.join": "joined from outside the firm",
  "matter_guest.join_firm": (_, say) =>
    say("joined the firm and is no guest any more: put them on the team to let them in again"),
  "matter_guest.remove": (m, say) => say`ended the access of ${text(m, "name") ?? "somebody"} from outside the firm`,

  "member.invite": (m, say) => say`invited ${text(m, "email") ?? "somebody"} into the firm as ${inFirm(m)}`,
  "member.uninvite": (m) => `withdrew the invitation of ${text(m, "email") ?? "somebody"}`,
  "member.join": (m, say) => say`joined the firm as ${inFirm(m)}`,
  "member.approve": (m, say) => say`let ${text(m, "name") ?? "somebody"} into the firm`,
  "member.role": (m, say) => say`made ${text(m, "name") ?? "somebody"} ${inFirm(m)} of the firm`,
  "member.remove": (m, say) => say`ended the access of ${text(m, "name") ?? "somebody"} to the firm`,

  "member.rename": (m) =>
    `changed their own name from ${text(m, "former") ?? "another"} to ${text(m, "name") ?? "this one"}`,

  "firm.change": (m, say) => {
    // The former value is joined on after `say` has done its work, and so isn't part of the text
    // handed to it.
    const former = text(m, "former");
    return `${say`changed the ${text(m, "what") ?? "record"} of the firm`}${former ? ` (was ${former})` : ""}`;
  },

  "matter.fee_change": (m) => `changed the fee to ${spaced(m, "kind") ?? "another one"}`,
  "matter.filing_form": (m) =>
    `had court papers look and be signed as in ${text(m, "title") ?? "a filed one"} (${text(m, "signer") ?? "no name"})`,
  "matter.filing_form_stop": "had court papers no longer follow a filed one",
  "matter.files_asked": (m) => `asked ${text(m, "email") ?? "somebody"} for files over a link`,
  "matter.client_change": (m, say) => say`made ${text(m, "partyName") ?? "somebody else"} the client`,
  "matter.fact_change": (m) => {
    // The entry keeps the former value in its stored form, which has to be turned into a name
    // before it can be read.
    const stored = spaced(m, "former");
    // A jurisdiction is looked up as a state first, and as a court if that finds nothing; any
    // other fact goes straight to the courts. If there is no name either way, the bracket with the
    // former value is left out.
    const former = (text(m, "what") === "jurisdiction" && stateNameFor(stored)) || courtNameFor(stored);
    return `changed the matter's ${text(m, "what") ?? "record"}${former ? ` (was ${former})` : ""}`;
  },
  "matter.date_add": (m) => `put ${text(m, "title") ?? "a date"} on the calendar`,
  "matter.date_confirm": (m) => `confirmed ${text(m, "title") ?? "a date"} on the calendar`,
  "matter.date_remove": (m) => `took ${text(m, "title") ?? "a date"} off the calendar`,
  "matter.deadline_status": (m) => {
    // Where there is little room the end is cut off, so that what was done comes first.
    const title = text(m, "title") ?? "a date";
    // An entry without `closed` means that the deadline is open again. Of the values it may hold,
    // "done" reads as done and any other as not needed.
    if (m.closed === undefined) return `reopened the deadline ${title}`;
    return `marked as ${m.closed === "done" ? "done" : "not needed"}: ${title}`;
  },
  "matter.date_restore": (m) => `put ${text(m, "title") ?? "a date"} back on the calendar`,
  "matter.setup_confirm": (m, say) =>
    `confirmed matter setup${flag(m, "clientChanged") ? say(" and changed who the client is") : ""}`,
  "matter.setup_undo": (m) => {
    // A missing number counts as 0, so that the sentence keeps both halves and never reads
    // "undefined".
    const [restored, removed] = [number(m, "restoredRows") ?? 0, number(m, "removedRows") ?? 0];
    return `undid the last matter setup (${counted(restored, "role")} restored, ${counted(removed, "added link")} removed)`;
  },
  "matter.set_delete": (m) => `deleted the set ${text(m, "name") ?? "of documents"} (its documents stay)`,
  "matter.conflict_check.run": (m) => {
    // An entry without a count reads like one with 0 hits, and returns before the waiver is looked
    // at: "waived" is told only where there were hits.
    const hits = number(m, "hitCount") ?? 0;
    if (hits === 0) return "ran a conflict check — no hits";
    return `ran a conflict check — ${counted(hits, "hit")}${flag(m, "waived") ? ", waived" : ""}`;
  },
  "matter.conflict_reviewed": "reviewed a possible conflict",
  "matter.joined": "connected this matter with others",
  "matter.parted": "disconnected this matter from others",
  "matter.import_link": "linked the matter to its folder",
  "matter.export": "exported the matter",
  "matter.delete": "deleted the matter",
  "matter.restore": "restored the matter",
  "matter.create": "created the matter",
  "matter.archive": "closed the matter",
  "matter.unarchive": "reopened the matter",
  "matter.close": "closed the matter",
  "matter.memory.save": "added a note / memory",
  "matter.memory.update": "edited a note / memory",
  "matter.memory.delete": "deleted a note / memory",
  "matter.memory.propose": "had Tolvo propose a firm memory",
  "matter.memory.accept": "accepted a firm memory",
  "matter.memory.dismiss": "dismissed a proposed firm memory",

  "chat.create": "started a chat",
  "chat.filed": "moved a chat here from Research",
  "chat.delete": (m) => `deleted the chat ${text(m, "title") ?? "without a name"}`,
  "chat.restart": (m) => `removed the latest messages of the chat ${text(m, "title") ?? "without a name"}`,
  "chat.late_completion": "had an answer finish after losing contact",
  "support.access_approved": "let Tolvo's support staff in",
  "support.access_declined": "declined support access",
  "support.access_ended": "ended support access",
  "support.access_viewed": "opened this on support access",
  "support.access_used": "made a change on support access",
  "support.download": (m) => `fetched ${text(m, "filename") ?? "a document"} on support access`,

  "auth.session_revoked": (m) => (m.scope === "others" ? "signed out every other device" : "signed a device out"),
  "auth.passkey_enrolled": (m) =>
    `${flag(m, "reenrolled") ? "re-enabled" : "turned on"} fingerprint sign-in${byDevice(m)}`,
  "auth.passkey_revoked": (m) => `removed fingerprint sign-in${byDevice(m)}`,
  "auth.passkey_used": (m) => `signed in with a fingerprint${byDevice(m)}`,
};

/** "<provider> on <device>", or whichever of them is known: what somebody signed in with. */
export function provider(metadata: EntryMetadata): string | undefined {
  // Missing and empty texts are both dropped before joining. With both known the result is
  // "provider on device"; with one, it stands by itself without the "on".
  const known = [text(metadata, "provider"), text(metadata, "device")].filter(Boolean);
  // Undefined and not an empty string when neither is known, which the return type makes callers
  // deal with.
  return known.length > 0 ? known.join(" on ") : undefined;
}

/**
 * Brings its own leading space and brackets, so that the sentences on signing in can append it
 * directly, and end cleanly when nothing is known.
 */
function byDevice(metadata: EntryMetadata): string {
  const where = provider(metadata);
  return where ? ` (${where})` : "";
}

/**
 * Marks what confirming a matter's setup did on its own account, as against a change made by hand.
 * The party and team sentences add "matter setup" on the strength of it.
 */
const bySetup = (metadata: EntryMetadata) => metadata.via === "setup_confirm";
/**
 * The article is part of the words, since the sentences put nothing before them: "joined the firm
 * as an admin". Any other role, and a missing one, reads as "a member".
 */
const inFirm = (metadata: EntryMetadata) =>
  ({ owner: "an owner", admin: "an admin" })[text(metadata, "role") ?? ""] ?? "a member";
/**
 * Only the role goes through `say`; the name of the party stands as recorded. With both missing it
 * gives "a party as" followed by the word for a party, so the sentences for adding and setting a
 * role still read whole.
 */
const inRole = (metadata: EntryMetadata, say: Say) =>
  `${text(metadata, "partyName") ?? "a party"} as ${say(spaced(metadata, "role") ?? "party")}`;
