/*
 * Exercises the update checks from version parsing to error classification. Signature cases use
 * freshly generated P-256 key pairs, while metadata cases start from one valid shape and change a
 * single detail, so a refusal points at one rule. Failures are matched by their error code, since
 * the code decides which text the user gets.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { expect, test } from "vitest";
import type { UpdateInfo } from "#shell/contract.ts";
import {
  classifyUpdateError,
  compareSemver,
  parseSemver,
  releaseNotesText,
  UpdateSecurityError,
  validateMetadata,
  verifyMetadataSignature,
} from "./update-security.ts";

test("orders versions by the rules of semantic versioning", () => {
  // Each neighbour pins one ordering rule. A numeric identifier sorts before a word, a shorter
  // list before its extension, "beta.2" before "beta.11" by number, and a pre-release before its
  // release. 1.9.0 before 1.10.0 shows that the main parts aren't compared as text.
  const ascending = [
    "1.2.0-1",
    "1.2.0-alpha",
    "1.2.0-alpha.1",
    "1.2.0-alpha.beta",
    "1.2.0-beta",
    "1.2.0-beta.2",
    "1.2.0-beta.11",
    "1.2.0-rc.1",
    "1.2.0",
    "1.9.0",
    "1.10.0",
  ];
  // Starts from the reverse order, so a comparator that returned 0 for everything would fail.
  expect(ascending.toReversed().sort(compareSemver)).toEqual(ascending);
  expect(compareSemver("1.2.0-rc.1", "1.2.0-rc.1")).toBe(0);
  expect(() => compareSemver("1.2", "1.2.0")).toThrow("invalid version");
});

test.each(["1.2", "01.2.3", "1.2.3+build", "1.2.3-", "1.2.3-01", "1.2.3-a..b", "v1.2.3", "1.2.3\n"])(
  "%j isn't a valid version",
  (text) => expect(parseSemver(text)).toBeNull(),
);

test("accepts only the publisher's signature of the exact text", () => {
  const publisher = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const publicKey = publisher.publicKey.export({ type: "spki", format: "pem" }).toString();
  // The "ö" takes two bytes in UTF-8, so this passes only if the text is encoded as it was for
  // signing.
  const metadata = "version: 1.2.0 # größer\n";
  const signature = sign("sha256", Buffer.from(metadata), publisher.privateKey).toString("base64");
  const foreign = generateKeyPairSync("ec", { namedCurve: "P-256" }).privateKey;

  // The line breaks around the signature stand for those of a signature file, which are trimmed
  // before decoding.
  expect(() => verifyMetadataSignature(metadata, `\n${signature}\n`, publicKey)).not.toThrow();
  // One extra space, a different key, 81 bytes (one over the length limit), no signature and an
  // unreadable key must all end in the same error, so a key that can't be parsed doesn't surface
  // as a different failure.
  const refusals: [metadata: string, signature: string, publicKey: string][] = [
    [`${metadata} `, signature, publicKey],
    [metadata, sign("sha256", Buffer.from(metadata), foreign).toString("base64"), publicKey],
    [metadata, Buffer.alloc(81, 1).toString("base64"), publicKey],
    [metadata, "", publicKey],
    [metadata, signature, "no key"],
  ];
  for (const refused of refusals)
    expect(() => verifyMetadataSignature(...refused)).toThrow(
      expect.objectContaining({
        code: "metadata_signature",
        message: "Update metadata signature is not valid",
      }),
    );
});

/**
 * A SHA-512 hash has 64 bytes, which base64 writes as 86 characters and two padding signs.
 */
const sha512 = `${"A".repeat(86)}==`;
/**
 * Passing undefined as the url selects the default name. The extra fields are spread last, so they
 * can also replace the hash, even with undefined.
 */
const createMetadata = (version: string, url = `Zanquill-${version}-setup.exe`, more = {}): UpdateInfo => ({
  version,
  files: [{ url, sha512, ...more }],
});

test("accepts metadata for the same channel and platform", () => {
  // Exactly the largest size that is allowed. The refusal table below tries one byte more.
  const stable = createMetadata("1.2.0", undefined, { size: 1024 ** 3 });
  expect(validateMetadata(stable, { channel: "stable", platform: "win" })).toBe(stable);
  const staging = createMetadata("2.0.0-beta.1", "Zanquill-Staging-2.0.0-beta.1-arm64.dmg");
  expect(validateMetadata(staging, { channel: "staging", platform: "mac" })).toBe(staging);
});

// The expected codes depend on the order of the checks as well. The staging package has a valid
// type and version, so only its prefix, which lacks a digit after "Zanquill-", can refuse it.
test.each<[string, UpdateInfo, string]>([
  ["an unreadable version", createMetadata("1.2"), "metadata_invalid"],
  ["a pre-release on the stable channel", createMetadata("2.0.0-beta.1"), "channel_mismatch"],
  ["a staging package", createMetadata("1.2.0", "Zanquill-Staging-1.2.0-setup.exe"), "channel_mismatch"],
  ["no packages", { version: "1.2.0", files: [] }, "metadata_invalid"],
  ["a package in another folder", createMetadata("1.2.0", "x/Zanquill-1.2.0-setup.exe"), "metadata_invalid"],
  ["a file name with two dots in a row", createMetadata("1.2.0", "Zanquill-1.2.0-..exe"), "metadata_invalid"],
  ["a package for another system", createMetadata("1.2.0", "Zanquill-1.2.0-mac.zip"), "metadata_invalid"],
  ["another version's package", createMetadata("1.2.0", "Zanquill-1.2.1-setup.exe"), "metadata_invalid"],
  ["no hash", createMetadata("1.2.0", undefined, { sha512: undefined }), "metadata_invalid"],
  [
    "a package that is too large",
    createMetadata("1.2.0", undefined, { size: 1024 ** 3 + 1 }),
    "metadata_invalid",
  ],
  [
    "a path that isn't in the file list",
    { ...createMetadata("1.2.0"), path: "Zanquill-1.2.0-other.exe" },
    "metadata_invalid",
  ],
])("refuses metadata with %s", (_, metadata, code) => {
  expect(() => validateMetadata(metadata, { channel: "stable", platform: "win" })).toThrow(
    expect.objectContaining({ code }),
  );
});

test("turns release notes into plain text", () => {
  expect(releaseNotesText("<p>News</p><ul><li>One</li><li>Two &amp; three</li></ul>")).toBe(
    "News\nOne\nTwo & three",
  );
  expect(releaseNotesText([{ version: "1.1.0", note: "First" }, "Second", {}])).toBe("First\n\nSecond");
  // Three break tags and a real line break give four in a row, which collapse to two. "&amp;lt;"
  // must be decoded once, to "&lt;", and not on to "<".
  expect(releaseNotesText("a<br>< BR / ><br/>\n&amp;lt;")).toBe("a\n\n&lt;");
  expect(releaseNotesText("x".repeat(6000))).toHaveLength(5000);
  // Markup without any text counts as no notes.
  expect(releaseNotesText("<p> </p>")).toBeNull();
});

// The first row's message would match the checksum pattern, which shows that an
// UpdateSecurityError's own code wins. HTTP 418 is neither a 5xx status nor 403 or 404, so it
// stays unknown.
test.each([
  [new UpdateSecurityError("channel_mismatch", "checksum mismatch"), "channel_mismatch"],
  [Object.assign(new Error("write"), { code: "ENOSPC" }), "disk_space"],
  [new Error("sha512 checksum mismatch, expected a, got b"), "checksum"],
  [new Error("New version is not signed by the application owner"), "code_signature"],
  [new Error("net::ERR_INTERNET_DISCONNECTED"), "offline"],
  [new TypeError("fetch failed", { cause: { code: "ENOTFOUND" } }), "offline"],
  [new Error("socket hang up"), "download_interrupted"],
  [new Error("HttpError: 503 Service Unavailable"), "server"],
  [new Error("HttpError: 418"), "unknown"],
  [new Error("Cannot parse update info"), "metadata_invalid"],
  [null, "unknown"],
])("%s is classified as %s", (failure, code) => expect(classifyUpdateError(failure)).toBe(code));
