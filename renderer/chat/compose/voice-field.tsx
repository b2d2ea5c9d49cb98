/** What a field shows of somebody who speaks into it. */
import { type RefObject, useEffect, useLayoutEffect, useState } from "react";
import { Collapse } from "../../kit";

/** Dictation tells a field about itself; a field that cancels the event shows its own status. */
export const VOICE_FIELD_EVENT = "tolvo:voice-field";

type FieldRef = RefObject<HTMLTextAreaElement | HTMLInputElement | null>;

export function VoiceListeningRow(props: { hearing: boolean; label?: string; className?: string }) {
  return (
    <p
      role="status"
      className={`flex min-h-5 items-center gap-2 font-mono text-stamp font-medium tracking-[0.04em] text-muted uppercase ${props.className ?? ""}`}
    >
      {props.hearing && <span aria-hidden="true" className="size-2 animate-wait rounded-full bg-danger" />}
      {props.label}
    </p>
  );
}

export function useVoiceFieldHearing(field: FieldRef): boolean {
  const [isHearing, setIsHearing] = useState(false);
  // Without a list of dependencies: the field's element may be another after any drawing.
  useEffect(() => {
    const element = field.current;
    const listen = (event: Event) => {
      event.preventDefault();
      setIsHearing((event as CustomEvent<{ state?: string }>).detail?.state === "hearing");
    };
    element?.addEventListener(VOICE_FIELD_EVENT, listen);
    return () => element?.removeEventListener(VOICE_FIELD_EVENT, listen);
  });
  return isHearing;
}

export function VoiceFieldStatus({ field }: { field: FieldRef }) {
  return (
    <Collapse open={useVoiceFieldHearing(field)} openMs={200} closeMs={160}>
      <VoiceListeningRow hearing label="Listening" />
    </Collapse>
  );
}

/** Keeps the newest spoken words in view. */
export function usePinDictationTail(field: FieldRef, isLive: boolean, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new word moves the end
  useLayoutEffect(() => {
    const element = field.current;
    if (!element || !isLive) return;
    element.scrollTop = element.scrollHeight;
    element.scrollLeft = element.scrollWidth;
  }, [field, isLive, text]);
}
