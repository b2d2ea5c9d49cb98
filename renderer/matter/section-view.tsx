import { Suspense } from "react";
import { Bones, SectionErrorBoundary } from "../kit";
import type { Section, SectionPageProps } from "../platform/matter-view";
import { sectionPage } from "./sections";

const WIDTHS = { table: "max-w-[1600px]", list: "max-w-page", reading: "max-w-thread" };

/** One page of the matter in its frame; a failure in it leaves the rest of the screen alone. */
export function SectionView({ section, ...props }: SectionPageProps & { section: Section }) {
  const { Page, width, title } = sectionPage(section) ?? {};
  if (!Page) return null;
  const page = (
    <SectionErrorBoundary key={section} section={section} className="m-6">
      <Suspense fallback={<Bones className="m-6" />}>
        <Page {...props} />
      </Suspense>
    </SectionErrorBoundary>
  );
  if (!width) return page;
  return (
    <div className={`mx-auto px-6 pt-6 pb-16 ${WIDTHS[width]}`}>
      {title && <h2 className="mb-4 text-title font-semibold">{title}</h2>}
      {page}
    </div>
  );
}
