const DISK_FULL = ["ENOSPC", "EDQUOT"];

export const isDiskFull = (error: unknown) =>
  error instanceof Error && "code" in error && DISK_FULL.includes(String(error.code));

/** Without a window there is only the console to say why. */
export function failStart(sentence: string) {
  console.error(sentence);
  process.exitCode = 1;
}

export const diskFull = (folder: string) =>
  `The disk is full: there is no room for ${folder}. Free some space and start again.`;

export const toolsForbidden = (browser: string) =>
  `A policy of this computer forbids the developer tools of ${browser}, and the window can't open without them. Ask your administrator to allow them, or name another browser in ZQ_BROWSER.`;
