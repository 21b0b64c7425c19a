/** Storage that lasts as long as the window. Without it every read finds nothing and every write is lost. */
export function readSessionItem(key: string): string | null {
  try {
    return sessionStorage.getItem(key);
  } catch {
    return null;
  }
}

export function writeSessionItem(key: string, text: string | null): void {
  try {
    if (text === null) sessionStorage.removeItem(key);
    else sessionStorage.setItem(key, text);
  } catch {
    // See above.
  }
}

/** The stored JSON value, or null when there is none that can be read. */
export function readSessionJson(key: string): unknown {
  try {
    return JSON.parse(readSessionItem(key) ?? "null");
  } catch {
    return null;
  }
}
