import { readFile, rm } from "node:fs/promises";
import { writeFileAtomically } from "#shared/atomic-file.ts";
import type { ProtectedStorage } from "#shell/contract.ts";

export interface StoredSession {
  refreshToken: string;
  email: string | null;
  name: string | null;
  mode: "oidc" | "dev";
}

const toStringOrNull = (value: unknown) => (typeof value === "string" ? value : null);

/** Saves the refresh token for the next start, but only if the system can encrypt it. */
export class TokenStore {
  #file: string;
  #storage: ProtectedStorage;
  #platform: string;

  constructor(file: string, storage: ProtectedStorage, platform: string = process.platform) {
    this.#file = file;
    this.#storage = storage;
    this.#platform = platform;
  }

  async canPersist(): Promise<boolean> {
    if (!(await this.#storage.isEncryptionAvailable())) return false;
    return this.#platform !== "linux" || (await this.#storage.backend()) !== "basic_text";
  }

  /** Returns false if the system can't encrypt the refresh token. */
  async save({ refreshToken, email, name, mode }: StoredSession): Promise<boolean> {
    if (!(await this.canPersist())) return false;
    writeFileAtomically(
      this.#file,
      await this.#storage.encryptString(JSON.stringify({ refreshToken, email, name, mode })),
    );
    return true;
  }

  async load(): Promise<StoredSession | null> {
    try {
      const bytes = await readFile(this.#file);
      if (!(await this.canPersist())) return null;
      const { refreshToken, email, name, mode } = JSON.parse(await this.#storage.decryptString(bytes));
      if (typeof refreshToken !== "string" || !refreshToken) return null;
      return {
        refreshToken,
        email: toStringOrNull(email),
        name: toStringOrNull(name),
        mode: mode === "dev" ? "dev" : "oidc",
      };
    } catch {
      return null;
    }
  }

  async clear(): Promise<void> {
    // Retry, because a virus scanner may have the file open. `rm` only does that if `recursive` is set.
    await rm(this.#file, { force: true, recursive: true, maxRetries: 10, retryDelay: 20 });
  }
}
