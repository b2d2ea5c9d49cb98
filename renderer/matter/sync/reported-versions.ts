const KEY = "tolvo.refusedRenderReported";
const REPORTED_MAX = 300;

/** True the first time that a version of a file is reported, also across restarts. */
export function firstReportOfVersion(key: string): boolean {
  try {
    const reported: string[] = JSON.parse(localStorage.getItem(KEY) ?? "[]");
    if (reported.includes(key)) return false;
    localStorage.setItem(KEY, JSON.stringify([...reported, key].slice(-REPORTED_MAX)));
  } catch {
    // Better reported twice than never.
  }
  return true;
}
