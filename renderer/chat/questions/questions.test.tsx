// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, describe, expect, test, vi } from "vitest";
import type { AskUserQuestion } from "../../../shared/chat";
import type { StepBlock } from "../turn/turn-state";
import { addressLines, addressParts } from "./address";
import { matchOption } from "./match-option";
import { GuidedQuestionCard } from "./question-card";
import { questionVoice } from "./question-voice";

// The card on screen and its voice question outlive a test unless it is unmounted. The cards here
// also share the step id "q", so a half-filled draft left in sessionStorage could be read as the
// start of the next one.
afterEach(() => {
  cleanup();
  sessionStorage.clear();
});

/**
 * The fields in `more` are spread last, so a test can override a default such as multiSelect.
 */
const question = (text: string, labels: string[], more: Partial<AskUserQuestion> = {}): AskUserQuestion => ({
  question: text,
  header: text,
  multiSelect: false,
  options: labels.map((label) => ({ label, description: "" })),
  ...more,
});
/**
 * With no questions of its own, the block accepts any pending request, since isAskedBy compares
 * first questions only when the block has some.
 */
const block: StepBlock = { type: "tool_call", id: "q", toolName: "askUser", label: "", status: "running" };

const show = (...questions: AskUserQuestion[]) => {
  const respond = vi.fn();
  render(<GuidedQuestionCard block={block} pending={{ requestId: "r", questions }} onRespond={respond} />);
  return respond;
};
/**
 * getByRole throws unless exactly one button has this name, so each press also checks that the
 * button is there.
 */
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
const type = (name: string | RegExp, value: string) =>
  fireEvent.change(screen.getByRole("textbox", { name }), { target: { value } });
const canPress = (name: string) => !screen.getByRole<HTMLButtonElement>("button", { name }).disabled;

describe("a question card", () => {
  test("with one choice is answered by one click", () => {
    const respond = show(question("Court?", ["State", "Federal"]));
    expect(screen.queryByRole("button", { name: "Submit answers" })).toBeNull();
    press("Federal");
    // Comparing the whole list of calls proves that the click answered once and not twice.
    expect(respond.mock.calls).toEqual([["r", { "Court?": "Federal" }]]);
  });

  test("in pages is sent when all are answered; typed words stand for the choice, and all of it is kept", () => {
    const questions = [question("Who?", ["Ann", "Bo"], { multiSelect: true }), question("When?", [])];
    show(...questions);
    press("Ann");
    press("Bo");
    press("Next");
    // "When?" has no options and nothing typed yet, so the last page cannot be sent.
    expect(canPress("Submit answers")).toBe(false);
    type("When?", " On May 1 ");
    // Unmounting while the block is still running calls no forgetKeptAnswers, so the page and both
    // drafts stay stored.
    cleanup(); // The user looks into another chat and comes back.
    const respond = show(...questions);
    // The new card opens on the second page, because the page is kept along with the drafts;
    // "Back" works at once.
    press("Back");
    // answerText puts typed words before picked ones: without "Both" this answer would read "Ann,
    // Bo". The other answer loses its outer spaces by the same function's trim.
    type(/^Other/, "Both");
    press("Next");
    press("Submit answers");
    expect(respond.mock.calls).toEqual([["r", { "Who?": "Both", "When?": "On May 1" }]]);
    expect(sessionStorage.length).toBe(0);
  });

  test("writes phone numbers as they are written, and may be sent empty", () => {
    const respond = show(question("Their phone number?", [], { prefill: "2125550123" }));
    const field = screen.getByRole<HTMLInputElement>("textbox");
    // The word "phone" makes this a phone question, and a prefill without a leading "+" goes
    // through formatPhoneInput, which gives the ten digits their country code.
    expect(field.value).toBe("+1 (212) 555-0123");
    fireEvent.change(field, { target: { value: "" } });
    fireEvent.keyDown(field, { key: "Enter" });
    // An emptied field answers with an empty string; null is kept for a dismissed card.
    expect(respond).toHaveBeenCalledWith("r", { "Their phone number?": "" });
  });

  test("asks for an address in its parts when the option needs one", () => {
    // The kind "address" rules out the one-click answer, so a press only picks and the answer
    // waits for "Submit answers". The first label contains "recommended" and no word such as
    // "enter" or "new", so it shows no fields; "Elsewhere" lacks "recommended" and does.
    const respond = show(question("Serve where?", ["On file (Recommended)", "Elsewhere"], { kind: "address" }));
    press("On file (Recommended)");
    expect(screen.queryByRole("textbox")).toBeNull();
    press("Elsewhere");
    type("Street address", "1 Main St");
    type("City", "Albany");
    type("ST", "ny");
    type("ZIP", "12207");
    press("Submit answers");
    expect(respond).toHaveBeenLastCalledWith("r", { "Serve where?": "Elsewhere — 1 Main St\nAlbany, NY 12207" });
    press("On file (Recommended)"); // The lines typed before are no longer seen, and no part of the answer.
    // The spy changes no props, so the card is still on screen after the first submission and can
    // be sent again.
    press("Submit answers");
    expect(respond).toHaveBeenLastCalledWith("r", { "Serve where?": "On file (Recommended)" });
  });

  test("takes spoken answers, and lets go of the voice with its question", () => {
    const respond = show(question("Which?", ["A", "B", "C"], { multiSelect: true }), question("Why?", []));
    // The answer changes React state from outside an event, so it needs act; void keeps act from
    // receiving the returned boolean.
    const say = (said: string) => act(() => void questionVoice()?.answer(said));
    say("next");
    // Nothing was picked, so "next" did not turn the page: the second question would offer no
    // options.
    expect(questionVoice()?.options).toEqual(["A", "B", "C"]);
    say("the second option");
    // The key is the question's text and its page, counted from 0. Picking by voice has turned the
    // page by itself, even though several options are allowed.
    expect(questionVoice()?.key).toBe("Why?#1");
    say("because it rained.");
    // The full stop survives, because readSpokenAnswer strips punctuation only from the copy it
    // compares with commands.
    expect(respond).toHaveBeenCalledWith("r", { "Which?": "B", "Why?": "because it rained." });
    cleanup();
    expect(questionVoice()).toBeUndefined();
    const dismissed = show(question("Which?", ["A", "B"]));
    // Lowercased and without its "!", this is "skip it", which SKIP matches, so the card answers
    // null.
    say("Skip it!");
    expect(dismissed).toHaveBeenCalledWith("r", null);
  });

  test.each([
    [{ status: "error", detail: "The user did not answer (dismissed)" }, "Question went unanswered"],
    [{ status: "blocked", detail: "stopped" }, "Question went unanswered"],
    [{ status: "error", detail: "bad input" }, "couldn't display a question"],
    [{ status: "running", questions: [question("Another?", [])] }, "Tolvo is asking a question…"],
    [{ status: "done", questions: [question("Q?", [])], answers: [{ question: "Q?", answer: "Yes" }] }, "Yes"],
  ] as [Partial<StepBlock>, string][])("in the state %j reads %j", (state, text) => {
    // The request is passed in every state, which shows that an ended block goes by its status
    // first. In the running row the block asks "Another?" and the request "Q?", so the card keeps
    // waiting.
    const pending = { requestId: "r", questions: [question("Q?", [])] };
    const { container } = render(
      <GuidedQuestionCard block={{ ...block, ...state }} pending={pending} onRespond={vi.fn()} />,
    );
    expect(container.textContent).toContain(text);
  });

  test("claims no further work of a turn that was stopped over it", () => {
    const { container } = render(
      <GuidedQuestionCard block={{ ...block, status: "error" }} followedBy="nothing" onRespond={vi.fn()} />,
    );
    // An error without a detail counts as unanswered, and followedBy drops the clause about
    // continuing.
    expect(container.textContent).toBe("Question went unanswered.");
  });

  test("keeps its words above the note with which it was answered", () => {
    // The block must carry its questions here: without them, even a note leaves only "Question
    // went unanswered."
    const asked = { ...block, status: "blocked" as const, questions: [question("Which court?", [])] };
    const { container } = render(<GuidedQuestionCard block={asked} followedBy="note" onRespond={vi.fn()} />);
    expect(container.textContent).toBe("Tolvo asked: Which court?");
  });
});

// Each value is split into parts and joined again. Incomplete addresses must come back unchanged,
// down to the two spaces where a state is lacking; only the state's letters are raised.
test.each([
  ["1 Main St\nFloor 2\nAlbany, NY 12207", "1 Main St\nFloor 2\nAlbany, NY 12207"],
  ["1 Main St\nFloor 2", "1 Main St\nFloor 2"],
  ["1 Main St\nAlbany,", "1 Main St\nAlbany,"],
  [",  12207", ",  12207"],
  ["Albany, ny 12207-1234", "Albany, NY 12207-1234"],
])("the address %j is kept as %j", (value, kept) => expect(addressLines(addressParts(value))).toBe(kept));

test.each([
  ["the last one", 2],
  ["second option please", 1],
  ["one", 0],
  ["yes", 0],
  ["send the demand letter", 2],
  ["something else entirely", undefined],
])("%j means option %s", (said, place) => {
  // The place is an index into these labels. Undefined matters as much as a match, for
  // readSpokenAnswer then takes the words as a typed answer.
  expect(matchOption(said, ["Yes, file now", "No, wait", "Demand letter first (recommended)"])).toBe(place);
});
