/** Several windows may show one matter and hear of the same file: only one of them carries each version on. */
const KEY = "tolvo.generatedUploads";
/** Later the same version may have to go up again, because the firm's copy has changed. */
const CLAIM_MS = 60_000;

export type Outcome = "done" | "failed" | "elsewhere";
export type UploadClaims = {
  /** Runs the work unless another window has just done it. The work answers whether it succeeded. */
  once(version: string, place: string, work: () => Promise<boolean>): Promise<Outcome>;
};

export const uploadClaims: UploadClaims = {
  once: (version, place, work) =>
    navigator.locks.request(`generated file ${place}`, async (): Promise<Outcome> => {
      if (readClaims()[version]) return "elsewhere";
      if (!(await work())) return "failed";
      localStorage.setItem(KEY, JSON.stringify({ ...readClaims(), [version]: Date.now() }));
      return "done";
    }),
};

function readClaims(): Record<string, number> {
  const since = Date.now() - CLAIM_MS;
  const stored: Record<string, number> = JSON.parse(localStorage.getItem(KEY) ?? "{}");
  return Object.fromEntries(Object.entries(stored).filter(([, at]) => at > since));
}
