/** What a matter's map holds, whoever made it. */
import { isDay } from "../../../shared/is-day";
import type { Doc } from "../../_generated/dataModel";
import { shortDay } from "../firm/firmDays";

export type MapContent = Pick<Doc<"matterMaps">, "matterType" | "summary" | "cast" | "timeline" | "missingDocs">;
export type MappedFile = {
  filename: string;
  /** What people call it, where that isn't its file name. */
  title?: string;
  documentClass?: string;
  summary: string;
  dates: string[];
};

/** As many as the files that a map is made from: a chronology that ends before its last event would mislead. */
export const MAX_ROWS = 300;

/** The date is shown as it stands here. What is less than a day, such as a year, stays. */
export const asWritten = (date: string) => (isDay(date) ? shortDay(Date.parse(date)) : date);
