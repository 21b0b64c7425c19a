/*
 * Drives the rule form as a user would and checks the requests it sends, its toasts and the list
 * of unsaved changes. The form is opened in its three uses: a new rule for one product, an
 * existing rule, and rules for a whole product list.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { openComponent } from "#testing/open-page.tsx";
import { listUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { AlertRuleForm } from "./alert-rule-form.tsx";
import { useAlertRules } from "./use-alert-rules.ts";

const getField = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const getButton = (name: string) => screen.getByRole("button", { name });

// The same condition, Buy Box price, has a metric on each plane. The workspace decides which one
// is sent, and the path has to match it.
test.each([
  ["live", "/keepa/alerts/rules", "keepa_buy_box_price"],
  ["quiet", "/alerts/rules", "buy_box_price"],
] as const)("a new rule in the %s workspace goes to %s", async (workspace, path, metric) => {
  const page = await openComponent(<AlertRuleForm defaultAsin={EXAMPLE_PRODUCT.asin} />, { workspace });
  expect(listUnsavedChanges()).toEqual([]);
  await page.user.type(getField("Value"), "19.99{Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests("POST *rules")).toMatchObject([{ path, body: { metric, threshold: "19.99" } }]);
  expect(page.getToasts()).toEqual([`Rule “Watch ${EXAMPLE_PRODUCT.asin}” created`]);
  // Saving empties the form, and the emptied form must not count as an unsaved change.
  expect([getField("Rule name").value, getField("Value").value, listUnsavedChanges()]).toEqual(["", "", []]);
});

test("changing the condition type adjusts the operator, value and channels", async () => {
  const { user, getRequests, waitUntilSettled } = await openComponent(
    <AlertRuleForm defaultAsin={EXAMPLE_PRODUCT.asin} />,
  );
  const selectCondition = (type: string) => user.selectOptions(getField("What to watch"), type);
  // Eligibility only allows the operator "changed", so going back to the Buy Box price has to
  // bring back a threshold operator.
  await selectCondition("eligibility");
  await user.click(screen.getByRole("checkbox", { name: "Discord" }));
  await user.click(screen.getByRole("checkbox", { name: "In-app" }));
  screen.getByText(/Discord isn't connected yet/);
  await selectCondition("buy_box");
  expect(getField("Condition").value).toBe("lt");

  await selectCondition("lowest_ever");
  await user.click(getButton("Create rule"));
  await waitUntilSettled();
  // An event has no value field and is sent as "above 0". Discord is gone because
  // `alertChannelsForMetric` only offers it for metrics on the Amazon plane.
  expect(getRequests("POST *rules")).toMatchObject([
    { body: { metric: "keepa_historical_low", operator: "gt", threshold: "0", channels: ["in_app"] } },
  ]);
});

/**
 * Renders nothing until the rules have loaded, so the form has its rule from the first render.
 */
function EditKeepaRule() {
  const rule = useAlertRules("keepa").data?.[0];
  return rule && <AlertRuleForm rule={rule} />;
}

test("an edited rule stays on its plane", async () => {
  const page = await openComponent(<EditKeepaRule />);
  // ROI has no Keepa metric, so choosing it would move the rule to the other plane. Its option
  // gives the reason.
  screen.getByRole("option", { name: "Your ROI (this rule uses Keepa data)" });
  await page.user.type(getField("Rule name"), "!{Enter}");
  await page.waitUntilSettled();
  expect(page.getRequests("PATCH /keepa/alerts/rules/*")).toMatchObject([
    { body: { metric: expect.stringMatching(/^keepa_/) } },
  ]);
  expect(listUnsavedChanges()).toEqual([]);
});

const LONG_LIST = Array.from({ length: 70 }, (_, i) => `B0TEST${1000 + i}`);

function RulesForLongList() {
  // Taken from the query so that the form can tell which products already have a rule after each
  // batch.
  const rules = useAlertRules().data;
  const list = { asins: LONG_LIST, label: "“Q4”", plane: "amazon" } as const;
  return rules && <AlertRuleForm productList={{ ...list, rules }} />;
}

test("creates rules for a long list in several steps, without duplicates", async () => {
  const page = await openComponent(<RulesForLongList />);
  // The 70 products take two batches, 50 and then the remaining 20. The name and value are typed
  // again for each.
  for (const count of [50, 20]) {
    screen.getByText(new RegExp(`^A rule for ${count} products in “Q4” that had no rule of this kind\\.`));
    await page.user.type(getField("Rule name"), "Cheap");
    await page.user.type(getField("Value"), "10");
    await page.user.click(getButton(`Create ${count} rules`));
    await page.waitUntilSettled();
  }
  expect(page.getToasts()).toEqual(["50 rules created for “Q4”", "20 rules created for “Q4”"]);
  const createdAsins = page
    .getRequests("POST *batch")
    .flatMap(({ body }) => (body as { asins: string[] }).asins);
  // Comparing the whole list in order shows that no product was skipped or sent twice.
  expect(createdAsins).toEqual(LONG_LIST);
  // Once every product has a rule, the form starts over and offers the first 50 another one.
  screen.getByText(/^Another rule for 50 products in “Q4” that already had one of this kind\./);
});
