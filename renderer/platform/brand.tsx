/** The product's mark: a pair of scales, alone or with its name. */
const PALETTE = {
  /** For dark surfaces. */
  slate: { main: "#ffffff", accent: "#FBBF24", law: "#FBBF24" },
  light: { main: "#181C22", accent: "#F59E0B", law: "#B45309" },
} as const;

export type BrandTheme = keyof typeof PALETTE;

export function scalesUri(theme: BrandTheme): string {
  const { main, accent } = PALETTE[theme];
  const drawing =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" fill="none" stroke-linecap="round" stroke-linejoin="round">` +
    `<path d="M12 3.5V20M4.5 6.5h15" stroke="${accent}" stroke-width="2"/>` +
    `<path d="M4.5 6.5 2 13.5h5zM19.5 6.5 17 13.5h5zM8 20.5h8M2 13.5a2.5 2.5 0 0 0 5 0M17 13.5a2.5 2.5 0 0 0 5 0" stroke="${main}" stroke-width="1.6"/></svg>`;
  // Encoded because the "#" of a colour would otherwise begin the fragment of the address and cut
  // the drawing off there.
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`;
}

/**
 * The default theme draws in white, so whoever places the mark on a light surface has to pass
 * "light". Its `alt` carries the name, as no text stands beside it.
 */
export const BrandMark = ({ className = "size-6", theme = "slate" }: { className?: string; theme?: BrandTheme }) => (
  <img src={scalesUri(theme)} alt="Tolvo Law" draggable={false} className={`flex-none ${className}`} />
);

/**
 * The name is written out as text here, so the picture has an empty `alt` and is hidden; otherwise
 * a screen reader could say the name twice.
 */
export function BrandLogo({ className = "", theme = "slate" }: { className?: string; theme?: BrandTheme }) {
  const { main, law } = PALETTE[theme];
  return (
    <span
      className={`inline-flex items-center gap-2 text-head font-semibold tracking-[-0.01em] ${className}`}
      style={{ color: main }}
    >
      <img src={scalesUri(theme)} alt="" aria-hidden="true" draggable={false} className="size-6" />
      Tolvo
      <span className="-ml-0.5 pt-[3px] text-[0.6875rem] tracking-[0.1em]" style={{ color: law }}>
        LAW
      </span>
    </span>
  );
}
