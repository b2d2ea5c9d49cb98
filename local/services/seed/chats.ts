/** The conversations with the assistant that the example firm has already had. */
import type { MatterName, PersonName } from "./matters";

/**
 * One conversation, kept by names instead of ids, so it can be written down before the backend has
 * given any. The messages stand in the order in which they were said.
 */
export type SeedChat = {
  /**
   * seedFirm looks up the matter's id by this name.
   */
  matter: MatterName;
  owner: PersonName;
  title: string;
  /**
   * Whoever asks need not be the owner: in the long review some questions come from `second`,
   * though the chat belongs to `attorney`.
   */
  messages: { user?: PersonName; text: string }[];
};

/** Assistant messages are those without a `user`. */
export const chats: SeedChat[] = [
  {
    matter: "hartwell",
    owner: "attorney",
    title: "Was the notice of default any good?",
    messages: [
      { user: "attorney", text: "Was the September notice of default good notice under the lease?" },
      {
        text: `**No.** It fails on form, on content and on time.

| Requirement | What the lease says | What the landlord did |
| --- | --- | --- |
| Delivery | Certified mail or overnight courier; "Electronic mail is not notice." [Lease/Retail Lease Agreement.pdf p.4: "Electronic mail is not notice."] | Sent by e-mail only |
| Content | Amount, period and the provision relied on [Lease/Retail Lease Agreement.pdf p.3: "The notice must state the amount claimed, the period it is for and the provision of this Lease on which Landlord relies."] | Names the amount alone |
| Time to cure | Ten days after receipt | Five days from the date of the letter [Correspondence/2026-09-02 Notice of default.pdf p.1: "within five (5) days of the date of this letter"] |

The First Amendment adds a fourth point: notices to the tenant take effect only when the copy to its counsel has also been delivered. No copy came here.`,
      },
      { user: "attorney", text: "And does the November notice to quit cure that?" },
      {
        text: `Not by itself. It came by courier and with a copy to us, so its form is right. But it rests on the September message as the notice of default, and Section 9.3 allows a termination only *after* a default [Lease/Retail Lease Agreement.pdf p.3: "After a default Landlord may end this Lease by a further written notice of at least thirty (30) days."].

Two further points help Ms. Hartwell:

1. The amount is the subject of a good-faith dispute, and she has paid the undisputed part. Section 9.3 bars termination in that case.
2. The disputed $9,870.00 is for the roof membrane, which Section 4.3 keeps out of Operating Costs.`,
      },
    ],
  },
  {
    matter: "reyes",
    owner: "second",
    title: "Questions for the dispatch supervisor",
    messages: [
      { user: "second", text: "What did Dale say he told his supervisor, and when?" },
      {
        text: `He says he told "Ray", more than once, that drivers can't finish the route if they stop before they press the button [Discovery/Deposition of Curtis Dale (excerpt).pdf p.2: "I told Ray. More than once."]. The last time was about two weeks before the crash, in February 2026.

Ray's answer, in his words: "He said everybody else manages."`,
      },
    ],
  },
];

/**
 * Pairs of a topic and a finding. The finding has to read well after "it reads as if", "suggests
 * that" and "the point that", so it begins in lower case and has no full stop.
 */
const TOPICS = [
  ["the color of the May delivery", "nobody at the plant had complained before procurement wrote its letter"],
  ["the laboratory report", "it was ordered two weeks after the rejection, not before it"],
  ["the market price in the second quarter", "buyers at Meridian knew that they could buy for forty cents less"],
  ["the storage temperature in Joliet", "the cooling failed for a weekend while the almonds were in Meridian's hands"],
  ["the cancelled third quarter", "the decision was made on May 11, eleven days before the letter"],
  ["the minimum quantity", "finance had asked procurement to get out of it since March"],
  ["the meeting with June Calloway", "it was called off twice, both times by Meridian"],
] as const;
/**
 * Each has to fit both after "from" and before "writes about".
 */
const CUSTODIANS = ["Lorraine Petty", "Greg Salas", "Procurement's shared mailbox", "Ann Marsh", "the Joliet plant"];

/** A document review of many weeks in one chat: long enough that only a careful list stays quick. */
export function longReview(messages: number): SeedChat {
  // A step gives two messages, a question and its answer, so 2000 messages take 1000 steps. An odd
  // number loses its last one: 2001 gives 2000.
  return {
    matter: "meridian",
    owner: "attorney",
    title: "Document review, batches 1 to 50",
    messages: Array.from({ length: messages / 2 }, (_, i) => reviewStep(i)).flat(),
  };
}

/**
 * Everything follows from i alone, so each run of the seed gets the same chat.
 */
function reviewStep(i: number): SeedChat["messages"] {
  // Steps of 3 through 7 topics go 0, 3, 6, 2, 5, 1, 4 and so reach all of them before one comes
  // again. With 9 topics they would reach only 0, 3 and 6.
  const [topic = "", finding = ""] = TOPICS[(i * 3) % TOPICS.length] ?? [];
  // Goes 0, 2, 4, 1, 3 through the five. With seven names it would stay at the first for ever.
  const custodian = CUSTODIANS[(i * 7) % CUSTODIANS.length];
  // A set has 41 pages, offsets 0 to 40, so the sets follow without a gap: 1000 to 1040, then 1041
  // to 1081.
  const first = 1000 + i * 41;
  // Offset 12 in step 1 is 1041 + 12, written MF-001053.
  const page = (offset: number) => `MF-${String(first + offset).padStart(6, "0")}`;
  const question = [
    `Anything in ${page(0)} to ${page(40)} about ${topic}?`,
    `Next set, ${page(0)} to ${page(40)}, from ${custodian}. What matters?`,
    `Is there more on ${topic}? I'm at ${page(0)}.`,
  ][i % 3];
  // Picked by the same i % 3 as the question, so the two lists must keep the same order: "Three
  // documents matter" answers "What matters?".
  const answer = [
    `Yes. In ${page(12)} ${custodian} writes about ${topic}, and it reads as if ${finding}. The rest of the set is routine.`,
    `Three documents matter:\n\n| Page | What it is | Why it matters |\n| --- | --- | --- |\n| ${page(3)} | E-mail | Mentions ${topic} |\n| ${page(17)} | Spreadsheet | Quantities by week |\n| ${page(29)} | E-mail | Suggests that ${finding} |\n\nI would mark ${page(29)} as hot.`,
    `Only one page.\n\n- **${page(8)}**: a short note on ${topic}.\n- It supports the point that ${finding}.\n- It does not say who decided.`,
  ][i % 3];
  // Every fifth question, at i = 4, 9, 14 and so on, comes from the second attorney.
  return [{ user: i % 5 === 4 ? "second" : "attorney", text: question ?? "" }, { text: answer ?? "" }];
}
