import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";

/** A small file that only its owner may read. Written at once, so that writes keep their order. */
export const jsonFile = (file: string) => ({
  read: (): unknown => JSON.parse(readFileSync(file, "utf8")),
  write(value: unknown): void {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(value), { mode: 0o600 });
  },
});
