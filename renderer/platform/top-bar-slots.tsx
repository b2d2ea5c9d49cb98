/** What the screens put into the top bar: breadcrumbs, or a bar of their own. */
import { createContext, type DependencyList, type ReactNode, useContext, useEffect, useMemo, useState } from "react";

export type Crumb = { label: string; to?: string };

export type TopBar = {
  /** The bar shows them when there are two or more. */
  crumbs: Crumb[];
  setCrumbs: (crumbs: Crumb[]) => void;
  /** Replaces the whole bar. */
  chrome: ReactNode;
  setChrome: (node: ReactNode) => void;
};

const nothing = () => {};

export const TopBarCtx = createContext<TopBar>({
  crumbs: [],
  setCrumbs: nothing,
  chrome: null,
  setChrome: nothing,
});

export function TopBarProvider({ children }: { children: ReactNode }) {
  const [crumbs, setCrumbs] = useState<Crumb[]>([]);
  const [chrome, setChrome] = useState<ReactNode>(null);
  const value = useMemo(() => ({ crumbs, setCrumbs, chrome, setChrome }), [crumbs, chrome]);
  return <TopBarCtx value={value}>{children}</TopBarCtx>;
}

export const useTopBar = () => useContext(TopBarCtx);

/** Shows a screen's breadcrumbs as long as it is mounted. */
export function useCrumbs(crumbs: Crumb[]): void {
  const { setCrumbs } = useTopBar();
  const text = JSON.stringify(crumbs);
  useEffect(() => setCrumbs(JSON.parse(text)), [text, setCrumbs]);
  useEffect(() => () => setCrumbs([]), [setCrumbs]);
}

export function useChrome(node: ReactNode, dependencies: DependencyList): void {
  const { setChrome } = useTopBar();
  // A node is new at every drawing; the caller says when it has really changed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    setChrome(node);
    return () => setChrome(null);
  }, [setChrome, ...dependencies]);
}
