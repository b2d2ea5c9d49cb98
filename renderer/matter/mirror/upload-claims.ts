/** Several windows may show one matter and hear of the same file: only one of them carries each version on. */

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
      const claim = `generated version ${version}`;
      if (!(await navigator.locks.request(claim, { ifAvailable: true }, Boolean))) return "elsewhere";
      if (!(await work())) return "failed";
      await holdFor(CLAIM_MS, claim);
      return "done";
    }),
};

/** A lock is the note that was done: what one window stores, another may read only a moment later. */
const holdFor = (ms: number, claim: string): Promise<void> =>
  new Promise((held, fail) => {
    const hold = () => {
      held();
      return new Promise((release) => setTimeout(release, ms));
    };
    navigator.locks.request(claim, hold).catch(fail);
  });
