import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { EXAMPLE } from "#service/world/products.ts";
import { openPart } from "#testing/open-page.tsx";
import { listUnsavedChanges } from "#ui/layout/unsaved-changes.ts";
import { AlertRuleForm } from "./alert-rule-form.tsx";
import { useAlertRules } from "./use-alert-rules.ts";

const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);
const button = (name: string) => screen.getByRole("button", { name });

test.each([
  ["live", "/keepa/alerts/rules", "keepa_buy_box_price"],
  ["quiet", "/alerts/rules", "buy_box_price"],
] as const)("a new rule in the %s workspace goes to %s", async (workspace, path, metric) => {
  const page = await openPart(<AlertRuleForm defaultAsin={EXAMPLE.asin} />, { workspace });
  expect(listUnsavedChanges()).toEqual([]);
  await page.user.type(field("Value"), "19.99{Enter}");
  await page.settled();
  expect(page.sent("POST *rules")).toMatchObject([{ path, body: { metric, threshold: "19.99" } }]);
  expect(page.toasts()).toEqual([`Rule “Watch ${EXAMPLE.asin}” created`]);
  expect([field("Rule name").value, field("Value").value, listUnsavedChanges()]).toEqual(["", "", []]);
});

test("changing the condition type adjusts the operator, value and channels", async () => {
  const { user, sent, settled } = await openPart(<AlertRuleForm defaultAsin={EXAMPLE.asin} />);
  const watch = (type: string) => user.selectOptions(field("What to watch"), type);
  await watch("eligibility");
  await user.click(screen.getByRole("checkbox", { name: "Discord" }));
  await user.click(screen.getByRole("checkbox", { name: "In-app" }));
  screen.getByText(/Discord isn't connected yet/);
  await watch("buy_box");
  expect(field("Condition").value).toBe("lt");

  await watch("lowest_ever");
  await user.click(button("Create rule"));
  await settled();
  expect(sent("POST *rules")).toMatchObject([
    { body: { metric: "keepa_historical_low", operator: "gt", threshold: "0", channels: ["in_app"] } },
  ]);
});

function EditKeepaRule() {
  const rule = useAlertRules("keepa").data?.[0];
  return rule && <AlertRuleForm rule={rule} />;
}

test("an edited rule stays on its plane", async () => {
  const page = await openPart(<EditKeepaRule />);
  screen.getByRole("option", { name: "Your ROI (this rule uses Keepa data)" });
  await page.user.type(field("Rule name"), "!{Enter}");
  await page.settled();
  expect(page.sent("PATCH /keepa/alerts/rules/*")).toMatchObject([
    { body: { metric: expect.stringMatching(/^keepa_/) } },
  ]);
  expect(listUnsavedChanges()).toEqual([]);
});

const LONG_LIST = Array.from({ length: 70 }, (_, i) => `B0TEST${1000 + i}`);

function RulesForLongList() {
  const rules = useAlertRules().data;
  const list = { asins: LONG_LIST, label: "“Q4”", plane: "amazon" } as const;
  return rules && <AlertRuleForm bulk={{ ...list, rules }} />;
}

test("creates rules for a long list in several steps, without duplicates", async () => {
  const page = await openPart(<RulesForLongList />);
  for (const count of [50, 20]) {
    screen.getByText(new RegExp(`^A rule for ${count} products in “Q4” that had no rule of this kind\\.`));
    await page.user.type(field("Rule name"), "Cheap");
    await page.user.type(field("Value"), "10");
    await page.user.click(button(`Create ${count} rules`));
    await page.settled();
  }
  expect(page.toasts()).toEqual(["50 rules created for “Q4”", "20 rules created for “Q4”"]);
  const made = page.sent("POST *batch").flatMap(({ body }) => (body as { asins: string[] }).asins);
  expect(made).toEqual(LONG_LIST);
  screen.getByText(/^Another rule for 50 products in “Q4” that already had one of this kind\./);
});
