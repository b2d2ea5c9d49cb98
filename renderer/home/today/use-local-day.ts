/** The local midnight at which today began; a window left open overnight gets the new day. */
import { useEffect, useState } from "react";
import { startOfLocalDay } from "../../kit";

/** Some midnights come an hour early or late, and a computer that slept through one notices it late. */
const CHECK_MS = 60_000;

export function useLocalDay(): number {
  const [day, setDay] = useState(() => startOfLocalDay(Date.now()));
  useEffect(() => {
    const check = () => setDay(startOfLocalDay(Date.now()));
    const timer = setInterval(check, CHECK_MS);
    window.addEventListener("focus", check);
    return () => {
      clearInterval(timer);
      window.removeEventListener("focus", check);
    };
  }, []);
  return day;
}
