import { getSystemErrorMessage } from "node:util";

const DISK_FULL = ["ENOSPC", "EDQUOT"];

/** Without a window there is only the console to say why. */
export function failStart(sentence: string) {
  console.error(sentence);
  process.exitCode = 1;
}

const diskFull = (folder: string) =>
  `The disk is full: there is no room for ${folder}. Free some space and start again.`;

/** Why a folder of the application can't be written. What isn't the system's failure is thrown on. */
export function whyNotWritten(folder: string, error: unknown): string {
  const { code, errno } = error as NodeJS.ErrnoException;
  if (!code || !errno) throw error;
  if (DISK_FULL.includes(code)) return diskFull(folder);
  return `Nothing can be saved in ${folder}: ${getSystemErrorMessage(errno)}. Change that and start again.`;
}

export const SANDBOX_REFUSED =
  "This system refuses the sandbox to browsers that didn't come as one of its packages. Install Google Chrome's package from https://www.google.com/chrome and start again.";

const librariesMissing = (browser: string) =>
  `${browser} needs libraries that this system lacks. "npx playwright-core install-deps chromium" installs them.`;

/** A sentence for what a browser says that opens no window, where people can act on it. */
export function whyNoWindow(said: string, browser: string, profile: string): string | undefined {
  if (said.includes("No space left on device")) return diskFull(profile);
  if (said.includes("No usable sandbox")) return SANDBOX_REFUSED;
  if (said.includes("error while loading shared libraries")) return librariesMissing(browser);
  return undefined;
}

export const toolsForbidden = (browser: string) =>
  `A policy of this computer forbids the developer tools of ${browser}, and the window can't open without them. Ask your administrator to allow them, or name another browser in ZQ_BROWSER.`;
