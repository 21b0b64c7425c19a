/*
 * Checks the round trip from stored defaults to form values and back to a request. The cases cover
 * values that change form on the way: an empty choice, a blank address and a decimal comma.
 */
import { expect, test } from "vitest";
import type { ShipmentDefaults } from "#core/api/records/shipments.ts";
import { defaultsSchema, toDefaultsRequest, toDefaultsValues } from "./defaults-form.ts";

// Each row holds the name, the stored id, the choice in the form and the id sent. An undefined
// choice leaves the form value alone, while "" removes the stored one.
test.each([
  ["no choice", null, undefined, null],
  ["a new choice", null, "A2EUQ1WTGCTBG2", "A2EUQ1WTGCTBG2"],
  ["a choice that is removed", "A2EUQ1WTGCTBG2", "", null],
  ["a stored choice that isn't in the list", "A1PA6795UKMFR9", undefined, "A1PA6795UKMFR9"],
])("saves the marketplace for new drafts: %s", (_, marketplace_id, chosen, sent) => {
  const stored = { marketplace_id } as ShipmentDefaults;
  const values = toDefaultsValues(stored);
  expect(
    toDefaultsRequest({ ...values, marketplace_id: chosen ?? values.marketplace_id }, stored),
  ).toMatchObject({
    marketplace_id: sent,
  });
});

test("doesn't require an address", () => {
  const values = defaultsSchema.parse(toDefaultsValues());
  expect(toDefaultsRequest(values).ship_from).toBeNull();
});

test("saves a default box size typed with a decimal comma", () => {
  const values = toDefaultsValues();
  // Only the length is filled in, so the width also shows that a blank measure is sent as null.
  const box = { ...values.box, length: "20,5" };
  expect(toDefaultsRequest({ ...values, box }).box).toMatchObject({ length: "20.5", width: null });
});
