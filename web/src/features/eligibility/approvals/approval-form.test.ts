/*
 * Checks which message the approval form schema reports first when fields of an otherwise valid
 * form are changed.
 */
import { expect, test } from "vitest";
import { APPROVAL_FORM_DEFAULTS, type ApprovalFormValues, approvalFormSchema } from "./approval-form.ts";

// Each row gives the changed fields and the expected message, where undefined means that the form
// is valid.
test.each<[Partial<ApprovalFormValues>, string | undefined]>([
  [{ scope_value: "  " }, "Enter what this approval covers"],
  [{ scope: "asin", scope_value: " 030640615x " }, undefined],
  [{ scope: "asin", scope_value: "B01234567" }, "An ASIN is 10 characters, like B0XXXXXXXX"],
  [{ approval_link: " HTTPS://a " }, undefined],
  [{ approval_link: "http://example.com" }, "Enter a full https:// link from Seller Central"],
  [{ expires_on: "12026-03-01" }, "Use a valid date"],
  [{ remind_on: "2026-03-02" }, undefined],
  [{ expires_on: "2026-03-01", remind_on: "2026-03-01" }, undefined],
  [{ expires_on: "2026-03-01", remind_on: "2026-03-02" }, "Set the reminder before the expiry date"],
  [{ checklist: [{ label: " ", done: false }] }, "Describe the step"],
])("validates %j: %s", (values, message) => {
  // The defaults alone would fail because the scope value is empty, so a valid one is filled in.
  // The row comes last and can override it.
  const { error } = approvalFormSchema.safeParse({
    ...APPROVAL_FORM_DEFAULTS,
    scope_value: "Oru",
    ...values,
  });
  expect(error?.issues[0]?.message).toBe(message);
});
