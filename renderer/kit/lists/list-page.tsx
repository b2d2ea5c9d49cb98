import type { ReactNode } from "react";
import { Bones, EmptyState, Page } from "../page";
import { Paper } from "../paper";

/** A page that is one list: its glyph, name and count on a line, and one paper below. */
export const ListPage = (props: {
  glyph: ReactNode;
  title: string;
  count?: ReactNode;
  actions?: ReactNode;
  /** Without `children` nothing is there yet, and grey bars stand for the rows. */
  isLoading?: boolean;
  /** Shown in the place of no rows. */
  empty?: { title?: string; sub?: string };
  /** Rows, or nothing. */
  children?: ReactNode;
}) => (
  <Page title={props.title} mark={props.count} glyph={props.glyph} actions={props.actions}>
    <Paper>
      {props.isLoading ? (
        <Bones widths={[52, 38, 60, 44]} className="gap-8! px-4 py-6" />
      ) : (
        props.children || <EmptyState {...props.empty} />
      )}
    </Paper>
  </Page>
);
