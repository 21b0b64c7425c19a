/*
 * Decides whether update metadata may be used and translates update failures into codes with
 * user-facing messages. The signature is checked on the raw text first; after parsing,
 * validateMetadata compares version, channel, platform and packages, using the version parser from
 * here. Both throw UpdateSecurityError, whose code classifyUpdateError hands back unchanged, while
 * other failures are matched by their text. Nothing here keeps state between calls.
 */
import { createPublicKey, verify } from "node:crypto";
import type { UpdateErrorCode } from "#shared/ipc.ts";
import type { UpdateInfo } from "#shell/contract.ts";

/**
 * The Record type makes the compiler demand a message for each UpdateErrorCode, so a new code
 * can't be added without one.
 */
export const UPDATE_ERROR_MESSAGES: Record<UpdateErrorCode, string> = {
  offline: "You seem to be offline. Zanquill tries again when you reconnect.",
  server: "The update server isn't responding. Try again later.",
  metadata_signature: "Zanquill couldn't verify the update information and ignored it.",
  metadata_invalid: "Zanquill couldn't read the update information and ignored it.",
  channel_mismatch: "Zanquill ignored an update built for a different edition of the app.",
  checksum: "The downloaded update was damaged, so Zanquill deleted it. Try again.",
  code_signature:
    "The downloaded update doesn't carry the Zanquill signature, so Zanquill didn't install it.",
  disk_space: "Your disk doesn't have enough free space to download the update.",
  download_interrupted: "The download stopped partway. Try again to resume it.",
  install_failed: "Zanquill couldn't install the update and kept your current version. Try again.",
  unknown: "The update failed. Try again.",
};

/**
 * An error with a technical message, which stays in the host. The page gets the message from
 * `UPDATE_ERROR_MESSAGES` instead.
 */
export class UpdateSecurityError extends Error {
  override name = "UpdateSecurityError";
  readonly code: UpdateErrorCode;

  /**
   * Accepts just the three codes that the checks in this module raise, although the field has the
   * wider type that classifyUpdateError returns.
   */
  constructor(code: "metadata_signature" | "metadata_invalid" | "channel_mismatch", message: string) {
    super(message);
    this.code = code;
  }
}

// --- Versions ------------------------------------------------------------------------------------------------

type Semver = { major: number; minor: number; patch: number; prerelease: string[] };

/**
 * Leading zeros don't match, so "01.2.3" is refused.
 */
const NUMBER = "(0|[1-9]\\d*)";
/**
 * Three alternatives: zero, a number without a leading zero, or text with at least one letter or
 * hyphen. So "01" fails but "01a" passes.
 */
const IDENTIFIER = "(?:0|[1-9]\\d*|\\d*[A-Za-z-][\\dA-Za-z-]*)";
/**
 * Without the m flag, "$" matches only at the very end of the text, so a trailing line break makes
 * a version invalid. The same pattern is reused for each call, which is fine because it has no g
 * flag and so keeps no position.
 */
const SEMVER = new RegExp(`^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-(${IDENTIFIER}(?:\\.${IDENTIFIER})*))?$`);

/** Returns null for an invalid version. Build metadata ("+…") isn't allowed. */
export function parseSemver(text: string): Semver | null {
  const match = SEMVER.exec(text);
  if (!match) return null;
  const [, major, minor, patch, prerelease] = match;
  return {
    major: Number(major),
    minor: Number(minor),
    patch: Number(patch),
    prerelease: prerelease?.split(".") ?? [],
  };
}

/**
 * Strings are compared by code unit, not by locale, so the order is the same on every machine and
 * capitals come before lower-case letters.
 */
function compareValues<T extends number | string>(a: T, b: T) {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

/** Numbers come before other identifiers. */
function compareIdentifiers(a: string, b: string) {
  const isANumber = /^\d+$/.test(a);
  const isBNumber = /^\d+$/.test(b);
  // As text, "11" would come before "2". Converting both to numbers puts beta.2 before beta.11.
  if (isANumber && isBNumber) return compareValues(Number(a), Number(b));
  if (isANumber) return -1;
  if (isBNumber) return 1;
  return compareValues(a, b);
}

/** Compares the identifiers after the "-". A release has none, and is newer than its pre-releases. */
function comparePrereleases(a: string[], b: string[]) {
  if (a.length === 0 && b.length === 0) return 0;
  if (a.length === 0) return 1;
  if (b.length === 0) return -1;
  // The first difference decides. If b runs out first, a is the longer list and therefore newer:
  // "alpha.1" beats "alpha".
  for (const [i, identifier] of a.entries()) {
    const other = b[i];
    if (other === undefined) return 1;
    const order = compareIdentifiers(identifier, other);
    if (order !== 0) return order;
  }
  // Reached only when all of a's identifiers equal the start of b, so the result is 0 for equal
  // lengths and -1 when b has more.
  return compareValues(a.length, b.length);
}

/**
 * Throws on an invalid version instead of ranking it, so text from outside should go through
 * parseSemver first.
 */
export function compareSemver(a: string, b: string): -1 | 0 | 1 {
  const left = parseSemver(a);
  const right = parseSemver(b);
  if (!left || !right) throw new Error("invalid version");
  // A result of 0 is falsy, so "||" moves on to the next part until one differs. For 1.9.0 and
  // 1.10.0 the major parts tie and 9 against 10 gives -1.
  return (
    compareValues(left.major, right.major) ||
    compareValues(left.minor, right.minor) ||
    compareValues(left.patch, right.patch) ||
    comparePrereleases(left.prerelease, right.prerelease)
  );
}

/**
 * Equal versions aren't newer. Throws like compareSemver if either version is invalid.
 */
export const isNewer = (candidate: string, current: string) => compareSemver(candidate, current) > 0;

// --- Feed metadata -------------------------------------------------------------------------------------------

export type ReleaseChannel = "stable" | "staging";
export type FeedPlatform = "win" | "mac";

/** Verifies the signature, which covers the exact text of the response. Call this before parsing the text. */
export function verifyMetadataSignature(metadata: string, signature: string, publicKey: string): void {
  // Stays false unless verify returns true. An unreadable key or an exception from verify lands in
  // the empty catch and is refused like a wrong signature.
  let isValid = false;
  try {
    // Node's base64 decoder skips characters it doesn't know instead of throwing, so garbage shows
    // up as a wrong length or a failed verification. An empty signature decodes to 0 bytes and
    // fails the lower limit before the key is even read.
    const bytes = Buffer.from(signature.trim(), "base64");
    isValid =
      bytes.length >= 8 &&
      bytes.length <= 80 &&
      verify("sha256", Buffer.from(metadata, "utf8"), createPublicKey(publicKey), bytes);
  } catch {}
  if (!isValid) throw new UpdateSecurityError("metadata_signature", "Update metadata signature is not valid");
}

const MAX_PACKAGE_BYTES = 1024 ** 3;
/**
 * Slashes, colons and percent signs don't match, so a full address or a path into another folder
 * can't pass. The name has at most 201 characters. Two dots in a row do match here and are refused
 * separately in validateMetadata.
 */
const FILE_NAME = /^[A-Za-z0-9][\w.-]{0,200}$/;
/**
 * The digit right after the prefix keeps the two apart: "Zanquill-Staging-1.2.0" fails the stable
 * pattern at the "S".
 */
const PACKAGE_PREFIX: Record<ReleaseChannel, RegExp> = {
  stable: /^Zanquill-\d/,
  staging: /^Zanquill-Staging-\d/,
};
const PACKAGE_TYPE: Record<FeedPlatform, RegExp> = { win: /\.exe$/, mac: /\.(zip|dmg)$/ };

/**
 * Returns the same object it was given, unchanged, or throws at the first rule that fails. Expects
 * metadata whose text has already passed verifyMetadataSignature, because these rules say nothing
 * about who wrote it.
 */
export function validateMetadata(
  metadata: UpdateInfo,
  { channel, platform }: { channel: ReleaseChannel; platform: FeedPlatform },
): UpdateInfo {
  // Isn't declared as a TypeScript assertion, so it doesn't narrow types for the lines after it.
  // That is why version is still read with "?." below.
  function assert(
    condition: unknown,
    message: string,
    code: "metadata_invalid" | "channel_mismatch" = "metadata_invalid",
  ) {
    if (!condition) throw new UpdateSecurityError(code, message);
  }
  // A parser can return null for an empty document. The fallback turns that into a
  // metadata_invalid error through the version check, where a TypeError would otherwise escape.
  const { files, path } = metadata ?? {};
  const version = parseSemver(String(metadata?.version));
  assert(version, "Update version is not a semantic version");
  assert(
    channel !== "stable" || !version?.prerelease.length,
    "Pre-release versions are not offered on the stable channel",
    "channel_mismatch",
  );
  assert(Array.isArray(files) && files.length >= 1 && files.length <= 8, "Update metadata lists no packages");
  for (const file of files) {
    const url = file?.url;
    assert(
      typeof url === "string" && FILE_NAME.test(url) && !url.includes(".."),
      "Update packages must be files next to the metadata",
    );
    assert(
      PACKAGE_PREFIX[channel].test(url),
      "Update package belongs to a different release channel",
      "channel_mismatch",
    );
    assert(PACKAGE_TYPE[platform].test(url), "Unexpected update package type");
    // The hyphens on both sides force a whole match: version 1.2.0 accepts
    // "Zanquill-1.2.0-setup.exe" but not "Zanquill-1.2.01-setup.exe".
    assert(url.includes(`-${metadata.version}-`), "Update package name does not match the version");
    assert(
      typeof file.sha512 === "string" && /^[A-Za-z0-9+/]{86}==$/.test(file.sha512),
      "Update package has no valid SHA-512",
    );
    const { size } = file;
    // The size may be missing, but if it is present it must be a whole number from 1 to 1024 ** 3,
    // both included.
    assert(
      size === undefined || (Number.isInteger(size) && size >= 1 && size <= MAX_PACKAGE_BYTES),
      "Update package size is not valid",
    );
  }
  // The loop has checked each file's url, so a path equal to one of them has passed the same
  // rules. A path that isn't listed would have skipped them.
  assert(
    path === undefined || files.some(({ url }) => url === path),
    "Update metadata path does not match its files",
  );
  return metadata;
}

const MAX_NOTES_LENGTH = 5000;

/**
 * An object without a note gives an empty string. The blank lines that joinNotes puts around it
 * are collapsed or trimmed in releaseNotesText.
 */
function getNoteText(entry: unknown): string {
  if (entry === null || typeof entry !== "object") return String(entry);
  const { note } = entry as { note?: unknown };
  return String(note ?? "");
}

/** Joins the notes of several versions. */
function joinNotes(notes: unknown): string {
  if (Array.isArray(notes)) return notes.map(getNoteText).join("\n\n");
  return typeof notes === "string" ? notes : "";
}

/**
 * The order matters. Breaks and closing block tags become line breaks before the remaining tags
 * are dropped, and entities are decoded after that, so an escaped "&lt;b&gt;" survives as the text
 * "<b>". "&amp;" comes last, or "&amp;lt;" would be decoded twice.
 */
const htmlToText = (html: string) =>
  html
    .replace(/<\s*(?:br|\/\s*(?:p|li|h\d))\s*\/?\s*>/gi, "\n")
    .replace(/<[^>]*>/g, "")
    .replaceAll("&nbsp;", " ")
    .replaceAll("&lt;", "<")
    .replaceAll("&gt;", ">")
    .replaceAll("&amp;", "&");

/** Converts release notes to plain text. Returns null if there are none. */
export function releaseNotesText(notes: unknown): string | null {
  const text = htmlToText(joinNotes(notes))
    .replace(/\n{3,}/g, "\n\n")
    .trim();
  // Trimming comes before the cut, so leading blanks don't use up the 5000 characters. An empty
  // result turns into null.
  return text.slice(0, MAX_NOTES_LENGTH) || null;
}

// --- Errors --------------------------------------------------------------------------------------------------

const ERROR_PATTERNS: [code: UpdateErrorCode, pattern: RegExp, testedText: "message" | "both"][] = [
  ["disk_space", /ENOSPC|no space left|disk space/i, "message"],
  ["checksum", /sha512 checksum mismatch|checksum mismatch|ERR_CHECKSUM/i, "message"],
  [
    "code_signature",
    /not signed by the application owner|code signature|did not pass validation|publisherName/i,
    "message",
  ],
  [
    "offline",
    /ENOTFOUND|EAI_AGAIN|ENETUNREACH|ECONNREFUSED|ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED|ERR_NETWORK_CHANGED|ERR_ADDRESS_UNREACHABLE/i,
    "both",
  ],
  [
    "download_interrupted",
    /ECONNRESET|ETIMEDOUT|ESOCKETTIMEDOUT|ERR_CONNECTION_RESET|ERR_TIMED_OUT|aborted|socket hang up/i,
    "both",
  ],
  ["server", /(?:HttpError: |status code )(?:5\d\d|40[34])|ERR_UPDATER_CHANNEL_FILE_NOT_FOUND/i, "both"],
  ["metadata_invalid", /ERR_UPDATER_INVALID_UPDATE_INFO|YAMLException|Cannot parse/i, "both"],
];

/**
 * Tries the object's own code and message first and follows its cause only if no pattern matches.
 * A "fetch failed" error whose cause has the code ENOTFOUND matches nothing itself, and the second
 * call returns "offline".
 */
export function classifyUpdateError(failure: unknown): UpdateErrorCode {
  if (failure instanceof UpdateSecurityError) return failure.code;
  // Object() makes null and undefined an empty object, so reading the fields can't throw.
  const { code, message, cause } = Object(failure) as { code?: unknown; message?: unknown; cause?: unknown };
  const codeText = String(code ?? "");
  // The disk_space pattern is tested against the message alone, so a code of ENOSPC has to be
  // caught here.
  if (/^ENOSPC$/i.test(codeText)) return "disk_space";
  const messageText = String(message ?? "");
  const texts = { message: messageText, both: `${codeText} ${messageText}` };
  // The first matching entry wins, so the order of ERROR_PATTERNS decides when a text fits several
  // of them.
  const [matchedCode] =
    ERROR_PATTERNS.find(([, pattern, testedText]) => pattern.test(texts[testedText])) ?? [];
  // `fetch` only throws "fetch failed", with the actual error as its cause.
  return matchedCode ?? (cause ? classifyUpdateError(cause) : "unknown");
}
