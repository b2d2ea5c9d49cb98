/**
 * Notes of the copies on this computer which version of the firm's each is. That tells later, also after a crash,
 * whether a copy may be replaced or removed.
 */
import type { Api } from "../../../bridge/channels";
import type { SavedVersion } from "../../../bridge/records";
import { reportError } from "../../kit/report";

type Noting = { matterId: string; files: Pick<Api["workspace"], "noteSaved" | "forgetSaved"> };

export const createSavedCopies = ({ matterId, files }: Noting) => ({
  note: (path: string, saved: SavedVersion) => files.noteSaved(matterId, path, saved).catch(report(matterId)),
  forget: (path: string) => files.forgetSaved(matterId, path).catch(report(matterId)),
});

export type SavedCopies = ReturnType<typeof createSavedCopies>;

const report = (matterId: string) => (error: unknown) => {
  reportError("work-product-saved-note", error, { matterId });
  return undefined;
};
