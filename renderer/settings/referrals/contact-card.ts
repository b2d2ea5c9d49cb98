/** The card that ends an introduction, as it is edited and as it is mailed. */
import { escapeXml } from "../../../shared/xml";
import { normalizePhone } from "../../kit/fields/phone";
import { firstNameOf } from "./referral-draft";
import type { MyReferrals } from "./referral-stages";

export type ContactCard = NonNullable<MyReferrals["card"]>;
export type CardForm = Required<ContactCard>;

/** "https://www.Firm.example/About/" reads "firm.example/About". */
export function tidyWeb(typed: string): string {
  const address = typed
    .trim()
    .replace(/^https?:\/\//i, "")
    .replace(/^www\./i, "")
    .replace(/\/+$/, "");
  const [host = "", ...path] = address.split("/");
  return [host.toLowerCase(), ...path].join("/");
}

export const tidied = (form: CardForm): CardForm => ({
  ...form,
  mobile: normalizePhone(form.mobile),
  office: normalizePhone(form.office),
  web: tidyWeb(form.web),
});

const NO_CARD: CardForm = { name: "", title: "", company: "", mobile: "", office: "", web: "" };

/**
 * A saved card wins outright and the defaults are then ignored. Without one the defaults are
 * tidied, but an office number among them is dropped. Starting from NO_CARD turns missing fields
 * into empty strings.
 */
export const formOf = (card: ContactCard | null, defaults: Partial<ContactCard>): CardForm =>
  card ? { ...NO_CARD, ...card } : tidied({ ...NO_CARD, ...defaults, office: "" });

/** The card that the form stands for: what is empty is left out. */
export function cardOf(form: CardForm): ContactCard {
  // The name and mobile number are taken out first because they stay on the card even when empty.
  // Of the rest, a title of " " is dropped and a company of " Acme " is kept as "Acme".
  const { name, mobile, ...more } = tidied(form);
  const filled = Object.entries(more)
    .map(([field, text]) => [field, text.trim()] as const)
    .filter(([, text]) => text);
  return { name: name.trim(), mobile, ...Object.fromEntries(filled) };
}

/**
 * Both sides pass through formOf, so they have the same fields in the same order and their JSON
 * can be compared. A form reading "Firm.example/" therefore counts as saved when the card holds
 * "firm.example". With no card yet, nothing is saved.
 */
export const isSaved = (form: CardForm, card: ContactCard | null): boolean =>
  card !== null && JSON.stringify(formOf(cardOf(form), {})) === JSON.stringify(formOf(card, {}));

/** An extension can't be dialled with the number. */
export const telHref = (phone: string): string => `tel:${phone.replace(/\s+x\d+$/i, "").replace(/[^\d+]/g, "")}`;

/**
 * Used only to compare two numbers: "+1 (555) 123-4567" becomes "15551234567". The digits of an
 * extension count too.
 */
const digits = (phone: string) => phone.replace(/\D/g, "");

const SANS = "font-family:'IBM Plex Sans',Helvetica,Arial,sans-serif";
const CAPS = "font-family:'IBM Plex Mono',Menlo,monospace;font-size:11px;letter-spacing:1.2px;text-transform:uppercase";
const [NAVY, GOLD, INK, MUTED, LINE] = ["#1b2f57", "#b97a0e", "#181c22", "#5b6472", "#cfd5de"];
/**
 * The presentation role tells screen readers that these tables are layout, not data.
 */
const TABLE = `role="presentation" cellpadding="0" cellspacing="0" border="0"`;

/** Tables and inline styles alone: mail programs show nothing else alike. Whatever somebody typed stays text. */
export function cardEmailHtml(card: ContactCard, mail: { email: string; vcardUrl: string }, eyebrow: string): string {
  const { name, title, company, mobile, office, web } = card;
  const firstName = firstNameOf(name);
  const mailto = `mailto:${mail.email}`;
  // Address and text are escaped here, but style is not, nor are the label in line and the colours
  // in button. Those must stay fixed texts from this module; anything a person typed belongs in
  // text or href.
  const link = (href: string, text: string, style: string) =>
    `<a href="${escapeXml(href)}" style="${style};text-decoration:none">${escapeXml(text)}</a>`;
  const line = (label: string, text: string, href: string) =>
    `<tr><td align="right" style="${CAPS};color:${MUTED};padding:3px 14px 3px 0">${label}</td>` +
    `<td align="right" style="padding:3px 0">${link(href, text, `${SANS};font-size:14px;color:${NAVY}`)}</td></tr>`;
  const button = (text: string, href: string, colours: string) =>
    `<td style="padding:0 4px">${link(href, text, `${SANS};display:inline-block;padding:8px 12px;font-size:13px;font-weight:600;${colours}`)}</td>`;
  const outlined = `border:1px solid ${LINE};color:${NAVY}`;
  const rule = `<div style="width:32px;height:2px;background:${GOLD};margin-top:12px;font-size:0;line-height:0">&nbsp;</div>`;
  // Entries that don't apply are empty strings and vanish in the join. The office line is left out
  // when its digits equal those of the mobile number, however the two are punctuated.
  const contacts = [
    line("Mobile", mobile, telHref(mobile)),
    office && digits(office) !== digits(mobile) ? line("Office", office, telHref(office)) : "",
    line("Email", mail.email, mailto),
    web ? line("Web", web, `https://${web}`) : "",
  ];
  // Each entry is one complete cell; the return below wraps it in a row of its own.
  const rows = [
    `<td align="center" style="${CAPS};color:${GOLD};padding-bottom:14px">${escapeXml(eyebrow)}</td>`,
    `<td style="background:#ffffff;border:1px solid ${LINE};border-top:3px solid ${GOLD};padding:20px 22px" align="left">` +
      (company ? `<div style="${CAPS};color:${MUTED};padding-bottom:6px">${escapeXml(company)}</div>` : "") +
      `<div style="${SANS};font-size:22px;font-weight:600;line-height:28px;color:${INK}">${escapeXml(name)}</div>` +
      (title ? `<div style="${SANS};font-size:14px;color:${MUTED};padding-top:2px">${escapeXml(title)}</div>` : "") +
      `${rule}<table ${TABLE} align="right" style="margin-top:8px">${contacts.join("")}</table></td>`,
    `<td align="center" style="padding-top:14px"><table ${TABLE}><tr>${[
      button(
        `Add ${firstName} to contacts`,
        mail.vcardUrl,
        `background:${NAVY};border:1px solid ${NAVY};color:#ffffff`,
      ),
      button("Call", telHref(mobile), outlined),
      button("Email", mailto, outlined),
    ].join("")}</tr></table></td>`,
    `<td align="center" style="${SANS};font-size:12px;color:${MUTED};padding-top:14px">${escapeXml(
      `${firstName} is a Tolvo partner and may receive a referral fee.`,
    )}</td>`,
  ];
  return `<table ${TABLE} align="center" width="100%" style="max-width:440px">${rows
    .map((row) => `<tr>${row}</tr>`)
    .join("")}</table>`;
}
