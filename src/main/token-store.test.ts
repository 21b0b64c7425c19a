import { mkdtemp, readFile, rm, stat, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ProtectedStorage } from "#shell/contract.ts";
import { TokenStore } from "./token-store.ts";

const session = { refreshToken: "r1", email: "ana@example.com", name: null, mode: "oidc" } as const;

let folder: string;
let file: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "zq-store-"));
  // The `profile` folder doesn't exist yet, so `save` has to create it.
  file = join(folder, "profile", "session.bin");
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * XOR with the same byte undoes itself, so one operation encrypts and decrypts, and the file still
 * doesn't contain the plain text.
 */
const createStorage = (backend = "gnome_libsecret", available = true): ProtectedStorage => ({
  isEncryptionAvailable: async () => available,
  backend: async () => backend,
  encryptString: async (text) => Buffer.from(text).map((byte) => byte ^ 0x55),
  decryptString: async (bytes) => Buffer.from(bytes.map((byte) => byte ^ 0x55)).toString(),
});

test("keeps a session after a restart, unless it was cleared", async () => {
  const store = new TokenStore(file, createStorage(), "linux");
  // Clearing must also work when there is no file.
  await store.clear();
  expect(await store.load()).toBeNull();
  expect(await store.save(session)).toBe(true);
  expect((await readFile(file)).includes("r1")).toBe(false);
  // The mask leaves the permission bits: only the owner may read and write. Windows has no such
  // modes.
  if (process.platform !== "win32") expect((await stat(file)).mode & 0o777).toBe(0o600);
  // A new store has nothing in memory, so the session must come from the file.
  expect(await new TokenStore(file, createStorage(), "linux").load()).toEqual(session);
  await store.clear();
  expect(await store.load()).toBeNull();
});

test("neither saves nor loads a session without encryption", async () => {
  await new TokenStore(file, createStorage(), "linux").save(session);
  // `basic_text` reports encryption as available, but on Linux it means that no system keyring
  // protects the key.
  for (const unsafe of [createStorage("basic_text"), createStorage("", false)]) {
    const store = new TokenStore(file, unsafe, "linux");
    expect(await store.save({ ...session, refreshToken: "r2" })).toBe(false);
    expect(await store.load()).toBeNull();
  }
  // Still the first session: the refused saves with "r2" neither replaced nor deleted the file.
  expect(await new TokenStore(file, createStorage(), "linux").load()).toEqual(session);
});

// An empty token makes the whole session invalid, but other bad fields are repaired: the number
// and the missing name become null, and the unknown mode becomes "oidc".
test.each([
  ["that can't be decrypted", null, Buffer.from("garbage")],
  ["without a token", null, { refreshToken: "" }],
  [
    "with an unknown mode",
    { refreshToken: "r", email: null, name: null, mode: "oidc" },
    { refreshToken: "r", email: 1, mode: "something" },
  ],
])("a file %s loads as %j", async (_, expected, content) => {
  const store = new TokenStore(file, createStorage(), "win32");
  // Creates the folder that the direct write below needs.
  await store.save(session);
  await writeFile(
    file,
    Buffer.isBuffer(content) ? content : await createStorage().encryptString(JSON.stringify(content)),
  );
  expect(await store.load()).toEqual(expected);
});
