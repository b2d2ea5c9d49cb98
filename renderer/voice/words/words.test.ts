/*
 * Runs the helpers that interpret spoken words over sentences a recogniser might write, and
 * compares each result with a fixed answer. The tables pair sentences that must match with near
 * misses that must not, so a pattern made too wide fails here as surely as one made too narrow. No
 * test prepares or leaves state for another, so rows can be added or moved freely.
 */
import { describe, expect, test } from "vitest";
import { confirmAnswer, positionSaid, rejectsConfirm } from "./answers";
import {
  correctNames,
  nameSimilarity,
  nameWords,
  repeatsWhatWasSaid,
  soundAlike,
  titleSimilarity,
  wordScore,
} from "./compare-heard-names";
import { spokenNumbers } from "./numbers";
import { voiceCommand } from "./reading-requests";
import {
  asksForAChat,
  isJustAKind,
  meansAnyMatter,
  meansClientsMatters,
  meansLastChat,
  meansTheOneOnScreen,
  meansWhereTheyWere,
} from "./references";
import {
  asksForNewNote,
  asksToRename,
  isAppRequest,
  removesLastExchange,
  stripWakePhrase,
} from "./requests-to-the-app";

// Without "hundred" or "thousand" the parts are put side by side: "nineteen eighty four" is "19"
// and then "84". With one of them they are added up, and a bare "hundred" is 100.
test.each([
  ["four two seven", "427"],
  ["nineteen eighty four", "1984"],
  ["one oh one", "101"],
  ["twenty one", "21"],
  ["twenty zero", "200"],
  ["two hundred fifty", "250"],
  ["three thousand four hundred", "3400"],
  ["hundred", "100"],
  ["oh no", "oh no"],
  ["unit twelve of the constructor", "unit 12 of the constructor"],
])("the number %s", (said, digits) => expect(spokenNumbers(said.split(" ")).join(" ")).toBe(digits));

// Names are compared without capitals, accents and punctuation. Letters spelled one by one become
// one word, number words become digits, and words such as "matter" drop out.
test.each([
  ["R T K dash one", "rtk 1"],
  ["Acme Corporation", "acme corp"],
  ["The Smith & Jones matter", "smith and jones"],
  ["A B A Holdings", "aba holdings"],
  ["Señora García-Núñez", "senora garcia nunez"],
  ["Søren Ångström", "soren angstrom"],
])("%s is compared as %s", (name, words) => expect(nameWords(name).join(" ")).toBe(words));

// The scores run up to 1 for names that sound the same. A different number is no near miss:
// "unit12" and "unit13" score 0, however close their letters are.
test("names are alike as far as they sound alike", () => {
  expect(nameSimilarity("r t k one", "RTK-1")).toBe(1);
  expect(wordScore("unit12", "unit13")).toBe(0);
  expect(titleSimilarity("smith deposition chat", "Smith deposition prep")).toBeGreaterThanOrEqual(0.9);
  // A title of which only a part was said gets 0.9, below a full match, even where the recogniser
  // wrote two words as one.
  expect(titleSimilarity("casefile", "Case File Notes")).toBe(0.9);
  expect(titleSimilarity("garcia", "García v. Núñez")).toBe(0.9);
});

// A name is put in only where one name on file fits. If two fit equally, as "John Smith" and "Jon
// Smith" do, the text stays as heard. "LLC" is not added when nobody said it, the possessive
// ending keeps its own apostrophe, and text that needs no correction keeps its blanks and line
// breaks.
test.each([
  ["call jon smith tomorrow", ["John Smith"], "call John Smith tomorrow"],
  ["call jon smith.", ["John Smith"], "call John Smith."],
  ["  ask john smith \n now ", ["John Smith"], "  ask john smith \n now "],
  ["call jon smith", ["John Smith", "Jon Smith"], "call jon smith"],
  ["write to ann", ["Ana"], "write to ann"],
  ["the garcia nunes file", ["García Núñez"], "the García Núñez file"],
  ["Two years ago Nwoso won the case.", ["Sears", "Nwosu", "Chase"], "Two years ago Nwosu won the case."],
  ["Is the Volvo in line with it?", ["Tolvo", "in limine"], "Is the Volvo in line with it?"],
  ["Ask Blue Water Holdings LLC.", ["Bluewater Holdings, LLC"], "Ask Bluewater Holdings, LLC."],
  ["Blue water Holdings' lease", ["Bluewater Holdings LLC"], "Bluewater Holdings' lease"],
  ["Blue Water’s lease and Bluwater’s", ["Bluewater Holdings LLC"], "Bluewater’s lease and Bluewater’s"],
  ["What did Bell Weather say?", ["Bellwether Properties LLC"], "What did Bellwether say?"],
  ["in men and Main Street", ["Inman, Inc.", "Mainster LLC"], "in men and Main Street"],
  ["Blue water is no name", ["Bluewater Holdings LLC"], "Blue water is no name"],
  ["ask John Browne", ["Brown & Sons, Inc."], "ask John Browne"],
  ["Steven's lease", ["Stevens Transport, Inc."], "Steven's lease"],
  ["call Blue Water", ["Bluewater Holdings, LLC", "Blue Water Marina, Inc."], "call Blue Water"],
  ["call Bluwater", ["Bluewater Holdings, LLC", "Blue Water Marina, Inc."], "call Bluwater"],
  ["call Bluwater", ["Bluewater Holdings, LLC", "Lease of Bluewater"], "call Bluewater"],
])("%j with %j on file", (heard, names, written) => expect(correctNames(heard, names)).toBe(written));

// These pairs cannot be told apart by ear, so `soundAlike` is true for the first two. Another
// first name or another number is a difference one can hear.
test("names that only spelling tells apart", () => {
  const pairs = [
    ["John Smith", "Jon Smyth"],
    ["Stephen", "Steven"],
    ["Jane Smith", "John Smith"],
    ["Unit 12", "Unit 13"],
  ] as const;
  expect(pairs.map(([x, y]) => soundAlike(x, y))).toEqual([true, true, false, false]);
});

// Words may be missing from the echo, as "matter" and "at nine" are here. A single word is too
// little to count as one, even when it was spoken.
test("the assistant's own voice is told from the user's", () => {
  const spoken = ["The hearing in the Harlow matter is on Tuesday at nine."];
  expect(repeatsWhatWasSaid("the hearing in harlow is on tuesday", spoken)).toBe(true);
  expect(repeatsWhatWasSaid("move it to Wednesday please", spoken)).toBe(false);
  expect(repeatsWhatWasSaid("Tuesday", spoken)).toBe(false);
});

// A yes counts only when nothing else comes with it: a condition, a question or a second thought
// gives undefined, not a guess. In "no, go ahead" the refusal wins.
describe("an answer", () => {
  test.each([
    ["Yes please", "yes"],
    ["Okay, go ahead.", "yes"],
    ["Correct.", "yes"],
    ["no, go ahead", "no"],
    ["Never mind.", "no"],
    ["Don’t", "no"],
    ["nothing", undefined],
    ["Noël Dupont", undefined],
    ["not right", undefined],
    ["sure, but first tell me which one it deletes", undefined],
    ["No problem.", undefined],
    ["okay, cancel", undefined],
    ["okay, wait", undefined],
    ["okay, don’t", undefined],
    ["Okay, one moment", undefined],
    ["Okay, what does it delete?", undefined],
    ["Yes, the other one", undefined],
    ["Correct the spelling", undefined],
  ])("%s", (said, answer) => expect(confirmAnswer(said)).toBe(answer));

  // Positions start at 0, and -1 stands for the end of the list. "latest" and "last" therefore
  // differ, and a position that is turned down gives way to the one named after it.
  test.each([
    ["the latest one", 0],
    ["the last one", -1],
    ["the 2nd, please", 1],
    ["not the first, the second", 1],
    ["either is fine", "either"],
    ["I really don't know which one to pick", undefined],
  ])("%s", (said, position) => expect(positionSaid(said)).toBe(position));

  // "not right" gives no answer in the table above, yet it does reject what is shown; the two
  // functions have to be asked separately.
  test("that turns down what is on the screen", () => {
    const said = ["not right", "That’s wrong, it is Smyth", "nothing", "No problem."];
    expect(said.map(rejectsConfirm)).toEqual([true, true, false, false]);
  });
});

test.each([
  ["open the Smith matter", true],
  ["delete the last reply", true],
  ["delete the last paragraph of the memo", false],
  ["delete this chat's last paragraph", false],
  ["Run a conflict check on Meridian", true],
  ["fill out a support request", true],
  ["what does the lease say about repairs", false],
  ["Why did he go back to work?", false],
  ["How do I go back to my matters?", true],
  ["when they told her to go to the office on Monday she had already left the building", false],
])("for the application: %s, %s", (said, isForApp) => expect(isAppRequest(said)).toBe(isForApp));

// "part" alone would fit an exchange; the word "motion" makes it a part of a paper, and the
// request is left to others.
test("only a last exchange of the chat is removed", () => {
  expect(removesLastExchange("delete the last reply")).toBe(true);
  expect(removesLastExchange("remove the last part of the motion")).toBe(false);
});

// "Volvo" is taken for the name only right after a greeting at the beginning. Elsewhere it may be
// meant, so only "talvo" is corrected there.
test.each([
  ["Hey Tolvo, open the desk", "Open the desk"],
  ["hey, tolvo", ""],
  ["OK Volvo! what's next", "What's next"],
  ["the claim against Volvo", "the claim against Volvo"],
  ["ask talvo about it", "ask Tolvo about it"],
])("%j after the wake phrase: %j", (said, rest) => expect(stripWakePhrase(said)).toBe(rest));

// An empty note is still a request, so the result is an object with "" and not undefined. "to the
// Smith file" says where the note goes, and "notebook" fails at the word boundary after "note".
test.each([
  ["new note", ""],
  ["please make a new note saying call the clerk back please", "Call the clerk back"],
  ["Take down a note: the landlord never answered.", "The landlord never answered."],
  ["add a note to the Smith file", undefined],
  ["make a notebook", undefined],
])("%s: a note with %j", (said, note) => expect(asksForNewNote(said)?.text).toBe(note));

// Each list ends with a phrase that holds a name or a description of its own. Such a phrase has to
// be looked up, so the pointing patterns must leave it alone.
test("words that point at something are told from names", () => {
  expect(["", "this client", "that one", "the Smith client"].map(meansTheOneOnScreen)).toEqual([
    true,
    true,
    true,
    false,
  ]);
  const matters = ["the matter I was working on", "recent", "our matter", "the Harlow matter"];
  expect(matters.map((said) => meansWhereTheyWere(said, "matter"))).toEqual([true, true, true, false]);
  const chats = ["my previous Smith thread", "that conversation window", "the intake chat"];
  expect(chats.map(meansLastChat)).toEqual([true, true, false]);
  expect(["a matter", "the cases", "the lease matter"].map(meansAnyMatter)).toEqual([true, true, false]);
  expect(meansClientsMatters("go back to the matters")).toBe(true);
  expect(["that chat", "the intake chat"].map(isJustAKind)).toEqual([true, false]);
  expect(asksForAChat("the chatter")).toBe(false);
  expect(["it’s spelled with an i", "open it"].map(asksToRename)).toEqual([true, false]);
});

// The first matching command wins: "read it all" fits "read-short" as well, but "read-all" stands
// before it. "stop it now" gives nothing because the pattern for "stop-reading" allows no words
// around it. The sentence about Monday has ten words, over the limit of eight.
test.each([
  ["Read that aloud.", "read-short"],
  ["Don’t read it.", "silent"],
  ["Read it all.", "read-all"],
  ["What did you say?", "read-short"],
  ["OK, stop!", "stop-reading"],
  ["stop it now", undefined],
  ["stop listening please", "stop-talk"],
  ["Sorry, what did you say?", "read-short"],
  ["So what did it just say?", "read-short"],
  ["Um, read it to me in full.", "read-all"],
  ["read it to the client before the hearing on Monday", undefined],
  ["Why did he say that?", undefined],
  ["What did it say about the roof?", undefined],
])("%j asks the reading: %s", (said, command) => expect(voiceCommand(said)).toBe(command));
