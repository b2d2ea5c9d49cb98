/** Numbers as they are said: "four two seven", "nineteen eighty four", "two hundred fifty". */
const UNITS = "zero one two three four five six seven eight nine".split(" ");
const TEENS = "ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen".split(" ");
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");

const VALUES = new Map([
  ...[...UNITS, ...TEENS].map((word, value) => [word, value] as const),
  ...TENS.map((word, place) => [word, (place + 2) * 10] as const),
  ["oh", 0],
]);

/**
 * "oh" is left out although `VALUES` has it as 0, since it is also an exclamation; `spokenNumbers`
 * decides about it by its neighbours. Digits the recogniser wrote itself, such as "12", count too.
 */
const isNumberWord = (word: string | undefined): boolean =>
  word !== undefined &&
  word !== "oh" &&
  (/^\d+$/.test(word) || VALUES.has(word) || word === "hundred" || word === "thousand");

/** The same words, each run of number words as one number in digits. */
export function spokenNumbers(words: readonly string[]): string[] {
  const said: string[] = [];
  let run: string[] = [];
  const endRun = () => {
    if (run.length > 0) said.push(runToDigits(run));
    run = [];
  };
  words.forEach((word, place) => {
    // "oh" is a zero inside a number or right before one: "one oh one" gives "101", while in "oh
    // no" it stays a word.
    const isZero = word === "oh" && (run.length > 0 || isNumberWord(words[place + 1]));
    if (isZero || isNumberWord(word)) run.push(word);
    else {
      endRun();
      said.push(word);
    }
  });
  // The words may end on a number, which no later word would close.
  endRun();
  return said;
}

function runToDigits(run: readonly string[]): string {
  if (run.includes("hundred") || run.includes("thousand")) return amountOf(run);
  let digits = "";
  for (let place = 0; place < run.length; place++) {
    const word = run[place] ?? "";
    // Only one to nine join a ten: "twenty one" appends 20 + 1 as "21", while "twenty zero"
    // appends "20" and then "0".
    const unit = UNITS.indexOf(run[place + 1] ?? "");
    if (TENS.includes(word) && unit > 0) {
      digits += valueOfWord(word) + unit;
      place++;
    } else digits += VALUES.has(word) ? valueOfWord(word) : word;
  }
  return digits;
}

function amountOf(run: readonly string[]): string {
  let total = 0;
  let part = 0;
  for (const word of run) {
    // A factor that was not said counts as one. "three thousand four hundred" moves 3000 into
    // `total`, then makes `part` 400, so "3400".
    if (word === "hundred") part = (part || 1) * 100;
    else if (word === "thousand") {
      total += (part || 1) * 1000;
      part = 0;
    } else part += valueOfWord(word);
  }
  return String(total + part);
}

const valueOfWord = (word: string): number => VALUES.get(word) ?? Number(word);
