/** What people have said in a session: it may be looked up on the web, and the user's own words may go on the user's papers. */
import { splitAttachedNote } from "../../shared/attached-note";
import { createWebUrlAllowance } from "../tools/web/known-addresses";

/** A message takes the place of the one before; a note adds to it. */
export type Speaker = "user" | "user-note" | "colleague-note";

export function createHeardWords() {
  const webUrls = createWebUrlAllowance();
  const ofUser: string[] = [];
  let asked = "";
  return {
    webUrls,
    /** All that the user has said, whenever that was. */
    ofUser: ofUser as readonly string[],
    asked: () => asked,
    hear(text: string, speaker: Speaker = "user"): void {
      if (speaker === "user") webUrls.reset("");
      webUrls.note(text);
      asked = speaker === "user" ? text : `${asked}\n${text}`;
      // Neither a colleague nor whoever named an attached file speaks for the user.
      if (speaker !== "colleague-note") ofUser.push(splitAttachedNote(text).question);
    },
  };
}
