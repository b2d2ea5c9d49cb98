/** Codes of the states whose sections are cited by number alone. */
export type StateCodeRow = {
  jurisdiction: string;
  /** As written before or behind the section; also read without full stops. */
  names: readonly string[];
  /** How many numbers a section has at least, parted by full stops, hyphens or colons: "13-17-102" has three. */
  parts: number;
  /** Only "s. 100.18, Stats." names the state: other states have "Stats. § 1" behind their own name. */
  isBehindOnly?: true;
};

export const STATE_CODES: readonly StateCodeRow[] = [
  { jurisdiction: "fl", names: ["Fla. Stat.", "Florida Statutes", "Florida Statute", "F.S.", "F.S.A."], parts: 2 },
  { jurisdiction: "nc", names: ["N.C. Gen. Stat.", "N.C.G.S.", "N.C.G.S.A.", "N.C. G.S."], parts: 2 },
  { jurisdiction: "co", names: ["Colo. Rev. Stat.", "C.R.S.", "C.R.S.A."], parts: 3 },
  { jurisdiction: "ct", names: ["Conn. Gen. Stat.", "C.G.S.", "C.G.S.A."], parts: 2 },
  { jurisdiction: "sc", names: ["S.C. Code"], parts: 3 },
  { jurisdiction: "or", names: ["Or. Rev. Stat.", "Ore. Rev. Stat.", "ORS"], parts: 2 },
  { jurisdiction: "nj", names: ["N.J. Stat.", "N.J.S.A.", "N.J.S.", "N.J. Rev. Stat."], parts: 3 },
  { jurisdiction: "wi", names: ["Wis. Stat.", "Wis. Stats."], parts: 2 },
  { jurisdiction: "wi", names: ["Stats."], parts: 2, isBehindOnly: true },

  { jurisdiction: "ak", names: ["Alaska Stat."], parts: 3 },
  { jurisdiction: "al", names: ["Ala. Code"], parts: 3 },
  { jurisdiction: "ar", names: ["Ark. Code", "A.C.A."], parts: 3 },
  { jurisdiction: "az", names: ["Ariz. Rev. Stat.", "A.R.S."], parts: 2 },
  { jurisdiction: "dc", names: ["D.C. Code"], parts: 2 },
  { jurisdiction: "ga", names: ["Ga. Code", "O.C.G.A."], parts: 3 },
  { jurisdiction: "hi", names: ["Haw. Rev. Stat.", "HRS"], parts: 2 },
  { jurisdiction: "ia", names: ["Iowa Code"], parts: 2 },
  { jurisdiction: "id", names: ["Idaho Code"], parts: 2 },
  { jurisdiction: "in", names: ["Ind. Code"], parts: 4 },
  { jurisdiction: "ks", names: ["Kan. Stat.", "K.S.A."], parts: 2 },
  { jurisdiction: "ky", names: ["Ky. Rev. Stat.", "KRS"], parts: 2 },
  { jurisdiction: "la", names: ["La. Rev. Stat.", "La. R.S."], parts: 2 },
  { jurisdiction: "mi", names: ["Mich. Comp. Laws", "MCL"], parts: 2 },
  { jurisdiction: "mn", names: ["Minn. Stat."], parts: 2 },
  { jurisdiction: "mo", names: ["Mo. Rev. Stat.", "RSMo"], parts: 2 },
  { jurisdiction: "ms", names: ["Miss. Code"], parts: 3 },
  { jurisdiction: "mt", names: ["Mont. Code", "MCA"], parts: 3 },
  { jurisdiction: "nd", names: ["N.D. Cent. Code", "N.D.C.C."], parts: 3 },
  { jurisdiction: "ne", names: ["Neb. Rev. Stat."], parts: 2 },
  { jurisdiction: "nh", names: ["N.H. Rev. Stat.", "RSA"], parts: 2 },
  { jurisdiction: "nm", names: ["N.M. Stat.", "NMSA 1978"], parts: 3 },
  { jurisdiction: "nv", names: ["Nev. Rev. Stat.", "NRS"], parts: 2 },
  { jurisdiction: "oh", names: ["Ohio Rev. Code", "Ohio R.C.", "R.C.", "O.R.C."], parts: 2 },
  { jurisdiction: "ri", names: ["R.I. Gen. Laws"], parts: 3 },
  { jurisdiction: "sd", names: ["S.D. Codified Laws", "SDCL"], parts: 3 },
  { jurisdiction: "tn", names: ["Tenn. Code", "T.C.A."], parts: 3 },
  { jurisdiction: "ut", names: ["Utah Code"], parts: 3 },
  { jurisdiction: "va", names: ["Va. Code"], parts: 2 },
  { jurisdiction: "wa", names: ["Wash. Rev. Code", "RCW"], parts: 3 },
  { jurisdiction: "wv", names: ["W. Va. Code"], parts: 3 },
  { jurisdiction: "wy", names: ["Wyo. Stat.", "W.S."], parts: 3 },
];

/** Codes whose sections are numbered anew in each title or chapter: "8 Del. C. § 141", "Mass. Gen. Laws ch. 93A, § 2". */
export const TITLED_STATE_CODES: readonly StateCodeRow[] = [
  { jurisdiction: "de", names: ["Del. C.", "Del. Code"], parts: 1 },
  { jurisdiction: "ma", names: ["Mass. Gen. Laws", "M.G.L.", "G.L."], parts: 1 },
  { jurisdiction: "me", names: ["Me. Rev. Stat.", "M.R.S.", "M.R.S.A."], parts: 1 },
  { jurisdiction: "ok", names: ["Okla. Stat.", "O.S."], parts: 1 },
  { jurisdiction: "pa", names: ["Pa. Cons. Stat.", "Pa. C.S.", "Pa. C.S.A.", "Pa. Stat.", "P.S."], parts: 1 },
  { jurisdiction: "pr", names: ["P.R. Laws", "L.P.R.A."], parts: 1 },
  { jurisdiction: "vt", names: ["Vt. Stat.", "V.S.A."], parts: 1 },
];
