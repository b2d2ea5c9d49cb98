/** Opens a page of the public web for the assistant: its words and links, or an exact copy to keep as evidence. */
import { HttpError } from "../../../http";
import { captureWeb } from "./capture";
import { readWebPage, requireShown } from "./page-text";
import { createFindPlace } from "./public-addresses";
import { readWeb } from "./read";

const MAX_LINKS = 1_000;

export function createWebPages(ownWeb?: string) {
  const findPlace = createFindPlace(ownWeb);
  return {
    /** The page's words and where its links lead, for readers that want no picture of it. */
    fetch: async (address: string) => {
      const file = await readWeb(address, findPlace);
      requireShown(file);
      if (file.type === "application/pdf") {
        throw new HttpError(
          501,
          "The page has an unsupported content type: application/pdf.",
          "unsupported_content_type",
        );
      }
      const { title, text, links } = readWebPage(file);
      return { url: file.url, title, text, links: links.slice(0, MAX_LINKS) };
    },
    capture: (address: string) => captureWeb(address, findPlace),
  };
}
