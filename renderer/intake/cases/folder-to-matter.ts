/** Where a folder's files go: a folder is known by its files, and never goes into a matter for its name alone. */
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { SAY, type Say } from "../../../shared/edition-words";
import { capitalized } from "../../../shared/text/capitalized";
import { sameMatterName } from "./case-folders";

export type ImportTargets = FunctionReturnType<typeof backend.projects.importTargets>[number];
export type ImportCandidate = ImportTargets["byFingerprint"][number];
export type ImportReason = NonNullable<FunctionArgs<typeof backend.projects.linkImportSource>["reason"]>;
export type AskedCandidate = { candidate: ImportCandidate; reason: ImportReason; localEvidence: boolean };

export type ImportDecision =
  | { kind: "new" }
  | { kind: "linked"; target: ImportCandidate; corroboration: "name" | "client"; isEmpty?: true }
  | { kind: "ask"; candidates: AskedCandidate[]; hiddenCount: number };

export type TargetChoice = { mode: "create" } | { mode: "resync" | "reopen"; matterId: Id<"projects"> };
export type ChoiceOption = { value: string; label: string; choice: TargetChoice };

export type Probed = {
  /** Only folders with files have one. */
  fingerprint?: string;
  folderName: string;
  matterName: string;
  clientChoice: string;
  result: ImportTargets | undefined;
  localLink: string | undefined;
};

/** All folders of a scan together: a copy of a case's folder has that case's files, but is another case. */
export function decideAll(rows: readonly Probed[]): ImportDecision[] {
  const claims = new Map<string, { all: number; byName: number }>();
  for (const { result, matterName } of rows) {
    for (const { matterId, name } of result?.byFingerprint ?? []) {
      const claim = claims.get(matterId) ?? { all: 0, byName: 0 };
      claim.all++;
      if (sameMatterName(name, matterName)) claim.byName++;
      claims.set(matterId, claim);
    }
  }
  return rows.map((row) => decideImportTarget(row, (matterId) => claims.get(matterId) ?? { all: 1, byName: 1 }));
}

type Claims = (matterId: string) => { all: number; byName: number };
const ALONE: Claims = () => ({ all: 1, byName: 1 });

export function decideImportTarget(row: Probed, claims: Claims = ALONE): ImportDecision {
  const { result, localLink } = row;
  if (!result) return { kind: "new" };
  const { byFingerprint, byName, fingerprintHiddenCount: hiddenCount } = result;
  const linked = row.fingerprint ? hiddenCount === 0 && findLinked(row, byFingerprint, claims) : findEmpty(row, byName);
  if (linked) return linked;

  const ask = (reason: ImportReason, candidate: ImportCandidate): AskedCandidate => ({
    candidate,
    reason,
    // A copy has the same files, and was linked to nothing.
    localEvidence: localLink === candidate.matterId && (candidate.rootName ?? row.folderName) === row.folderName,
  });
  const candidates = [
    ...byFingerprint.map((candidate) =>
      ask(
        byFingerprint.length + hiddenCount > 1
          ? "fingerprint_duplicate"
          : candidate.status === "archived"
            ? "fingerprint_archived"
            : "fingerprint_uncorroborated",
        candidate,
      ),
    ),
    ...byName.map((candidate) =>
      ask(
        byName.length > 1 ? "name_duplicate" : candidate.fingerprint ? "name_other_folder" : "name_unlinked",
        candidate,
      ),
    ),
  ];
  return candidates.length === 0 && hiddenCount === 0 ? { kind: "new" } : { kind: "ask", candidates, hiddenCount };
}

function findLinked(row: Probed, found: readonly ImportCandidate[], claims: Claims): ImportDecision | undefined {
  const isNamed = (candidate: ImportCandidate) =>
    candidate.status !== "archived" &&
    sameMatterName(candidate.name, row.matterName) &&
    claims(candidate.matterId).byName === 1;
  const [only, ...more] = found;
  if (!only) return undefined;
  if (more.length > 0) {
    // Copies of one folder, all imported: each still belongs to the matter that has its names.
    const [own, ...others] = found.filter((each) => isNamed(each) && each.rootName === row.folderName);
    return own && others.length === 0 ? { kind: "linked", target: own, corroboration: "name" } : undefined;
  }
  if (isNamed(only)) return { kind: "linked", target: only, corroboration: "name" };
  return isClientOf(row, only) && only.status !== "archived" && claims(only.matterId).all === 1
    ? { kind: "linked", target: only, corroboration: "client" }
    : undefined;
}

/** Nothing can go astray from an empty folder: its matter is known by name and client, and isn't made once more. */
function findEmpty(row: Probed, named: readonly ImportCandidate[]): ImportDecision | undefined {
  const target = named.find((each) => each.status !== "archived" && isClientOf(row, each));
  return target && { kind: "linked", target, corroboration: "name", isEmpty: true };
}

const isClientOf = ({ clientChoice }: Probed, { clientPartyId }: ImportCandidate): boolean =>
  clientPartyId !== undefined && clientChoice === `existing:${clientPartyId}`;

// What the user is offered

export const choiceValue = (choice: TargetChoice): string =>
  choice.mode === "create" ? "create" : `${choice.mode}:${choice.matterId}`;

const option = (label: string, choice: TargetChoice): ChoiceOption => ({ value: choiceValue(choice), label, choice });
const CREATE = option("Create a new matter", { mode: "create" });

export function choiceOptions(decision: ImportDecision, say: Say = SAY.firm): ChoiceOption[] {
  if (decision.kind === "new") return [CREATE];
  if (decision.kind === "linked") {
    const { target } = decision;
    return [option(`Re-sync into ${tagOf(target, say)}`, { mode: "resync", matterId: target.matterId }), CREATE];
  }
  return [
    CREATE,
    ...decision.candidates.map(({ candidate }) =>
      candidate.status === "archived"
        ? option(`Re-open ${tagOf(candidate, say)} and re-sync into it`, {
            mode: "reopen",
            matterId: candidate.matterId,
          })
        : option(`Yes, this is the same matter — re-sync into ${tagOf(candidate, say)}`, {
            mode: "resync",
            matterId: candidate.matterId,
          }),
    ),
  ];
}

export const defaultChoice = (decision: ImportDecision): TargetChoice => (choiceOptions(decision)[0] ?? CREATE).choice;

const candidatesOf = (decision: ImportDecision): ImportCandidate[] =>
  decision.kind === "linked"
    ? [decision.target]
    : decision.kind === "ask"
      ? decision.candidates.map(({ candidate }) => candidate)
      : [];

export function chosenCandidate(decision: ImportDecision, choice: TargetChoice): ImportCandidate | undefined {
  if (choice.mode === "create") return undefined;
  return candidatesOf(decision).find(({ matterId }) => matterId === choice.matterId);
}

// In words

export const who = ({ clientName }: ImportCandidate): string => clientName ?? "no client on file";
const tagOf = (candidate: ImportCandidate, say: Say) => say`“${candidate.name}” (client ${who(candidate)})`;

export function reasonText({ candidate, reason, localEvidence }: AskedCandidate, say: Say): string {
  const tag = tagOf(candidate, say);
  const texts: Record<ImportReason, string> = {
    fingerprint_uncorroborated: say`its files match ${tag}, but the folder name and client differ`,
    fingerprint_archived: `its files match ${tag}, which is archived`,
    fingerprint_duplicate: `its files match ${tag} — and at least one other matter`,
    name_unlinked: `a matter named ${tag} already exists but isn't linked to any folder — it was created by hand or imported before folder links existed`,
    name_other_folder: `a matter named ${tag} already exists but was imported from a different folder${
      candidate.rootName ? ` (“${candidate.rootName}”)` : ""
    }`,
    name_duplicate: say`more than one matter is named “${candidate.name}” — this one is for client ${who(candidate)}`,
  };
  return `${texts[reason]}${localEvidence ? "; this computer linked this folder to it before" : ""}`;
}

const hiddenText = (hiddenCount: number, say: Say): string =>
  hiddenCount === 0
    ? ""
    : say(
        "This folder was already imported into a matter you don't have access to — check with a firm admin before importing it again.",
      );

export function decisionText(decision: ImportDecision, say: Say): string {
  if (decision.kind === "new") return "";
  if (decision.kind === "linked") {
    const changed = decision.target.matchedBy === "anchors" ? " (a few files have changed since)" : "";
    return `Same folder Tolvo imported into ${tagOf(decision.target, say)}${changed} — only new files will be added there.`;
  }
  const sentences = decision.candidates.map((asked) => `${capitalized(reasonText(asked, say))}.`);
  return ["Not added to any existing matter unless you say so.", ...sentences, hiddenText(decision.hiddenCount, say)]
    .filter(Boolean)
    .join(" ");
}
