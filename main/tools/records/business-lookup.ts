/** The assistant's tool that looks up the public address, phone number and website of a business. */
import { z } from "zod";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { buildTool } from "../../agent/tool";
import type { ResearchDeps } from "../law/source-answers";

/**
 * Names the directory to `search`, and also stands in the progress event.
 */
const CONNECTOR = "business-lookup";

const PROMPT = `Look up the public mailing address, phone number and website of a business or organisation in a live directory: for the recipient of a letter, an address for service, a cc line. Send only the name and the place, e.g. "Meridian Title Company, Tampa FL"; never facts of the case, a party's role or your reason.
Use the address word for word. When several come back, choose by the place or ask the user. When none does, say so and leave [ADDRESS NEEDED: <who>]; never invent an address.`;

/**
 * `search` is picked from the wider research dependencies, so the tool can be built with a stub
 * that has just that function, as the test does.
 */
export const createBusinessLookupTool = ({
  search,
  reportCaught,
}: Pick<ResearchDeps, "search"> & { reportCaught: ReportCaught }) =>
  buildTool({
    name: "businessLookup",
    userFacingName: () => "Business address lookup",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    prompt: () => PROMPT,
    // The limits of 3 and 160 characters hold before `call` runs, so a longer text such as a
    // summary of the case doesn't reach the directory.
    inputSchema: () =>
      z.object({
        query: z.string().min(3).max(160).describe('The name and the place, e.g. "Meridian Title Company, Tampa FL"'),
      }),
    async *call({ query }) {
      yield { type: "research", stage: "searching", connector: CONNECTOR };
      const answer = await search(CONNECTOR, query);
      // This check has to come first: an answer with `error` is the failed variant, and ruling it
      // out is what lets the next lines read `status` and `body`.
      if ("error" in answer) throw new Error(answer.error);
      // Any status but 200 fails, even another successful one: 204 throws before its empty body
      // could reach the JSON parser.
      if (answer.status !== 200) {
        throw new Error(`Directory lookup returned ${answer.status}. Try a simpler "name, city" query.`);
      }
      const matches = readPlaces(answer.body, reportCaught);
      // No match is a normal result, not an error. `matches` is there in both cases, and the empty
      // list comes with a note on what to do next.
      if (matches.length > 0) return { matches };
      return {
        matches,
        note: "No directory match. Say so and use [ADDRESS NEEDED: <who>] — never invent an address.",
      };
    },
  });

/**
 * Each part is optional because the parsed body is not checked against a schema; `readPlaces`
 * fills or drops what is absent.
 */
type Place = {
  displayName?: { text?: string };
  formattedAddress?: string;
  nationalPhoneNumber?: string;
  websiteUri?: string;
};

function readPlaces(body: string, reportCaught: ReportCaught) {
  let answer: { places?: Place[] } | null;
  try {
    answer = JSON.parse(body);
  } catch (error) {
    // Just the error's code is passed to the report here, not the response body.
    reportCaught("tool-business-lookup", errorCode(error));
    throw new Error(
      'Directory lookup returned an unreadable response. Try again with a simpler "name, city" query; if it persists, leave [ADDRESS NEEDED: <who>].',
    );
  }
  // The body `null` and an object without a `places` array both end as an empty list, so `{}`
  // leads to the "No directory match" note.
  const places = Array.isArray(answer?.places) ? answer.places : [];
  // `name` and `address` fall back to an empty string, while `phone` and `website` are left out
  // altogether when absent or empty.
  return places.map(({ displayName, formattedAddress = "", nationalPhoneNumber: phone, websiteUri: website }) => ({
    name: displayName?.text ?? "",
    address: formattedAddress,
    ...(phone && { phone }),
    ...(website && { website }),
  }));
}
