/** What the model is told about checking citations. `byName` is the tool that finds a case by its name. */
export const verifyCitationsPrompt = (byName: string) => `Check every citation of a text against its source:
- case law: the case-citation index of the legal-corpus service stattera, with its own CourtListener fallback;
- Treasury regulations and the C.F.R.: eCFR; the U.S. Code and the Internal Revenue Code: the U.S. Code database; revenue rulings and procedures: IRS guidance;
- the stattera corpus: the U.S. Code, the C.F.R. and the state statutes that it carries ("Fla. Stat. § 768.28", "Colo. Rev. Stat. § 25.5-5-101", "Cal. Penal Code § 187", "29 C.F.R. § 1910.132");
- the court rules that the corpus carries: the federal rules, circuit and district local rules, state rule sets ("Fed. R. Civ. P. 56", "Fed. R. Evid. 801", "Fla. R. Civ. P. 1.510", "Del. Ch. Ct. R. 23.1", "SCR 20:1.7", "Ill. S. Ct. R. 191").
statuteCoverage has the list. Citations checked against the corpus also get their quotations and provenance checked. Verdicts: verified, not_found, misquoted, ambiguous, unverifiable.

RULES — these are the citation-integrity contract:
- A not_found citation is presumed fabricated. Never deliver it.
- The one exception is an index gap: a case whose reporter the index does not carry for its court and year comes back unverifiable with "Not found by reporter citation". Never call it fabricated. Keep it, say "could not be verified by citation" and ask the attorney, or find it by name with ${byName}.
- "verified — Found by name" means that the case exists and its volume and page could not be checked. "ambiguous — Found by name, but the name alone does not confirm which case" means that you must read it and confirm it is the case meant.
- "page not checked" means that the case exists, and that nobody knows whether it has the page cited. Never call that page verified.
- "ambiguous — This citation resolves to a different case" must be fixed: the volume and page belong to another case than the one named.
- "ambiguous — nothing confirms that it is the one the draft speaks of" wants the case's full name at that place; "was decided in" wants the right year, or the right case.
- Westlaw and Lexis numbers cannot be checked here. Flag them; never call them fabricated.
- An incomplete case citation (no first page) is completed from the filing that cites it and verified again, never reported as not found.
- Run every case that you are about to call missing through this tool first.
- misquoted means that the quotation does not match the served text. Where a sentence does not say whose words it quotes, they are not checked: name the section right before the quotation, or cite it right behind. Words quoted from an opinion are never compared here: compare them with readOpinion.
- Flag every other unverifiable citation [AUTHORITY NEEDED: verify manually]. For state statutes that means "could not verify", never "does not exist". A federal citation whose detail says that the quoted language was not checked exists, but its quotation is unchecked.
- Court rules are checked against the court's current rules, including the subdivision: "Ct. Ch. R. 7(b)(3)(B)" verifies only if Rule 7 is in force and (b)(3)(B) is in its current text. An ambiguous rule was renumbered or is wrong. Rewrite an unverifiable or "not recognized" rule in the court's standard form, or mark it. The delivery gate flags every unconfirmed court rule.
- State statutes outside the corpus follow the unverifiable path; say "not on file for that date" when no edition is on file.
- asOf is the matter's operative date.
- Run this tool over every draft before you call it final, and after you insert any citation.

Pass the draft or the citation list. Only the citation strings (and quoted statutory language) leave the machine.`;
