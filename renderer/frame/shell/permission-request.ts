/** How the assistant's requests for permission read: what it wants to do, and the exact command, page or text. */
import type { PermissionRequest } from "../../../bridge/records";

const SENTENCES: Partial<Record<string, string>> = {
  updateContactCard: "Tolvo wants to change how you are named and reached.",
  writeFile: "The agent wants to write a file outside its normal output folder.",
  approveSkill: "The agent wants to run a skill that isn't part of the built-in pack.",
  run: "The agent wants to run a command.",
  savePlaybook: "Tolvo wants to write a playbook anew.",
  remember: "Tolvo wants to keep a lasting note.",
  forget: "Tolvo wants to remove one of your notes.",
  readWebPage: "Tolvo wants to read a web page you didn't name.",
};

export const describeRequest = ({ tool, input }: PermissionRequest): string =>
  (asRecord(input).firmAddress !== undefined && "Tolvo wants to change the main office's address.") ||
  SENTENCES[tool] ||
  `The agent wants to use “${tool}”.`;

const ROUTINE =
  "Routine work inside Generated Documents/ never asks — this is outside the agent's normal write area. Denying is always safe; the agent will adjust.";
const HINTS: Partial<Record<string, string>> = {
  savePlaybook: "Denying is always safe: the playbook then stays as it is.",
  remember: "Denying is always safe: Tolvo then goes on without the note.",
  forget: "Denying is always safe: the note then stays.",
  updateContactCard: "Denying is always safe: everything then stays as it is.",
  readWebPage:
    "Pages you named or a search returned never ask. Denying is always safe; Tolvo will go on without this page.",
};

export const hintFor = ({ tool }: PermissionRequest): string => HINTS[tool] ?? ROUTINE;

const PLACES = ["path", "filePath", "file", "target", "name", "url"];
const SHOWN_OF_INPUT = 2_000;

/** The path, file name or address that a request is about. */
export function pathFromInput(input: unknown): string | null {
  const record = asRecord(input);
  const place = PLACES.map((name) => record[name]).find((value) => typeof value === "string" && value !== "");
  return typeof place === "string" ? place : null;
}

/** What the user would allow, as exactly as the request tells it: nobody should approve a command unseen. */
export function subjectOf({ tool, input }: PermissionRequest): string | null {
  if (tool === "savePlaybook") return String(asRecord(input).markdown ?? "");
  if (tool === "remember") return String(asRecord(input).content ?? "");
  if (tool === "forget") return String(asRecord(input).note ?? "");
  if (tool === "updateContactCard") return cardText(asRecord(input));
  if (tool !== "run") return pathFromInput(input);
  const { command, args, input: typed } = asRecord(input);
  const line = [command, ...(Array.isArray(args) ? args : [args])].filter((part) => part !== undefined && part !== "");
  const fed = typeof typed === "string" && typed ? `\n${typed.slice(0, SHOWN_OF_INPUT)}` : "";
  return line.length > 0 || fed ? `${line.map(quoted).join(" ")}${fed}` : pathFromInput(input);
}

/** The office's address bare, and each detail of the user's own below its name: "display name: Ann Ruiz". */
const cardText = ({ firmAddress, ...own }: Record<string, unknown>): string =>
  [
    addressText(firmAddress),
    ...Object.entries(own).map(([field, value]) => {
      const label = field.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
      return `${label}: ${addressText(value)}`;
    }),
  ]
    .filter(Boolean)
    .join("\n");

/** As the user wrote it, or as the assistant took it apart. */
const addressText = (address: unknown): string =>
  typeof address === "string" ? address : Object.values(asRecord(address)).filter(Boolean).join("\n");

const asRecord = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? (value as Record<string, unknown>) : {};

/** Arguments with blanks in quotes, so that it can be seen where each one ends. */
function quoted(part: unknown): string {
  const text = typeof part === "string" ? part : JSON.stringify(part);
  return /\s/.test(text) ? JSON.stringify(text) : text;
}
