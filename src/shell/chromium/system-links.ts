/*
 * Opens links in the user's default program, and registers the application as the handler of its
 * own scheme. `openExternal` starts the system's opener and judges success by its exit code.
 * `schemeRegistry` is the implementation for the current platform: Linux writes a desktop entry
 * and calls `xdg-mime`, while Windows edits the user's registry with `reg`. Both run synchronously
 * and report success as a boolean, and other platforms report `false` throughout.
 */
import { spawn, spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { ProtocolCommand } from "../contract.ts";

const OPENERS: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: ["open"],
  // Passes the URL on unchanged, without a shell.
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
};

/** Don't wait longer than this, because some of these programs only exit when the browser does. */
const MAX_WAIT_MS = 3000;

/**
 * Rejects if the opener can't start or exits with another code than 0 within the waiting time.
 * After that time the promise has resolved, and a later failure has no effect.
 */
export function openExternal(url: string): Promise<void> {
  const [program = "", ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  // A detached process without shared streams, together with `unref`, lets the application exit
  // while the opener is still running.
  const opener = spawn(program, [...args, url], { detached: true, stdio: "ignore" });
  opener.unref();
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error("No program on your computer can open this link"));
    const timer = setTimeout(resolve, MAX_WAIT_MS);
    opener.on("error", fail);
    opener.on("exit", (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else fail();
    });
  });
}

/**
 * Registers the application for links with its own scheme. On macOS, the application's bundle does that
 * instead.
 */
interface SchemeRegistry {
  isRegistered(scheme: string): boolean;
  register(scheme: string, name: string, command: ProtocolCommand): boolean;
  remove(scheme: string): boolean;
}

/**
 * Uses `||` and not `??`, so that a variable that is set but empty also falls back to the default
 * folder.
 */
const dataHome = process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
const configHome = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
const defaultAppsFile = join(configHome, "mimeapps.list");
const getEntryName = (scheme: string) => `${scheme}.desktop`;
const getEntryFile = (scheme: string) => join(dataHome, "applications", getEntryName(scheme));

/**
 * Formats a command for a desktop entry. Adds quotes only if necessary, because some versions of `xdg-open`
 * treat them as part of the name.
 */
export function formatCommand(commandParts: readonly string[]): string {
  // A percent sign starts a field code in `Exec`, so a literal one is doubled. For `/a$b`, the
  // quoting step gives `"/a\$b"`, and the last step doubles the backslash to give `"/a\\$b"`. The
  // order matters, because the last step must also cover the backslashes that quoting added.
  const quotedParts = commandParts.map((part) => {
    const text = part.replaceAll("%", "%%");
    return /[\s"'`\\<>~|&;$*?#()]/.test(text) ? `"${text.replace(/["`$\\]/g, "\\$&")}"` : text;
  });
  // Values in a desktop entry need their backslashes escaped again.
  return quotedParts.join(" ").replaceAll("\\", "\\\\");
}

const linuxRegistry: SchemeRegistry = {
  isRegistered: (scheme) => existsSync(getEntryFile(scheme)),
  register(scheme, name, { executable, args }) {
    mkdirSync(join(dataHome, "applications"), { recursive: true });
    // `%u` is the field code for the link. It's added after `formatCommand`, which would otherwise
    // double its percent sign.
    const entry = [
      "[Desktop Entry]",
      "Type=Application",
      `Name=${name}`,
      `Exec=${formatCommand([executable, ...args])} %u`,
      "NoDisplay=true",
      `MimeType=x-scheme-handler/${scheme};`,
    ];
    // The entry must exist before the next step makes it the default for the scheme. If `xdg-mime`
    // is missing, its status is `null` and the result is `false`, but the entry stays.
    writeFileSync(getEntryFile(scheme), `${entry.join("\n")}\n`);
    return (
      spawnSync("xdg-mime", ["default", getEntryName(scheme), `x-scheme-handler/${scheme}`]).status === 0
    );
  },
  remove(scheme) {
    rmSync(getEntryFile(scheme), { force: true });
    if (existsSync(defaultAppsFile)) {
      const ownLine = `x-scheme-handler/${scheme}=${getEntryName(scheme)}`;
      // Drops just the line that names this entry alone, with or without a final semicolon. For
      // the scheme `foo`, that is `x-scheme-handler/foo=foo.desktop;`. Lines that list other
      // programs stay as they are.
      const lines = readFileSync(defaultAppsFile, "utf8").split("\n");
      writeFileSync(defaultAppsFile, lines.filter((line) => line.replace(/;$/, "") !== ownLine).join("\n"));
    }
    return true;
  },
};

/**
 * Classes under `HKCU` belong to the current user, so changing them needs no administrator rights.
 */
const getClassKey = (scheme: string) => `HKCU\\Software\\Classes\\${scheme}`;
const runReg = (...args: string[]) => spawnSync("reg", args, { encoding: "utf8", windowsHide: true });

const windowsRegistry: SchemeRegistry = {
  isRegistered: (scheme) => runReg("query", `${getClassKey(scheme)}\\shell\\open\\command`).status === 0,
  register(scheme, name, { executable, args }) {
    // Quotes each part, so that paths with spaces stay whole. Windows replaces `%1` with the link.
    const command = [executable, ...args, "%1"].map((part) => `"${part}"`).join(" ");
    // Stops at the first command that fails. Windows treats a class as a URL scheme only if it has
    // a value named `URL Protocol`, even an empty one. `/f` overwrites existing values, because
    // `reg` would otherwise ask first.
    return (
      runReg("add", getClassKey(scheme), "/ve", "/d", `URL:${name}`, "/f").status === 0 &&
      runReg("add", getClassKey(scheme), "/v", "URL Protocol", "/d", "", "/f").status === 0 &&
      runReg("add", `${getClassKey(scheme)}\\shell\\open\\command`, "/ve", "/d", command, "/f").status === 0
    );
  },
  // Deletes the subkeys too, including the command. The result is `false` if the key didn't exist.
  remove: (scheme) => runReg("delete", getClassKey(scheme), "/f").status === 0,
};

const unsupportedRegistry: SchemeRegistry = {
  isRegistered: () => false,
  register: () => false,
  remove: () => false,
};

const REGISTRIES: Partial<Record<NodeJS.Platform, SchemeRegistry>> = {
  linux: linuxRegistry,
  win32: windowsRegistry,
};

export const schemeRegistry = REGISTRIES[process.platform] ?? unsupportedRegistry;
