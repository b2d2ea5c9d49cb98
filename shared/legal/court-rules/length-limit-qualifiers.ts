/** Which page and word limits bind only some papers of a kind, such as motions about discovery or to seal. */

/**
 * Words by which a length limit binds only some papers of a kind: it carries the qualifier when `limit` finds it in
 * the limit's words, and a paper meets it when `title` finds it in the paper's title. Both are read in lower case.
 */
type Qualifier = {
  limit: RegExp;
  title: RegExp;
  /** Also met by a title that names no subject, such as "Plaintiff's Reply". */
  isMetWithoutSubject?: true;
};

export const QUALIFIERS: Qualifier[] = [
  { limit: /\bleave\b/, title: /\bleave\b/ },
  { limit: /\bexceed/, title: /\bexce(?:ed|ss)/ },
  { limit: /\bseal\b/, title: /\bseal/ },
  { limit: /social security/, title: /social security/ },
  { limit: /magistrate|report and recommendation/, title: /magistrate|report and recommendation/ },
  { limit: /supplemental authority/, title: /supplemental authorit/ },
  {
    limit: /\bdiscovery\b/,
    title: /\bdiscovery\b|\bcompel\b|protective order|\bsubpoena/,
    isMetWithoutSubject: true,
  },
  { limit: /\bcosts\b/, title: /\bcosts\b/ },
  { limit: /additional facts/, title: /additional facts/ },
  { limit: /alternative dispute/, title: /alternative dispute|mediation statement|position statement/ },
  { limit: /death sentence|3\.851/, title: /death|capital|3\.851/ },
  { limit: /postconviction/, title: /post-?conviction|3\.85[013]/ },
  { limit: /\bcross-/, title: /\bcross-/ },
  { limit: /\ben banc\b/, title: /\ben banc\b/ },
  { limit: /\bclarification\b/, title: /\bclarification\b/ },
  { limit: /\bcertification\b/, title: /\bcertif/ },
  { limit: /written opinion/, title: /written opinion/ },
  { limit: /\breconsideration\b/, title: /\breconsider/ },
  { limit: /\brehearing\b/, title: /\brehearing\b/ },
  { limit: /\bdismiss/, title: /\bdismiss/ },
  { limit: /summary judgment|\brule 56\b|\b56(?: or|,)/, title: /summary judgment|\brule 56\b/ },
  {
    limit: /class certification|certify (?:an? |the )?class/,
    title: /class certif|certify (?:an? |the )?class/,
  },
  { limit: /\b12\([bc]\)/, title: /\b12\([bc]\)|\bdismiss|judgment on the pleadings/ },
  { limit: /injunct|restraining order|\b65a?\b/, title: /injunct|restraining order/ },
  { limit: /habeas|\b225[45]\b/, title: /habeas|\b225[45]\b|vacate,? set aside/ },
  { limit: /\bcapital\b/, title: /\bcapital\b|death/ },
  { limit: /\bcriminal\b/, title: /\bcriminal\b|\bstate of \w+ v\.|united states v\./ },
  { limit: /bankruptcy/, title: /bankruptcy/ },
  { limit: /patent|claim construction/, title: /patent|claim construction/ },
  { limit: /interlocutory/, title: /interlocutory/ },
];
