/** Words that point at something instead of naming it: "this client", "the matter I was in", "my last chat". */
import { plainLetters } from "../../../shared/text/plain-letters";
import { KIND_WORDS, nameWords } from "./compare-heard-names";

const plain = (text: string): string =>
  plainLetters(text)
    .replace(/\s+/g, " ")
    .replace(/[.,!?]+$/, "")
    .trim();

/** Nothing said counts too: it is the one on the screen. */
export const meansTheOneOnScreen = (heard: string): boolean =>
  /^(?:this|that|the|current|same)? ?(?:client|one|company|person|organization)?$/.test(plain(heard));

const RECENT = "just|last|previous|prior|earlier|before|same|recent";
const LOOKED_AT = "looked at|looking at|opened|viewed|working on|had open|was in|were in";

const whereTheyWere = (kind: string): RegExp[] =>
  [
    `\\b(?:${RECENT})\\b.*\\b${kind}\\b`,
    `\\b${kind}\\b.*\\b(?:we|i) (?:were|was|just)\\b`,
    `^(?:that|our) ${kind}$`,
    "^(?:(?:the|my|our) )?(?:most )?(?:recent|last|latest|previous|prior)(?: one)?$",
    `\\b(?:one|${kind})\\b.*\\b(?:i|we) (?:(?:was|were|just|had) )?(?:${LOOKED_AT})\\b`,
  ].map((source) => new RegExp(source));
const WHERE_THEY_WERE = { matter: whereTheyWere("matter"), client: whereTheyWere("client") };

export const meansWhereTheyWere = (heard: string, kind: "matter" | "client"): boolean =>
  WHERE_THEY_WERE[kind].some((words) => words.test(plain(heard)));

export const meansClientsMatters = (text: string): boolean =>
  /\b(?:back to (?:(?:the|my|our) )?matters|matters (?:on|for|of|under|with) (?:that|this|the|our|their) client|(?:that|this|the) client(?:'?s)? matters)\b/.test(
    plain(text),
  );

/** "A matter", and not which. */
export const meansAnyMatter = (text: string): boolean =>
  /^(?:(?:an?|the|this|that|my|his|her|their|its|one|any) )?(?:matters?|cases?)$/.test(plain(text));

/** "The Ortega case" is the matter "Ortega v. Halvorsen". */
export const withoutKind = (heard: string): string =>
  heard.replace(/(?<=\S)\s+(?:case|lawsuit|suit|litigation|dispute)[\s.,!?]*$/i, "");

export const meansLastChat = (heard: string): boolean =>
  [
    /\b(?:last|latest|previous|prior|recent|newest) (?:\S+ )?(?:chat|thread|conversation|one)\b/,
    /\b(?:chat|thread|conversation)(?: window)?(?: that)? (?:i|we) (?:was|were|had)\b/,
    /^(?:that|the same) (?:chat|thread|conversation)(?: window)?$/,
  ].some((words) => words.test(plain(heard)));

/** "That document": there is no name in it. */
export const isJustAKind = (heard: string): boolean =>
  nameWords(heard).every((word) => KIND_WORDS.has(word) || word === "this" || word === "that");

export const asksForAChat = (heard: string): boolean => /\b(?:chats?|threads?|conversations?)\b/.test(plain(heard));

export const saysAKind = (heard: string): boolean =>
  asksForAChat(heard) || /\b(?:files?|documents?|docs?|drafts?|memos?)\b/.test(plain(heard));
