import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** Ends the program with a sentence for whoever started it. */
export function giveUp(sentence: string): never {
  console.error(sentence);
  process.exit(1);
}

/** A port for what belongs to one folder or file, so that two checkouts don't meet. */
export const portFor = (path: string) =>
  20_000 + (createHash("sha256").update(path).digest().readUInt16BE() % 10_000);

/** The program of this name that the command line would run, of those that will do. */
export const findTool = (name: string, willDo = (_file: string) => true): string | undefined =>
  (process.env.PATH ?? "")
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((file) => existsSync(file) && willDo(file));

export const hasTool = (name: string) => findTool(name) !== undefined;

/** Installs Debian packages where that is possible without asking anybody: as root, with apt. */
export function installTools(...packages: string[]): boolean {
  if (process.getuid?.() !== 0 || !hasTool("apt-get")) return false;
  console.log(`Installing ${packages.join(", ")} …`);
  const apt = (...args: string[]) =>
    spawnSync("apt-get", ["-qq", ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      encoding: "utf8",
      stdio: ["ignore", "pipe", "pipe"],
    });
  apt("update");
  const { status, stderr } = apt("install", "-y", "--no-install-recommends", ...packages);
  if (status !== 0) console.error(stderr);
  return status === 0;
}
