/** What the assistant reads when its work is sent back: each line names the file, the fault and the way out. */
import { TOLVO_BUILD_DIR } from "../../../shared/workspace-paths";

/**
 * No full stop here: courtFormat and broken go on with a parenthesis and close the sentence
 * themselves.
 */
const REBUILD = "Rebuild it with the skill builder";
/**
 * Breaks off after "until it", so each use must supply the verb: "does" in emptyBody, "is mended"
 * in unsaved, "is fixed" in broken.
 */
const NOT_SAVED = "It will NOT be saved to the matter until it";

/**
 * Each entry returns one list item, "- name: …", with no line break at its end, ready to be an
 * element of the `lines` that section joins. The arguments go in as they come, so a line break
 * within one would split the item.
 */
export const FAILURES = {
  // Both arguments are strings, so the compiler won't notice a swap, and a swap would tell the
  // assistant to delete the document that was there first.
  nearTwin: (name: string, twin: string) =>
    `- ${name}: this is a NEW file, and its name is one letter away from an existing one, "${twin}". If it is meant to be that document, write your changes to "${twin}" and delete "${name}". If they are different documents, leave both and say in your reply which is which.`,
  // The slash behind the build folder is added in the text, so the constant has to come without
  // one.
  workingCopy: (name: string, marker: string) =>
    `- ${name}: this is a NEW file, and its name ends in "${marker}", which marks a version or a working copy. A draft has ONE file: the app keeps every earlier version under that draft's History, and the attorney sees each extra file as a separate document. If this is a revision of a draft that already exists, write it to THAT draft's file and delete this one. If it is a build, test or check copy, delete it (working copies belong in ${TOLVO_BUILD_DIR}/). Keep it only if the attorney asked for a separate document under this name, and say so in your reply.`,
  notWritten: (name: string) =>
    `- ${name}: it is as it was before, because your call was refused. Read it, keep what people have changed in it, and write it now. If it shall stay as it is, tell the user plainly that nothing was changed in it.`,
  // `detail` must be a whole sentence with its own full stop, because the next sentence follows it
  // directly. The same holds for `defect`, `mismatch` and the `detail` of unsaved and broken.
  // NOT_SAVED doesn't fit here: the drawn PDF is to be deleted, so there is no "until".
  drawnRecord: (name: string, detail: string) =>
    `- ${name}: ${detail} Rebuild it with the evidence-packet skill: each exhibit's \`file\` is the source PDF (a related matter's file at its Related Matters/ path) and \`pages\` picks the cited pages, so the set holds the real pages. If you can't get a file, give that exhibit an \`insert\` slip sheet and tell the attorney exactly which file and pages to add. Delete the drawn PDF. It will NOT be saved to the matter.`,
  emptyBody: (name: string) =>
    `- ${name}: the document body is EMPTY (no text at all). The render produced nothing — rebuild the file with the skill builder and confirm it has content. ${NOT_SAVED} does; the previous version stays current.`,
  // `around` should contain the placeholder with some words on both sides, since the same blank
  // can occur more than once in a paper.
  placeholder: (name: string, placeholder: string, around: string) =>
    `- ${name}: "${placeholder}" was left to be filled in ("${around}"). Put in what the matter or the user says. If it has to stay open, leave it and name it in your reply.`,
  // Takes one full stop off the end of the note, because the template adds its own: "The sum
  // differs." would otherwise end in two. A note without one passes unchanged.
  unconfirmed: (name: string, note: string) =>
    `- ${name}: ${note.replace(/\.$/, "")}. Where it is right as far as you can tell, leave it, and ask the user in your reply to confirm it.`,
  // Joined by semicolons, since a citation often has commas of its own. The list must not be
  // empty, or the sentence would name nothing.
  uncheckedAuthorities: (name: string, citations: readonly string[]) =>
    `- ${name}: no source at hand could confirm ${citations.join("; ")}. What the attorney or a document of the matter gave you may stay: ask the user in your reply to confirm it. What you cite from memory goes out, with what you say it holds, or becomes [AUTHORITY NEEDED: …].`,
  notInOpinion: (name: string, caseName: string, quote: string) =>
    `- ${name}: “${quote}” is quoted from ${caseName}, but these words don't stand in its opinion. Quote what readOpinion returns, word for word, or take the quotation out. Make sure that the opinion says what you cite it for.`,
  // Unlike notInOpinion, this doesn't say that the words are wrong, only that they weren't
  // compared. The cause isn't passed in, so the text lists the possible ones.
  unreadOpinion: (name: string, caseName: string) =>
    `- ${name}: not all that it quotes from ${caseName} could be compared with the opinion: it can't be read here, a quotation is too long or isn't closed, or its sentence names several cases and none that was read has the words. Words from memory go out. Leave them only where the attorney or a document of the matter gave them to you, and say in your reply that they weren't compared with the opinion.`,
  // Such a file is saved all the same, with a mark, which is why the ending is written out here
  // and NOT_SAVED isn't used.
  courtFormat: (name: string, defect: string) =>
    `- ${name}: it does NOT meet the court's rules — ${defect} ${REBUILD} (fix the spec — e.g. the court_format, the font, "wordLimit" — never hand-edit the file). It is saved to the matter marked as not meeting the court's rules until it does.`,
  filingForm: (name: string, mismatch: string, sourceTitle: string) =>
    `- ${name}: ${mismatch} The attorney has confirmed the form of "${sourceTitle}": it is in your instructions ("THIS MATTER'S FILING FORM"), or you reported it in this turn. Fix the spec and rebuild with the skill builder; if the court's rules require the difference, say so in your reply and leave it.`,
  unsaved: (name: string, detail: string) => `- ${name}: ${detail} ${NOT_SAVED} is mended.`,
  // Says that the previous version stays current, as emptyBody does, so that the assistant doesn't
  // take the refused file for the one in force.
  broken: (name: string, detail: string) =>
    `- ${name}: the document is BROKEN — ${detail} ${REBUILD} (for a letter on a letterhead template — the firm's or a template document in the matter — use demand-letter's make_letter.py with a \`letterhead\` block pointing at that template). NEVER deep-copy template paragraphs to make new ones. ${NOT_SAVED} is fixed; the previous version stays current.`,
};

/**
 * Each heading ends in a colon and introduces the list that section puts below it.
 */
export const HEADINGS = {
  deliveryGate:
    "[Delivery gate] Before finishing, fix these requirement failures in the deliverables you wrote this turn (edit the files in place, using the appropriate skill builder):",
  filingSet:
    "[Filing set review] These papers are filed together, so they must agree with each other and must not say more than the sworn declaration supports. Fix each item in the files in place — or, if it is right as written, say why. Either way, list every item below in your reply to the user with what you did about it, so the attorney sees it:",
  reviewingAttorney:
    "[Reviewing attorney — pre-delivery review] Address each finding before finishing (fix the deliverable files in place; use legalResearch where a finding needs authority):",
};

/** The user has both replies before them: said again, the first one reads like a mistake. */
export const REPLY_STAYS =
  "Your reply above stays on the user's screen. When you are done, write only what has changed since, name each sum, date or statement in it that no longer holds, and repeat neither it nor its next steps.";

/**
 * Doesn't go through section, because a closing instruction has to follow the list.
 */
export function notCheckedMessage(lines: readonly string[]): string | undefined {
  // Without this, an empty list would still announce that checks had not run, and name no file.
  if (lines.length === 0) return undefined;
  return [
    "[Some checks did not run] The delivery checks (record quotes, claims that a record is missing, court-rule citations, the reviewing model) did not all run on these files:",
    ...lines,
    "If you rebuild one, it is checked again before you finish. For any you leave as it is, tell the user in one plain sentence which check did not run on it.",
  ].join("\n");
}

/**
 * section("H:", ["- a", "- b"]) gives three lines, the heading first. With no lines it gives
 * undefined, so that no heading stands over nothing.
 */
export const section = (heading: string, lines: readonly string[]): string | undefined =>
  lines.length > 0 ? [heading, ...lines].join("\n") : undefined;
