const BAR_LABELS: Partial<Record<string, string>> = {
  fl: "Florida Bar No.",
  de: "Delaware Bar No.",
  ca: "State Bar No.",
  tx: "State Bar No.",
  il: "ARDC No.",
};

/** How the courts of a state, given by its code, call a lawyer's number. */
export const barLabelForState = (state = ""): string => BAR_LABELS[state.trim().toLowerCase()] ?? "Bar No.";
