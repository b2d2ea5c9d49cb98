/*
 * Joins one chat to the shared speaker in both directions and draws nothing. Replies, progress and
 * questions go out as speech while reading aloud is on. Heard words come in through an inbox
 * registered with the speaker, and are tried as a command, then as an answer to a question, and
 * then kept or sent. The inbox can outlive the component: once the chat has been left, its words
 * go to the chat's stored draft instead of the message box.
 */
import { useQuery } from "convex/react";
import { useCallback, useEffect, useMemo, useRef } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { questionVoice, useQuestionVoice } from "../../chat/questions/question-voice";
import type { ChatVoiceProps, SpokenPiece } from "../../chat/thread/chat-center";
import { errKind, reportCaught, useLatest } from "../../kit";
import { useActiveFirm } from "../../platform/firm";
import { chatDraftKey, finishInDraft } from "../../platform/unsent-text";
import { voiceCommand } from "../words/reading-requests";
import { matterKeyterms } from "./key-terms";
import { type ChatInbox, chatSpeaker, type InboxOptions } from "./read-aloud";
import { shortVersion, speakable } from "./spoken-reply";

const ACKS = ["Checking now.", "Let me look into that.", "One moment."];

/**
 * Nobody waits for the speech, so a failure is caught here and only its kind is reported.
 */
function say(text: string, isQueued = false): void {
  if (!text.trim()) return;
  chatSpeaker.speak(text, { queue: isQueued }).catch((error) => reportCaught("chat-voice-speak", errKind(error)));
}

/** Reads a matter's chat aloud, and takes to it what the user says. Nothing of it is seen. */
export function ChatVoice(props: ChatVoiceProps) {
  const { settled, progress, chatId } = props;
  const isReading = chatSpeaker.useReadAloud();
  const question = useQuestionVoice();
  // Each of the three calls remembers its own last id, so a progress note between two replies does
  // not make a reply be read again.
  useReadOnce(isReading, settled, shortReading);
  useReadOnce(isReading, progress, shortReading);
  useReadOnce(isReading, question && { id: question.key, text: question.question }, (text) =>
    `${speakable(text)}${spokenOptions(question?.options ?? [])}`.trim(),
  );
  useEffect(() => {
    if (!isReading) return;
    // Runs when reading is switched off and when the chat is left, so speech does not go on after
    // either.
    return () => chatSpeaker.stop();
  }, [isReading]);

  const { begin, takeWords } = useSpokenWords(props, isReading);
  const names = useNames(props);
  // `takeWords` is a new function at each render. Reading it through this ref lets the inbox stay
  // registered instead of being taken out and added again each time.
  const latest = useLatest({ takeWords, compose: props.compose, names });
  useEffect(() => {
    let hasLeft = false;
    let shown = "";
    const composer = () => (hasLeft ? null : latest.current.compose.current);
    const take = (text: string, options: InboxOptions): boolean => {
      if (!hasLeft || !chatId) return latest.current.takeWords(text, options);
      // The message box is out of reach by now, so the draft gets both the words last shown and
      // the final ones.
      finishInDraft(chatDraftKey(chatId), shown, text);
      shown = "";
      // Words meant for sending have only reached the draft, so they are reported as not taken;
      // kept words are where they belong.
      return options.keep === true;
    };
    const inbox: ChatInbox = {
      chatId,
      begin,
      send: (text, options = {}) => take(text, options),
      keep: (text) => take(text, { keep: true }),
      takeBack: (text) => composer()?.takeBackSpeech(text),
      show(text) {
        composer()?.showSpeech(text);
        // Stops changing once the chat is left, so it still names the words that the message box
        // held then.
        if (!hasLeft) shown = text;
      },
      clear() {
        composer()?.clearSpeech();
        if (hasLeft && chatId && shown) finishInDraft(chatDraftKey(chatId), shown, "");
        shown = "";
      },
      setVoice: (...state) => composer()?.setVoice(...state),
      // A getter, so that whoever asks gets the names of the latest render and not those from when
      // the inbox was added.
      get names() {
        return latest.current.names;
      },
    };
    const leave = chatSpeaker.addInbox(inbox);
    return () => {
      // Set before `leave`, so that anything it calls on the inbox already goes to the draft.
      hasLeft = true;
      leave();
    };
  }, [latest, begin, chatId]);
  return null;
}

/** Each piece is read at most once, and only while reading is switched on. */
function useReadOnce(isReading: boolean, piece: SpokenPiece | undefined, toSpeech: (text: string) => string): void {
  const lastId = useRef("");
  const read = useLatest(toSpeech);
  const id = piece?.id;
  const text = piece?.text ?? "";
  useEffect(() => {
    // The id is marked only when the piece is really read. One that came while reading was off is
    // therefore read when it is switched on, and one whose text changes under the same id is not
    // read twice.
    if (!isReading || !id || id === lastId.current) return;
    lastId.current = id;
    say(read.current(text), true);
  }, [isReading, id, text, read]);
}

function shortReading(markdown: string): string {
  const { text, more } = shortVersion(markdown);
  return more ? `${text} There's more on screen.` : text;
}

/** " A; B; or C." */
function spokenOptions(options: readonly string[]): string {
  // None gives an empty string, "Yes" alone gives " Yes.", and "Yes" with "No" gives " Yes; or
  // No." The space in front parts it from the question.
  const last = options.at(-1);
  if (last === undefined) return "";
  return options.length === 1 ? ` ${last}.` : ` ${options.slice(0, -1).join("; ")}; or ${last}.`;
}

function useSpokenWords({ latestReply, compose, send }: ChatVoiceProps, isReading: boolean) {
  const question = useQuestionVoice();
  const acknowledged = useRef(0);
  /** The question that stood there when the user began to talk. */
  const askedBefore = useRef<string>(undefined);
  const begin = useCallback(() => {
    askedBefore.current = questionVoice()?.key;
  }, []);
  // The default is worked out only when no line is passed, so "Got it." does not use up a turn.
  // The count runs on and the remainder brings the first line back after the last.
  const acknowledge = (line = ACKS[acknowledged.current++ % ACKS.length] ?? "") => {
    if (isReading) say(line);
  };
  const readReply = (isWhole: boolean) => {
    chatSpeaker.setReadAloud(true);
    const reply = latestReply();
    if (!reply) return say("There's no finished answer to read yet.");
    const { text, more } = shortVersion(reply);
    if (isWhole) say(speakable(reply));
    else say(more ? `${text} The rest is on screen; say "read it all" to hear it.` : text);
  };
  // Returns whether the words found a place. The order matters: a command must not end up as an
  // answer or a message, and an answer must not be sent to the chat as well.
  const takeWords = (text: string, options: InboxOptions = {}): boolean => {
    const composer = compose.current;
    const command = voiceCommand(text);
    // They stood in the message box while they were heard.
    if (command) composer?.clearSpeech();
    if (command === "read-short" || command === "read-all") {
      readReply(command === "read-all");
      return true;
    }
    if (command) {
      chatSpeaker.stop();
      // Other commands that get this far end the present speech but leave reading switched on.
      if (command === "silent") chatSpeaker.setReadAloud(false);
      return true;
    }
    if (!options.keep) chatSpeaker.stop();
    // Needs the same question as when the talking began. If `answer` refuses the words, they go on
    // below like any others.
    if (question && question.key === askedBefore.current && question.answer(text)) {
      composer?.clearSpeech();
      if (!options.acknowledged) acknowledge("Got it.");
      return true;
    }
    if (options.keep) {
      composer?.keepSpeech(text);
      return composer !== null;
    }
    // A message box that refuses the words ends it here, before anything is acknowledged. Without
    // a message box they are sent directly.
    if (composer && !composer.sendSpeech(text)) return false;
    if (!composer) send(text);
    if (!options.acknowledged) acknowledge();
    return true;
  };
  return { begin, takeWords };
}

/** The names that heard words are corrected to. */
function useNames({ matterId }: ChatVoiceProps): readonly string[] {
  const parties = useQuery(backend.matterParties.list, { matterId });
  const matter = useQuery(backend.projects.get, { matterId });
  const { firm } = useActiveFirm();
  // "skip" keeps Convex from running the query while there is no firm to ask about.
  const members = useQuery(backend.organizationMembers.list, firm ? { organizationId: firm._id } : "skip");
  // The list is built anew at each render, so its text serves as the key: the same names give the
  // same string, and the memo below returns the same array. Queries still loading count as empty.
  const text = JSON.stringify([
    ...matterKeyterms({
      parties: parties?.map(({ party }) => ({ name: party?.name })) ?? [],
      matterName: matter?.name,
      court: matter?.court,
    }),
    ...(firm ? [firm.name, ...(members ?? []).flatMap(({ name }) => name || [])] : []),
  ]);
  return useMemo(() => JSON.parse(text) as string[], [text]);
}
