/** Where in the papers something is said, and what a place says of somebody. */
import { cutText } from "../../../shared/text/cut-text";
import type { Doc, Id } from "../../_generated/dataModel";

type Names = NonNullable<Doc<"clientReads">["names"]>;
type Details = NonNullable<Doc<"clientReads">["details"]>;
export type NamesProposal = NonNullable<Names["proposal"]>;
export type DetailsProposal = NonNullable<Details["proposal"]>;
export type ReadSource = NamesProposal["parties"][number]["source"];
export type ReadRole = NamesProposal["parties"][number]["role"];

export type ReadPage = { documentId: Id<"documents">; page: number; text: string };

export type Side = "plaintiff" | "defendant";
/** What one place in one paper says of somebody. */
export type Mention = {
  name: string;
  source: ReadSource;
  side?: Side;
  role?: ReadRole;
  /** A paper of the firm, or one written to it, calls them its client. */
  isProven?: boolean;
  /** The paper is about them, as a patient's record is. */
  isSubject?: boolean;
};

export type Note = (text: string, quote: string, facts: Omit<Mention, "name" | "source">) => void;

export const sourceOf = ({ documentId, page }: ReadPage, quote: string): ReadSource => ({
  documentId,
  page,
  quote: cutText(quote.replace(/\s+/g, " ").trim(), 200),
});
