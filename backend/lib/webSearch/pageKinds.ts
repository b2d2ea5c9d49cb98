/** Whose page a web search has found: an office's, a newspaper's, somebody's opinion, or any other. */
import type { Doc } from "../../_generated/dataModel";

const OFFICIAL = /\.(?:gov|mil|us)$|(?:^|\.)courtlistener\.com$/;
const TALK =
  /(?:^|\.)(?:facebook|twitter|x|instagram|linkedin|reddit|yelp|glassdoor|tripadvisor|quora|youtube|tiktok)\.com$/;

/** Only newspapers and agencies that everybody knows: a stamp must not lend a stranger's page their weight. */
const NEWS =
  /(?:^|\.)(?:apnews|reuters|nytimes|washingtonpost|wsj|usatoday|latimes|bloomberg|politico|forbes|law360|cnn|cbsnews|nbcnews|foxnews|bbc|npr|pbs)\.(?:com|org|co\.uk)$|(?:^|\.)(?:abcnews\.go|law)\.com$/;

export function tierOf(host: string): Doc<"investigationResults">["tier"] {
  if (OFFICIAL.test(host)) return "official";
  if (TALK.test(host)) return "review_social_forum";
  return NEWS.test(host) ? "news" : "web";
}
