import { deserialize, serialize } from "node:v8";

/** Serialized pieces of state, by key. */
export type SerializedState = Map<string, Uint8Array>;

/** The state of one service. Saved pieces are only deserialized when someone asks for them. */
export function createStore(serialized: SerializedState = new Map()) {
  const pieces = new Map<string, unknown>();
  const usedKeys = new Set<string>();
  let hasDeleted = false;

  return {
    serialized,
    pieces: pieces as ReadonlyMap<string, unknown>,
    get<Piece>(key: string, createPiece: () => Piece): Piece {
      if (!pieces.has(key)) {
        const bytes = serialized.get(key);
        // Deserialized typed arrays share memory with their source. Without a copy, changes would reach `serialized`.
        pieces.set(key, bytes ? deserialize(Uint8Array.from(bytes)) : createPiece());
      }
      usedKeys.add(key);
      return pieces.get(key) as Piece;
    },
    /** Deletes everything that belongs to a workspace or a user. */
    deleteStateOf(id: string): void {
      for (const map of [pieces, serialized]) {
        for (const key of map.keys()) if (key.split(" ").includes(id)) map.delete(key);
      }
      hasDeleted = true;
    },
    /** Updates `serialized`. Returns whether it changed. */
    updateSerialized(scope: "touched" | "all"): boolean {
      let hasChanged = hasDeleted;
      for (const [key, piece] of pieces) {
        if (scope === "touched" && !usedKeys.has(key)) continue;
        const bytes = serialize(piece);
        const previous = serialized.get(key);
        if (previous && bytes.equals(previous)) continue;
        serialized.set(key, bytes);
        hasChanged = true;
      }
      usedKeys.clear();
      hasDeleted = false;
      return hasChanged;
    },
  };
}

export type Store = ReturnType<typeof createStore>;
