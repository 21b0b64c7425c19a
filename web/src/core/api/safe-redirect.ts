const SIGN_IN_PATH = /^\/(login|register|sign-in|auth\/callback)(\/|$)/;

/** Matches control characters and backslashes. */
const UNSAFE_CHARACTERS = /[^ -~\u0080-\uffff]|\\/;

const resolvePath = (path: string) => new URL(`http://app${path}`).pathname;

/**
 * Whether a path from an untrusted source leads to a page of the application. It is resolved first, because a path such
 * as "/.//host" leads elsewhere.
 */
export const isAppPath = (path: unknown): path is string =>
  typeof path === "string" &&
  path.startsWith("/") &&
  !UNSAFE_CHARACTERS.test(path) &&
  !resolvePath(path).startsWith("//");

/** Returns the path if it leads to a page of the application other than the sign-in pages, or else the fallback. */
export const safeRedirect = (next: unknown, fallback = "/"): string =>
  isAppPath(next) && !SIGN_IN_PATH.test(resolvePath(next)) ? next : fallback;
