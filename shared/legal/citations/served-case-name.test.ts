/*
 * Runs pairs of case names through servedNameConsistent and compares each answer with the one
 * expected. The answer has three values: true when the names agree, false when they conflict, and
 * undefined when they settle nothing either way. The rows cover abbreviations, initials, spelling
 * variants, fuller party names and parties such as a state that have no name of their own. Rows
 * share no state, so one can be added or moved without touching the others.
 */
import { expect, test } from "vitest";
import { servedNameConsistent } from "./served-case-name";

// The order within a row matters, as the draft's name is the first argument and the source's the
// second. Many rows work as pairs that mark a limit from both sides: "DOL" agrees with the
// Department of Labor but not with the Department of Justice, and "State v. Brown" agrees with
// "Brown v. Louisiana" but is left open against "Brown v. Board of Education".
test.each<[drafted: string, served: string, agree: boolean | undefined]>([
  ["Smith v. Jones", "John Smith v. Mary Jones", true],
  ["Brown v. Board of Education", "Smith v. Jones", false],
  ["State v. Smith", "State of Florida v. Smith", true],
  ["State v. People", "Smith v. Jones", undefined],
  ["Smith v. Jones", "In re A.", undefined],
  ["NLRB v. Smith", "National Labor Relations Board v. Smith", true],
  ["HUD v. Rucker", "Department of Housing and Urban Development v. Rucker", true],
  ["DOL v. Smith", "United States Department of Labor v. Smith", true],
  ["DOL v. Smith", "Department of Justice v. Smith", false],
  ["Hague v. Committee for Industrial Organization", "Hague v. CIO", true],
  ["In re S.L.J.", "In re S. L. J.", true],
  ["Lujan v. National Wildlife Federation", "Lujan v. Defenders of Wildlife", false],
  ["North Dakota v. Dole", "South Dakota v. Dole", false],
  ["S. Dakota v. Dole", "South Dakota v. Dole", true],
  ["Endrew F. ex rel. Joseph F. v. Zezi Cty.", "Endrew F. v. Zezi County", true],
  ["State ex rel. Poe v. Doe", "State ex rel. Roe v. Doe", false],
  ["Corley v. United States", "Cole v. United States", false],
  ["FCC v. AT&T Inc.", "FCC v. Fox Television Stations, Inc.", false],
  ["AT&T Mobility LLC v. Concepcion", "AT & T Mobility LLC v. Concepcion", true],
  ["United States v. Dole", "South Dakota v. Dole", false],
  // A party without a name of its own stands for its own kind only.
  ["State v. Brown", "Brown v. Board of Education", undefined],
  ["State v. Brown", "Brown v. Louisiana", true],
  ["State v. City of Madison", "Dean Milk Co. v. City of Madison", undefined],
  ["County Board v. Miranda", "Miranda v. Arizona", undefined],
  ["Brown v. Board", "Brown v. Board of Education", true],
  ["United States v. Virginia", "Virginia v. American Booksellers Assn., Inc.", undefined],
  ["New York v. Sullivan", "New York Times Co. v. Sullivan", undefined],
  ["J. E. B. v. Alabama", "Marsh v. Alabama", undefined],
  // "Cal." is no trace of Calandra.
  ["United States v. Calandra", "Regents of Univ. of Cal. v. United States Dept. of Homeland Security", false],
  ["Ky. v. Graham", "Kentucky v. Graham", true],
  ["W. Va. State Bd. of Educ. v. Barnette", "West Virginia Bd. of Ed. v. Barnette", true],
  [
    "Blonder-Tongue Lab'ys, Inc. v. Univ. of Ill. Found.",
    "Blonder-Tongue Laboratories, Inc. v. University of Ill. Foundation",
    true,
  ],
  ["Dep't of Transp. v. Ass'n of Am. R.Rs.", "Department of Transportation v. Association of American Railroads", true],
  ["A.L.A. Schecter Poultry Corp. v. United States", "A. L. A. Schechter Poultry Corp. v. United States", true],
  ["M'Culloch v. Maryland", "McCulloch v. Maryland", true],
  ["United States v. Nixon", "UNITED STATES, Petitioner, v. Richard M. NIXON", true],
])("a draft's %s and a source's %s agree: %s", (drafted, served, agree) => {
  // `toBe` tells undefined from false, so an answer that is merely falsy does not pass for either.
  expect(servedNameConsistent(drafted, served)).toBe(agree);
});
