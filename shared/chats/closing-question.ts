/** What would be lost if the window closed now or the user signed out, and the question that says so. */
export type CloseLoss = { turns: number; uploads: number; unsaved: boolean };

/** Nothing when no turn runs, no file waits and everything is saved. */
export function closeLoss(counts: { turns: unknown; uploads: unknown; unsaved?: unknown }): CloseLoss | undefined {
  const loss = { turns: countOf(counts.turns), uploads: countOf(counts.uploads), unsaved: counts.unsaved === true };
  return loss.turns > 0 || loss.uploads > 0 || loss.unsaved ? loss : undefined;
}

export function closeLossWords(
  { turns, uploads, unsaved }: CloseLoss,
  step: "close" | "reload" | "sign out" = "close",
): { title: string; lines: string[] } {
  const lines: string[] = [];
  if (turns > 0) {
    lines.push(
      `Tolvo is still working on an answer. If you ${step} now, that answer stops and you will need to ask again.`,
    );
  }
  if (uploads > 0) {
    lines.push(
      `${uploads} ${uploads === 1 ? "file is" : "files are"} still uploading or waiting to be confirmed. If you ${step} now, they will not reach the matter and you would need to add them again.`,
    );
  }
  if (unsaved) {
    lines.push(`Something that you wrote or changed is not saved yet. If you ${step} now, it may be lost.`);
  }
  return { title: step === "reload" ? "Reload Tolvo?" : "Close Tolvo?", lines };
}

/** The window reports its counts, and a wrong one must not keep it open. */
export function countOf(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}
