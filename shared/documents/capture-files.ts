/** The files of a captured web page, as they are stored, listed in the capture's record and its certificate, and downloaded. */
export const CAPTURE_FILES = { pdf: "page.pdf", png: "page.png", txt: "page.txt", json: "capture.json" } as const;

export type CaptureFileKind = keyof typeof CAPTURE_FILES;
