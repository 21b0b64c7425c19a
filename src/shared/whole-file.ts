import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** What Windows answers while a virus scanner looks at one of the two files. */
const HELD = ["EPERM", "EACCES", "EBUSY"];
const PATIENCE_MS = 1000;
const NEXT_TRY_MS = 20;

/** Moves a finished draft into the place of a file. */
export function replaceFile(draft: string, file: string): void {
  const end = Date.now() + PATIENCE_MS;
  while (true) {
    try {
      renameSync(draft, file);
      return;
    } catch (error) {
      if (!HELD.includes((error as NodeJS.ErrnoException).code ?? "") || Date.now() > end) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, NEXT_TRY_MS);
    }
  }
}

/**
 * Writes a file that only its owner may read, at once, so that writes keep their order. A crash or a full disk leaves the
 * old file or the new one.
 */
export function writeWhole(file: string, content: string | Uint8Array): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const draft = `${file}.new`;
  writeFileSync(draft, content, { mode: 0o600, flush: true });
  replaceFile(draft, file);
}
