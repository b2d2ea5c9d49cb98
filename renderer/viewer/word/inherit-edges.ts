/** Gives every section of a Word file the headers and footers that it has in Word, named by itself or not. */

type Edge = { id: string; type: string };
export type Section = { headerRefs?: Edge[]; footerRefs?: Edge[] };

/** The text as the library reads it: the last section is the file's own, the others end with a paragraph. */
export type SectionedText = { props?: Section; children?: { sectionProps?: Section }[] };

/** No part of a file has this id, so that there the page stays empty. */
const NOTHING = "";

/**
 * What a section doesn't name is that of the one before, and empty in the first one. In its place the library takes the
 * header of ordinary pages: a letter would begin with that of its second page, above the letterhead.
 */
export function inheritEdges({ props, children = [] }: SectionedText): void {
  const sections = [...children.map(({ sectionProps }) => sectionProps), props];
  for (const kind of ["headerRefs", "footerRefs"] as const) {
    let edges = ["first", "even", "default"].map((type): Edge => ({ type, id: NOTHING }));
    for (const section of sections) {
      if (!section) continue;
      edges = edges.map((before) => section[kind]?.find(({ type }) => type === before.type) ?? before);
      section[kind] = edges;
    }
  }
}
