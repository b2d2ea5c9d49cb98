/*
 * Builds the statement as one HTML string with its styles inline, so the page keeps its look away
 * from the app's stylesheets. Names and amounts pass through escapeXml on their way into the
 * markup, which keeps a name such as "A & B" from breaking it. Nothing is fetched or added up
 * here: the caller hands over finished figures.
 */
import { escapeXml } from "../../../shared/xml";
import { formatUsd } from "../../kit";

/**
 * Amounts are whole statements in cents. The total comes with the data and is printed as given,
 * not summed from the matters.
 */
export type Statement = {
  firmName: string;
  clientName: string;
  period: string;
  matters: readonly { matterId: string; name: string; sellingCents: number }[];
  totalCents: number;
};

/** A client's billing statement as a page of its own, which is printed without loading anything. */
export function statementHtml({ firmName, clientName, period, matters, totalCents }: Statement): string {
  // Serves the matters and the total alike; the total stands out only because its row sits in the
  // last tbody.
  const line = (name: string, cents: number) =>
    `<tr><td>${escapeXml(name)}</td><td class="sum">${escapeXml(formatUsd(cents))}</td></tr>`;
  return `<!doctype html>
<html><head><meta charset="utf-8"><title>${escapeXml(`Statement for ${clientName}`)}</title>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<style>
@page { size: letter; margin: 1in; }
body { margin: 0; font: 11pt/1.5 Georgia, "Times New Roman", serif; color: #000; overflow-wrap: anywhere; }
h1 { margin: 28pt 0 4pt; font-size: 16pt; line-height: 1.25; }
p { margin: 0; }
table { width: 100%; margin-top: 24pt; border-collapse: collapse; }
th, td { padding: 5pt 0; border-bottom: .5pt solid #999; text-align: left; vertical-align: top; }
tr { break-inside: avoid; }
.sum { width: 1.4in; text-align: right; white-space: nowrap; }
tbody:last-child td { border: 0; border-top: 1pt solid #000; font-weight: bold; }
</style></head><body>
<p>${escapeXml(firmName)}</p>
<h1>Statement for ${escapeXml(clientName)}</h1>
<p>AI costs, ${escapeXml(period)}</p>
<table><thead><tr><th>Matter</th><th class="sum">Amount</th></tr></thead>
<tbody>${matters.map(({ name, sellingCents }) => line(name, sellingCents)).join("")}</tbody>
<tbody>${line("Total", totalCents)}</tbody></table>
</body></html>`;
}
