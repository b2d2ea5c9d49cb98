/** Keeps the court-format records that were ever resolved on this computer, for the checks of finished papers too. */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { app } from "electron";
import { isRecord } from "../../../shared/is-record";
import type { CourtFormatStore } from "../../../shared/legal/court-rules/get-court-rules";
import { COURT_ID, type CourtFormatRecord } from "../../../shared/legal/court-rules/record";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { reportCaught } from "../../shell/report";

let store: CourtFormatStore | undefined;

/** The court formats of this computer, the same for the assistant's tools and the checks of finished papers. */
export function courtFormatStore(): CourtFormatStore {
  // Made at the first call and not on import, so that Electron is asked for its folder only when a
  // store is needed. Later calls share the one instance and with it the records it has in memory.
  store ??= createCourtFormatStore(join(app.getPath("userData"), "Tolvo"), reportCaught);
  return store;
}

/** `folder` is that of the host's stores. */
export function createCourtFormatStore(folder: string, reportCaught: ReportCaught): CourtFormatStore {
  const storeDir = join(folder, "court-formats");
  // Records that were read or put during this run, by court id. They take precedence over the
  // files.
  const known = new Map<string, CourtFormatRecord>();

  function readOne(courtId: string): CourtFormatRecord | undefined {
    try {
      const record: unknown = JSON.parse(readFileSync(join(storeDir, `${courtId}.json`), "utf8"));
      return isCourtFormat(record) ? record : undefined;
    } catch (error) {
      report(error);
      return undefined;
    }
  }

  function report(error: unknown): void {
    const reason = errorCode(error);
    // A missing file or folder just means that nothing was kept yet, so it isn't reported. Other
    // failures are, by their code alone.
    if (reason !== "ENOENT") reportCaught("court-format-store", reason);
  }

  return {
    get(courtId) {
      // The id becomes part of a file name, so it has to match the pattern before a path is built
      // from it; `put` holds to the same rule.
      if (!COURT_ID.test(courtId)) return undefined;
      const record = known.get(courtId) ?? readOne(courtId);
      // A miss isn't remembered, so the next call looks at the disk again.
      if (record) known.set(courtId, record);
      return record;
    },
    put(record) {
      if (!COURT_ID.test(record.id)) return;
      // Memory comes before the disk: if the write fails, the record still serves for the rest of
      // this run.
      known.set(record.id, record);
      try {
        mkdirSync(storeDir, { recursive: true });
        writeFileSync(join(storeDir, `${record.id}.json`), `${JSON.stringify(record, null, 2)}\n`);
      } catch (error) {
        report(error);
      }
    },
    all() {
      let names: string[] = [];
      try {
        names = readdirSync(storeDir);
      } catch (error) {
        report(error);
      }
      // Files whose court is in memory are skipped, so such a court is listed once, in its newer
      // form. A file that can't be read or holds no court format adds nothing, and the others are
      // still returned. What is read here isn't put into `known`.
      const stored = names.flatMap((name) => {
        const courtId = name.endsWith(".json") ? name.slice(0, -".json".length) : "";
        return courtId === "" || known.has(courtId) ? [] : (readOne(courtId) ?? []);
      });
      return [...known.values(), ...stored];
    },
  };
}

/**
 * Tests the few fields that tell a court format from other JSON. The rest of the record is not
 * looked at.
 */
function isCourtFormat(value: unknown): value is CourtFormatRecord {
  return isRecord(value) && typeof value.id === "string" && typeof value.court === "string" && isRecord(value.render);
}
