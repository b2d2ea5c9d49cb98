/** What the model is told about the statute tools. */

export const lookupStatutePrompt = (
  corpora: string,
) => `Fetch the authoritative text of a statute, regulation, court rule, constitutional provision or guidance section from the stattera corpus by its citation.

A CITE YOU CAN ALREADY NAME IS A LOOKUP, NOT A SEARCH: look up here first any citation you can write, and never write [AUTHORITY NEEDED: …] for a citation you could name without having looked it up.

Printed citation → jurisdiction and key:
- "10 Del. C. § 341" → de "10-341"; "8 Del. C. § 102" → de "8-102"
- "Fla. Stat. § 768.28" → fl "768.28"
- "N.C. Gen. Stat. § 90-321" → nc "90-321"
- "15 U.S.C. § 45" → us "15-45"
- "42 C.F.R. § 418.112" → us "42-418.112", corpus "regulations"
Key shapes elsewhere: ny "PEN-155.00", ca "pen-187", tx "pe-19.02", il "5-100/1-1", nj "2C:11-3", co "25.5-5-101", ct "7-323p", or "401.844", sc "44-71-20".

${corpora}

Coverage grows: statuteCoverage says what is served now.

When the answer offers candidate keys, retry with one exactly as offered. Choose it by its publication (civil, criminal and contract-and-business instructions are different instruments), never by taking the first.

What the answers mean: returned text is citable; tag it [verified: stattera] with its date basis (temporalBasis). Pass asOf when the matter's operative date is not today. "No edition on file" means that it couldn't be verified against the coverage, never that the section does not exist. not_carried is a stated gap: tell the user, write [AUTHORITY NEEDED: …], and do not look for a copy on the open web.`;

/**
 * A function, because the list of corpora can differ with the manifest. `corpora` is put in
 * unchanged as a paragraph of its own, so it has to be finished text, such as `corpusSection`
 * returns. The rule on matching is spelled out because more words find less: "hospice notice
 * deadline" finds only sections with all three words, and dropping "deadline" can only keep or
 * widen the result. The text sends the model on to lookupStatute by name, so renaming that tool
 * means changing this too.
 */
export const searchStatutesPrompt = (
  corpora: string,
) => `Full-text search of the stattera corpus: statutes, or another corpus when you name it. Give a two-letter jurisdiction, or "all". Search by topic, then call lookupStatute with a returned key for the full text.

${corpora}

Query it like a search box. Results carry citation, catchline and snippet: pull the full text before you quote. Pass the matter's operative date as asOf.

SEARCH MATCHES EVERY TERM: every word must occur in the section, so each further word narrows the search. Use 2 to 4 words that the section itself would contain, and drop words of context. A section you can name is looked up, not searched.

USE THIS FIRST for any question about what the law says when you don't know the section, before you answer and before you write [AUTHORITY NEEDED]. An empty result is a reason to try other words: full-text search finds different sections for different words. Only after searching without result write [AUTHORITY NEEDED: …]; never answer from memory. Send only short search terms.`;

/**
 * A plain constant, unlike the two above, because it names no corpora: what is served now comes
 * from the tool's answer. The lookup prompt refers to this tool for coverage, so the two texts
 * have to agree on what it tells. `gaps` is given to the model as the name of a field in the
 * answer and must match it; its backticks are escaped because they would otherwise end the
 * template string.
 */
export const STATUTE_COVERAGE_PROMPT = `List what the stattera corpus serves right now: jurisdictions, corpora, section counts and how current each holding is, and under \`gaps\` what it does not carry and why. This is the authoritative answer to whether a jurisdiction is covered. Call it without argument for everything, or with a two-letter code for one jurisdiction. When a jurisdiction is genuinely absent say so, with [AUTHORITY NEEDED: …]; never call one unsupported without checking here.`;
