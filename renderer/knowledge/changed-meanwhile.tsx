/** Says in an editor that its text would take the place of one that somebody else has saved since. */
export const NewerText = ({ text }: { text: string | undefined }) =>
  text !== undefined && (
    <div role="status" className="mb-2 text-ui wrap-anywhere text-warning">
      Somebody has changed this text since you began to write. If you save yours, it replaces theirs
      {text.trim() ? ":" : ", which is empty."}
      <p className="whitespace-pre-wrap text-ink">{text}</p>
    </div>
  );
