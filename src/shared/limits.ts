// Values that both the host and the page need. They are separate from the schemas, so that the page doesn't
// load the schema library.

const MIB = 1024 * 1024;

/** The maximum size of a request's JSON body, and of all its files together. */
export const MAX_UPLOAD_BYTES = 10 * MIB;
export const MAX_RESPONSE_BYTES = 50 * MIB;
/** The error message for a larger response. */
export const RESPONSE_TOO_LARGE = "Response too large";
/** Larger files are uploaded to object storage first, instead of being part of the request. */
export const DIRECT_UPLOAD_THRESHOLD = 4 * MIB;
export const MAX_STAGED_BYTES = 5 * MAX_UPLOAD_BYTES;

/** The window's background while the page loads, by layout and theme. */
export const WINDOW_BACKGROUNDS = {
  "tide-dark": "#121113",
  "tide-light": "#f7f7f8",
  "aura-dark": "#121113",
  "aura-light": "#f7f5f1",
} as const;

export type Appearance = keyof typeof WINDOW_BACKGROUNDS;
export const APPEARANCES = Object.keys(WINDOW_BACKGROUNDS) as Appearance[];

/**
 * Errors with these names have a message for the user. All others are technical, such as network errors,
 * timeouts and aborts.
 */
const USER_ERROR_NAMES = [
  "InvalidPayload",
  "ProxyRejected",
  "SessionChanged",
  "UpdateRequired",
  "UploadRejected",
] as const;

export type UserErrorName = (typeof USER_ERROR_NAMES)[number];

export const hasUserMessage = (error: unknown): error is Error =>
  error instanceof Error && (USER_ERROR_NAMES as readonly string[]).includes(error.name);

/** How long quitting or signing out waits for the last writes. */
export const LAST_WRITES_TIMEOUT_MS = 15_000;
