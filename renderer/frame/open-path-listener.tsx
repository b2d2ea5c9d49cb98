import { useEffect } from "react";
import { useNavigate } from "react-router";

/** Follows the links into the application that the desktop process receives. */
export function OpenPathListener(): null {
  const navigate = useNavigate();
  useEffect(
    () =>
      api.nav.onOpenPath((path) => {
        if (path) void navigate(path);
      }),
    [navigate],
  );
  return null;
}
