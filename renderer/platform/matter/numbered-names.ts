/** What a matter's files are called where several have one name: the screen says the names that the assistant uses. */
import { useMemo } from "react";
import { diskKey } from "../../../shared/disk-file-names";
import { baseName } from "../../../shared/file-names";
import { sourceRelPath, uniqueSourceRelPaths } from "../../../shared/workspace-paths";
import { type LiteDoc, useOpenCorpus } from "./lite-docs";

const placeOf = ({ relativePath, filename }: LiteDoc) => diskKey(relativePath?.trim() || filename);

/** Every screen of the matter asks about the same list. */
const known = new WeakMap<readonly LiteDoc[], readonly LiteDoc[]>();

/** Of several files with one name in one folder, the later ones have a number. */
export function withNumbers(rows: readonly LiteDoc[]): readonly LiteDoc[] {
  const numbered = known.get(rows) ?? numberNames(rows);
  known.set(rows, numbered);
  return numbered;
}

function numberNames(rows: readonly LiteDoc[]): readonly LiteDoc[] {
  const held = rows.filter((row) => row.source !== "generated" && !row.archivedAt);
  if (new Set(held.map(placeOf)).size === held.length) return rows;
  const paths = new Map(uniqueSourceRelPaths(held.map(({ _id, ...row }) => ({ id: _id, ...row }))));
  return rows.map((row) => {
    const path = paths.get(row._id);
    const isNumbered = path !== undefined && path !== sourceRelPath({ id: row._id, ...row });
    return isNumbered ? { ...row, filename: baseName(path) } : row;
  });
}

/** The name of an open document, as the lists of its matter have it. */
export function useNumberedName(doc: { _id: string; filename: string } | null | undefined): string | undefined {
  const rows = useOpenCorpus()?.rows;
  const id = doc?._id;
  const listed = useMemo(() => rows && withNumbers(rows).find(({ _id }) => _id === id), [rows, id]);
  return listed?.filename ?? doc?.filename;
}
