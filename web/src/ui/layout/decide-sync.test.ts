/*
 * Checks `decideLayoutSync` with a table of local records, server layouts and expected actions.
 * Times are small plain numbers, so each row shows which side is later.
 */
import { expect, test } from "vitest";
import { decideLayoutSync } from "./decide-sync.ts";
import type { LayoutName } from "./layouts.ts";

/**
 * A `changedAt` of 0 doesn't count as a choice, which is why the second row below still expects
 * "choose".
 */
const createRecord = (layout: LayoutName, changedAt: number, synced: boolean) => ({
  layout,
  changedAt,
  synced,
});
const createServerLayout = (layout: LayoutName | null, changedAt: number | null = null) => ({
  layout,
  changedAt,
});

// The rows around 1000 pin down the tie rule: an unsynced local choice at 1001 is pushed over a
// server choice at 1000, but at exactly 1000 the server wins.
test.each([
  ["no choice yet", null, createServerLayout(null), "choose"],
  ["only a choice from an older release", createRecord("sleek", 0, true), createServerLayout(null), "choose"],
  [
    "a choice that the server doesn't know yet",
    createRecord("aura", 1000, false),
    createServerLayout(null),
    "push",
  ],
  ["a choice that the server has lost", createRecord("aura", 1000, true), createServerLayout(null), "none"],
  [
    "a newer choice on the server",
    createRecord("aura", 1000, false),
    createServerLayout("sleek", 2000),
    "adopt",
  ],
  [
    "two choices at the same time",
    createRecord("aura", 1000, false),
    createServerLayout("sleek", 1000),
    "adopt",
  ],
  [
    "a newer choice on this device",
    createRecord("aura", 1001, false),
    createServerLayout("sleek", 1000),
    "push",
  ],
  ["the same choice", createRecord("aura", 5000, true), createServerLayout("aura", 5000), "none"],
  [
    "a change on another device",
    createRecord("aura", 5000, true),
    createServerLayout("sleek", 5000),
    "adopt",
  ],
  ["a new device", null, createServerLayout("aura", 5000), "adopt"],
] as const)("%s", (_, record, serverLayout, action) => {
  // Only the action is compared, not the record that comes with "push" or "adopt".
  expect(decideLayoutSync(record, serverLayout).action).toBe(action);
});
