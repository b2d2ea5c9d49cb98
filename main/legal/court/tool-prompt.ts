/** What the model reads about the court-format tool. */
import { FILING_FILE_FORMAT_RULES } from "../../../shared/legal/courts/word-only-filings";

/**
 * The pieces are joined by spaces into one paragraph, so each has to end its own sentence. The
 * second is built from `FILING_FILE_FORMAT_RULES` as "court: id" pairs with semicolons between
 * them, so a court added to those rules appears here without a change to this text. The parameters
 * `court`, `jurisdiction` and `level` are named here and again in `COURT_FORMAT_PROMPT`: if one is
 * renamed, both texts have to follow, or the model calls the tool with a name that it doesn't
 * take.
 */
export const COURT_DESCRIPTION = [
  "The registry court id. Federal districts: us-district-<CM/ECF code> (us-district-flsd, us-district-nynd, us-district-cacd). Circuits: us-cir1 to us-cir11, us-cirdc, us-cirfed. State courts: <st>-supreme, the state's appellate court (fl-dca, ca-court-of-appeal, tx-courts-of-appeals) and its trial courts (fl-trial, ca-superior).",
  `${FILING_FILE_FORMAT_RULES.map(({ court, id }) => `${court}: ${id}`).join("; ")}.`,
  "The older preset names fl-circuit, fl-appellate, fed-district-flsd, fed-district-flmd and fed-appellate-11th still resolve.",
  "Unsure of the id? Omit `court` and pass jurisdiction (+ level) to list the records.",
].join(" ");

/**
 * The text walks the model through a fixed order: resolve the court, put the returned id into the
 * builder spec, and let the delivery gate read the built file against the same record. Each item
 * below is tied to a field of the result by its name, so a renamed field needs the same change
 * here. Several items keep a gap from being read as an answer: empty `limits` with `limitsCarried`
 * false is not "no limit", and `notCarried` is no leave to borrow another court's rules. Backticks
 * are escaped because this is a template literal, and its line breaks reach the model as they
 * stand.
 */
export const COURT_FORMAT_PROMPT = `Resolve a court's format rules — typeface, minimum body and footnote sizes, line spacing, margins, length limits, and whether a certificate of compliance is required — from the stattera court-format registry. This is the court-format step that every captioned filing takes, and a mechanical one: call it with the court, then put the returned \`court_format\` id in the builder spec (the court builders fl-motion, court-notice and court-filing; docx only for non-court documents). The builder renders the returned font and size, and the delivery gate reads the built file against the same record.

Give the court by its registry id. When you don't know the id, call with \`jurisdiction\` (and optionally \`level\`) and no \`court\`, pick the court the caption names, and call again with its id.

Use the result honestly:
- \`render\` is what will be built. The certificate of compliance states that font and size and cites the governing rule's \`display\`, never a rule you did not receive here.
- Where the court allows several faces, \`render\` already uses the firm's chosen face. A face the attorney asks for on this filing goes in \`font\`. \`fontChoice\` says what was applied and why. A face the court does not allow is refused: say so, and never render it.
- \`briefContents\`: write the brief with exactly those parts under those headings, in that order when \`ordered\`. A \`perIssue\` part's \`elements\` go in every issue, each issue under its own Roman-numbered heading. \`requiredWhen\` and \`mayOmitWhen\` say when a part applies or may be left out. The delivery gate checks the built brief against the same list.
- \`certificateOfCompliance\` says whether one is required and what it must contain. \`required\` false: add no format certificate.
- \`coverage\` "no-statewide-typography-rule": the house style renders. Say so, and never certify a typeface rule that does not exist.
- \`unresolved\` are the registry's own judgment calls: mention them where they bear on the filing. \`stale\` true: a cited rule changed since the record was read; verify it before certifying.
- \`source\` "preset": the registry was unreachable and a built-in value was served. Say so and verify.
- \`notCarried\`: the registry has no record for the court. Use the house style, tell the user to confirm the court's local rule, and never borrow another court's typography.
- An empty \`limits\` with \`limitsCarried\` false means that no length limits are carried, not that none apply (Florida trial-court motion limits are in each of the twenty circuits' administrative orders). Never tell the user there is no limit.
- \`filingFileFormat\` carries the court's file-format rules (\`from\` the live record or the snapshot) and arrives even with \`notCarried\`. Follow its \`instruction\`. Papers in \`wordRequired\` are built and delivered as .docx: name each in your reply, and tell the user to file it exactly as delivered and never to convert, export or print it to PDF (a Delaware Court of Chancery filing was rejected on 2026-09-28 for a proposed order filed as a PDF). For \`notDocketed\`, tell the user that the clerk does not docket the paper when it is e-filed, with the \`unless\` exception, in the rule's terms and without adding where it goes instead. For \`pdfRequired\`, tell the user that it must be filed as a PDF with the listed properties. With its coverage \`partial\`, tell the user that the general e-filing rules were not checked. Pass a \`typographyCaution\` on.
- \`courtNote\` is stattera's summary of the court's rules. It may name a calendar's, division's or judge's standing order with a stricter form. When the caption puts the case there, build to the stricter form (a larger size through \`size\` in a second call, a face through \`font\`, a shorter page limit in the drafting) and tell the attorney which order you followed. When the calendar or judge is unknown, say that the standing orders may apply, and ask. Never go below the court's rule or above \`maxSizePt\`; a \`size\` above it comes back as the \`sizeNote\` of \`fontChoice\`.
- \`lineSpacingByPaper\` means that the court spaces papers differently (briefs 1.5 and other papers double; discovery papers single). \`render.lineSpacing\` is the general rule: set \`line_spacing\` in each builder spec to the row of the paper you build. The delivery check holds each paper to its own spacing.
- \`newCourt\` means that Tolvo's filing formats have not been validated for the court. Put its \`tellUser\` sentence into your reply as written, with the papers you deliver for the court, every time and near the top. Don't soften it, and don't call the papers ready to file as they are.`;
