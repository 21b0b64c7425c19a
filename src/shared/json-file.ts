import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** A small file that only its owner may read. Written at once, so that writes keep their order. Not for the page. */
export const jsonFile = (file: string) => ({
  read: (): unknown => JSON.parse(readFileSync(file, "utf8")),
  write(value: unknown): void {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    // Written beside and moved, so that a crash or a full disk leaves the old file or the new one.
    const draft = `${file}.new`;
    writeFileSync(draft, JSON.stringify(value), { mode: 0o600, flush: true });
    renameSync(draft, file);
  },
});
