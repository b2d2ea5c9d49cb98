/** Reads a paged list of the backend to its end. */
export type Page<Row> = { page: Row[]; isDone: boolean; continueCursor: string };

const MAX_RESTARTS = 2;

export async function drainPages<Row>(
  fetchPage: (cursor: string | null) => Promise<Page<Row> | null | undefined>,
  maxPages: number,
  onRestart: () => void = () => undefined,
): Promise<Row[]> {
  for (let restarts = 0; ; restarts++) {
    try {
      return await readToEnd(fetchPage, maxPages);
    } catch (error) {
      // The rows have moved under the cursor: only a new pass gives each of them once.
      if (!isStaleCursor(error) || restarts === MAX_RESTARTS) throw error;
      onRestart();
    }
  }
}

async function readToEnd<Row>(fetchPage: Parameters<typeof drainPages<Row>>[0], maxPages: number): Promise<Row[]> {
  const rows: Row[] = [];
  let cursor: string | null = null;
  for (let page = 0; page < maxPages; page++) {
    const found: Page<Row> | null | undefined = await fetchPage(cursor);
    if (!found) break;
    for (const row of found.page) rows.push(row);
    if (found.isDone) break;
    cursor = found.continueCursor;
  }
  return rows;
}

function isStaleCursor(error: unknown): boolean {
  const { message, data } = (error ?? {}) as { message?: unknown; data?: { paginationError?: unknown } | null };
  return String(message).includes("InvalidCursor") || data?.paginationError === "InvalidCursor";
}
