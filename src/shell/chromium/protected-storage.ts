import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { createRequire } from "node:module";
import type { ProtectedStorage } from "../contract.ts";

const CIPHER = "aes-256-gcm";
const IV_LENGTH = 12;
const TAG_LENGTH = 16;

/** The system's key store holds a random key; that key protects the strings. */
export function protectedStorage(service: string): ProtectedStorage {
  let key: Buffer | null | undefined;

  /** Null when the system has no key store, or it stays locked. */
  function storedKey(): Buffer | null {
    if (key !== undefined) return key;
    try {
      // Loaded on first use: the binary isn't there for every system.
      const { Entry } = createRequire(import.meta.url)(
        "@napi-rs/keyring",
      ) as typeof import("@napi-rs/keyring");
      const entry = new Entry(service, "session", { linux: { store: "secret-service" } });
      let text = entry.getPassword();
      if (!text) {
        text = randomBytes(32).toString("base64");
        entry.setPassword(text);
        if (entry.getPassword() !== text) throw new Error("The key store keeps nothing");
      }
      key = Buffer.from(text, "base64");
    } catch {
      key = null;
    }
    return key;
  }

  function neededKey(): Buffer {
    const found = storedKey();
    if (!found) throw new Error("The system has no key store");
    return found;
  }

  return {
    isEncryptionAvailable: () => storedKey() !== null,
    backend: () => (storedKey() ? "keyring" : "basic_text"),
    encryptString(text) {
      const iv = randomBytes(IV_LENGTH);
      const cipher = createCipheriv(CIPHER, neededKey(), iv);
      return Buffer.concat([iv, cipher.update(text, "utf8"), cipher.final(), cipher.getAuthTag()]);
    },
    decryptString(bytes) {
      const decipher = createDecipheriv(CIPHER, neededKey(), bytes.subarray(0, IV_LENGTH));
      decipher.setAuthTag(bytes.subarray(-TAG_LENGTH));
      const body = bytes.subarray(IV_LENGTH, -TAG_LENGTH);
      return Buffer.concat([decipher.update(body), decipher.final()]).toString("utf8");
    },
  };
}
