import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";

const MAX_TOTAL_BYTES = 100 * 1024 * 1024;
/** Parts that run something when the file is opened. */
const ACTIVE = /(?:^|\/)(?:vbaProject|vbaData|activeX|embeddings\/oleObject)/i;
/** Elements that are nothing without the file they lead to. */
const LINKS_ONLY = "attachedTemplate|subDoc|altChunk|mailMerge";

export type SafeWord = { bytes: ArrayBuffer; dropped: number } | { refused: string };

/**
 * A Word file that loads nothing from elsewhere when somebody opens it: whatever is written on a letterhead is sent to
 * strangers. Links that are followed with a click stay.
 */
export function withoutOutsideLinks(bytes: ArrayBuffer): SafeWord {
  let size = 0;
  let isTooLarge = false;
  const files = unzipSync(new Uint8Array(bytes), {
    filter: ({ originalSize }) => {
      size += originalSize;
      isTooLarge ||= size > MAX_TOTAL_BYTES;
      return !isTooLarge;
    },
  });
  if (isTooLarge) return { refused: "This file unpacks to more than 100 MB. Make its pictures smaller." };
  if (Object.keys(files).some((name) => ACTIVE.test(name))) {
    return { refused: "This file holds macros or embedded objects. Save it again without them." };
  }
  let dropped = 0;
  for (const [name, content] of Object.entries(files)) {
    const [, folder = "", part = ""] = /^(.*?)_rels\/([^/]+)\.rels$/.exec(name) ?? [];
    if (!part) continue;
    const ids: string[] = [];
    const kept = strFromU8(content).replace(/<Relationship\b[^>]*?(?:\/>|>\s*<\/Relationship>)/g, (link) => {
      const isOutside =
        /TargetMode\s*=\s*["']External["']/i.test(link) && !/Type\s*=\s*["'][^"']*\/hyperlink["']/i.test(link);
      if (!isOutside) return link;
      ids.push(/\bId\s*=\s*["']([^"']+)["']/.exec(link)?.[1] ?? "");
      return "";
    });
    if (ids.length === 0) continue;
    dropped += ids.length;
    files[name] = strToU8(kept);
    const owner = files[folder + part];
    if (owner) files[folder + part] = strToU8(withoutIds(strFromU8(owner), new Set(ids)));
  }
  return { bytes: dropped > 0 ? zipSync(files).slice().buffer : bytes, dropped };
}

function withoutIds(xml: string, ids: ReadonlySet<string>): string {
  const hasId = (text: string) => [...text.matchAll(/\sr:\w+="([^"]+)"/g)].some(([, id = ""]) => ids.has(id));
  const elements = new RegExp(`<w:(${LINKS_ONLY})\\b[^>]*?(?:/>|>[\\s\\S]*?</w:\\1>)`, "g");
  return xml
    .replace(elements, (element) => (hasId(element) ? "" : element))
    .replace(/\sr:\w+="([^"]+)"/g, (attribute, id) => (ids.has(id) ? "" : attribute));
}
