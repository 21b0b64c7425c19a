/*
 * Tests the protected storage in child processes, once against a real key store and once without
 * one. Each script gets a new data folder and reports by printing its result, which the test
 * compares as text. The tests skip themselves on systems that lack what they need.
 */
import { spawnSync } from "node:child_process";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";

const module = fileURLToPath(new URL("./protected-storage.ts", import.meta.url));

/** Runs a script in its own process, and returns the last line that it prints. */
function runScript(script: string, ...wrapper: string[]) {
  const home = mkdtempSync(join(tmpdir(), "zq-keys-"));
  const start = `const { createProtectedStorage } = await import(${JSON.stringify(module)}); ${script}`;
  // Without a wrapper, the program is Node.js itself. With one, the whole Node.js command becomes
  // the wrapper's last arguments.
  const [program, ...args] = [...wrapper, process.execPath, "--input-type=module", "-e", start];
  // This bus address leads nowhere, so a script can't reach the key store of the user who runs the
  // tests. `dbus-run-session` gives its child the address of a new bus instead.
  const env = { ...process.env, XDG_DATA_HOME: home, DBUS_SESSION_BUS_ADDRESS: "unix:path=/nowhere" };
  const { stdout } = spawnSync(program!, args, { env, encoding: "utf8" });
  rmSync(home, { recursive: true, force: true });
  return stdout.trim().split("\n").at(-1);
}

/**
 * The `sh` after this script in the wrapper becomes `$0`, so `"$@"` is exactly the Node.js
 * command.
 */
const UNLOCKED = `echo -n secret | gnome-keyring-daemon --unlock --components=secrets > /dev/null; exec "$@"`;
const isLinux = process.platform === "linux";
const hasKeyring = isLinux && spawnSync("which", ["dbus-run-session", "gnome-keyring-daemon"]).status === 0;

test.skipIf(!hasKeyring)("decrypts a string after a restart, unless it has been changed", () => {
  // The second storage has no key in memory and must load it from the key store, as after a
  // restart. Byte 14 follows the 12-byte IV, so flipping its lowest bit changes the encrypted text
  // and the tag no longer matches.
  const script = `
    const bytes = await createProtectedStorage("zq-test").encryptString("token ✓");
    const later = createProtectedStorage("zq-test");
    const changed = Uint8Array.from(bytes, (byte, i) => (i === 14 ? byte ^ 1 : byte));
    let refused = false;
    try { await later.decryptString(changed); } catch { refused = true; }
    console.log(JSON.stringify([await later.decryptString(bytes), Buffer.from(bytes).includes("token"), refused]));`;
  const result = runScript(script, "dbus-run-session", "--", "sh", "-c", UNLOCKED, "sh");
  expect(result).toBe('["token ✓",false,true]');
});

test.skipIf(!isLinux)("has no encryption without a key store", () => {
  const script = `const s = createProtectedStorage("zq-test"); console.log(await s.isEncryptionAvailable(), await s.backend());`;
  expect(runScript(script)).toBe("false basic_text");
});
