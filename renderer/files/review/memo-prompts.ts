/** The words with which Tolvo is asked for a matter's review memo, with a focus for each type of matter. */
const REVIEW_MEMO_BASE =
  "Draft an initial matter review memo and save it as a Word document in the matter's work product. Base it on your full read of the corpus and the Review data, and cover, in order: the matter in brief; the cast and their roles; the key timeline with dates; the documents we hold and anything that seems missing; duplicate or version issues worth flagging; potential privilege concerns; and open questions to investigate next. Cite documents by name where it matters.";

/**
 * The keys are matter types, and each text is a full sentence with no space before it, because it
 * is put behind the base prompt. The type promises a string for every key, yet a matter type not
 * listed here gives undefined, so a lookup has to allow for that.
 */
const REVIEW_MEMO_FOCUS: Readonly<Record<string, string>> = {
  pi: "This is a personal injury matter — focus on: the incident and liability theory, with likely defenses; injuries and treatment to date; insurance coverage, carriers, and limits; medical specials and the damages posture; and the statute of limitations and any pre-suit deadlines.",
  family:
    "This is a family law matter — focus on: the parties and any children; assets, debts, and financial disclosure status; custody and support posture; any need for temporary relief; and upcoming hearings.",
  civil:
    "This is civil litigation — focus on: the claims and defenses; procedural posture and deadlines; the state of discovery; evidence strengths and gaps; and exposure and settlement posture.",
  contract:
    "This is a contract matter — focus on: the operative agreements and their versions; key obligations and deadlines; performance or breach issues; risk allocation (indemnity, liability caps, termination rights); and open negotiation points.",
  criminal:
    "This is a criminal matter — focus on: the charges and exposure; procedural posture and critical dates; the State's evidence; defense theories; and any suppression or speedy-trial issues.",
  employment:
    "This is an employment matter — focus on: the employment timeline and current status; the claims and defenses; wage-and-hour math where it applies; key policies and communications; and administrative deadlines (EEOC and state equivalents).",
  real_estate:
    "This is a real estate matter — focus on: the property and interests at stake; the operative instruments (deeds, leases, contracts); title or survey issues; the closing or dispute timeline; and recording and notice deadlines.",
  estate:
    "This is an estate/probate matter — focus on: the decedent or testator and the family map; the instruments (wills, trusts, codicils) and validity questions; the assets and how they are titled; the creditor claims and their deadlines; and the administration steps ahead.",
  immigration:
    "This is an immigration matter — focus on: current status and history; the relief or petition sought; eligibility issues; evidence gaps; and filing deadlines.",
  ip: "This is an intellectual property matter — focus on: the assets (marks, patents, copyrights, trade secrets) and their registrations; ownership and chain of title; the infringement or licensing posture; and prosecution or enforcement deadlines.",
};

/**
 * Builds the request from the base and, where there is one, the focus. The base asks for a “matter
 * review memo”, words that `findReviewMemo` looks for in the names of documents to recognise an
 * earlier memo; a new wording should be checked against its pattern.
 */
export function reviewMemoPrompt(matterType?: string): string {
  // A missing or empty matter type skips the lookup. Keys match exactly, so “pi” finds its focus
  // while “PI” does not.
  const focus = matterType && REVIEW_MEMO_FOCUS[matterType];
  // For “pi” the result is the base, one space and the personal injury sentence; for a type
  // without an entry it is the base alone.
  return focus ? `${REVIEW_MEMO_BASE} ${focus}` : REVIEW_MEMO_BASE;
}

/**
 * Passed through `say` by the People column before it is sent, unlike the timeline prompt. It
 * refers to the client, which the other does not.
 */
export const PEOPLE_MEMO_PROMPT =
  "Draft a memo on the people and entities in this matter and save it as a Word document in the matter's work product. For each person or entity found reading the file, give who they are, their role, any aliases or former names, their relationship to the client and each other, and the documents they appear in. Cite documents by name.";

/**
 * Sent as it stands by the Timeline column. It asks for the events of the file itself and not for
 * the entries listed on the page, so the memo may hold more than the column shows.
 */
export const TIMELINE_MEMO_PROMPT =
  "Draft a chronology memo for this matter and save it as a Word document in the matter's work product. List every dated event of the file in date order, with its date, what happened, who was involved and the document it comes from. Flag any date conflicts between the documents and any gaps where something must have happened that no document shows.";
