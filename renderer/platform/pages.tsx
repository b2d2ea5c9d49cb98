/** How an area of the application names its pages; `frame/routes.tsx` puts them together. */
import { type ComponentType, type FunctionComponent, useLayoutEffect, useState } from "react";
import type { IconName } from "../kit/icon";

export type AreaPage = {
  /** Such as "/clients/:partyId". */
  path: string;
  Page: ComponentType;
  /** Under which name the palette (Ctrl K) finds it; `words` are further ones. */
  found?: { label: string; icon: IconName; words?: string };
  /** A page with a header of its own, as a matter has; the others stand below the top bar. */
  ownsWindow?: boolean;
  /** It is of no use to support staff who were let into single matters of the firm. */
  needsWholeFirm?: boolean;
};

/**
 * A component whose code is fetched when it is first shown, as in `lazyPart(() => import("./today"), "Today")`;
 * until then `Waiting` stands in its place. React's own `lazy` holds back for 300 ms whatever had to wait at all.
 */
export function lazyPart<Name extends string, Props extends object>(
  load: () => Promise<Record<Name, FunctionComponent<Props>>>,
  name: Name,
  Waiting?: ComponentType,
): FunctionComponent<Props> {
  let loaded: FunctionComponent<Props> | undefined;
  return function LazyPart(props) {
    const [Part, setPart] = useState(() => loaded);
    useLayoutEffect(() => {
      if (Part) return;
      load().then(
        ({ [name]: part }) => {
          loaded = part;
          setPart(() => part);
        },
        (error) =>
          setPart(() => {
            throw error; // while drawing, where the nearest boundary takes it
          }),
      );
    }, [Part]);
    if (Part) return <Part {...props} />;
    return Waiting ? <Waiting /> : null;
  };
}
