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
const TAKEN_AFTER_MS = 3000;

export function openExternal(url: string): Promise<void> {
  const [program = "", ...args] = OPENERS[process.platform] ?? ["xdg-open"];
  const opener = spawn(program, [...args, url], { detached: true, stdio: "ignore" });
  opener.unref();
  return new Promise((resolve, reject) => {
    const failed = () => reject(new Error("No program on your computer can open this link"));
    const timer = setTimeout(resolve, TAKEN_AFTER_MS);
    opener.on("error", failed);
    opener.on("exit", (code) => {
      clearTimeout(timer);
      if (code === 0) resolve();
      else failed();
    });
  });
}

/**
 * Registers the application for links with its own scheme. On macOS, the application's bundle does that
 * instead.
 */
interface SchemeRegistry {
  isOurs(scheme: string): boolean;
  register(scheme: string, name: string, command: ProtocolCommand): boolean;
  remove(scheme: string): boolean;
}

const dataHome = process.env.XDG_DATA_HOME || join(homedir(), ".local", "share");
const configHome = process.env.XDG_CONFIG_HOME || join(homedir(), ".config");
const defaults = join(configHome, "mimeapps.list");
const entryName = (scheme: string) => `${scheme}.desktop`;
const entryFile = (scheme: string) => join(dataHome, "applications", entryName(scheme));

/**
 * Formats a command for a desktop entry. Adds quotes only if necessary, because some versions of `xdg-open`
 * treat them as part of the name.
 */
export function execOf(words: readonly string[]): string {
  const written = words.map((word) => {
    const text = word.replaceAll("%", "%%");
    return /[\s"'`\\<>~|&;$*?#()]/.test(text) ? `"${text.replace(/["`$\\]/g, "\\$&")}"` : text;
  });
  // Values in a desktop entry need their backslashes escaped again.
  return written.join(" ").replaceAll("\\", "\\\\");
}

const linux: SchemeRegistry = {
  isOurs: (scheme) => existsSync(entryFile(scheme)),
  register(scheme, name, { executable, args }) {
    mkdirSync(join(dataHome, "applications"), { recursive: true });
    const entry = [
      "[Desktop Entry]",
      "Type=Application",
      `Name=${name}`,
      `Exec=${execOf([executable, ...args])} %u`,
      "NoDisplay=true",
      `MimeType=x-scheme-handler/${scheme};`,
    ];
    writeFileSync(entryFile(scheme), `${entry.join("\n")}\n`);
    return spawnSync("xdg-mime", ["default", entryName(scheme), `x-scheme-handler/${scheme}`]).status === 0;
  },
  remove(scheme) {
    rmSync(entryFile(scheme), { force: true });
    if (existsSync(defaults)) {
      const ours = `x-scheme-handler/${scheme}=${entryName(scheme)}`;
      const lines = readFileSync(defaults, "utf8").split("\n");
      writeFileSync(defaults, lines.filter((line) => line.replace(/;$/, "") !== ours).join("\n"));
    }
    return true;
  },
};

const classKey = (scheme: string) => `HKCU\\Software\\Classes\\${scheme}`;
const reg = (...args: string[]) => spawnSync("reg", args, { encoding: "utf8", windowsHide: true });

const windows: SchemeRegistry = {
  isOurs: (scheme) => reg("query", `${classKey(scheme)}\\shell\\open\\command`).status === 0,
  register(scheme, name, { executable, args }) {
    const command = [executable, ...args, "%1"].map((part) => `"${part}"`).join(" ");
    return (
      reg("add", classKey(scheme), "/ve", "/d", `URL:${name}`, "/f").status === 0 &&
      reg("add", classKey(scheme), "/v", "URL Protocol", "/d", "", "/f").status === 0 &&
      reg("add", `${classKey(scheme)}\\shell\\open\\command`, "/ve", "/d", command, "/f").status === 0
    );
  },
  remove: (scheme) => reg("delete", classKey(scheme), "/f").status === 0,
};

const none: SchemeRegistry = { isOurs: () => false, register: () => false, remove: () => false };

export const schemeRegistry: SchemeRegistry =
  { linux, win32: windows }[process.platform as "linux" | "win32"] ?? none;
