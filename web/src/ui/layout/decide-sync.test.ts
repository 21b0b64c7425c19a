import { expect, test } from "vitest";
import { decideLayoutSync } from "./decide-sync.ts";
import type { LayoutName } from "./layouts.ts";

const local = (layout: LayoutName, changedAt: number, synced: boolean) => ({ layout, changedAt, synced });
const server = (layout: LayoutName | null, changedAt: number | null = null) => ({ layout, changedAt });

test.each([
  ["nobody has chosen", null, server(null), "choose"],
  ["only an older release's choice", local("sleek", 0, true), server(null), "choose"],
  ["the server doesn't know yet", local("aura", 1000, false), server(null), "push"],
  ["the server has forgotten", local("aura", 1000, true), server(null), "none"],
  ["the server's is newer", local("aura", 1000, false), server("sleek", 2000), "adopt"],
  ["both at the same moment", local("aura", 1000, false), server("sleek", 1000), "adopt"],
  ["ours is newer", local("aura", 1001, false), server("sleek", 1000), "push"],
  ["in step", local("aura", 5000, true), server("aura", 5000), "none"],
  ["changed elsewhere", local("aura", 5000, true), server("sleek", 5000), "adopt"],
  ["a new device", null, server("aura", 5000), "adopt"],
] as const)("%s", (_, record, kept, action) => {
  expect(decideLayoutSync(record, kept).action).toBe(action);
});
