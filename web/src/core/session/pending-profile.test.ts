/*
 * Saves a typed name at a fixed time and reads it back at another, to pin both edges of the
 * allowed age and the refusal of an invalid name.
 */
import { expect, test } from "vitest";
import { readPendingProfile, savePendingProfile } from "./pending-profile.ts";

const HOURS = 3_600_000;

test.each([
  ["two hours old", 2 * HOURS, true],
  ["older", 2 * HOURS + 1, false],
  ["a minute ahead of the clock", -60_000, true],
  ["from the future", -61_000, false],
])("keeps the typed name for two hours: %s", (_, age, kept) => {
  savePendingProfile(" Ada  Lovelace", " Ada@Example.com ", 1e12);
  const profile = { name: "Ada Lovelace", email: "ada@example.com", at: 1e12 };
  expect(readPendingProfile(1e12 + age)).toEqual(kept ? profile : null);
  // Reading a refused profile also removes it from storage.
  expect(sessionStorage.length).toBe(kept ? 1 : 0);
});

test("doesn't keep an invalid name", () => {
  sessionStorage.clear();
  savePendingProfile("ada@example.com", "");
  expect(readPendingProfile()).toBeNull();
});
