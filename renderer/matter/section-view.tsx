/*
 * Looks up a section in SECTION_PAGES and draws its page, with the frame and title that entry asks
 * for. Guests get a notice in place of a page marked firmOnly.
 */
import { useQuery } from "convex/react";
import { api as backend } from "../../backend/_generated/api";
import { Notice, SectionErrorBoundary } from "../kit";
import { useSay } from "../platform/firm";
import { isGuest } from "../platform/matter/matter-rights";
import type { Section, SectionPageProps } from "../platform/matter/matter-view";
import { MatterPage } from "./matter-page";
import { SECTION_PAGES } from "./sections";

const WIDTHS = { table: "[--frame:100rem]", list: "[--frame:100rem]", reading: "[--frame:50rem]" };

/** One page of the matter in its frame; a failure in it leaves the rest of the screen alone. */
export function SectionView({ section, ...props }: SectionPageProps & { section: Section }) {
  const say = useSay();
  const access = useQuery(backend.projects.myAccess, { matterId: props.matterId });
  const { Page, width, title, firmOnly } = SECTION_PAGES[section];
  if (firmOnly && isGuest(access)) {
    return (
      <MatterPage eyebrow={firmOnly.eyebrow} title={firmOnly.title}>
        <Notice>{say(firmOnly.note)}</Notice>
      </MatterPage>
    );
  }
  // Until the access query answers, a guest cannot be told from a member, so search draws nothing
  // rather than mount its page too early.
  if (section === "search" && access === undefined) return null;
  // The key gives each section a fresh boundary, so an error caught in one does not linger over
  // the next.
  const page = (
    <SectionErrorBoundary key={section} section={section} className="m-6">
      <Page {...props} />
    </SectionErrorBoundary>
  );
  // A page without a width comes back bare, and a title on its entry would not be drawn.
  if (!width) return page;
  return (
    <div className={`page-frame pt-6 pb-16 ${WIDTHS[width]}`}>
      {title && <h2 className="mb-4 text-title font-semibold">{title}</h2>}
      {page}
    </div>
  );
}
