/** What a client's matters cost in a billing period: the firm prints it and bills from it. */
import { useState } from "react";
import { useParams } from "react-router";
import { Bones, EmptyState, formatUsd, guardAction, Page, Paper, PrimaryButton, SecondaryButton } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import type { UserOrganization } from "../../platform/session/user";
import { useCrumbs } from "../../platform/top-bar-slots";
import { NotPermittedPanel } from "./not-permitted";
import { periodLabel, usePeriodWindow } from "./period";
import { type Statement, statementHtml } from "./statement-html";
import { useCosts } from "./use-costs";
import { useFirmBilling } from "./use-firm-billing";

/**
 * The order of the checks matters: until the identity has loaded, placeholders are drawn, so a
 * permitted reader doesn't first see the panel that refuses access.
 */
export function StatementPage() {
  const say = useSay();
  const { partyId = "" } = useParams();
  const { firmOrg, canViewBilling, loadingIdentity } = useFirmBilling();
  useCrumbs([{ label: say("Costs by client"), to: "/firm-admin?tab=clients" }, { label: "Statement" }]);
  if (loadingIdentity) return <Bones className="px-(--page-edge) pt-4" />;
  // The key joins firm and client, so a change of either mounts a new statement and drops local
  // state, such as an error from printing the previous client's PDF.
  if (firmOrg && canViewBilling) return <ClientStatement key={`${firmOrg._id} ${partyId}`} {...{ firmOrg, partyId }} />;
  return (
    <Page width="reading" title="Statement">
      <NotPermittedPanel />
    </Page>
  );
}

/**
 * Shows one client's costs and builds the same Statement object for the screen and for the PDF, so
 * both carry the same figures.
 */
function ClientStatement({ firmOrg, partyId }: { firmOrg: UserOrganization; partyId: string }) {
  const say = useSay();
  const { searchParams } = usePlatform();
  // The running period stands in for bounds that the address lacks; a firm without an anchor day
  // counts from day 1.
  const current = usePeriodWindow(firmOrg.billingAnchorDay ?? 1, "this");
  // A missing parameter gives Number(null), which is 0, and unreadable text gives NaN. Both are
  // falsy, so each bound falls back on its own to the current period; an explicit 0 does too.
  const sinceMs = Number(searchParams.get("since")) || current.sinceMs;
  const untilMs = Number(searchParams.get("until")) || current.untilMs;
  const period = searchParams.get("label") || periodLabel(sinceMs, untilMs);
  const { clients, matters, hasFailed } = useCosts(firmOrg._id, sinceMs, untilMs);
  // Stays undefined while the costs load, after a failure, and when the client has no entry in
  // this window; the page tells these cases apart by clients and hasFailed.
  const client = clients?.clients.find(({ clientPartyId }) => clientPartyId === partyId);
  // Exists only once the client is found, so neither the table nor the print buttons appear before
  // there are figures. The total is the client's own figure, not a sum of the filtered matters.
  const statement = client && {
    firmName: firmOrg.name,
    clientName: client.name,
    period,
    matters: matters?.matters.filter(({ clientPartyId }) => clientPartyId === partyId) ?? [],
    totalCents: client.sellingCents,
  };
  return (
    <Page
      width="reading"
      eyebrow="Statement"
      title={client?.name ?? "Statement"}
      facts={`AI costs, ${period}`}
      actions={statement && <PrintButtons statement={statement} />}
    >
      <Paper>
        {hasFailed && (
          <p role="alert" className="px-4 py-3 text-danger">
            Couldn't load costs — try reloading.
          </p>
        )}
        {!clients && !hasFailed && <Bones className="p-4" />}
        {clients && !client && <EmptyState title={say("No AI usage of this client in this period.")} />}
        {statement && <Lines {...statement} />}
      </Paper>
    </Page>
  );
}

const ROW = "border-t border-line px-4 py-2.5";

const Lines = ({ matters, totalCents }: Statement) => (
  <table className="w-full">
    <tbody>
      {matters.map(({ matterId, name, sellingCents }) => (
        <tr key={matterId}>
          <td className={`wrap-anywhere ${ROW}`}>{name}</td>
          <td className={`text-right ${ROW}`}>{formatUsd(sellingCents)}</td>
        </tr>
      ))}
      <tr className="font-semibold">
        <td className={ROW}>Total</td>
        <td className={`text-right ${ROW}`}>{formatUsd(totalCents)}</td>
      </tr>
    </tbody>
  </table>
);

function PrintButtons({ statement }: { statement: Statement }) {
  const { personalGenerated } = usePlatform();
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Both buttons run through here and differ only in the call they pass; isBusy disables the two
  // together, so one PDF is made at a time.
  const run = async (act: typeof personalGenerated.printHtmlAsPdf | typeof personalGenerated.saveHtmlAsPdf) => {
    setIsBusy(true);
    // Trailing dots are cut from the client's name before the extension is added: "Acme Inc."
    // gives "Statement Acme Inc.pdf", not "Statement Acme Inc..pdf".
    await guardAction(
      () => act(statementHtml(statement), `Statement ${statement.clientName.replace(/\.+$/, "")}.pdf`),
      {
        area: "client-statement",
        fallback: "Couldn't make the PDF — try again.",
        onStart: () => setError(undefined),
        onError: setError,
      },
    );
    setIsBusy(false);
  };
  return (
    <>
      {error && (
        <p role="alert" className="text-ui text-danger">
          {error}
        </p>
      )}
      <SecondaryButton disabled={isBusy} onClick={() => run(personalGenerated.saveHtmlAsPdf)}>
        Download PDF
      </SecondaryButton>
      <PrimaryButton disabled={isBusy} onClick={() => run(personalGenerated.printHtmlAsPdf)}>
        Print
      </PrimaryButton>
    </>
  );
}
