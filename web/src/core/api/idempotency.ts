import type { Path } from "./operations/path.ts";

/** Lets the service recognise a write that is sent again. */
export const newIdempotencyKey = (): string =>
  `ui-${globalThis.crypto?.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`}`;

interface LostWrite {
  key: string;
  place: Path;
  until: number;
  onlyAsks?: boolean;
}

/**
 * Writes that may have happened although no answer came. What makes, sends or spends something happens once if it is
 * sent again with the same key: until then, or until something in the same list or record is changed.
 */
export function createLostWrites() {
  const all = new Map<string, LostWrite>();
  return {
    keyOf(write: string): string | undefined {
      const lost = all.get(write);
      return lost && Date.now() < lost.until ? lost.key : undefined;
    },
    lose: (write: string, lost: LostWrite) => void all.set(write, lost),
    /** What they were answered before a save may be different now. */
    endQuestions(): void {
      for (const [write, { onlyAsks }] of all) if (onlyAsks) all.delete(write);
    },
    answered(write: string, changed?: Path): void {
      for (const [other, { place }] of all)
        if (other === write || (changed && isAboutSame(place, changed))) all.delete(other);
    },
  };
}

/** Whether they are about the same record, or the change is about an entry of the list that something was added to. */
const isAboutSame = (lost: Path, changed: Path) =>
  changed.url.startsWith(`${lost.url}/`) || (lost.record !== undefined && lost.record === changed.record);

/** What tells one form from another, without reading its files. */
export const formSummary = (form: FormData) =>
  [...form].map(([name, value]) =>
    typeof value === "string" ? [name, value] : [name, value.name, value.size, value.lastModified],
  );
