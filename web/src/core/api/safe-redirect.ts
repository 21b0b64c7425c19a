const SIGN_IN_PATH = /^\/(login|register|sign-in|auth\/callback)([/?#]|$)/;

/** Control characters (neither printable ASCII nor above it) and the backslash. */
const UNSAFE = /[^ -~\u0080-\uffff]|\\/;

/** Keeps a return path only when it leads to a page inside the application and not back to signing in. */
export function safeRedirect(next: unknown, fallback = "/"): string {
  return typeof next === "string" &&
    next.startsWith("/") &&
    !next.startsWith("//") &&
    !UNSAFE.test(next) &&
    !SIGN_IN_PATH.test(next)
    ? next
    : fallback;
}
