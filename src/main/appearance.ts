import { openJsonFile } from "#shared/json-file.ts";
import { APPEARANCES, type Appearance, WINDOW_BACKGROUNDS } from "#shared/limits.ts";
import type { BoxTheme } from "#shell/contract.ts";

/** Uses the page's theme variables. The fallbacks are for pages without the application's styles. */
export const BOX_THEME: BoxTheme = {
  font: "var(--face, system-ui, sans-serif)",
  background: "var(--raised, light-dark(#ffffff, #1f1f1f))",
  text: "var(--ink, light-dark(#171717, #ededed))",
  mutedText: "var(--ink-2, light-dark(#525252, #a3a3a3))",
  border: "var(--float-edge, light-dark(#dddddd, #383838))",
  hover: "var(--hover, light-dark(#0000000f, #ffffff17))",
  accent: "var(--accent, light-dark(#171717, #ffffff))",
  accentText: "var(--on-accent, light-dark(#ffffff, #0a0a0a))",
  focusRing: "var(--focus, light-dark(#171717, #f5f5f5))",
  dialogRadius: "var(--round-dialog, 12px)",
  menuRadius: "var(--round-menu, 8px)",
  buttonRadius: "var(--round-ctl, 6px)",
};

/** Remembers the page's theme, so that the next window opens in its background color. */
export class WindowAppearance {
  #file: ReturnType<typeof openJsonFile>;
  #current: Appearance | null = null;

  constructor(file: string) {
    this.#file = openJsonFile(file);
  }

  get windowBackground(): string {
    return WINDOW_BACKGROUNDS[this.#current ?? "tide-dark"];
  }

  load(): void {
    try {
      const { appearance } = this.#file.read() as { appearance: Appearance };
      if (APPEARANCES.includes(appearance)) this.#current = appearance;
    } catch {}
  }

  /** If the file can't be written, the change only lasts until the application closes. */
  set(appearance: Appearance): void {
    if (appearance === this.#current) return;
    this.#current = appearance;
    try {
      this.#file.write({ appearance });
    } catch {}
  }
}
