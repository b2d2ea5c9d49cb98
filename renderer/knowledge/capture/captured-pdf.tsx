/*
 * Loads the PDF of a capture and hands it to the canvas that draws it. The backend gives an
 * address, and the platform turns that into a local object URL. The effect owns this URL and must
 * release it when the capture changes or the component goes.
 */
import { useAction } from "convex/react";
import { useEffect, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { describeMutationError, useLatest } from "../../kit";
import { usePlatform } from "../../platform/platform";
import { PdfCanvasRender } from "../../viewer/pdf/pdf-canvas-render";
import type { WebCapture } from "./capture-words";
import { Message } from "./instead-of-page";

/** The captured page as it was printed: a picture with text, in which nothing of the site runs. */
export function CapturedPdf({ capture }: { capture: WebCapture }) {
  const { evidenceId, itemId, hasPdf } = capture;
  const fileUrl = useAction(backend.webEvidenceNode.evidenceFileUrl);
  const { resolveFileUrl } = usePlatform();
  // Read through a ref, so that a new identity of either function does not run the effect again
  // and reload the PDF.
  const tools = useLatest({ fileUrl, resolveFileUrl });
  const [src, setSrc] = useState<string>();
  const [problem, setProblem] = useState<string>();
  useEffect(() => {
    if (!hasPdf) return;
    let isStale = false;
    let local: string | undefined;
    // The previous URL has been revoked by the cleanup at this point, so it must not stay in use.
    setSrc(undefined);
    setProblem(undefined);
    const load = async () => {
      const { url } = await tools.current.fileUrl({ evidenceId, file: "pdf" });
      if (isStale) return;
      local = await tools.current.resolveFileUrl(url);
      // The cleanup ran while local was still unset, so it had nothing to revoke. Without this
      // line the late URL would stay in memory.
      if (isStale) URL.revokeObjectURL(local);
      else setSrc(local);
    };
    load().catch((error) => {
      if (!isStale) setProblem(describeMutationError("web-evidence-preview", error, { evidenceId }));
    });
    return () => {
      isStale = true;
      if (local) URL.revokeObjectURL(local);
    };
  }, [evidenceId, hasPdf, tools]);
  if (!hasPdf) {
    return <Message>No PDF was saved for this capture — download the text or screenshot above.</Message>;
  }
  if (problem) return <Message>{problem}</Message>;
  if (!src) return <Message>Loading the captured page…</Message>;
  return <PdfCanvasRender src={src} filename={`${itemId}.pdf`} />;
}
