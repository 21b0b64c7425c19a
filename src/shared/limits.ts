// Values that the page needs too. They stand apart from the schemas so that it loads without the schema library.

const MIB = 1024 * 1024;

/** The largest JSON body, and the largest sum of files, of one request. */
export const MAX_UPLOAD_BYTES = 10 * MIB;
export const MAX_RESPONSE_BYTES = 50 * MIB;
/** The host's refusal of a larger one. */
export const RESPONSE_TOO_LARGE = "Response too large";
/** A larger file is staged first instead of travelling in the request. */
export const DIRECT_UPLOAD_THRESHOLD = 4 * MIB;
export const MAX_STAGED_BYTES = 5 * MAX_UPLOAD_BYTES;

/** The window's background while the page loads, by layout and light or dark. */
export const WINDOW_BACKGROUNDS = {
  "tide-dark": "#121113",
  "tide-light": "#f7f7f8",
  "aura-dark": "#121113",
  "aura-light": "#f7f5f1",
} as const;

export type Appearance = keyof typeof WINDOW_BACKGROUNDS;
export const APPEARANCES = Object.keys(WINDOW_BACKGROUNDS) as Appearance[];

/**
 * The names of failures whose message is written for the user. Any other failure of a call is a technical one:
 * no network, a time-out, an abort.
 */
const REFUSAL_NAMES = [
  "InvalidPayload",
  "ProxyRejected",
  "SessionChanged",
  "UpdateRequired",
  "UploadRejected",
] as const;

export type RefusalName = (typeof REFUSAL_NAMES)[number];

export const isRefusal = (failure: unknown): failure is Error =>
  failure instanceof Error && (REFUSAL_NAMES as readonly string[]).includes(failure.name);

/** How long the last writes are waited for before the program or the session ends all the same. */
export const LAST_WORK_MS = 15_000;
