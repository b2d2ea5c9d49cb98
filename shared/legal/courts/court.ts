/** What is known about courts. An id names one court, or a group of courts that share rules, everywhere. */
export type CourtIndexEntry = {
  /** For example "us-district-flsd": the jurisdiction's code comes first. */
  id: string;
  court: string;
  /** A lower-case state code, "dc", or "us" for the federal courts. */
  jurisdiction: string;
  level: string;
};

/** The evidence from which a court is identified; any of it may be missing. */
export type CourtFacts = {
  /** The value stored on a matter: an id, or typed text. */
  court?: string;
  /** The court lines of a paper's caption. */
  captionCourt?: string;
  jurisdiction?: string;
  courtSystem?: string;
};
