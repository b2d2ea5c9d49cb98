/** What people have written down for the assistant elsewhere than in a matter's notes, in the form of such notes. */
import { SAY } from "../../../shared/edition-words";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createReadable } from "../../access";
import { placeOf } from "../chats/filesRead";
import { lengthByGuest, MAX_LENGTH_BY_GUESTS } from "../guests/roomForNotes";
import { withNotes } from "../parties/longNotes";
import type { RowReader } from "../rowsWithRoom";

const MOST = 200;

const noteOf = <Row extends Id<"documents"> | Id<"parties"> | Id<"missingDocReviews">>(
  _id: Row,
  content: string,
  byGuest = false,
) => ({ _id, content, category: "context" as const, writtenBy: "person" as const, byGuest });

/** Beside single documents. */
export async function notesOnDocuments(ctx: QueryCtx, matter: Doc<"projects">) {
  const matterId = matter._id;
  const isReadable = await createReadable(ctx, matter);
  const noted = (byGuest?: true) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_note", (q) => q.eq("matterId", matterId).gt("agentNote", ""))
      .filter((q) => q.and(q.eq(q.field("archivedAt"), undefined), q.eq(q.field("agentNoteByGuest"), byGuest)))
      .take(MOST);
  let room = MAX_LENGTH_BY_GUESTS;
  const byGuests = (await noted(true)).filter(({ agentNote = "" }) => {
    room -= lengthByGuest(agentNote);
    return room >= 0;
  });
  const documents = [...(await noted()), ...byGuests];
  return Promise.all(
    documents
      .filter(({ _id }) => isReadable(_id))
      .map(async (document) => {
        // Whoever sent the file has named it: between these marks its name doesn't pass for the words of the note.
        const place = (await placeOf(ctx, matterId, document)).replaceAll('"', "'");
        return noteOf(document._id, `On "${place}": ${document.agentNote}`, document.agentNoteByGuest);
      }),
  );
}

/** Where it was asked for papers that the files speak of and don't hold. */
export async function notesOnMissing(ctx: QueryCtx, matterId: Id<"projects">, read: RowReader) {
  const answers = ctx.db
    .query("missingDocReviews")
    .withIndex("by_matter_key", (q) => q.eq("matterId", matterId))
    .filter((q) => q.neq(q.field("note"), undefined));
  return (await read(answers, MOST)).map(({ _id, description, verdict, note, byGuest }) => {
    const answer = verdict === "have_it" ? "it is there" : "it is not needed";
    return noteOf(_id, `On the missing document “${description}”: ${answer}. ${note}`, byGuest);
  });
}

/** What holds for the client on every matter. Guests of one matter don't hear of it. */
export async function notesOnClient(ctx: QueryCtx, { clientPartyId, organizationId }: Doc<"projects">) {
  const record = clientPartyId && (await ctx.db.get(clientPartyId));
  if (!record) return [];
  const client = await withNotes(ctx, record);
  // A legal department's own company is introduced with its background.
  const firm = await ctx.db.get(organizationId);
  const isCompany = firm?.companyPartyId === client._id;
  const facts = [
    ["legal name", client.legalName],
    ["entity type", client.legalForm],
    ["state of organization", client.stateOfOrganization],
    ...(isCompany ? [] : cardOf(client)),
    ["notes for every matter", client.knowledgeNote],
  ];
  const say = SAY[firm?.edition ?? "firm"];
  return facts.flatMap(([label, text]) =>
    text ? [noteOf(client._id, say`The client ${client.name}, ${label}: ${text}`)] : [],
  );
}

/** Letters are addressed, and a client is reached, as the firm has it on the client's card. */
function cardOf(client: Doc<"parties">): [label: string, text: string | undefined][] {
  const { entityType = "individual", aliases = [], phones = [], addresses = [] } = client;
  const entry = (kind: string, value: string, isPreferred?: boolean, notes?: string) =>
    `${value} (${[kind, isPreferred && "preferred", notes].filter(Boolean).join(", ")})`;
  return [
    ["also known as", aliases.join("; ")],
    [entityType === "individual" ? "employer or occupation" : "industry", client.employer],
    ["date of birth", client.dateOfBirth],
    ["primary contact", client.primaryContact],
    ["e-mail", client.email],
    [
      "telephone",
      phones
        .map(({ kind, number, extension, preferred, notes }) =>
          entry(kind, extension ? `${number} ext. ${extension}` : number, preferred, notes),
        )
        .join("; "),
    ],
    ["address", addresses.map(({ kind, value, preferred, notes }) => entry(kind, value, preferred, notes)).join("; ")],
    ["best reached by", client.preferredContactMethod],
    ["background and contact", client.notes],
  ];
}
