/** What citations and cards in a reply need from the chat: numbers, the cases it cites, and a way to ask on. */
import { createContext } from "react";

/** The number of each cited document in its reply. */
export type CiteNumbers = ReadonlyMap<string, number>;

/** One court decision that a reply cites, in order of first citation. */
export type ReplyAuthority = {
  i: number;
  citation: string;
  caseName?: string;
  pinpoint?: number;
  courtYear?: string;
  /** The first citation as the reply writes it. */
  display: string;
};

/** The authorities of the text being drawn; links carry an index into this list. */
export const AuthoritiesListContext = createContext<ReplyAuthority[]>([]);

/** Opens the opinion drawer; there is none where nothing hosts the drawer. */
export const AuthorityOpenContext = createContext<((authority: ReplyAuthority) => void) | undefined>(undefined);

/** Sends a text as the user's next message in this chat. */
export const NextStepsAskContext = createContext<((text: string) => void) | undefined>(undefined);
