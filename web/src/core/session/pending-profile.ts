/*
 * Keeps one cleaned name with its email and time of saving as JSON in session storage. Reading
 * checks the shape, name and age again, and removes a profile that fails, so that later reads find
 * nothing.
 */
import { isRecord } from "#core/api/api-error.ts";
import { readSessionItem, readSessionJson, writeSessionItem } from "#core/page/storage.ts";
import { cleanDisplayName } from "./display-name.ts";

const KEY = "zq.signup.profile.v1";
const MAX_AGE_MS = 2 * 3_600_000;
const CLOCK_DRIFT_MS = 60_000;

/** The name that the user typed when signing up. It is stored until the user returns from signing up in the browser. */
export interface PendingProfile {
  name: string;
  email: string | null;
  at: number;
}

export function savePendingProfile(name: string, email: string, now = Date.now()): void {
  const cleanName = cleanDisplayName(name);
  if (!cleanName) return;
  // An email that is blank after trimming is stored as null.
  const profile: PendingProfile = { name: cleanName, email: email.trim().toLowerCase() || null, at: now };
  writeSessionItem(KEY, JSON.stringify(profile));
}

export function readPendingProfile(now = Date.now()): PendingProfile | null {
  if (readSessionItem(KEY) === null) return null;
  const stored = readSessionJson(KEY);
  const { name, email, at } = isRecord(stored) ? stored : {};
  const cleanName = cleanDisplayName(name);
  // For a profile saved at 1e12, reading at 1e12 + 7,200,000 still works and a millisecond later
  // doesn't. A time of saving up to 60,000 ms ahead of the clock is accepted.
  if (!cleanName || typeof at !== "number" || now - at > MAX_AGE_MS || at - now > CLOCK_DRIFT_MS) {
    clearPendingProfile();
    return null;
  }
  return { name: cleanName, email: typeof email === "string" ? email : null, at };
}

export const clearPendingProfile = (): void => writeSessionItem(KEY, null);
