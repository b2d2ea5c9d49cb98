import { useState } from "react";
import { readStored, writeStored } from "./stored";

/** A choice of a list that this computer remembers; `read` turns whatever is stored into one of them. */
export function useStoredChoice<Choice extends string>(
  name: string,
  read: (stored: string | null) => Choice,
): [Choice, (choice: string) => void] {
  const [choice, setChoice] = useState(() => read(readStored(`tolvo.${name}`)));
  const choose = (next: string) => {
    setChoice(read(next));
    writeStored(`tolvo.${name}`, next);
  };
  return [choice, choose];
}

/** A yes or no that this computer remembers under a key; without a key it lasts as long as the page. */
export function useRemembered(key: string | undefined, fallback: boolean): [boolean, (isOn: boolean) => void] {
  const [isOn, setIsOn] = useState(() => {
    const stored = key ? readStored(key) : null;
    return stored === "1" || (stored !== "0" && fallback);
  });
  const remember = (next: boolean) => {
    setIsOn(next);
    if (key) writeStored(key, next ? "1" : "0");
  };
  return [isOn, remember];
}
