/** Tells the full stop that ends a sentence from that of an abbreviation, in texts that are full of these. */

const ABBREVIATIONS = new Set(
  (
    "v vs fla r civ p so stat inc co corp ltd llc no nos id e.g i.e cf mr mrs ms dr jr sr st ct app dist dca u.s cal n.y " +
    "tex ill mass ga pa ohio wis wash supp fed cir ed art sec ch para ex rptr ann rev u s f l a n e w cnty hous auth " +
    "assn ass'n bd mem'l med ctr sav ins natl nat'l intl int'l dev mgmt prop props bros mfg indus elec am tel comm'n " +
    "comm dept dep't hosp univ cos grp hldgs ry rr trans transp serv servs sys tech enters enter mut gen bldg constr " +
    "eng'g equip fin mach mkt mktg pharm pub publ'g res soc tr trs orgs org p.a l.p l.l.c l.l.p n.a s.a assocs rel " +
    "evid proc crim bankr reg regs treas const cl amend ariz ark colo conn del idaho ind kan ky la md mich minn miss " +
    "mont neb nev okla tenn va vt wyo haw al et jan feb mar apr jun jul aug sept oct nov dec commc'ns envtl educ emp " +
    "exch found gov't indem lab mem mun nat pac par petrol power rests sch ship sales shipp coll cas chem county dir def " +
    "acad adm'r admin adver aff affs agric assoc atl austl auto ave bankr bhd cath cent cmty coal commc'n comput condo " +
    "conf cong consol cont'l coop corr det distrib div econ emps env't est ests exam'r exec exp fed'n fid guar hist " +
    "immigr indep info inst inv invs juv laby labs libr liab litig offs loc maint mar mech merch merchs metro mortg p'ship " +
    "pers pharms pres prob prod prods prot prots recs refin reg'l rehab resol ret rsrv rts sci secs soc'y std sub sur " +
    "tchr tchrs techs telecomm temp tpk transcon twp unif util utils vill " +
    "agric alco bev cont harb hum mil nav occ sts unemp veh wat welf"
  ).split(" "),
);

/** Words of their own, unless a capital shows that they stand for a longer one: "Sales", "Nat'l Coal." */
const WORDS = new Set("auto coal condo found info power sales ship".split(" "));

/** Whether a word, with all that touches it, ends a sentence when a capital follows. */
export function endsSentence(word: string): boolean {
  const [, token] = /([\p{L}\d'’.]*)[.!?][)\]"”’'*_]*$/u.exec(word) ?? [];
  if (token === undefined) return false;
  if (/[!?]["”’'*_)\]]*$/.test(word)) return true;
  if (WORDS.has(token.replace(/\.$/, ""))) return true;
  const plain = token.toLowerCase().replace(/’/g, "'").replace(/\.$/, "");
  if (plain === "" ? /[)\]"”’][.]/.test(word) : /^\d/.test(plain)) return true;
  // "S.Ct." and "F.Supp." as well.
  return !plain.split(".").every((part) => ABBREVIATIONS.has(part) || part.length <= 2);
}
