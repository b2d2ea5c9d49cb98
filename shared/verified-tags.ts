const SOURCE_TAG = /(?<!\s)\s*\[verified:\s*[^\]\r\n]{1,60}\]/g;

/** Leaves out the notes of where an authority was looked up: they are for the checks of a reply, not for its reader. */
export const withoutSourceTags = (reply: string): string => reply.replace(SOURCE_TAG, "");
