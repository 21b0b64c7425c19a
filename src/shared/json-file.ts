import { readFileSync } from "node:fs";
import { writeFileAtomically } from "./atomic-file.ts";

/** A JSON file that only its owner can read. */
export const openJsonFile = (path: string) => ({
  read: (): unknown => JSON.parse(readFileSync(path, "utf8")),
  write: (value: unknown): void => writeFileAtomically(path, JSON.stringify(value)),
});
