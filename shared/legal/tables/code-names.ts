/**
 * The codes of states whose statutes are named after their subject. Names are in lower case, without full stops and
 * commas.
 */

/** Consolidated laws of New York. */
export const NY_LAW_IDS: Record<string, readonly string[]> = {
  PEN: ["penal"],
  RPL: ["real prop", "real property"],
  CPL: ["crim proc", "criminal procedure"],
  DOM: ["dom rel", "domestic relations"],
  GOB: ["gen oblig", "general obligations"],
  EXC: ["exec", "executive"],
  BSC: ["bus corp", "business corporation"],
  PBH: ["pub health", "public health"],
  LLC: ["ltd liab co", "limited liability company"],
  EPT: ["est powers & trusts", "estates powers & trusts"],
};

/** Codes of California. */
export const CA_CODE_IDS: Record<string, readonly string[]> = {
  bpc: ["bus & prof", "business & professions", "business and professions"],
  ccp: ["civ proc", "code civ proc", "civil procedure"],
  civ: ["civ", "civil"],
  com: ["com", "commercial", "u com"],
  corp: ["corp", "corporations"],
  edc: ["educ", "education", "ed"],
  elec: ["elec", "elections"],
  evid: ["evid", "evidence"],
  fac: ["food & agric", "food and agricultural", "food & agr"],
  fam: ["fam", "family"],
  fgc: ["fish & game", "fish and game", "fish & g"],
  fin: ["fin", "financial"],
  gov: ["gov't", "gov", "government"],
  hnc: ["harb & nav", "harbors & navigation"],
  hsc: ["health & safety", "health and safety", "health & saf"],
  ins: ["ins", "insurance"],
  lab: ["lab", "labor"],
  mvc: ["mil & vet", "military & veterans"],
  pcc: ["pub cont", "public contract", "pub contract"],
  pen: ["pen", "penal"],
  prc: ["pub res", "public resources", "pub resources"],
  prob: ["prob", "probate"],
  puc: ["pub util", "public utilities"],
  rtc: ["rev & tax", "revenue & taxation", "revenue and taxation"],
  shc: ["sts & high", "streets & highways", "sts & hy"],
  uic: ["unemp ins", "unemployment insurance"],
  veh: ["veh", "vehicle"],
  wat: ["wat", "water"],
  wic: ["welf & inst", "welfare & institutions", "welfare and institutions"],
};

/** Codes of Texas. */
export const TX_CODE_IDS: Record<string, readonly string[]> = {
  ag: ["agric", "agriculture"],
  al: ["alco bev", "alcoholic beverage"],
  bc: ["bus & com", "business & commerce", "business and commerce"],
  bo: ["bus orgs", "business organizations"],
  cp: ["civ prac & rem", "civil practice & remedies", "civil practice and remedies"],
  cr: ["crim proc", "code crim proc", "criminal procedure"],
  ed: ["educ", "education"],
  el: ["elec", "election"],
  es: ["estates", "est"],
  fa: ["fam", "family"],
  fi: ["fin", "finance"],
  gv: ["gov't", "gov", "government"],
  hr: ["hum res", "human resources"],
  hs: ["health & safety", "health and safety"],
  in: ["ins", "insurance"],
  la: ["lab", "labor"],
  lg: ["loc gov't", "local government"],
  nr: ["nat res", "natural resources"],
  oc: ["occ", "occupations"],
  pe: ["penal", "pen"],
  pr: ["prop", "property"],
  pw: ["parks & wild", "parks & wildlife", "parks and wildlife"],
  sd: ["spec dists", "special district local laws"],
  tn: ["transp", "transportation"],
  tx: ["tax"],
  ut: ["util", "utilities"],
  wa: ["water", "wat"],
};
