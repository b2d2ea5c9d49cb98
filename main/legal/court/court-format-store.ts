import { join } from "node:path";
import { app } from "electron";
import type { CourtFormatStore } from "../../../shared/legal/court-rules/get-court-rules";
import { reportCaught } from "../../shell/report";
import { createCourtFormatStore } from "./kept-court-formats";

let store: CourtFormatStore | undefined;

/** The court formats of this computer, the same for the assistant's tools and the checks of finished papers. */
export function courtFormatStore(): CourtFormatStore {
  store ??= createCourtFormatStore(join(app.getPath("userData"), "Tolvo"), reportCaught);
  return store;
}
