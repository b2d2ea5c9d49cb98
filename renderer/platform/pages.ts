/** How an area of the application names its pages; `frame/routes.tsx` puts them together. */
import { type ComponentType, type LazyExoticComponent, lazy } from "react";
import type { IconName } from "../kit/icon";

export type AreaPage = {
  /** Such as "/clients/:partyId". */
  path: string;
  Page: ComponentType | LazyExoticComponent<ComponentType>;
  /** Under which name the palette (Ctrl K) finds it; `words` are further ones. */
  found?: { label: string; icon: IconName; words?: string };
  /** A page with a header of its own, as a matter has; the others stand below the top bar. */
  ownsWindow?: boolean;
  /** It is of no use to support staff who were let into single matters of the firm. */
  needsWholeFirm?: boolean;
};

/** A component whose code is fetched when it is first shown: `lazyPart(() => import("./today"), "Today")`. */
export const lazyPart = <Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
): LazyExoticComponent<ComponentType<Props>> => lazy(async () => ({ default: (await load())[name] }));
