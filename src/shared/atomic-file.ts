import { mkdirSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** The error codes that Windows returns while another program, such as a virus scanner, has the file open. */
const FILE_IN_USE_CODES = ["EPERM", "EACCES", "EBUSY"];
const RETRY_TIMEOUT_MS = 1000;
const RETRY_DELAY_MS = 20;

/** Replaces a file with a draft. Retries for a while if another program has either file open. */
export function replaceFile(draft: string, file: string): void {
  const deadline = Date.now() + RETRY_TIMEOUT_MS;
  while (true) {
    try {
      renameSync(draft, file);
      return;
    } catch (error) {
      if (!FILE_IN_USE_CODES.includes((error as NodeJS.ErrnoException).code ?? "") || Date.now() > deadline)
        throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, RETRY_DELAY_MS);
    }
  }
}

/**
 * Writes a file that only its owner can read. It is synchronous, so that writes keep their order. After a
 * crash or on a full disk, the file has either its old content or the new one.
 */
export function writeFileAtomically(file: string, content: string | Uint8Array): void {
  mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
  const draft = `${file}.new`;
  writeFileSync(draft, content, { mode: 0o600, flush: true });
  replaceFile(draft, file);
}
