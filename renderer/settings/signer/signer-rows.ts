/** How the details from a paper's signature block are named where somebody chooses which to save. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";

/**
 * Derived from what the backend query returns, so a changed field there shows up here as a type
 * error. The null case is stripped.
 */
export type SignerDetailsProposal = NonNullable<FunctionReturnType<typeof backend.signerDetails.pending>>;
export type SignerDetailRow = SignerDetailsProposal["rows"][number];

/**
 * Two fields read "Service e-mail", so the label alone does not tell rows apart.
 */
const LABELS: Record<SignerDetailRow["field"], string> = {
  nameAsSigned: "Name as signed",
  serviceEmail: "Service e-mail",
  address: "Address",
  phone: "Telephone",
  fax: "Facsimile",
  firmEmail: "Service e-mail",
  bar: "Bar No.",
};

/**
 * A barLabel on the row wins over the table, whatever the field.
 */
export const labelOf = ({ field, barLabel }: SignerDetailRow): string => barLabel ?? LABELS[field];

/**
 * The modal sets these values in a monospaced face.
 */
export const isFigure = ({ field }: SignerDetailRow): boolean => ["bar", "phone", "fax"].includes(field);

/**
 * Zero has its own wording, shown while the button is disabled.
 */
export const saveLabel = (ticked: number): string =>
  ticked === 0 ? "Save details" : `Save ${counted(ticked, "detail")}`;
