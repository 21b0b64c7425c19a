import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

/** Prints an error message and exits. */
export function exitWithError(message: string): never {
  console.error(message);
  process.exit(1);
}

/** Returns a port that depends on the path, so that two checkouts don't use the same one. */
export const derivePort = (path: string) =>
  20_000 + (createHash("sha256").update(path).digest().readUInt16BE() % 10_000);

/** Finds a program in the `PATH`. Skips files that `isSuitable` rejects. */
export const findTool = (name: string, isSuitable = (_file: string) => true): string | undefined =>
  (process.env.PATH ?? "")
    .split(delimiter)
    .map((folder) => join(folder, name))
    .find((file) => existsSync(file) && isSuitable(file));

export const hasTool = (name: string) => findTool(name) !== undefined;

/** Installs Debian packages if that's possible without a password. Returns whether it succeeded. */
export function installTools(...packages: string[]): boolean {
  if (process.getuid?.() !== 0 || !hasTool("apt-get")) return false;
  console.log(`Installing ${packages.join(", ")} …`);
  const runApt = (...args: string[]) =>
    spawnSync("apt-get", ["-qq", ...args], {
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
      encoding: "utf8",
      stdio: ["ignore", "pipe", "pipe"],
    });
  runApt("update");
  const { status, stderr } = runApt("install", "-y", "--no-install-recommends", ...packages);
  if (status !== 0) console.error(stderr);
  return status === 0;
}
