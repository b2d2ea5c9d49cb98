/** Codes of the states whose sections are cited by number alone. */
export type StateCodeRow = {
  /**
   * Two lower-case letters, the same form as the state half of a STATE_OF_COURT pair, so the two
   * can be compared as they stand. It is no unique key: "wi" has two rows in STATE_CODES, the
   * second with isBehindOnly, and "ct", "id", "la", "nc", "ri" and "va" come again in
   * OWN_STATE_CODES. A map keyed by it that holds one row each would drop names such as "Stats."
   * without an error. "pr" has a row among the titled codes although STATE_OF_COURT leaves that
   * territory out, so a code found here need not have a court abbreviation there.
   */
  jurisdiction: string;
  /** As written before or behind the section; also read without full stops. */
  names: readonly string[];
  /** How many numbers a section has at least, parted by full stops, hyphens or colons: "13-17-102" has three. */
  parts: number;
  /** Only "s. 100.18, Stats." names the state: other states have "Stats. § 1" behind their own name. */
  isBehindOnly?: true;
  /** Nebraska: "§ 25-21,219". */
  hasCommas?: true;
};

/**
 * Names overlap across rows: "Va. Code" also ends "W. Va. Code", and "C.G.S." sits inside
 * "N.C.G.S.", so a match must not start in the middle of a longer name. Names are not sorted by
 * length either: "Wis. Stat." stands before "Wis. Stat. Rule", and taking the first that fits
 * would stop short. The minimum in parts helps with short names: "AS 5.2" has two numbers where
 * Alaska needs three. For Nebraska "25-21,219" counts as two, since a comma parts nothing. "I.C."
 * means Indiana with four numbers here, but Idaho with two in OWN_STATE_CODES, where marks looks
 * for "Idaho".
 */
export const STATE_CODES: readonly StateCodeRow[] = [
  {
    jurisdiction: "fl",
    names: [
      "Fla. Stat.",
      "Florida Statutes",
      "Florida Statute",
      "Florida Stat.",
      "Fla. Stats.",
      "Fla. Statutes",
      "Florida Evidence Code",
      "F.S.",
      "F.S.A.",
    ],
    parts: 2,
  },
  {
    jurisdiction: "nc",
    names: ["N.C. Gen. Stat.", "N.C.G.S.", "N.C.G.S.A.", "N.C. G.S.", "North Carolina General Statutes"],
    parts: 2,
  },
  { jurisdiction: "co", names: ["Colo. Rev. Stat.", "C.R.S.", "C.R.S.A.", "Colorado Revised Statutes"], parts: 3 },
  { jurisdiction: "ct", names: ["Conn. Gen. Stat.", "C.G.S.", "C.G.S.A.", "Connecticut General Statutes"], parts: 2 },
  { jurisdiction: "sc", names: ["S.C. Code", "South Carolina Code"], parts: 3 },
  { jurisdiction: "or", names: ["Or. Rev. Stat.", "Ore. Rev. Stat.", "ORS", "Oregon Revised Statutes"], parts: 2 },
  {
    jurisdiction: "nj",
    names: ["N.J. Stat.", "N.J.S.A.", "N.J.S.", "N.J. Rev. Stat.", "New Jersey Statutes"],
    parts: 3,
  },
  {
    jurisdiction: "wi",
    names: [
      "Wis. Stat.",
      "Wis. Stats.",
      "Wis. Stat. Rule",
      "Wis. Stat. § (Rule)",
      "Wis. Stat. §§ (Rules)",
      "Wisconsin Statutes",
    ],
    parts: 2,
  },
  { jurisdiction: "wi", names: ["Stats."], parts: 2, isBehindOnly: true },

  { jurisdiction: "ak", names: ["Alaska Stat.", "Alaska Statutes", "AS"], parts: 3 },
  { jurisdiction: "al", names: ["Ala. Code", "Alabama Code", "Code of Alabama"], parts: 3 },
  { jurisdiction: "ar", names: ["Ark. Code", "A.C.A.", "Arkansas Code"], parts: 3 },
  { jurisdiction: "az", names: ["Ariz. Rev. Stat.", "A.R.S.", "Arizona Revised Statutes"], parts: 2 },
  {
    jurisdiction: "dc",
    names: ["D.C. Code", "D.C. Official Code", "District of Columbia Code", "District of Columbia Official Code"],
    parts: 2,
  },
  { jurisdiction: "ga", names: ["Ga. Code", "O.C.G.A.", "Georgia Code", "Official Code of Georgia"], parts: 3 },
  {
    jurisdiction: "hi",
    names: ["Haw. Rev. Stat.", "HRS", "Hawaii Revised Statutes", "Hawai'i Revised Statutes"],
    parts: 2,
  },
  { jurisdiction: "ia", names: ["Iowa Code"], parts: 2 },
  { jurisdiction: "id", names: ["Idaho Code"], parts: 2 },
  { jurisdiction: "in", names: ["Ind. Code", "Indiana Code", "I.C.", "IC"], parts: 4 },
  { jurisdiction: "ks", names: ["Kan. Stat.", "K.S.A.", "Kansas Statutes"], parts: 2 },
  { jurisdiction: "ky", names: ["Ky. Rev. Stat.", "KRS", "Kentucky Revised Statutes"], parts: 2 },
  {
    jurisdiction: "la",
    names: [
      "La. Rev. Stat.",
      "La. Stat.",
      "La. R.S.",
      "LSA-R.S.",
      "Louisiana Revised Statutes",
      "Louisiana Revised Statute",
    ],
    parts: 2,
  },
  {
    jurisdiction: "mi",
    names: ["Mich. Comp. Laws", "MCL", "M.C.L.", "MCLA", "M.C.L.A.", "Michigan Compiled Laws"],
    parts: 2,
  },
  { jurisdiction: "mn", names: ["Minn. Stat.", "Minnesota Statutes"], parts: 2 },
  { jurisdiction: "mo", names: ["Mo. Rev. Stat.", "RSMo", "Missouri Revised Statutes"], parts: 2 },
  { jurisdiction: "ms", names: ["Miss. Code", "Mississippi Code"], parts: 3 },
  { jurisdiction: "mt", names: ["Mont. Code", "MCA", "Montana Code"], parts: 3 },
  { jurisdiction: "nd", names: ["N.D. Cent. Code", "N.D.C.C.", "North Dakota Century Code"], parts: 3 },
  { jurisdiction: "ne", names: ["Neb. Rev. Stat.", "Nebraska Revised Statutes"], parts: 2, hasCommas: true },
  { jurisdiction: "nh", names: ["N.H. Rev. Stat.", "RSA", "New Hampshire Revised Statutes"], parts: 2 },
  { jurisdiction: "nm", names: ["N.M. Stat.", "NMSA 1978", "New Mexico Statutes"], parts: 3 },
  { jurisdiction: "nv", names: ["Nev. Rev. Stat.", "NRS", "Nevada Revised Statutes"], parts: 2 },
  { jurisdiction: "oh", names: ["Ohio Rev. Code", "Ohio R.C.", "R.C.", "O.R.C.", "Ohio Revised Code"], parts: 2 },
  { jurisdiction: "ri", names: ["R.I. Gen. Laws", "Rhode Island General Laws", "RIGL"], parts: 3 },
  { jurisdiction: "sd", names: ["S.D. Codified Laws", "SDCL", "South Dakota Codified Laws"], parts: 3 },
  { jurisdiction: "tn", names: ["Tenn. Code", "T.C.A.", "Tennessee Code"], parts: 3 },
  { jurisdiction: "ut", names: ["Utah Code"], parts: 3 },
  { jurisdiction: "va", names: ["Va. Code", "Virginia Code", "Code of Virginia"], parts: 2 },
  { jurisdiction: "wa", names: ["Wash. Rev. Code", "RCW", "Revised Code of Washington"], parts: 3 },
  { jurisdiction: "wv", names: ["W. Va. Code", "West Virginia Code"], parts: 3 },
  { jurisdiction: "wy", names: ["Wyo. Stat.", "W.S.", "Wyoming Statutes"], parts: 3 },
];

/** Codes whose sections are numbered anew in each title or chapter: "8 Del. C. § 141", "Mass. Gen. Laws ch. 93A, § 2". */
export const TITLED_STATE_CODES: readonly StateCodeRow[] = [
  { jurisdiction: "de", names: ["Del. C.", "Del. Code", "Delaware Code"], parts: 1 },
  {
    jurisdiction: "ma",
    names: ["Mass. Gen. Laws", "M.G.L.", "G.L.", "General Laws", "Massachusetts General Laws"],
    parts: 1,
  },
  { jurisdiction: "me", names: ["Me. Rev. Stat.", "M.R.S.", "M.R.S.A.", "Maine Revised Statutes"], parts: 1 },
  { jurisdiction: "ok", names: ["Okla. Stat.", "O.S.", "Oklahoma Statutes"], parts: 1 },
  {
    jurisdiction: "pa",
    names: ["Pa. Cons. Stat.", "Pa. C.S.", "Pa. C.S.A.", "Pa. Stat.", "P.S.", "Pennsylvania Consolidated Statutes"],
    parts: 1,
  },
  { jurisdiction: "pr", names: ["P.R. Laws", "L.P.R.A."], parts: 1 },
  { jurisdiction: "vt", names: ["Vt. Stat.", "V.S.A.", "Vermont Statutes"], parts: 1 },
];

/** How courts cite their own state's code, which means another one, or nothing, in the papers of other states. */
export const OWN_STATE_CODES: readonly (StateCodeRow & { marks: RegExp })[] = [
  { jurisdiction: "ct", names: ["General Statutes"], parts: 2, marks: /\bConn(?:\.|ecticut\b)/ },
  { jurisdiction: "id", names: ["I.C."], parts: 2, marks: /\bIdaho\b/ },
  { jurisdiction: "la", names: ["R.S."], parts: 2, marks: /\bLa\.|\bLouisiana\b/ },
  { jurisdiction: "nc", names: ["G.S."], parts: 2, marks: /\bN\. ?C\.|\bNorth Carolina\b/ },
  { jurisdiction: "ri", names: ["G.L."], parts: 3, marks: /\bR\. ?I\.|\bRhode Island\b/ },
  { jurisdiction: "va", names: ["Code §"], parts: 2, marks: /(?<!W\. ?)\bVa\.|(?<!West )\bVirginia\b/ },
];
