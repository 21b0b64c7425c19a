/*
 * Shows that `sendWhole` merges an edit into the record as it is when sending, not when `send` was
 * created.
 */
import { expect, test } from "vitest";
import { sendWhole } from "./read-then-write.ts";

test("a record that is sent whole carries what a colleague changed", async () => {
  const stored = { on: false, name: "Old" };
  const send = sendWhole(
    "1",
    async () => ({ ...stored }),
    async (whole) => whole,
  );
  stored.name = "A colleague's";
  expect(await send({ on: true })).toEqual({ on: true, name: "A colleague's" });
});
