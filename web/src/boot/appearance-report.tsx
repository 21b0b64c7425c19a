import { useEffect } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { Appearance } from "#shared/limits.ts";
import { useLayoutStyle, useThemeSetting } from "#ui/layout/store.ts";

let reported: Appearance | undefined;

/** Tells the host how the page looks, so that the next window opens in the same colour. Draws nothing. */
export function AppearanceReport() {
  const [style] = useLayoutStyle();
  const { resolvedTheme } = useThemeSetting();
  const appearance: Appearance = `${style}-${resolvedTheme}`;
  useEffect(() => {
    if (appearance === reported) return;
    reported = appearance;
    desktopBridge()
      .app.reportAppearance(appearance)
      .catch(() => {});
  }, [appearance]);
  return null;
}
