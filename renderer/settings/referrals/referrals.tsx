/** The referral program of a person: announced, with terms to accept, or with the firms that they have referred. */
import { useQuery } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { Bones, CAPS, ListHead, ListRow, Paper, PrimaryButton, RowName, Rows, Section, Stamp } from "../../kit";
import { ReferralsComingSoon, TermsCard } from "./intro-card";
import { MyCardSection } from "./my-card";
import { PayoutChoice } from "./payout-choice";
import { CopyPhoneLink, EmailPhoneLink } from "./phone-link";
import { ReferColleagueModal } from "./refer-modal";
import { earnerOf, helperOf, type MyReferrals, type ReferralItem, stageLabel, totalsOf } from "./referral-stages";

/** Whether there is, or soon will be, a referral program for this person. */
export function useReferralsOpen(): boolean {
  const mine = useQuery(backend.referrals.mine);
  // While the query is loading the answer is false, so whatever depends on this stays away until
  // the program is known to be open or coming.
  return mine !== undefined && (mine.open || mine.soon);
}

export function Referrals() {
  // A live Convex query: when the terms are accepted or a referral changes stage, the new result
  // renders this again without a reload.
  const mine = useQuery(backend.referrals.mine);
  // The order of these checks matters: first loading, then a program that is not open, then the
  // terms. Each step relies on the one before it.
  if (!mine) return <Bones className="rounded-card border border-line bg-surface p-4" />;
  // With a program neither open nor coming, this yields false, and React renders nothing.
  if (!mine.open) return mine.soon && <ReferralsComingSoon interested={mine.interested} />;
  return mine.terms.accepted ? <OpenProgram mine={mine} /> : <TermsCard terms={mine.terms} />;
}

/**
 * Reached only after the terms are accepted. The outer element is a container, so the @ variants
 * inside can follow the width of the panel instead of the window.
 */
function OpenProgram({ mine }: { mine: MyReferrals }) {
  // The dialog is mounted only while this is true, so each opening starts with an empty draft and
  // no old error.
  const [isReferring, setIsReferring] = useState(false);
  const { referred, inProgress, paying } = totalsOf(mine.items);
  // With noFee there is nothing to choose, and the payout section is left out. The mode concerns
  // future referrals; who earns from one already made is read from that item by earnerOf.
  const { noFee, mode, canChooseFirmCredit } = mine.payout;
  return (
    <div className="@container">
      <header className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <h2 className="text-head font-semibold">Your referrals</h2>
        <div className="flex flex-wrap gap-2">
          <CopyPhoneLink />
          <EmailPhoneLink />
          <PrimaryButton size="sm" plus onClick={() => setIsReferring(true)}>
            Refer a colleague
          </PrimaryButton>
        </div>
      </header>
      <dl className="grid grid-cols-3 divide-x divide-line border-b border-line pt-3 pb-6 [&>*:not(:first-child)]:pl-4">
        <Total label="Referred" count={referred} />
        <Total label="In progress" count={inProgress} />
        <Total label="Paying" count={paying} />
      </dl>
      <div className="pt-6">
        {!noFee && <PayoutChoice mode={mode} canChooseFirmCredit={canChooseFirmCredit} firmName={mine.firmName} />}
        <MyCardSection {...mine} />
      </div>
      <section className="grid gap-2">
        <h2 className="font-semibold">
          <Section>Firms you referred</Section> <span className="font-normal text-muted">{mine.items.length}</span>
        </h2>
        {mine.items.length === 0 ? (
          <p className="text-muted">No referrals yet.</p>
        ) : (
          <ReferralList items={mine.items} firmName={mine.firmName} />
        )}
      </section>
      {isReferring && <ReferColleagueModal onClose={() => setIsReferring(false)} />}
    </div>
  );
}

const Total = ({ label, count }: { label: string; count: number }) => (
  <div>
    <dt className={CAPS}>{label}</dt>
    <dd className="text-figure leading-9 font-semibold">{count}</dd>
  </div>
);

const COLUMNS =
  "grid grid-cols-[minmax(0,1fr)_6.5rem_9rem_5rem] @4xl:grid-cols-[minmax(0,1.2fr)_minmax(0,1fr)_6rem_7rem_minmax(0,1.4fr)_6rem]";
/**
 * Hidden cells take up no grid track, so the remaining four move together. Their contents are not
 * lost when narrow: the contact then stands under the firm's name, and the helper under the stage.
 */
const WIDE = "hidden @4xl:block";

/**
 * Paying firms get a green stamp, those still with Tolvo a gold one, and other stages slate. A
 * stage without a label of its own is shown by its raw name.
 */
const ReferralList = ({ items, firmName }: { items: readonly ReferralItem[]; firmName: string }) => (
  <Paper>
    <ListHead className={COLUMNS}>
      <span className={CAPS}>Firm</span>
      <span className={`${CAPS} ${WIDE}`}>Contact</span>
      <span className={CAPS}>Referred</span>
      <span className={CAPS}>Stage</span>
      <span className={`${CAPS} ${WIDE}`}>Working it</span>
      <span className={CAPS}>Earns</span>
    </ListHead>
    <Rows label="Firms you referred">
      {items.map((item) => {
        // Worked out once because it is placed twice in the row, with one of the two visible at a
        // given width. It reads "Being assigned" until a closer has a name.
        const helper = helperOf(item);
        return (
          <ListRow key={item.id} lines={2} className={COLUMNS}>
            <div className="min-w-0">
              <RowName name={item.firmName} />
              <p className="truncate text-small text-muted @4xl:hidden">{item.contactName}</p>
            </div>
            <span className={`truncate ${WIDE}`}>{item.contactName}</span>
            <span className="font-mono text-small text-soft">{dayOf(item.createdAt)}</span>
            <span className="min-w-0">
              <Stamp tone={item.stage === "paying" ? "green" : item.stage === "with_tolvo" ? "gold" : "slate"}>
                {stageLabel(item.stage)}
              </Stamp>
              <span className="block truncate text-small text-muted @4xl:hidden">{helper}</span>
            </span>
            <span className={`truncate text-soft ${WIDE}`}>{helper}</span>
            <span className="truncate" title={earnerOf(item, firmName)}>
              {earnerOf(item, firmName)}
            </span>
          </ListRow>
        );
      })}
    </Rows>
  </Paper>
);

/**
 * Takes milliseconds since the epoch. The wording is American, but the day follows the time zone
 * of the device, so a referral made near midnight can show different days in different places.
 */
const dayOf = (at: number) =>
  new Date(at).toLocaleDateString("en-US", { month: "short", day: "numeric", year: "numeric" });
