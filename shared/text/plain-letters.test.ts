/*
 * Checks that a typed fragment is found within a name once `plainLetters` has evened out both.
 */
import { expect, test } from "vitest";
import { plainLetters } from "./plain-letters";

// The typed "ö" is one character, the Mac's two; both end as "o".
test.each([
  ["Köhler & Söhne GmbH", "kohler & sohne"],
  ["Ko\u0308hler (as a Mac writes it)", "köhler"],
  ["Société Générale d’Emballage", "SOCIETE GENERALE D'EMB"],
  ["Mutual NDA – Brightwater", "nda - bright"],
  ["Mutual NDA - Brightwater", "NDA – Bright"],
  ["Łukasz Straße", "lukasz strasse"],
])("%s is found by typing %s", (name, typed) => expect(plainLetters(name)).toContain(plainLetters(typed)));
