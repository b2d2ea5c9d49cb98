/** What the browser shows once it has handed the sign-in over. It loads nothing from anywhere. */
const page = (heading: string, line: string) => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${heading} — Tolvo</title>
<script>
// The address holds the tokens, and a browser remembers addresses.
history.replaceState(null, "", "/auth/callback");
</script>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #f8f9fb; color: #181c22;
    font: 15px/1.5 "IBM Plex Sans", system-ui, sans-serif; }
  main { display: grid; justify-items: center; gap: 6px; padding: 40px 48px; text-align: center; background: #fff;
    border: 1px solid #e1e5ec; border-radius: 10px; }
  .brand { display: flex; align-items: center; gap: 8px; margin-bottom: 18px; font-weight: 600; }
  .brand span { font-size: 11px; letter-spacing: 0.14em; color: #5a6372; }
  h1 { margin: 0; font-size: 20px; }
  p { margin: 0; color: #5a6372; }
</style>
</head>
<body>
<main>
  <div class="brand">
    <svg width="24" height="24" viewBox="0 0 24 24" fill="none" stroke="#181c22" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true"><path d="M12 3.5V20M4.5 6.5h15" stroke="#f59e0b" stroke-width="2"/><path d="M4.5 6.5 2 13.5h5zM19.5 6.5 17 13.5h5zM8 20.5h8"/><path d="M2 13.5a2.5 2.5 0 0 0 5 0M17 13.5a2.5 2.5 0 0 0 5 0"/></svg>
    Tolvo <span>LAW</span>
  </div>
  <h1>${heading}</h1>
  <p>${line}</p>
</main>
</body>
</html>
`;

/**
 * Built once when the module loads, so every sign-in gets the same string and nothing about the
 * person can appear in it. The heading fills both the title and the h1, and both arguments enter
 * the markup unescaped, so they must stay fixed text that is valid as HTML.
 */
export const SIGNED_IN_PAGE = page("Signed in", "You can close this tab and return to Tolvo.");
/**
 * It shares the template, so its script also replaces the current history entry with the bare
 * callback path, and whatever query or fragment came with a failed sign-in goes too. The text
 * names no cause, since it is fixed before any attempt is made.
 */
export const NOT_SIGNED_IN_PAGE = page(
  "You are not signed in",
  "Something went wrong. Return to Tolvo and sign in again.",
);
