/*
 * Checks the facts of a watched item whose price fell, stayed the same or is unknown.
 */
import { expect, test } from "vitest";
import { watchItemFacts } from "./item-facts.ts";

test("only mentions a watched product's price change if the price is known and different", () => {
  // Three times 3,600,000 ms is three hours, counted from now, so the text reads `3 hours ago`
  // whenever the test runs.
  const at = new Date(Date.now() - 3 * 3_600_000).toISOString();
  const createPriceChange = (to_value: number | null) => ({ last_change: { from_value: 20, to_value, at } });
  expect(watchItemFacts({ ...createPriceChange(18), figures_source: "lead", observed_at: at })).toMatchObject(
    {
      change: { text: "Down from $20.00 3 hours ago", direction: "down" },
      provenance: "From your lead, 3 hours ago",
    },
  );
  // This item has no price or eligibility either, which covers the `Unknown` fallbacks.
  expect(watchItemFacts(createPriceChange(20))).toMatchObject({
    change: null,
    price: "Unknown",
    eligibility: "Unknown",
  });
  expect(watchItemFacts(createPriceChange(null)).change).toBeNull();
});
