/**
 * Applies the layout and colors before the first module has loaded, with the same result as `initializeAppearance`. The
 * page loads this function's source as a separate script, so it can't use anything but its arguments.
 */
export function preloadAppearance(schemes: readonly string[], loadedSchemes: readonly string[]): void {
  const root = document.documentElement;
  const theme = localStorage.getItem("zq-theme");
  const isLight =
    theme === "system" ? matchMedia("(prefers-color-scheme: light)").matches : theme === "light";
  root.classList.add(isLight ? "light" : "dark");
  root.dataset.ui = /"layout":"aura"/.test(localStorage.getItem("zq-ui-layout") ?? "") ? "aura" : "tide";

  const scheme = localStorage.getItem("zq-color-scheme") ?? "";
  if (!schemes.includes(scheme)) return;
  if (scheme === "classic") delete root.dataset.scheme;
  else root.dataset.scheme = scheme;
  if (loadedSchemes.includes(scheme)) return;
  document.head.insertAdjacentHTML(
    "beforeend",
    '<link id="color-schemes" rel="stylesheet" blocking="render" href="/schemes.css">',
  );
}
