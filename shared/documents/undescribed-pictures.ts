/** What is noted of pictures without words, until a model has said what they show: it looks only when somebody asks. */
import { STORED_ONLY } from "./being-read";

/** Logos and signatures come by the dozen with e-mails. */
const SMALL_BYTES = 100_000;
const IN_VAIN = "which could not be described just now";

type Picture = { status: string; fileType?: string | undefined; statusDetail?: string | undefined };

export const undescribed = (sizeBytes: number, hasTried = false): string =>
  `${STORED_ONLY}${sizeBytes <= SMALL_BYTES ? "small image" : "image"}, ${hasTried ? IN_VAIN : "not described"}`;

/** Photographs may have an older note, which says only that there is something to see. */
export const isUndescribed = ({ status, fileType, statusDetail = "" }: Picture): boolean =>
  status === "ready" &&
  fileType === "image" &&
  [STORED_ONLY, "Visual-only"].some((beginning) => statusDetail.startsWith(beginning));

export const wasTriedInVain = ({ statusDetail }: Pick<Picture, "statusDetail">): boolean =>
  statusDetail?.endsWith(IN_VAIN) === true;
