type Address = { line1?: string; line2?: string; city?: string; state?: string; postalCode?: string };

/** The address as it stands on an envelope; empty when there is none. */
export function addressText({ line1, line2, city, state, postalCode }: Address): string {
  const place = [city, state].filter(Boolean).join(", ");
  return [line1, line2, [place, postalCode].filter(Boolean).join(" ")].filter(Boolean).join("\n");
}
