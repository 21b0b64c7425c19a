/** The browser's storage. If it isn't available, reads return null and writes do nothing. */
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
      // The storage isn't available.
    }
  };

/** Returns the stored JSON value, or null if there is none or it can't be read. */
const jsonReader =
  (read: (key: string) => string | null) =>
  (key: string): unknown => {
    try {
      return JSON.parse(read(key) ?? "null");
    } catch {
      return null;
    }
  };

/** Stored on this computer, for all windows. */
export const readStorage = reader("localStorage");
export const readStorageJson = jsonReader(readStorage);
export const writeStorage = writer("localStorage");

/** Stored until the window closes. */
export const readSessionItem = reader("sessionStorage");
export const readSessionJson = jsonReader(readSessionItem);
export const writeSessionItem = writer("sessionStorage");
