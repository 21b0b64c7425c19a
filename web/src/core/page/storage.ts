/** The browser's storage. Without it every read finds nothing and every write is lost. */
type Place = "localStorage" | "sessionStorage";

const reader =
  (place: Place) =>
  (key: string): string | null => {
    try {
      return globalThis[place].getItem(key);
    } catch {
      return null;
    }
  };

/** Null removes the key. */
const writer =
  (place: Place) =>
  (key: string, text: string | null): void => {
    try {
      if (text === null) globalThis[place].removeItem(key);
      else globalThis[place].setItem(key, text);
    } catch {
      // See above.
    }
  };

/** The stored JSON value, or null when there is none that can be read. */
const jsonReader =
  (read: (key: string) => string | null) =>
  (key: string): unknown => {
    try {
      return JSON.parse(read(key) ?? "null");
    } catch {
      return null;
    }
  };

/** What stays on this computer, for every window. */
export const readStorage = reader("localStorage");
export const readStorageJson = jsonReader(readStorage);
export const writeStorage = writer("localStorage");

/** What lasts as long as the window. */
export const readSessionItem = reader("sessionStorage");
export const readSessionJson = jsonReader(readSessionItem);
export const writeSessionItem = writer("sessionStorage");
