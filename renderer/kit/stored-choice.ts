import { useState } from "react";
import { errName } from "./errors";
import { reportCaught } from "./report";

/** A choice of a list that this computer remembers; `read` turns whatever is stored into one of them. */
export function useStoredChoice<Choice extends string>(
  name: string,
  read: (stored: string | null) => Choice,
): [Choice, (choice: string) => void] {
  const [choice, setChoice] = useState(() => read(readStored(`tolvo.${name}`)));
  const choose = (next: string) => {
    setChoice(read(next));
    try {
      localStorage.setItem(`tolvo.${name}`, next);
    } catch (error) {
      reportCaught("storage", errName(error), { key: name });
    }
  };
  return [choice, choose];
}

function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}
