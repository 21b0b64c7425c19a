import type { Path } from "./operations/path.ts";

/** Returns a key that lets the service recognize a write that is sent again. */
export const newIdempotencyKey = (): string =>
  `ui-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`;

interface LostWrite {
  key: string;
  path: Path;
  expiresAt: number;
  isFetch?: boolean;
}

/**
 * Remembers writes that may have succeeded although no response arrived. If the user sends one again, it gets the same
 * key, so that the service doesn't repeat it. A write is forgotten after a while, or when something in the same list or
 * record changes.
 */
export function createLostWrites() {
  const lostWrites = new Map<string, LostWrite>();
  return {
    findKey(fingerprint: string): string | undefined {
      const lostWrite = lostWrites.get(fingerprint);
      return lostWrite && Date.now() < lostWrite.expiresAt ? lostWrite.key : undefined;
    },
    remember: (fingerprint: string, lostWrite: LostWrite) => void lostWrites.set(fingerprint, lostWrite),
    /** Forgets requests that only fetch something, because a save may have changed their results. */
    forgetFetches(): void {
      for (const [fingerprint, { isFetch }] of lostWrites) if (isFetch) lostWrites.delete(fingerprint);
    },
    forget(fingerprint: string, changedPath?: Path): void {
      lostWrites.delete(fingerprint);
      if (!changedPath) return;
      for (const [otherFingerprint, { path }] of lostWrites)
        if (isRelated(path, changedPath)) lostWrites.delete(otherFingerprint);
    },
  };
}

/**
 * Whether a change affects the same record as a lost write, or an entry of the list that the lost write was sent to.
 */
const isRelated = (lostPath: Path, changedPath: Path) =>
  changedPath.url.startsWith(`${lostPath.url}/`) ||
  (lostPath.recordId !== undefined && lostPath.recordId === changedPath.recordId);

/** Returns enough of a form's content to recognize the form, without reading its files. */
export const summarizeForm = (form: FormData) =>
  [...form].map(([name, value]) =>
    typeof value === "string" ? [name, value] : [name, value.name, value.size, value.lastModified],
  );
