import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import type { ProtectedStorage } from "../contract.ts";

const CIPHER = "aes-256-gcm";
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

/** Encrypts strings with a random key, which it saves in the system's key store. */
export function createProtectedStorage(service: string): ProtectedStorage {
  let key: Promise<Buffer> | undefined;

  /** Throws if the system has no key store, or the user doesn't unlock it. */
  async function loadOrCreateKey(): Promise<Buffer> {
    // Import this only when it's needed, because some systems don't have the binary.
    const { AsyncEntry } = await import("@napi-rs/keyring");
    const entry = new AsyncEntry(service, "session", { linux: { store: "secret-service" } });
    let text = await entry.getPassword();
    if (!text) {
      text = randomBytes(32).toString("base64");
      await entry.setPassword(text);
      if ((await entry.getPassword()) !== text) throw new Error("The key store didn't save the key");
    }
    return Buffer.from(text, "base64");
  }

  const getKey = () => {
    key ??= loadOrCreateKey();
    return key;
  };
  const isAvailable = () =>
    getKey().then(
      () => true,
      () => false,
    );

  return {
    isEncryptionAvailable: isAvailable,
    backend: async () => ((await isAvailable()) ? "keyring" : "basic_text"),
    async encryptString(text) {
      const iv = randomBytes(IV_LENGTH);
      const cipher = createCipheriv(CIPHER, await getKey(), iv);
      return Buffer.concat([iv, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()]);
    },
    async decryptString(bytes) {
      const decipher = createDecipheriv(CIPHER, await getKey(), bytes.subarray(0, IV_LENGTH));
      decipher.setAuthTag(bytes.subarray(-TAG_LENGTH));
      const body = bytes.subarray(IV_LENGTH, -TAG_LENGTH);
      return Buffer.concat([decipher.update(body), decipher.final()]).toString("utf8");
    },
  };
}
