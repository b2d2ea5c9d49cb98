/** Several windows may show one matter and hear of the same file: only one of them uploads each version. */
const KEY = "tolvo.generatedUploads";
/** Later the same version may have to go up again, because the firm's copy has changed. */
const CLAIM_MS = 60_000;

export type UploadClaims = {
  /** Runs the upload unless another window has just done it; false when it has. */
  once(version: string, path: string, upload: () => Promise<boolean>): Promise<boolean>;
};

export const uploadClaims: UploadClaims = {
  once: (version, path, upload) =>
    navigator.locks.request(`generated upload ${path}`, async () => {
      const claims = readClaims();
      if (claims[version]) return false;
      if (await upload()) localStorage.setItem(KEY, JSON.stringify({ ...readClaims(), [version]: Date.now() }));
      return true;
    }),
};

function readClaims(): Record<string, number> {
  const since = Date.now() - CLAIM_MS;
  const stored: Record<string, number> = JSON.parse(localStorage.getItem(KEY) ?? "{}");
  return Object.fromEntries(Object.entries(stored).filter(([, at]) => at > since));
}
