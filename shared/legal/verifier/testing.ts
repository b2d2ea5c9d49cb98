/** Research for tests: the transport's answers as the real law of the local gateway gives them, or as a test says. */
import { createCitationTransport } from "../sources/citation-transport";
import type { CitationTransport } from "./transport";

/** `asked` lists what went out, as "connector key". */
export function transportTo(gateway: string, key: string): CitationTransport & { asked: string[] } {
  const asked: string[] = [];
  const transport = createCitationTransport({
    getAccessToken: () => key,
    reportError: (_, error) => {
      throw error;
    },
    async post(route, token, payload) {
      asked.push(
        `${route.replace("/research/", "")} ${Object.values(payload as object)
          .flat()
          .join(", ")}`,
      );
      const answer = await fetch(`${gateway}/v1${route}`, {
        method: "POST",
        headers: { authorization: `Bearer ${token}` },
        body: JSON.stringify(payload),
      });
      return { status: answer.status, ok: answer.ok, body: await answer.text() };
    },
  });
  const { citationForms: _, ...asking } = transport;
  return { asked, ...asking };
}

/** A source that never answers. */
export const silentTransport: CitationTransport = {
  probe: async () => ({ error: "Citation verifier unreachable.", code: "unreachable" }),
  lookupCaseCitations: async () => ({ error: "Citation lookup unreachable.", code: "unreachable" }),
  resolveCaseByName: async () => ({ error: "Case lookup unreachable.", code: "unreachable" }),
  citationForms: async () => ({ error: "Citation forms unreachable.", code: "unreachable" }),
};
