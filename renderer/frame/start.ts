/** What the window has to do once, before anything is drawn. */
export function startWindow(): void {
  const root = document.documentElement;
  root.dataset.platform = api.app.platform;
  root.classList.add("tolvo-tokens");
}
