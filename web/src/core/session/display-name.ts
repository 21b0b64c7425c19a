import type { MeRecord } from "#core/api/records/account.ts";

/** The signed-in user, with only the fields that these functions need. */
export interface Person {
  me?: Partial<Pick<MeRecord, "display_name" | "email">> | null;
  session?: { email: string; name: string | null } | null;
}

const MAX_LENGTH = 80;
const UUID = /^[\da-f]{8}-?([\da-f]{4}-?){3}[\da-f]{12}$/i;
const PREFIXED_ID = /^[a-z][a-z\d]*_\d[\da-z.]{5,}$/i;
const TOKEN = /^(?=.*\d)(?=.*[a-z])[\w.:=+/-]{16,}$/i;
const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
/** Matches the made-up addresses of users without an email address. */
const PLACEHOLDER_EMAIL = /\.invalid$/i;
const NAME_PART = /^[\p{L}'\u2019]{2,}$/u;
/** Matches control characters, and characters that change the direction of text. */
const FORBIDDEN = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/u;

const ROLE_MAILBOXES = new Set(
  "accounts admin billing contact hello info mail noreply no-reply office orders sales service support team".split(
    " ",
  ),
);

export const isEmail = (text: string): boolean => EMAIL.test(text.trim());

const looksLikeIdentifier = (text: string) =>
  text.includes("|") || [UUID, PREFIXED_ID, TOKEN, EMAIL].some((pattern) => pattern.test(text));

const splitWords = (text: string) => text.split(/\s+/).filter(Boolean);

/** Cleans up a display name. Returns null if the value isn't a name that can be shown. */
export function cleanDisplayName(value: unknown): string | null {
  if (typeof value !== "string") return null;
  const name = splitWords(value).join(" ");
  return name && !FORBIDDEN.test(name) && !looksLikeIdentifier(name) ? name : null;
}

/** Returns the error for a typed name, or null if it is valid. */
export function displayNameError(text: string): string | null {
  const name = splitWords(text).join(" ");
  if (FORBIDDEN.test(text)) return "Use letters, spaces and punctuation only.";
  if (!name) return "Enter your name.";
  if (name.length > MAX_LENGTH) return `Use ${MAX_LENGTH} characters or fewer.`;
  if (looksLikeIdentifier(name)) return "Enter the name people know you by, not an email address or an ID.";
  return null;
}

const capitalizeWord = (word: string) => {
  const [first = "", ...rest] = word;
  return first.toLocaleUpperCase() + rest.join("").toLocaleLowerCase();
};

const countMatches = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0;

const hasMostlyLetters = (text: string) => countMatches(text, /\p{L}/gu) >= countMatches(text, /\d/g);

/**
 * Whether the part before the @ is an ID. A long string with separators may be a name, such as "jane.marie.doe.1984".
 */
const isMailboxId = (mailbox: string) =>
  UUID.test(mailbox) || PREFIXED_ID.test(mailbox) || (TOKEN.test(mailbox) && !/[._-]/.test(mailbox));

/** Guesses a name of up to three words from an email address. */
export function nameFromEmail(email: string): string | null {
  const [localPart = "", domain] = email.split("@");
  const mailbox = localPart.split("+")[0]!.trim();
  if (domain === undefined || isMailboxId(mailbox) || ROLE_MAILBOXES.has(mailbox.toLowerCase())) return null;

  const names = mailbox
    .split(/[._-]+/)
    .filter(hasMostlyLetters)
    .map((piece) => piece.replace(/\d/g, ""))
    .filter((piece) => NAME_PART.test(piece));
  return names.slice(0, 3).map(capitalizeWord).join(" ") || null;
}

/** The service's name for the user takes precedence over the session's, even if it is empty. */
export const displayNameOf = ({ me, session }: Person): string | null =>
  cleanDisplayName(me && "display_name" in me ? me.display_name : session?.name);

/** Whether the service's name for the user is empty or can't be shown. */
export const hasRejectedDisplayName = ({ me }: Person): boolean =>
  !!me && "display_name" in me && cleanDisplayName(me.display_name) === null;

export const emailOf = ({ me, session }: Person): string | null =>
  [me?.email, session?.email].find(
    (email): email is string => !!email && EMAIL.test(email) && !PLACEHOLDER_EMAIL.test(email),
  ) ?? null;

const getShownName = (person: Person) => displayNameOf(person) ?? nameFromEmail(emailOf(person) ?? "");

export const firstNameOf = (person: Person): string | null => getShownName(person)?.split(" ")[0] ?? null;

export const accountLabelOf = (person: Person): string =>
  displayNameOf(person) ?? emailOf(person) ?? "Your account";

const getFirstLetter = (text: string) => /\p{L}/u.exec(text)?.[0] ?? "";

/** Returns one or two letters for the user's avatar. */
export function initialsOf(person: Person): string {
  const letters = (getShownName(person) ?? "").split(" ").map(getFirstLetter).filter(Boolean);
  const initials = letters.length > 1 ? letters[0]! + letters.at(-1)! : letters.join("");
  return (initials || getFirstLetter(emailOf(person) ?? "")).toLocaleUpperCase() || "?";
}
