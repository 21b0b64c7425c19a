import { deserialize, serialize } from "node:v8";

/** Serialized pieces of state, by key. */
export type Written = Map<string, Uint8Array>;

/** The state of one service. Saved pieces are only deserialized when someone asks for them. */
export function createStore(written: Written = new Map()) {
  const pieces = new Map<string, unknown>();
  const touched = new Set<string>();
  let hasLost = false;

  return {
    written,
    pieces: pieces as ReadonlyMap<string, unknown>,
    get<Piece>(key: string, seed: () => Piece): Piece {
      if (!pieces.has(key)) {
        const bytes = written.get(key);
        // Deserialized typed arrays share memory with their source. Without a copy, changes would reach `written`.
        pieces.set(key, bytes ? deserialize(Uint8Array.from(bytes)) : seed());
      }
      touched.add(key);
      return pieces.get(key) as Piece;
    },
    /** Deletes everything that belongs to a workspace or a user. */
    forget(id: string): void {
      for (const map of [pieces, written]) {
        for (const key of map.keys()) if (key.split(" ").includes(id)) map.delete(key);
      }
      hasLost = true;
    },
    /** Updates `written`. Returns whether it changed. */
    write(which: "touched" | "all"): boolean {
      let hasChanged = hasLost;
      for (const [key, piece] of pieces) {
        if (which === "touched" && !touched.has(key)) continue;
        const bytes = serialize(piece);
        const before = written.get(key);
        if (before && bytes.equals(before)) continue;
        written.set(key, bytes);
        hasChanged = true;
      }
      touched.clear();
      hasLost = false;
      return hasChanged;
    },
  };
}

export type Store = ReturnType<typeof createStore>;
