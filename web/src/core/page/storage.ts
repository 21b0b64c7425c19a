/** The browser's storage. If it isn't available, reads return null and writes do nothing. */
type StorageName = "localStorage" | "sessionStorage";

const createReader =
  (storageName: StorageName) =>
  (key: string): string | null => {
    try {
      return globalThis[storageName].getItem(key);
    } catch {
      return null;
    }
  };

/** Null removes the key. */
const createWriter =
  (storageName: StorageName) =>
  (key: string, text: string | null): void => {
    try {
      if (text === null) globalThis[storageName].removeItem(key);
      else globalThis[storageName].setItem(key, text);
    } catch {
      // The storage isn't available.
    }
  };

/** Returns the stored JSON value, or null if there is none or it can't be read. */
const createJsonReader =
  (read: (key: string) => string | null) =>
  (key: string): unknown => {
    try {
      return JSON.parse(read(key) ?? "null");
    } catch {
      return null;
    }
  };

/** Stored on this computer, for all windows. */
export const readStorage = createReader("localStorage");
export const readStorageJson = createJsonReader(readStorage);
export const writeStorage = createWriter("localStorage");

/** Stored until the window closes. */
export const readSessionItem = createReader("sessionStorage");
export const readSessionJson = createJsonReader(readSessionItem);
export const writeSessionItem = createWriter("sessionStorage");
