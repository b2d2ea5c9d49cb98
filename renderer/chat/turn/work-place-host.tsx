import { useMutation } from "convex/react";
import { useCallback, useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { ConfirmModal } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import { inUseElsewhere, thisPlace, type WorkPlace } from "./work-place";

const ASKER_KEY = "__tolvoWorkPlaceAsker";

type Asker = (where: string) => Promise<boolean>;
const slot = globalThis as { [ASKER_KEY]?: Asker };

/** Runs a request that starts work; when the account works elsewhere, asks whether to switch and runs it once more. */
export function useInThisPlace() {
  const kind = usePlatform().agent ? "desktop" : "web";
  const claim = useMutation(backend.workPlaces.claim);
  return useCallback(
    async <Answer,>(request: (place: WorkPlace) => Promise<Answer>): Promise<Answer> => {
      const place = thisPlace(kind);
      try {
        return await request(place);
      } catch (error) {
        const where = inUseElsewhere(error);
        const ask = slot[ASKER_KEY];
        if (!where || !ask || !(await ask(where))) throw error;
      }
      await claim({ place });
      return request(place);
    },
    [kind, claim],
  );
}

type Question = { where: string; answer: (isYes: boolean) => void };

/** Asks whether to work here instead; the app shell shows one. */
export function WorkPlaceHost() {
  const say = useSay();
  const [question, setQuestion] = useState<Question>();
  const open = useRef<Question>(undefined);
  const kind = usePlatform().agent ? "desktop" : "web";
  useEffect(() => {
    // Browsers write seconds later what a page keeps. A crash right after the first question would otherwise make
    // this computer another one, where the account seems to be in use.
    thisPlace(kind);
  }, [kind]);
  useEffect(() => {
    const ask: Asker = (where) =>
      new Promise((resolve) => {
        if (open.current) return resolve(false);
        open.current = { where, answer: resolve };
        setQuestion(open.current);
      });
    slot[ASKER_KEY] = ask;
    return () => {
      if (slot[ASKER_KEY] === ask) delete slot[ASKER_KEY];
      open.current?.answer(false);
      open.current = undefined;
    };
  }, []);
  if (!question) return null;
  return (
    <ConfirmModal
      open
      title="Use Tolvo here instead?"
      confirmLabel="Use Tolvo here"
      busyLabel="Switching…"
      cancelLabel="Not now"
      onConfirm={() => question.answer(true)}
      onClose={() => {
        question.answer(false); // Without effect after a yes.
        open.current = undefined;
        setQuestion(undefined);
      }}
      body={
        <div className="grid gap-3">
          <p>
            This account is working on <strong className="font-semibold">{question.where}</strong>. Each account is for
            one person, so it works in one place at a time.
          </p>
          <p>
            {say(
              "If you switch, work already running there finishes, and then that one stops. Your firm's admins are told when an account works in two places at once.",
            )}
          </p>
        </div>
      }
    />
  );
}
