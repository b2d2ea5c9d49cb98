/** What is read beside a matter: a document, or a captured web page. */
import { useCallback, useEffect, useState } from "react";
import type { Id } from "../../backend/_generated/dataModel";
import { useLatest } from "../kit";
import { sectionFromParams } from "../platform/matter/matter-view";
import type { OpenDocument } from "../platform/matter/open-document";
import { usePlatform } from "../platform/platform";

/** Older links name the section by another parameter. */
export function useFormerAddress(): void {
  const platform = usePlatform();
  const { searchParams } = platform;
  const former = searchParams.get("drawer");
  const latest = useLatest(() => {
    const section = sectionFromParams(searchParams) ?? null;
    platform.setSearchParamsBatch({ section, drawer: null }, { replace: true });
  });
  useEffect(() => {
    if (former) latest.current();
  }, [former, latest]);
}

/** The document beside the chat; the address can ask for one once. */
export function useCitedPlace() {
  const platform = usePlatform();
  const [place, setPlace] = useState<{ documentId: string; page?: number; quote?: string; quoteAt: number }>();
  const open = useCallback<OpenDocument>(
    (documentId, page, quote) => setPlace({ documentId, page, quote, quoteAt: Date.now() }),
    [],
  );
  const asked = platform.searchParams.get("doc");
  const setParam = useLatest(platform.setSearchParam);
  useEffect(() => {
    if (!asked) return;
    open(asked);
    setParam.current("doc", null, { replace: true });
  }, [asked, open, setParam]);
  return { place, open, close: () => setPlace(undefined) };
}

/** The captured web page beside the matter's page. One thing is read at a time, so a document takes its place. */
export function useWebPage(document: ReturnType<typeof useCitedPlace>) {
  const [id, setId] = useState<Id<"investigationResults">>();
  if (document.place && id) setId(undefined);
  const open = (resultId: Id<"investigationResults">) => {
    document.close();
    setId(resultId);
  };
  return { id, open, close: () => setId(undefined) };
}
