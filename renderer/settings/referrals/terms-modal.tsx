/** The terms of the referral program, which can be agreed to only once they are read to the end. */
import { useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import {
  BaseModal,
  Bones,
  ModalCancelButton,
  ModalSubmitButton,
  SteadyLabel,
  useModalExit,
  useScrollStop,
} from "../../kit";
import { LegalText } from "./legal-text";

/** So close to the end counts as there. */
const END_PX = 24;

/**
 * With a scrollHeight of 1000 and a clientHeight of 400, this turns true from a scrollTop of 576
 * on, since 576 + 400 reaches 1000 - 24.
 */
const isAtEnd = ({ scrollTop, clientHeight, scrollHeight }: HTMLElement) =>
  scrollTop + clientHeight >= scrollHeight - END_PX;

/**
 * Once set, isRead is not taken back here, so scrolling up again leaves the agree button enabled.
 */
export function ReferralTermsModal({ onClose, onAgree }: { onClose: () => void; onAgree: () => void }) {
  // Undefined while the query loads, which shows the bones, and null when there are no terms,
  // which shows a notice. The button stays disabled in both cases.
  const terms = useQuery(backend.referrals.terms);
  const { isExiting, beginExit } = useModalExit(onClose);
  const [isRead, setIsRead] = useState(false);
  const text = useRef<HTMLElement>(null);
  useScrollStop(text);
  // Terms that fit without scrolling are read to the end as they stand.
  useEffect(() => {
    // A text too short to scroll sends no scroll event, so without this check its button would
    // stay disabled. The effect waits for the terms because the section, and with it the ref,
    // exists only once they are rendered.
    if (terms && text.current && isAtEnd(text.current)) setIsRead(true);
  }, [terms]);
  const [scroll, agree] = ["Scroll to the end to agree", "I agree"];
  return (
    <BaseModal
      eyebrow="Referral"
      title={terms?.title || "Tolvo Referral Terms"}
      description={terms && `Version ${terms.version}`}
      maxWidth="max-w-2xl"
      isExiting={isExiting}
      onRequestClose={beginExit}
      footer={
        <>
          <ModalCancelButton onClick={beginExit}>Close</ModalCancelButton>
          <ModalSubmitButton
            disabled={!terms || !isRead}
            onClick={() => {
              // The parent hears of the agreement before the exit begins, and nothing here waits
              // for what it does with it.
              onAgree();
              beginExit();
            }}
          >
            <SteadyLabel show={isRead ? agree : scroll} labels={[scroll, agree]} />
          </ModalSubmitButton>
        </>
      }
    >
      {terms === undefined && <Bones />}
      {terms === null && <p className="text-muted">The Referral Terms aren't available right now.</p>}
      {terms && (
        <section
          aria-label="Terms"
          ref={text}
          onScroll={({ currentTarget }) => isAtEnd(currentTarget) && setIsRead(true)}
          className="max-h-[62vh] overflow-y-auto pr-2"
        >
          <LegalText text={terms.text} />
        </section>
      )}
    </BaseModal>
  );
}
