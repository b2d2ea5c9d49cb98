/** On or off, at once. It shows what its owner passes; the element with the id `labelledBy` names it. */
export function Switch(props: {
  on: boolean;
  onChange: (on: boolean) => void;
  labelledBy: string;
  disabled?: boolean;
}) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={props.on}
      aria-labelledby={props.labelledBy}
      disabled={props.disabled}
      onClick={() => props.onChange(!props.on)}
      className={`relative h-6 w-10 flex-none rounded-full! transition-colors duration-(--fast) disabled:cursor-not-allowed disabled:opacity-50 forced-colors:border ${
        props.on ? "bg-accent" : "bg-line-field"
      }`}
    >
      <span
        className={`absolute top-0.5 size-5 rounded-full bg-surface transition-[left] duration-(--fast) ease-out forced-colors:bg-[ButtonText] ${
          props.on ? "left-[18px]" : "left-0.5"
        }`}
      />
    </button>
  );
}
