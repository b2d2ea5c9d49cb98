/** Which saved filings wait for the user's word on their court's format rules. One store a window. */
import type { CourtFormatViolation, GeneratedFileEntry } from "../../../bridge/records";
import { reportError } from "../../kit/report";

export type CourtFormatOffer = {
  matterId: string;
  relativePath: string;
  fileName: string;
  violation: CourtFormatViolation;
  /** Names this version of the file, so that a kept one is never offered again. */
  versionKey: string;
  /** The user has pressed for it. */
  isAsked?: true;
};
type SavedFile = GeneratedFileEntry & { agentTurnRunning?: boolean };

const KEPT_KEY = "tolvo.courtFormatKept";
const DISMISSED_MAX = 300;

export function createOfferStore() {
  /** By file, in the order in which the files were first noted. */
  const pending = new Map<string, CourtFormatOffer>();
  const busyMatters = new Set<string>();
  const justFixed = new Set<string>();
  const listeners = new Set<() => void>();
  const notify = () => {
    for (const listener of listeners) listener();
  };
  const drop = (key: string) => {
    if (pending.delete(key)) notify();
  };

  /** The dialog for this version is closed; a newer version's offer stays. */
  const settleOffer = ({ matterId, relativePath, versionKey }: CourtFormatOffer) => {
    const key = fileKey(matterId, relativePath);
    if (pending.get(key)?.versionKey === versionKey) drop(key);
  };

  return {
    /** Hears of each generated file that has been uploaded. */
    noteSaved(matterId: string, file: SavedFile): void {
      const { relativePath, fileName, fileSize, modified } = file;
      const key = fileKey(matterId, relativePath);
      const violation = file.reviewFlags?.courtFormat;
      if (file.agentTurnRunning) busyMatters.add(matterId);
      if (!violation) {
        // The dialog that has just fixed the file still says so, and settles its offer itself.
        if (!justFixed.has(key)) pending.delete(key);
        notify();
        return;
      }
      const versionKey = [key, fileSize ?? "", modified ?? ""].join(":");
      // What a fix has left for the user has been shown with the fix.
      const isAnswered = justFixed.delete(key) && violation.fixable.length === 0;
      if (isAnswered) return;
      if (isKept(versionKey)) {
        drop(key);
        return;
      }
      pending.set(key, { matterId, relativePath, fileName, violation, versionKey });
      notify();
    },
    turnSettled(matterId: string): void {
      if (busyMatters.delete(matterId)) notify();
    },
    /** Shows an offer that the user asked for, whatever the assistant is doing. */
    requestOffer(offer: CourtFormatOffer): void {
      pending.set(fileKey(offer.matterId, offer.relativePath), offer);
      busyMatters.delete(offer.matterId);
      notify();
    },
    /** The one to show now: nobody is interrupted while the assistant still works on the matter's papers. */
    currentOffer(matterId: string): CourtFormatOffer | undefined {
      if (busyMatters.has(matterId)) return undefined;
      return [...pending.values()].find((offer) => offer.matterId === matterId);
    },
    keepAsIs(offer: CourtFormatOffer): void {
      keep(offer.versionKey);
      settleOffer(offer);
    },
    markFixed: ({ matterId, relativePath }: CourtFormatOffer) => void justFixed.add(fileKey(matterId, relativePath)),
    settleOffer,
    subscribeOffers(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

export const courtFormatOffers = createOfferStore();

/** The offer for a file that the user picked from a list. Its version is new each time, so no earlier answer hides it. */
export async function reopenCourtFormatOffer(matterId: string, path: string, fileName: string): Promise<boolean> {
  const violation = await api.workspace.courtFormatCheck(matterId, path);
  if (!violation) return false;
  const versionKey = `${fileKey(matterId, path)}:chip:${Date.now()}`;
  courtFormatOffers.requestOffer({ matterId, relativePath: path, fileName, violation, versionKey, isAsked: true });
  return true;
}

const fileKey = (matterId: string, path: string) => `${matterId}:${path}`;

function readKept(): string[] {
  const stored: unknown = JSON.parse(localStorage.getItem(KEPT_KEY) ?? "[]");
  return Array.isArray(stored) ? stored.filter((key) => typeof key === "string") : [];
}

function isKept(versionKey: string): boolean {
  try {
    return readKept().includes(versionKey);
  } catch (error) {
    reportError("court-format-kept-read", error);
    return false;
  }
}

function keep(versionKey: string): void {
  try {
    const kept = new Set(readKept()).add(versionKey);
    localStorage.setItem(KEPT_KEY, JSON.stringify([...kept].slice(-DISMISSED_MAX)));
  } catch (error) {
    reportError("court-format-kept-write", error);
  }
}
