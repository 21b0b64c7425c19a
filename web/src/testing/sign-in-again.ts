import { act } from "@testing-library/react";
import { expect } from "vitest";
import { acceptHostState, sessionStore } from "#core/session/session-store.ts";
import type { OpenPage } from "./open-page.tsx";

/** Ends the session while the page is open, and then signs the same user in again. */
export async function signInAgain(page: OpenPage, meanwhile?: () => Promise<unknown>) {
  const host = sessionStore.get().host!;
  const { generation } = host;
  await act(
    async () =>
      void acceptHostState({ ...host, signedIn: false, endReason: "expired", generation: generation + 1 }),
  );
  await page.settled();
  expect(page.address()).toMatch(/^\/login/);
  await meanwhile?.();
  await act(async () => void acceptHostState({ ...host, generation: generation + 2 }));
  await page.settled();
}
