/** Lets the service recognise a write that is sent again. */
export const newIdempotencyKey = (): string =>
  `ui-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`;

/**
 * The keys of writes that may have happened although no answer came. Sent again with the same key, they happen
 * once. Any answered write ends that: pause, resume, pause would otherwise pause nothing.
 */
export function createLostWrites() {
  const keys = new Map<string, string>();
  return {
    keyFor: (write: string) => keys.get(write) ?? newIdempotencyKey(),
    lost: (write: string, key: string) => void keys.set(write, key),
    forget: (write: string) => void keys.delete(write),
    answered: () => keys.clear(),
  };
}

/** What tells one form from another, without reading its files. */
export const formSummary = (form: FormData) =>
  [...form].map(([name, value]) =>
    typeof value === "string" ? [name, value] : [name, value.name, value.size, value.lastModified],
  );
