/** What the research sources answer to the assistant's legal tools, and how a long answer is cut. */
import type { CitationTransport, SourceAnswer } from "../../../shared/legal/verifier/transport";

/** Asks a research connector; `error` is a sentence for the model. */
export type Search = (connector: string, query: string) => Promise<SourceAnswer | { error: string }>;

export type ResearchDeps = { search: Search } & Partial<
  Pick<CitationTransport, "lookupCaseCitations" | "resolveCaseByName">
>;

export type OpinionRequest = {
  citation?: string;
  clusterId?: number;
  pinpoint?: number;
  focus?: string;
  /** The whole opinion, however long. */
  reader?: true;
};
export type OpinionAnswer = {
  caseName: string | null;
  url: string | null;
  clusterId: number | null;
  text: string | null;
  error?: string;
  /** There is no such opinion. */
  unresolved?: boolean;
};
export type OpinionDeps = { readOpinion(request: OpinionRequest): Promise<OpinionAnswer> };

/** Compact JSON of a source's answer, cut where the model's context would suffer. */
export function reserializeJsonCapped(body: string, cap: number, unreadable: string): string {
  let value: unknown;
  try {
    value = JSON.parse(body);
  } catch {
    throw new Error(unreadable);
  }
  return capText(JSON.stringify(value), cap);
}

export function capText(text: string, cap: number): string {
  return text.length > cap ? `${text.slice(0, cap)}…[truncated]` : text;
}
