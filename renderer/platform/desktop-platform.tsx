import { type ReactNode, useEffect, useMemo, useState } from "react";
import { useNavigate, useSearchParams } from "react-router";
import { createDesktopPlatform, type HeaderMembers, PlatformProvider } from "./platform";

/** Gives the screens their platform object, made anew when the address changes. */
export function DesktopPlatformProvider({ header, children }: { header: HeaderMembers; children: ReactNode }) {
  const navigate = useNavigate();
  const [searchParams, setSearchParams] = useSearchParams();
  const appVersion = useAppVersion();
  const platform = useMemo(
    () => ({ ...createDesktopPlatform({ navigate, searchParams, setSearchParams }, appVersion), ...header }),
    [header, navigate, searchParams, setSearchParams, appVersion],
  );
  return <PlatformProvider platform={platform}>{children}</PlatformProvider>;
}

export function useAppVersion(): string | undefined {
  const [version, setVersion] = useState<string>();
  useEffect(() => {
    api.app.getVersion().then(setVersion, () => {
      // Screens do without it; nothing depends on the number.
    });
  }, []);
  return version;
}
