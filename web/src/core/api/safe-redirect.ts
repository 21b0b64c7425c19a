const SIGN_IN_PATH = /^\/(login|register|sign-in|auth\/callback)(\/|$)/;

/** Control characters (neither printable ASCII nor above it) and the backslash. */
const UNSAFE = /[^ -~\u0080-\uffff]|\\/;

const resolved = (path: string) => new URL(`http://app${path}`).pathname;

/** Whether a path from outside leads into the application, judged as it resolves: "/.//host" doesn't. */
export const isOwnPath = (path: unknown): path is string =>
  typeof path === "string" && path.startsWith("/") && !UNSAFE.test(path) && !resolved(path).startsWith("//");

/** Keeps a return path only when it leads to a page inside the application and not back to signing in. */
export const safeRedirect = (next: unknown, fallback = "/"): string =>
  isOwnPath(next) && !SIGN_IN_PATH.test(resolved(next)) ? next : fallback;
