import { jsonFile } from "#shared/json-file.ts";
import { APPEARANCES, type Appearance, WINDOW_BACKGROUNDS } from "#shared/limits.ts";
import type { BoxLook } from "#shell/contract.ts";

/** Uses the page's theme variables. The fallbacks are for pages without the application's styles. */
export const BOX_LOOK: BoxLook = {
  font: "var(--face, system-ui, sans-serif)",
  ground: "var(--raised, light-dark(#ffffff, #1f1f1f))",
  ink: "var(--ink, light-dark(#171717, #ededed))",
  quietInk: "var(--ink-2, light-dark(#525252, #a3a3a3))",
  edge: "var(--float-edge, light-dark(#dddddd, #383838))",
  hover: "var(--hover, light-dark(#0000000f, #ffffff17))",
  accent: "var(--accent, light-dark(#171717, #ffffff))",
  onAccent: "var(--on-accent, light-dark(#ffffff, #0a0a0a))",
  focus: "var(--focus, light-dark(#171717, #f5f5f5))",
  corner: "var(--round-dialog, 12px)",
  menuCorner: "var(--round-menu, 8px)",
  buttonCorner: "var(--round-ctl, 6px)",
};

/** Remembers the page's theme, so that the next window opens in its background color. */
export class WindowAppearance {
  #file: ReturnType<typeof jsonFile>;
  #current: Appearance | null = null;

  constructor(file: string) {
    this.#file = jsonFile(file);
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
