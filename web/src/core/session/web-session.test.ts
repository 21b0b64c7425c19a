/*
 * Checks how the sign-out reason in memory and the stored sign-out time together decide whether a
 * sign-out is recent.
 */
import { expect, test } from "vitest";
import { clearSignOutReason, SIGNED_OUT_WINDOW_MS, setSession, wasRecentlySignedOut } from "./web-session.ts";

test("remembers a sign-out until the user has been told, and for a while after a reload", () => {
  setSession(null, "signout");
  expect([wasRecentlySignedOut(), wasRecentlySignedOut()]).toEqual([true, true]);
  clearSignOutReason();
  expect(wasRecentlySignedOut()).toBe(false);

  for (const [age, recent] of [
    [SIGNED_OUT_WINDOW_MS - 1, true],
    [SIGNED_OUT_WINDOW_MS, false],
    [-1, false],
  ] as const) {
    sessionStorage.setItem("zq.signed-out.v1", "5000");
    // The first call uses up the stored time, so the second gets false even at age 0.
    expect([wasRecentlySignedOut(5000 + age), wasRecentlySignedOut(5000)]).toEqual([recent, false]);
  }
});
