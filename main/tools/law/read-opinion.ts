/** The assistant's tool that reads a court's opinion, as it must before it says what a case holds. */
import { z } from "zod";
import { buildTool } from "../../agent/tool";
import type { OpinionDeps } from "./source-answers";

const TIMEOUT_MS = 45_000;

const PROMPT = `Read an opinion's own text. Mandatory before you state what a case holds, argue from it or distinguish it.
Give either the reporter citation exactly as printed (for example "635 F. Supp. 2d 1339") or the clusterId of a research result; a pinpoint (star page) centres the window, and a focus of a few words makes a long opinion return the passages about that.
When you rely on it, name the case, cite [verified: courtlistener], state the procedural posture and separate holding from dicta. On an error say so: never fall back to memory or to readWebPage.`;

/**
 * `reader`, the request's switch for a whole opinion, is not offered here, so the model is told
 * only of the pinpoint and the focus as ways to steer what comes back.
 */
const input = z.object({
  citation: z.string().min(3).max(80).optional().describe("Reporter citation exactly as printed"),
  clusterId: z.number().int().positive().optional().describe("Cluster id of a research result"),
  pinpoint: z.number().int().positive().optional().describe("Star page to centre on"),
  focus: z.string().max(600).optional().describe("A few words on what you are looking for"),
});

export const createReadOpinionTool = ({ readOpinion }: OpinionDeps) =>
  buildTool({
    name: "readOpinion",
    userFacingName: () => "Read opinion",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call(request) {
      yield { type: "research", stage: "reading-opinion" };
      const { caseName, url, clusterId, text, error, unresolved } = await readOpinion(request);
      // Must come before the check of `error`: an unresolved answer can carry an error sentence
      // too, which here becomes the reason. The other way round, a citation that leads nowhere
      // would throw instead of answering `found: false`.
      if (unresolved) {
        return {
          found: false,
          reason: error ?? "That citation did not resolve to an opinion.",
          note: "No opinion text was retrieved. Do not characterize the case from memory or a snippet; say it could not be retrieved.",
        };
      }
      // Empty text is treated like null, so the model never gets a successful answer without an
      // opinion in it. Below this line `text` is a string that `pagesNote` can search.
      if (error || !text) {
        throw new Error(error ?? "Could not fetch the opinion text. Say so rather than characterizing the case.");
      }
      return {
        caseName,
        url,
        clusterId,
        opinionText: text,
        pages: pagesNote(text, request.pinpoint),
        note: "This is the opinion's own text (whole when short; otherwise opening + selected passages). Cite as [verified: courtlistener]; state the procedural posture; separate holding from dicta. Need a different passage? Call again with a pinpoint or a more specific focus.",
      };
    },
  });

/** Reporters' pages stand in a text as "*561". Where they don't, a model gives the page that it remembers. */
function pagesNote(text: string, pinpoint: number | undefined): string {
  // One mark anywhere is enough. The lookahead turns down a star with more than five digits after
  // it, such as "*1234567", which would otherwise match by its first five.
  if (!/\*\d{1,5}(?!\d)/.test(text)) {
    return "This text has no page marks, so it doesn't tell on which page anything stands. Cite the case without a page, and never give one from memory.";
  }
  // The lookahead keeps page 56 from being found in "*561". The pinpoint is a positive whole
  // number by the schema, so it needs no escaping in the pattern.
  const isAbsent = pinpoint !== undefined && !new RegExp(`\\*${pinpoint}(?!\\d)`).test(text);
  const marked = "A page begins at its mark, such as *561. Cite only pages that you see marked here.";
  // Speaks of the returned text only. That may be an opening and some passages, so the page can
  // still exist elsewhere in the opinion.
  return isAbsent ? `Page ${pinpoint} is not marked in this text. ${marked}` : marked;
}
