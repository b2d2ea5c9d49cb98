/*
 * Ties words to Lucide glyphs and draws the one that a caller names. The keys of `PATHS` give the
 * type `IconName`, while `glyphs` opens the same object to lookup by any string, which `Icon` does
 * at each drawing. A word without an entry gives an empty drawing instead of an error.
 */
import {
  BriefcaseBusiness,
  Calendar,
  Check,
  ChevronRight,
  ChevronsUpDown,
  Clock,
  createLucideIcon,
  DollarSign,
  ExternalLink,
  File,
  Folder,
  House,
  IdCard,
  Layers,
  LogIn,
  type LucideIcon,
  Mic,
  Plus,
  Search,
  Settings,
  Shield,
  Sparkle,
  SquareCheckBig,
  SquarePen,
  TriangleAlert,
  Wrench,
} from "lucide-react";

/** The glyphs that tables such as the sidebar's name by a word. Elsewhere take one from lucide-react with the class "icon". */
export const PATHS = {
  plus: Plus,
  clients: IdCard,
  shield: Shield,
  settings: Settings,
  spark: Sparkle,
  mic: Mic,
  desk: SquarePen,
  folder: Folder,
  doc: File,
  clock: Clock,
  search: Search,
  check: Check,
  home: House,
  briefcase: BriefcaseBusiness,
  calendar: Calendar,
  checkSquare: SquareCheckBig,
  tools: Wrench,
  layers: Layers,
  dollar: DollarSign,
  chart: createLucideIcon("bar-chart", [
    ["path", { d: "M3 21h18", key: "base" }],
    ["path", { d: "M6 17v-5", key: "low" }],
    ["path", { d: "M12 17V4", key: "high" }],
    ["path", { d: "M18 17V9", key: "middle" }],
  ]),
  alert: TriangleAlert,
  arrowR: ChevronRight,
  extern: ExternalLink,
  users: createLucideIcon("two-people", [
    ["path", { d: "M16 21v-2a4 4 0 0 0-4-4H6a4 4 0 0 0-4 4v2", key: "shoulders" }],
    ["circle", { cx: "9", cy: "7", r: "4", key: "head" }],
    ["path", { d: "M22 21v-2a4 4 0 0 0-3-3.87", key: "shoulder-behind" }],
    ["path", { d: "M16 3.13a4 4 0 0 1 0 7.75", key: "head-behind" }],
  ]),
  logout: LogIn,
  chevR: ChevronRight,
  chevUpDown: ChevronsUpDown,
} as const satisfies Record<string, LucideIcon>;

/**
 * Follows the table by itself: `satisfies` checks the entries but keeps their exact keys, where a
 * plain `Record<string, LucideIcon>` annotation would widen this to any string.
 */
export type IconName = keyof typeof PATHS;

const glyphs: Partial<Record<string, LucideIcon>> = PATHS;

/**
 * `string & {}` lets any string in while editors still suggest the known names. A misspelt name
 * therefore passes the type check and shows up only as a blank.
 */
export function Icon({ name, className = "" }: { name: IconName | (string & {}); className?: string }) {
  // Without the check for an own key, a name such as "constructor" would find an inherited
  // function, and React would try to draw it as a component.
  const Glyph = Object.hasOwn(glyphs, name) ? glyphs[name] : undefined;
  const look = `icon ${className}`;
  // The empty drawing carries the same classes, so the room they set aside for a glyph is kept.
  return Glyph ? (
    <Glyph aria-hidden="true" className={look} />
  ) : (
    <svg aria-hidden="true" viewBox="0 0 24 24" className={look} />
  );
}
