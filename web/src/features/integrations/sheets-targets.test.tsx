/*
 * Tests the form for a new sheet at three levels: the schema's checks and conversion, the message
 * after leads were sent, and the create hook inside a rendered form. The first two call functions
 * directly; the last one types into the form and makes one request fail.
 */
import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { openComponent } from "#testing/open-page.tsx";
import { Form } from "#ui/form/form.tsx";
import { TextField } from "#ui/form/text-fields.tsx";
import { EMPTY_SHEETS_TARGET_FORM, type SheetsTargetForm, sheetsTargetSchema } from "./sheets-target-form.ts";
import { sheetsSendMessage, useCreateSheetsTarget } from "./sheets-targets-data.ts";

/**
 * Valid as it stands. The spaces around the name must be trimmed, and the leftover text, which is
 * no link, must not matter while the mode is "create".
 */
const FORM = { ...EMPTY_SHEETS_TARGET_FORM, name: " Q4 ", spreadsheet: "left over" };
const createExistingTarget = (spreadsheet: string) => ({ mode: "existing" as const, spreadsheet });

// The lengths sit at the pattern's limits: 20 characters pass and 19 fail, while 101 fail as a
// bare ID but 120 pass inside a link. The padded ID passes because it is trimmed before the check.
test.each<[Partial<SheetsTargetForm>, string[]]>([
  [{}, []],
  [createExistingTarget(` ${"a".repeat(20)} `), []],
  [createExistingTarget(`https://docs.google.com/spreadsheets/d/${"a".repeat(120)}/edit`), []],
  [createExistingTarget("a".repeat(19)), ["spreadsheet"]],
  [createExistingTarget("a".repeat(101)), ["spreadsheet"]],
  [{ name: " ", sheetName: "" }, ["name", "sheetName"]],
  [{ sheetName: "Q3\\Q4" }, ["sheetName"]],
])("validates a new sheet (%#)", (changes, fields) => {
  // A successful parse has no `error`, so an empty list stands for valid input.
  const issues = sheetsTargetSchema.safeParse({ ...FORM, ...changes }).error?.issues ?? [];
  expect(issues.map(({ path }) => path[0])).toEqual(fields);
});

test("ignores the link for a new spreadsheet, and keeps the tab's name exactly as typed", () => {
  // `toMatchObject` compares only the listed fields, so mode and scope aren't checked here.
  expect(sheetsTargetSchema.parse({ ...FORM, sheetName: " Leads" })).toMatchObject({
    name: "Q4",
    spreadsheet: null,
    sheet_name: " Leads",
  });
});

test("says how many leads were sent, and how many weren't", () => {
  // Covers singular and plural together: 1 sent, 2 collapsed, 1 not found.
  expect(sheetsSendMessage("Q4", { updated: 1, appended: 0, collapsed: 2, not_found: 1 })).toBe(
    "Sent 1 lead to Q4 (1 updated, 0 new). 2 other leads for the same ASIN: newest kept. 1 selected lead was not found",
  );
  // Counts of 0 must not add a sentence.
  expect(sheetsSendMessage("Q4", { updated: 0, appended: 2, collapsed: 0, not_found: 0 })).toBe(
    "Sent 2 leads to Q4 (0 updated, 2 new)",
  );
});

/**
 * One field is enough, since the defaults of the others are valid.
 */
function NewTargetForm() {
  const { form, needsConnect } = useCreateSheetsTarget();
  return (
    <Form form={form}>
      <TextField form={form} name="name" label="Name" />
      {needsConnect && <p>Connect first</p>}
    </Form>
  );
}

test("asks to connect Google and keeps the typed values, and clears the form after a successful save", async () => {
  const page = await openComponent(<NewTargetForm />);
  // Fails only the first request, so the second Enter goes through.
  page.control.fault({ path: "/sheets/targets", status: 424, times: 1 });
  const name = screen.getByLabelText<HTMLInputElement>("Name");
  await page.user.type(name, "Q4{Enter}");
  await screen.findByText("Connect first");
  // Nothing is typed again, so this save works only if the failed one kept the name in the field.
  await page.user.keyboard("{Enter}");
  await screen.findByText("Q4 is ready");
  expect([name.value, screen.queryByText("Connect first")]).toEqual(["", null]);
});
