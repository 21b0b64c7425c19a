import { getSystemErrorMessage } from "node:util";

const DISK_FULL = ["ENOSPC", "EDQUOT"];

/** Without a window there is only the console to say why. */
export function failStart(sentence: string) {
  console.error(sentence);
  process.exitCode = 1;
}

export const diskFull = (folder: string) =>
  `The disk is full: there is no room for ${folder}. Free some space and start again.`;

/** Why a folder of the application can't be written. What isn't the system's failure is thrown on. */
export function whyNotWritten(folder: string, error: unknown): string {
  const { code, errno } = error as NodeJS.ErrnoException;
  if (!code || !errno) throw error;
  if (DISK_FULL.includes(code)) return diskFull(folder);
  return `Nothing can be saved in ${folder}: ${getSystemErrorMessage(errno)}. Change that and start again.`;
}

export const toolsForbidden = (browser: string) =>
  `A policy of this computer forbids the developer tools of ${browser}, and the window can't open without them. Ask your administrator to allow them, or name another browser in ZQ_BROWSER.`;
