/*
 * Tests how a minimum version becomes a decision, and how PolicyManager loads, refreshes, saves
 * and enforces it. The table calls `decide` directly, while the other tests use a manager with a
 * fake service and store. The fake clock starts at 1000 and saved policies carry 500, so
 * `checkedAt` shows which source a decision came from.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { decide, PolicyManager, type PolicyManagerOptions, type PolicyRecord } from "./update-policy.ts";

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

const createPolicy = (minimumVersion: string | null, force = true): PolicyRecord => ({
  minimumVersion,
  force,
  scope: "everyone",
  fetchedAt: 500,
});

// A beta of 2.0.0 is older than 2.0.0 itself. If either version can't be parsed, the update is
// required, but only an unreadable minimum is reported as null.
test.each([
  ["1.9.9", "2.0.0", { required: true, force: true, minimumVersion: "2.0.0" }],
  ["2.0.0", "2.0.0", { required: false, force: false, minimumVersion: "2.0.0" }],
  ["2.0.0-beta.1", "2.0.0", { required: true }],
  ["1.0.0", null, { required: false, force: false, minimumUnreadable: false }],
  ["9.0.0", "next", { required: true, minimumVersion: null, minimumUnreadable: true }],
  ["dev", "0.0.1", { required: true, minimumVersion: "0.0.1", minimumUnreadable: false }],
])("version %s with the minimum version %s", (version, minimum, decision) => {
  expect(decide(version, createPolicy(minimum), "server")).toMatchObject(decision);
});

function setUp(options: Partial<PolicyManagerOptions> = {}) {
  const write = vi.fn();
  const onChange = vi.fn();
  const fetchPolicy = vi.fn(async (): Promise<unknown> => null);
  const manager = new PolicyManager({
    currentVersion: "1.0.0",
    enabled: true,
    fetchPolicy,
    store: { read: () => null, write },
    onChange,
    ...options,
  });
  return { manager, write, onChange, fetchPolicy };
}

test("a saved policy blocks immediately, even offline, until the service lifts it", async () => {
  const { manager, onChange, write, fetchPolicy } = setUp({
    store: {
      read: () => createPolicy("2.0.0"),
      // The new policy is applied before it is saved, so a failing write must not undo it.
      write: () => {
        throw new Error("read-only disk");
      },
    },
  });
  fetchPolicy.mockRejectedValueOnce(new TypeError("fetch failed"));
  // Not awaited, because the saved policy has to block before the service answers.
  const started = manager.start();
  expect(manager.blocks).toBe(true);
  await started;
  expect(manager.decision).toMatchObject({ source: "saved", checkedAt: 500 });

  // The spaces are trimmed and the missing scope becomes "everyone". Version 1.0.0 meets the
  // minimum, so nothing is blocked although the service sets the force flag.
  fetchPolicy.mockResolvedValue({ minimum_version: " 1.0.0 ", force_security_update: true });
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(manager.blocks).toBe(false);
  expect(manager.decision).toMatchObject({ minimumVersion: "1.0.0", scope: "everyone", source: "server" });
  // Once for the saved policy and once for the new one. The failed request changes nothing.
  expect(onChange).toHaveBeenCalledTimes(2);
  expect(write).not.toHaveBeenCalled();
});

test("saves the policy for the next start, and ignores an invalid one", async () => {
  const { manager, write, fetchPolicy } = setUp();
  fetchPolicy.mockResolvedValue({ minimum_version: "2.0.0", force_security_update: false, scope: "pilot" });
  // The second call gets the promise of the first, so there is one request and one write.
  await Promise.all([manager.refresh(), manager.refresh()]);
  expect(fetchPolicy).toHaveBeenCalledOnce();
  expect(write.mock.calls).toEqual([
    [{ minimumVersion: "2.0.0", force: false, scope: "pilot", fetchedAt: 1000 }],
  ]);

  // An empty minimum is invalid, unlike null, which means no minimum. The previous decision stays
  // in force.
  fetchPolicy.mockResolvedValue({ minimum_version: "" });
  expect(await manager.refresh()).toMatchObject({ required: true, force: false, minimumVersion: "2.0.0" });
  // Each refresh replaces the timer of the one before.
  expect(vi.getTimerCount()).toBe(1);
});

test("never fetches or enforces a policy if that is turned off", async () => {
  const { manager, fetchPolicy } = setUp({
    enabled: false,
    store: { read: () => createPolicy("2.0.0"), write() {} },
  });
  await manager.start();
  await manager.refresh();
  // The stored policy would force an update, but it isn't even read.
  expect(manager.blocks).toBe(false);
  expect(fetchPolicy).not.toHaveBeenCalled();
});
