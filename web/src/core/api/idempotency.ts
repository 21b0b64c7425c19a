import type { Path } from "./operations/path.ts";

/** Returns a key that lets the service recognize a write that is sent again. */
export const newIdempotencyKey = (): string =>
  `ui-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`;

interface LostWrite {
  key: string;
  place: Path;
  until: number;
  onlyAsks?: boolean;
}

/**
 * Remembers writes that may have succeeded although no response arrived. If the user sends one again, it gets the same
 * key, so that the service doesn't repeat it. A write is forgotten after a while, or when something in the same list or
 * record changes.
 */
export function createLostWrites() {
  const all = new Map<string, LostWrite>();
  return {
    keyOf(write: string): string | undefined {
      const lost = all.get(write);
      return lost && Date.now() < lost.until ? lost.key : undefined;
    },
    lose: (write: string, lost: LostWrite) => void all.set(write, lost),
    /** Forgets requests that only fetch something, because a save may have changed their results. */
    endQuestions(): void {
      for (const [write, { onlyAsks }] of all) if (onlyAsks) all.delete(write);
    },
    answered(write: string, changed?: Path): void {
      for (const [other, { place }] of all)
        if (other === write || (changed && isAboutSame(place, changed))) all.delete(other);
    },
  };
}

/**
 * Whether a change affects the same record as a lost write, or an entry of the list that the lost write was sent to.
 */
const isAboutSame = (lost: Path, changed: Path) =>
  changed.url.startsWith(`${lost.url}/`) || (lost.record !== undefined && lost.record === changed.record);

/** Returns enough of a form's content to recognize the form, without reading its files. */
export const formSummary = (form: FormData) =>
  [...form].map(([name, value]) =>
    typeof value === "string" ? [name, value] : [name, value.name, value.size, value.lastModified],
  );
