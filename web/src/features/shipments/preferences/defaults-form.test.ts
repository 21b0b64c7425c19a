import { expect, test } from "vitest";
import type { ShipmentDefaults } from "#core/api/records/shipments.ts";
import { defaultsBody, defaultsValues } from "./defaults-form.ts";

test.each([
  ["nothing stored stays so", null, undefined, null],
  ["a choice is stored", null, "A2EUQ1WTGCTBG2", "A2EUQ1WTGCTBG2"],
  ["it can be taken back", "A2EUQ1WTGCTBG2", "", null],
  ["one that isn't offered stays", "A1PA6795UKMFR9", undefined, "A1PA6795UKMFR9"],
])("the marketplace of new drafts: %s", (_, marketplace_id, chosen, sent) => {
  const stored = { marketplace_id } as ShipmentDefaults;
  const values = defaultsValues(stored);
  expect(defaultsBody({ ...values, marketplace_id: chosen ?? values.marketplace_id }, stored)).toMatchObject({
    marketplace_id: sent,
  });
});
