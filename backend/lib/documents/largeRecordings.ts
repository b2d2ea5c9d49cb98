/** Which recordings are too large to be transcribed as they are: those above 200 MB. */
import type { Doc } from "../../_generated/dataModel";
import { MIB } from "./objectStorage";

/** Recordings beyond this size wait for a small speech file, which a member's computer makes of them. */
const LARGE_BYTES = 200 * MIB;

export const needsSpeechFile = ({ fileType, sizeBytes }: Pick<Doc<"documents">, "fileType" | "sizeBytes">): boolean =>
  (fileType === "audio" || fileType === "video") && sizeBytes > LARGE_BYTES;
