import { expect, test } from "vitest";
import { decideLayoutSync } from "./decide-sync.ts";
import type { LayoutName } from "./layouts.ts";

const local = (layout: LayoutName, changedAt: number, synced: boolean) => ({ layout, changedAt, synced });
const server = (layout: LayoutName | null, changedAt: number | null = null) => ({ layout, changedAt });

test.each([
  ["no choice yet", null, server(null), "choose"],
  ["only a choice from an older release", local("sleek", 0, true), server(null), "choose"],
  ["a choice that the server doesn't know yet", local("aura", 1000, false), server(null), "push"],
  ["a choice that the server has lost", local("aura", 1000, true), server(null), "none"],
  ["a newer choice on the server", local("aura", 1000, false), server("sleek", 2000), "adopt"],
  ["two choices at the same time", local("aura", 1000, false), server("sleek", 1000), "adopt"],
  ["a newer choice on this device", local("aura", 1001, false), server("sleek", 1000), "push"],
  ["the same choice", local("aura", 5000, true), server("aura", 5000), "none"],
  ["a change on another device", local("aura", 5000, true), server("sleek", 5000), "adopt"],
  ["a new device", null, server("aura", 5000), "adopt"],
] as const)("%s", (_, record, kept, action) => {
  expect(decideLayoutSync(record, kept).action).toBe(action);
});
