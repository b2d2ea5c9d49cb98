/** Whether a downloaded installer is ours, by what Windows reports of its signature. */
import { win32 } from "node:path";

/** The signature record as the system wrote it; only these members are read. */
export type SignatureReport = {
  Status?: unknown;
  StatusMessage?: unknown;
  Path?: unknown;
  SignerCertificate?: { Subject?: unknown; Thumbprint?: unknown } | null;
  [member: string]: unknown;
};

/**
 * `refusal` is the long text with the whole report, in the form that describe-failure.ts takes
 * apart again; `why` is the short cause.
 */
export type SignatureVerdict =
  { accepted: true; matchedBy: "dn" | "cn"; publisher: string } | { accepted: false; refusal: string; why: string };

const VALID = 0;

/**
 * Checks the status, then the file, then the publisher, and stops at the first failure. One
 * matching publisher name is enough.
 */
export function judgeSignature(report: SignatureReport, publisherNames: string[], file: string): SignatureVerdict {
  const refuse = (why: string): SignatureVerdict => ({
    accepted: false,
    refusal: refusalText(publisherNames, report),
    why,
  });
  const { Status, Path, SignerCertificate } = report;
  // A strict comparison: the string "0" or a missing status is refused too.
  if (Status !== VALID) {
    const shown = typeof Status === "number" || typeof Status === "string" ? Status : "missing";
    return refuse(`signature status ${shown} (0 = Valid)`);
  }
  if (typeof Path !== "string" || Path === "") return refuse("the signature report has no Path");
  // Normalizing evens out slashes and dot segments but not case, so "C:\a\..\b.exe" equals
  // "C:\b.exe" while "c:\b.exe" doesn't.
  if (win32.normalize(Path) !== win32.normalize(file)) return refuse("the signature report is for a different file");
  const subject = typeof SignerCertificate?.Subject === "string" ? parseDn(SignerCertificate.Subject) : new Map();
  for (const publisher of publisherNames) {
    const wanted = parseDn(publisher);
    // Every configured attribute must be in the subject with the same value; the subject may have
    // more. "CN=Acme, O=Acme" accepts "CN=Acme, O=Acme, C=US". The size test is vital, because
    // every() is true for an empty list and would accept any signer.
    if (wanted.size > 0 && [...wanted].every(([key, value]) => subject.get(key) === value)) {
      return { accepted: true, matchedBy: "dn", publisher };
    }
    // A name without "=" parses to no attributes and is compared with the whole CN.
    if (wanted.size === 0 && subject.get("CN") === publisher) return { accepted: true, matchedBy: "cn", publisher };
  }
  return refuse("signed, but not by our publisher");
}

export function refusalText(publisherNames: string[], report: SignatureReport): string {
  // The certificate's raw bytes are long and say nothing that the other members don't.
  const info = JSON.stringify(report, (name, value) => (name === "RawData" ? undefined : value), 2);
  return `publisherNames: ${publisherNames.join(" | ") || "(none configured)"}, raw info: ${info}`;
}

/** The attributes of a distinguished name, such as `CN="Acme, Inc.", O=Acme`. */
export function parseDn(text: string): Map<string, string> {
  const attributes = new Map<string, string>();
  const source = text.trim();
  let key: string | undefined;
  let part = "";
  let isQuoted = false;
  const store = () => {
    // A piece without "=" has no key and is dropped, which is why a plain name gives an empty map.
    if (key) attributes.set(key, part);
    key = undefined;
    part = "";
  };

  for (let at = 0; at < source.length; at += 1) {
    const character = source.charAt(at);
    if (character === '"') {
      isQuoted = !isQuoted;
    } else if (isQuoted) {
      part += character;
    } else if (character === "\\") {
      const code = /^[\da-f]{1,2}/i.exec(source.slice(at + 1, at + 3));
      part += code ? String.fromCharCode(Number.parseInt(code[0], 16)) : source.charAt(at + 1);
      at += code ? 2 : 1;
    } else if (character === "=" && key === undefined) {
      // Only the first "=" ends the key; a later one belongs to the value.
      key = part;
      part = "";
    } else if (character === "," || character === ";" || character === "+") {
      store();
    } else if (character === " ") {
      const run = /^ +/.exec(source.slice(at))?.[0].length ?? 1;
      const next = source.charAt(at + run);
      // Spaces around keys, values and separators are dropped, inner ones stay: "CN = Acme Ltd ,
      // O=x" gives "Acme Ltd" for CN.
      const isOuter = part === "" || next === "" || ",;".includes(next) || next === (key === undefined ? "=" : "+");
      if (!isOuter) part += " ".repeat(run);
      at += run - 1;
    } else {
      part += character;
    }
  }
  // No separator follows the last attribute, so it is stored here.
  store();
  return attributes;
}
