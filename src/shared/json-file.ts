import { readFileSync } from "node:fs";
import { writeWhole } from "./whole-file.ts";

/** A JSON file that only its owner can read. */
export const jsonFile = (file: string) => ({
  read: (): unknown => JSON.parse(readFileSync(file, "utf8")),
  write: (value: unknown): void => writeWhole(file, JSON.stringify(value)),
});
