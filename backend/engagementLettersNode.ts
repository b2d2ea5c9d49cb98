/*
 * Writes the letter by which a client engages the firm and saves it as a Word document. An action
 * can't read the database itself, so `generate` first asks the internal query `collect` for one
 * bundle of facts and passes that on to `saveLetter`. Access and the letter's status are checked
 * in `collect`, before anything is written. The wording is put together from the facts alone, and
 * the same paragraphs serve both ways of saving: on the firm's letterhead, or in a plain file when
 * there is none.
 */
import { v } from "convex/values";
import { addressText } from "../shared/text/address-text";
import { withStop } from "../shared/text/with-stop";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { type ActionCtx, action, internalQuery } from "./_generated/server";
import { findRecord } from "./access";
import { inOrder } from "./lib/clientPapers/writtenNames";
import { fileNameFrom, saveFile, saveMade } from "./lib/drafts/writeIntoDrafts";
import { invalid, notFound } from "./lib/errors";
import { dayOf } from "./lib/firm/firmDays";
import { findLetterhead } from "./lib/firm/letterheads";
import { findOfficeOf, findPrimaryOffice } from "./lib/firm/offices";
import { findLead } from "./lib/matters/matterRecords";
import { personName } from "./lib/people";
import { DOCX_MIME, type Paragraph, writeWord } from "./lib/word/wordFile";
import { writeOnLetterhead } from "./lib/word/wordService";

type Facts = {
  matterId: Id<"projects">;
  matterName: string;
  clientName: string;
  clientAddress?: string;
  firmName: string;
  firmAddress?: string;
  signer: string;
  /**
   * The whole row, because `feeText` chooses its sentences by the kind of fee and by which amounts
   * are set.
   */
  fee: Doc<"feeArrangements">;
  caseNumber?: string;
  /**
   * Set only while the firm's letterhead is enabled; without it `saveLetter` makes a plain file.
   */
  letterheadKey?: string;
  timeZone?: string;
};

/**
 * Shared by `generate` and `collect`, so that the arguments can be passed on as they came.
 */
const letter = { engagementLetterId: v.id("engagementLetters") };

/** Writes the letter by which a client engages the firm, from what is on file. */
export const generate = action({
  args: letter,
  handler: async (ctx, args): Promise<null> => {
    const facts = await ctx.runQuery(internal.engagementLettersNode.collect, args);
    // Null stands for a missing or closed letter, matter, firm or fee alike. A letter no longer in
    // draft and a matter without a client are refused inside `collect`, with messages of their
    // own.
    if (!facts) return notFound("This engagement letter is no longer there, or not open to you.");
    const { matterId, clientName } = facts;
    const filename = `Engagement letter - ${fileNameFrom(clientName)}.docx`;
    const letterId = args.engagementLetterId;
    await saveLetter(ctx, { matterId, filename, contentType: DOCX_MIME, by: "Tolvo", letterId }, facts);
    return null;
  },
});

function saveLetter(ctx: ActionCtx, paper: Parameters<typeof saveMade>[1], facts: Facts): Promise<Id<"documents">> {
  const { firmName, firmAddress, letterheadKey, clientName } = facts;
  // The day is taken in the firm's time zone: late in the evening in New York it is already
  // tomorrow in UTC. Text and letterhead share this one date.
  const date = dayOf(Date.now(), facts.timeZone);
  const paragraphs = wordsOf(facts, date);
  if (!letterheadKey) {
    // A plain file has no printed head, so the firm's name and address open it. Without an address
    // only the name is left, with no empty line after it.
    const head = { text: [firmName, firmAddress].filter(Boolean).join("\n"), bold: true };
    return saveFile(ctx, { ...paper, content: writeWord([head, ...paragraphs]) });
  }
  const values = {
    "[Recipient Name]": clientName,
    "[Client Name]": clientName,
    "[Month D, YYYY]": date,
    "[Matter Name]": facts.matterName,
    "[Case No. / File No.]": facts.caseNumber ?? "",
    "[Attorney Name]": facts.signer,
  };
  return saveMade(ctx, paper, async (storageKey) => {
    // The file is written under the key that `saveMade` hands in, and its size in bytes is handed
    // back. No result means that nothing could be written, and the person is told why.
    const written = await writeOnLetterhead(letterheadKey, storageKey, { paragraphs, values });
    return written?.sizeBytes ?? invalid("The firm's letterhead is too large to write on. Upload a smaller one.");
  });
}

function wordsOf({ matterName, clientName, clientAddress, firmName, signer, fee }: Facts, date: string): Paragraph[] {
  return [
    { text: date },
    { text: [clientName, clientAddress].filter(Boolean).join("\n") },
    { text: `Re: Engagement of ${firmName} - ${matterName}`, bold: true },
    { text: `Dear ${clientName}:` },
    {
      text: `Thank you for engaging ${withStop(firmName)} This letter sets out the terms on which we will represent you.`,
    },
    { text: "Scope of the engagement", style: "heading", bold: true },
    { text: `We will represent you in the following matter: ${withStop(matterName)}` },
    { text: "Fees", style: "heading", bold: true },
    { text: feeText(fee) },
    ...(fee.notes ? [{ text: fee.notes }] : []),
    { text: "Costs", style: "heading", bold: true },
    {
      text: `Filing fees, expert fees and other expenses are charged in addition, at what they cost us${fee.contingencyBps === undefined ? "" : ", whether or not anything is recovered"}.`,
    },
    { text: "Ending the engagement", style: "heading", bold: true },
    {
      text: "You may end this engagement at any time by writing to us. We may withdraw as the rules of our profession allow.",
    },
    { text: "If you agree, please sign below and return a copy to us." },
    // Without a lead attorney the firm itself signs.
    { text: `Sincerely,\n\n\n${[...new Set([signer, firmName])].join("\n")}` },
    { text: `Agreed:\n\n\n____________________\n${clientName}\n\nDate: ____________________` },
  ];
}

/**
 * One sentence for each amount that is set, so a mixed fee reads as several. With `contingencyBps`
 * 3333 and `retainerCents` 250000 the letter names 33.33% of what is recovered and a retainer of
 * $2,500.00.
 */
function feeText(fee: Doc<"feeArrangements">): string {
  const dollars = (cents = 0) => (cents / 100).toLocaleString("en-US", { style: "currency", currency: "USD" });
  const percent = `${((fee.contingencyBps ?? 0) / 100).toLocaleString("en-US")}%`;
  // Compared with undefined and not by truth, so that an amount of 0 still gets its sentence.
  const parts = [
    fee.contingencyBps === undefined
      ? ""
      : `Our fee is ${percent} of what is recovered for you; no fee is due without a recovery.`,
    fee.hourlyRateCents === undefined ? "" : `Our time is charged at ${dollars(fee.hourlyRateCents)} an hour.`,
    fee.flatFeeCents === undefined ? "" : `Our fee for this work is a fixed ${dollars(fee.flatFeeCents)}.`,
    fee.retainerCents === undefined ? "" : `A retainer of ${dollars(fee.retainerCents)} is due before we begin.`,
  ];
  // Such a fee is stored without amounts; without this line the letter would say that the fee is
  // still to be agreed.
  if (fee.arrangementType === "pro_bono") return "We charge no fee for this work.";
  return parts.filter(Boolean).join(" ") || "The fee will be agreed in writing.";
}

export const collect = internalQuery({
  args: letter,
  handler: async (ctx, { engagementLetterId }): Promise<Facts | null> => {
    const row = await findRecord(ctx, "write", "engagementLetters", engagementLetterId);
    // Sent, signed and superseded letters all stop here, so that a paper already given out isn't
    // written anew.
    if (row && row.status !== "draft") return invalid("The client has this letter. A new fee asks for a new one.");
    const matter = row && (await ctx.db.get(row.matterId));
    const fee = row?.feeArrangementId && (await ctx.db.get(row.feeArrangementId));
    const firm = matter && (await ctx.db.get(matter.organizationId));
    // Each lookup above depends on the one before, so a firm proves that the letter and its matter
    // were found too.
    if (!firm || !fee) return null;
    const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
    if (!client) return invalid("Name the matter's client first.");
    const lead = await findLead(ctx, matter);
    // The address in the head is that of the lead attorney's office, or of the primary office when
    // nobody leads the matter.
    const office = lead ? await findOfficeOf(ctx, firm._id, lead._id) : await findPrimaryOffice(ctx, firm._id);
    const letterhead = await findLetterhead(ctx, firm._id);
    const address = client.addresses?.find((each) => each.preferred) ?? client.addresses?.[0];
    // A client without an `entityType` counts as a person, and only a person's name goes through
    // `inOrder`; an organization's stays as stored.
    return {
      matterId: matter._id,
      matterName: matter.name,
      fee,
      caseNumber: matter.caseNumber,
      timeZone: firm.timeZone,
      letterheadKey: letterhead?.enabled ? letterhead.storageKey : undefined,
      clientName: (client.entityType ?? "individual") === "individual" ? inOrder(client.name) : client.name,
      clientAddress: address?.value,
      firmName: firm.name,
      firmAddress: office && addressText(office),
      signer: lead?.displayName ?? (lead ? personName(lead) : firm.name),
    };
  },
});
