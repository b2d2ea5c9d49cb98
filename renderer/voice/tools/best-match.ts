/** Finds what a spoken name means. Two that fit about equally well are a tie, which only the user can settle. */
import { titleSimilarity } from "../words/compare-heard-names";

export type Match<Row> = { kind: "one"; row: Row } | { kind: "tie"; rows: Row[] } | { kind: "none" };
export type Ranked<Row> = { row: Row; name: string; score: number };

const MATCH_FLOOR = 0.6;
const CLOSE_FLOOR = 0.3;
const TIE = 0.05;
const MOST_TIED = 3;

/** `alsoCalled`: what else people say for it. */
export const rank = <Row>(
  heard: string,
  rows: readonly Row[],
  nameOf: (row: Row) => string,
  floor = MATCH_FLOOR,
  alsoCalled: (row: Row) => readonly string[] = () => [],
): Ranked<Row>[] =>
  rows
    .map((row) => ({ row, name: nameOf(row) }))
    .map((named) => {
      const names = [named.name, ...alsoCalled(named.row)];
      return { ...named, score: Math.max(...names.map((name) => titleSimilarity(heard, name))) };
    })
    .filter(({ score }) => score >= floor)
    .sort((a, b) => b.score - a.score);

export function pick<Row>(ranked: readonly Ranked<Row>[]): Match<Row> {
  const [first, second] = ranked;
  if (!first) return { kind: "none" };
  // A hair less than the limit, so that a distance of exactly that much is not lost to rounding.
  const isTie = second && first.score - second.score < TIE - 1e-9;
  return isTie
    ? { kind: "tie", rows: ranked.slice(0, MOST_TIED).map(({ row }) => row) }
    : { kind: "one", row: first.row };
}

/** Names on file that sound somewhat like the heard one, to be offered. */
export const closest = <Row>(heard: string, rows: readonly Row[], nameOf: (row: Row) => string): string[] =>
  rank(heard, rows, nameOf, CLOSE_FLOOR)
    .slice(0, 3)
    .map(({ row }) => nameOf(row));

export const nameOf = ({ name }: { name: string }): string => name;
