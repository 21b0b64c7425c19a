/*
 * Simulates an expired session by pushing two host states into the session store, with the page
 * settling after each.
 */
import { act } from "@testing-library/react";
import { expect } from "vitest";
import { acceptHostState, sessionStore } from "#core/session/session-store.ts";
import type { OpenPage } from "./open-page.tsx";

/** Ends the session while the page is open, and then signs the same user in again. */
export async function signInAgain(page: OpenPage, whileSignedOut?: () => Promise<unknown>) {
  const authState = sessionStore.get().authState!;
  // Read before the sign-out, so both states count from the same number: 1 gives 2, then 3.
  const { generation } = authState;
  await act(
    async () =>
      void acceptHostState({
        ...authState,
        signedIn: false,
        endReason: "expired",
        generation: generation + 1,
      }),
  );
  await page.waitUntilSettled();
  expect(page.getAddress()).toMatch(/^\/login/);
  await whileSignedOut?.();
  // The captured state brings back the same user.
  await act(async () => void acceptHostState({ ...authState, generation: generation + 2 }));
  await page.waitUntilSettled();
}
