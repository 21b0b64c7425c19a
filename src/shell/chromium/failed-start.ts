import { getSystemErrorMessage } from "node:util";

const DISK_FULL_CODES = ["ENOSPC", "EDQUOT"];

/** Reports the error in the console, because there is no window to show it in. */
export function reportStartError(message: string) {
  console.error(message);
  process.exitCode = 1;
}

const describeFullDisk = (folder: string) =>
  `The disk is full, so nothing can be saved in ${folder}. Free up some space and start Zanquill again.`;

/** Explains why the application can't write to a folder. Rethrows errors that don't come from the system. */
export function describeWriteError(folder: string, error: unknown): string {
  const { code, errno } = error as NodeJS.ErrnoException;
  if (!code || !errno) throw error;
  if (DISK_FULL_CODES.includes(code)) return describeFullDisk(folder);
  return `Nothing can be saved in ${folder}: ${getSystemErrorMessage(errno)}. Fix this and start Zanquill again.`;
}

export const SANDBOX_MESSAGE =
  "On this system, only browsers installed as a package can use the sandbox. Install Google Chrome's package from https://www.google.com/chrome and start Zanquill again.";

const describeMissingLibraries = (browser: string) =>
  `${browser} needs libraries that aren't installed. Install them with "npx playwright-core install-deps chromium".`;

/** Explains known problems with the browser, based on its error output. Returns undefined for all others. */
export function describeBrowserError(output: string, browser: string, profile: string): string | undefined {
  if (output.includes("No space left on device")) return describeFullDisk(profile);
  if (output.includes("No usable sandbox")) return SANDBOX_MESSAGE;
  if (output.includes("error while loading shared libraries")) return describeMissingLibraries(browser);
  return undefined;
}

/** The first version with `Uint8Array.fromBase64`, which the page needs to read responses. */
export const MIN_BROWSER_VERSION = 140;

export const describeOldBrowser = (browser: string) =>
  `${browser} is too old: Zanquill needs version ${MIN_BROWSER_VERSION} or newer. Update it and start Zanquill again.`;

export const describeBlockedTools = (browser: string) =>
  `A policy on this computer blocks the developer tools of ${browser}, which Zanquill needs to open its window. Ask your administrator to allow them, or set ZQ_BROWSER to another browser.`;
