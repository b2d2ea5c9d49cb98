/*
 * Renders a list page to plain markup with `false` for its children, which is what `rows.length >
 * 0 && rows` gives for no rows.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { ListPage } from "./list-page";

test("a list without rows says so, however its page leaves them out", () => {
  const rows: string[] = [];
  const page = (
    <ListPage glyph={null} title="Deadlines" empty={{ title: "No deadlines." }}>
      {rows.length > 0 && rows}
    </ListPage>
  );
  expect(renderToStaticMarkup(page)).toContain("No deadlines.");
});
