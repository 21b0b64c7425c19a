import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname } from "node:path";
import { AppearanceSchema } from "#shared/ipc.ts";
import { type Appearance, WINDOW_BACKGROUNDS } from "#shared/limits.ts";

/** How the page looked last, so that the next window opens on its colour. */
export class WindowAppearance {
  #file: string;
  #current: Appearance | null = null;

  constructor(file: string) {
    this.#file = file;
  }

  get background(): string {
    return WINDOW_BACKGROUNDS[this.#current ?? "tide-dark"];
  }

  async load(): Promise<void> {
    try {
      this.#current = AppearanceSchema.parse(JSON.parse(await readFile(this.#file, "utf8"))).appearance;
    } catch {}
  }

  /** Where it can't be written it holds for this run. */
  async set(appearance: Appearance): Promise<void> {
    if (appearance === this.#current) return;
    this.#current = appearance;
    try {
      await mkdir(dirname(this.#file), { recursive: true });
      await writeFile(this.#file, JSON.stringify({ appearance }), { mode: 0o600 });
    } catch {}
  }
}
