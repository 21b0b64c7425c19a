/*
 * Checks that `isOwnWork` tells the user's own recent saves from a colleague's changes. Each case
 * notes its saves in order, then compares a stored record with the one seen, inside a turn for
 * that record.
 */
import { isDeepStrictEqual } from "node:util";
import { expect, test } from "vitest";
import { isOwnWork, noteOwnSave } from "./own-saves.ts";
import { takeTurn } from "./write-line.ts";

type Save = [call: string, body?: object, answer?: object];

const SEEN = { min: "9", tags: ["old"], items: [{ id: "a" }, { id: "b" }], boxes: [{ a: 1, b: 1 }] };

// The latest save of a field decides: after 12 and then 13 were sent, a stored 12 counts as
// somebody else's.
test.each<[what: string, saves: Save[], now: object, isOwn: boolean]>([
  ["one's own value", [["PATCH", { min: "12.5" }, { min: "12.50" }]], { min: "12.50" }, true],
  ["a colleague's, beside one's own", [["PATCH", { min: "12" }]], { min: "12", tags: ["theirs"] }, false],
  [
    "an earlier value put back",
    [
      ["PATCH", { min: "12" }],
      ["PATCH", { min: "13" }],
    ],
    { min: "12" },
    false,
  ],
  [
    "what goes with a removal",
    [
      ["PATCH", { tags: ["new"] }],
      ["DELETE /items/b", undefined, { boxes: [{ a: 1 }] }],
    ],
    { tags: ["new"], items: [{ id: "a" }], boxes: [{ a: 1 }] },
    true,
  ],
  ["a colleague's removal", [["DELETE /items/b"]], { items: [] }, false],
])("%s", async (what, saves, now, isOwn) => {
  // Noted saves outlive a case, so each gets its own record path.
  const record = `/things/${what}`;
  for (const [call, body, answer] of saves) {
    // "DELETE /items/b" gives the method and the path below the record; "PATCH" leaves that path
    // empty.
    const [method = "", below = ""] = call.split(" ");
    noteOwnSave({ about: [record], method, path: record + below, body, answer });
  }
  // `isOwnWork` picks saves by the records of the current turn, so it has to run within one.
  const asked = takeTurn(async () => isOwnWork({ ...SEEN, ...now }, SEEN, isDeepStrictEqual), {
    about: new Set([record]),
  });
  expect(await asked).toBe(isOwn);
});
