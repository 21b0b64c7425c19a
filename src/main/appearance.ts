import { jsonFile } from "#shared/json-file.ts";
import { APPEARANCES, type Appearance, WINDOW_BACKGROUNDS } from "#shared/limits.ts";

/** How the page looked last, so that the next window opens on its colour. */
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

  /** Where it can't be written it holds for this run. */
  set(appearance: Appearance): void {
    if (appearance === this.#current) return;
    this.#current = appearance;
    try {
      this.#file.write({ appearance });
    } catch {}
  }
}
