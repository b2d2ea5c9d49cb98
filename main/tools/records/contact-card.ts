/** The assistant's tool that keeps what users say of themselves in their profile: name, title, phone and addresses. */
import { z } from "zod";
import type { ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import { normalizeAddress, type PostalAddress } from "./postal-address";
import { type Refusal, requireSaved } from "./saved";

const NAME = "updateContactCard";

const PROMPT = `Keep details that the user has just given about themself in their own profile card (My Profile in Settings). Pass only what the user stated; never guess or infer. What you leave out stays as it is.
- firstName and lastName are the plain parts of the name. displayName is the name as it should stand on their work, when they gave a formal form with initials or letters after it: keep it here, not only in your notes on signatures. preferredName is what they go by, when they said so.
- title is their role at the firm, as they describe it. phone is the direct line, digits only, with the extension apart. website is their professional page.
- firmAddress and mailingAddress: copy the user's answer word for word as one string with its line breaks. Don't retype it, reorder it or take it apart.
- address is a mailing address of their own, only when they want another than the firm's office.`;

/**
 * An object matches this shape when its four required parts are there. One with just `line1` and
 * `city` falls through to the open record in the union below, so that `normalizeAddress` can name
 * the missing parts instead of the schema rejecting the call.
 */
const addressObject = z.object({
  line1: z.string().max(200),
  line2: z.string().max(200).optional(),
  city: z.string().max(100),
  state: z.string().max(20),
  postalCode: z.string().max(20),
});
// Whatever else comes is taken apart in the call, which can say what is missing.
const anyAddress = z.union([addressObject, z.string().max(2000), z.record(z.string(), z.unknown())]).optional();
const AS_ONE_STRING = "Preferably the user's answer verbatim as one string with its line breaks, else an object.";

const input = z.object({
  firstName: z.string().max(100).optional(),
  lastName: z.string().max(100).optional(),
  displayName: z.string().max(200).optional(),
  preferredName: z.string().max(100).optional(),
  title: z.string().max(200).optional(),
  phone: z.string().max(40).optional(),
  extension: z.string().max(20).optional(),
  address: z.string().max(1000).optional(),
  firmAddress: anyAddress.describe(
    `The address on the firm's letterhead, when an admin of the firm sets it for everybody. ${AS_ONE_STRING}`,
  ),
  mailingAddress: anyAddress.describe(`The user's own mailing address. ${AS_ONE_STRING}`),
  website: z.string().max(400).optional(),
});

/**
 * Both address fields leave the input type because they may still be raw text. The mailing address
 * comes back in its parsed form; the firm's has no place here, since it is stored through
 * `saveFirmAddress`.
 */
type CardFields = Omit<z.output<typeof input>, "firmAddress" | "mailingAddress"> & { mailingAddress?: PostalAddress };

export type ContactCardDeps = {
  save(fields: CardFields): Promise<{ ok: true } | Refusal>;
  /**
   * Its absence is the permission check: whoever builds the tool for a user who may not set the
   * firm's address leaves this out, and `call` then refuses the field.
   */
  saveFirmAddress?: (address: PostalAddress) => Promise<{ ok: true } | Refusal>;
};

export const createUpdateContactCardTool = ({
  save,
  saveFirmAddress,
  reportCaught,
}: ContactCardDeps & { reportCaught: ReportCaught }) =>
  buildTool({
    name: NAME,
    userFacingName: () => "Updating your contact card",
    isReadOnly: false,
    isConcurrencySafe: false,
    timeout: 20_000,
    prompt: () => PROMPT,
    inputSchema: () => input,
    // Text counts when something is left after trimming, so `{ title: "  " }` is turned away. An
    // address object counts by being there; its parts are read later, in `call`.
    validateInput: (fields) =>
      Object.values(fields).some((value) => (typeof value === "string" ? value.trim() !== "" : Boolean(value)))
        ? { valid: true }
        : { valid: false, message: "Provide at least one field to update." },
    async *call(given) {
      yield { type: "contactCard", stage: "saving" };
      // The two addresses are split off so that neither can slip into `personal` unparsed.
      const { firmAddress, mailingAddress, ...personal } = given;
      // The firm's address is read and stored before the user's own is looked at. When the mailing
      // address then can't be read, the call fails, but the firm's address stays saved; the test
      // relies on this order.
      if (firmAddress !== undefined) {
        if (!saveFirmAddress) throw new Error("Only a firm owner or admin can set the firm office address.");
        requireSaved(await saveFirmAddress(requireAddress(firmAddress, "firm office")), NAME, reportCaught);
      }
      // `mailingAddress` is added as a key only when it was given, so that the count of keys below
      // tells whether anything personal is left to save.
      const fields: CardFields = {
        ...personal,
        ...(mailingAddress !== undefined && { mailingAddress: requireAddress(mailingAddress, "personal mailing") }),
      };
      // A call with nothing but `firmAddress` leaves `fields` empty, and `save` is skipped.
      if (Object.keys(fields).length > 0) requireSaved(await save(fields), NAME, reportCaught);
      // Returns the names of the fields passed, `firmAddress` included, not their values.
      return { saved: true, fields: Object.keys(given) };
    },
  });

/**
 * Turns the result of `normalizeAddress` into an exception, so that its message, which says how to
 * pass the address again, ends the call.
 */
function requireAddress(value: unknown, label: string): PostalAddress {
  const read = normalizeAddress(value, label);
  if (!read.ok) throw new Error(read.error);
  return read.address;
}
