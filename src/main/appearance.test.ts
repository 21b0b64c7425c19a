/*
 * Checks that `WindowAppearance` carries the theme over a restart, simulated by a new instance
 * that loads the same file.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { WindowAppearance } from "./appearance.ts";

test("a new window opens in the background color of the last page", async () => {
  const folder = await mkdtemp(join(tmpdir(), "zq-appearance-"));
  const file = join(folder, "profile", "appearance.json");
  const getBackgroundAfterRestart = () => {
    const appearance = new WindowAppearance(file);
    appearance.load();
    return appearance.windowBackground;
  };
  expect(getBackgroundAfterRestart()).toBe("#121113");
  new WindowAppearance(file).set("aura-light");
  expect(await readFile(file, "utf8")).toBe('{"appearance":"aura-light"}');
  expect(getBackgroundAfterRestart()).toBe("#f7f5f1");
  // `constructor` exists on plain objects, so a bare property lookup would accept it. `load`
  // checks the list of themes instead, and the default stays.
  await writeFile(file, '{"appearance":"constructor"}');
  expect(getBackgroundAfterRestart()).toBe("#121113");
  await rm(folder, { recursive: true });
});
