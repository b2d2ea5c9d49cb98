/** The keys of a shortcut, as they look on a keyboard. */
export const KeyCaps = ({ keys }: { keys: readonly string[] }) => (
  <span className="inline-flex flex-none items-center gap-1.5">
    {keys.map((key) => (
      <kbd
        key={key}
        className="inline-grid h-9 min-w-9 place-items-center rounded-control border border-b-3 border-line-strong bg-surface px-3 font-sans text-ui font-medium"
      >
        {key}
      </kbd>
    ))}
  </span>
);
