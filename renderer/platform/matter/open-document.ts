/** Opens a document of the matter beside the page, at the cited words where there are any. */
export type OpenDocument = (documentId: string, page?: number, quote?: string) => void;
