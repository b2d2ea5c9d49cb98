/** Which documents the review page counts: those that were received, neither written by Tolvo nor deleted. */
import { isBeingRead } from "../../../shared/documents/being-read";
import type { LiteDoc } from "../../platform/matter/lite-docs";

export type Listed = { source: string; status: string; filename: string; createdAt: number };

export const isProvided = ({ source, status }: Pick<Listed, "source" | "status">): boolean =>
  source !== "generated" && status !== "deleted";

/** Its words are there, or on their way. */
export const hasWords = (row: Pick<LiteDoc, "source" | "status">): boolean =>
  isProvided(row) && (row.status === "ready" || row.status === "queued" || isBeingRead(row));

/** "Vega Tile, LLC" and "VEGA TILE LLC" are one company. */
export const nameKey = (name: string): string => name.replace(/[.,]/g, "").replace(/\s+/g, " ").trim().toLowerCase();

export const percent = (confidence: number): string => `${Math.round(confidence * 100)}%`;
