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
