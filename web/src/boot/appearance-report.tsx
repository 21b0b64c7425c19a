import { useEffect } from "react";
import { desktopBridge } from "#core/api/desktop-bridge.ts";
import type { Appearance } from "#shared/limits.ts";
import { useLayoutStyle, useThemeSetting } from "#ui/layout/store.ts";

let lastReported: Appearance | undefined;

/** Reports the page's appearance to the host, so that the next window opens in the right color. */
export function AppearanceReport() {
  const [style] = useLayoutStyle();
  const { resolvedTheme } = useThemeSetting();
  const appearance: Appearance = `${style}-${resolvedTheme}`;
  useEffect(() => {
    if (appearance === lastReported) return;
    lastReported = appearance;
    desktopBridge()
      .app.reportAppearance(appearance)
      .catch(() => {});
  }, [appearance]);
  return null;
}
