/*
 * Defines the rules of the approval form and converts between its values and the service's
 * records. In the form, a missing link, date or note is an empty string, because inputs hold text.
 * Reading a record turns null into an empty string, and building a request body turns it back into
 * null.
 */
import { z } from "zod";
import type { ApprovalChanges, ApprovalInput, ApprovalRecord } from "#core/api/records/eligibility.ts";
import { normalizeAsin } from "#features/listings/offer-terms.ts";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { APPROVAL_STATES, getApprovalState, normalizeChecklist, removeTime } from "./approval-record.ts";

/**
 * The optional group lets an empty field pass. The year must have exactly four digits, so
 * 12026-03-01 is rejected.
 */
export const optionalDate = z.string().regex(/^(\d{4}-\d\d-\d\d)?$/, "Use a valid date");

/**
 * Dates are compared as text, which works because year, month and day have fixed widths in that
 * order. A reminder on the expiry day passes, and so does an empty one, since an empty string
 * sorts before any date. Without an expiry date, the reminder isn't limited.
 */
export const approvalFormSchema = z
  .object({
    scope: z.enum(["asin", "brand", "category"]),
    scope_value: z
      .string()
      .trim()
      .min(1, "Enter what this approval covers")
      .max(200, "Use at most 200 characters"),
    state: z.enum(APPROVAL_STATES),
    approval_link: z
      .string()
      .trim()
      .regex(/^(https:\/\/\S+)?$/i, "Enter a full https:// link from Seller Central"),
    expires_on: optionalDate,
    remind_on: optionalDate,
    notes: z.string().max(5000, "Use at most 5,000 characters"),
    checklist: z.array(z.object({ label: z.string().trim().min(1, "Describe the step"), done: z.boolean() })),
  })
  .refine(({ scope, scope_value }) => scope !== "asin" || normalizeAsin(scope_value) !== null, {
    path: ["scope_value"],
    message: "An ASIN is 10 characters, like B0XXXXXXXX",
  })
  .refine(({ expires_on, remind_on }) => !expires_on || remind_on <= expires_on, {
    path: ["remind_on"],
    message: "Set the reminder before the expiry date",
  });

export type ApprovalFormValues = z.output<typeof approvalFormSchema>;

/**
 * These values are a starting point and don't pass the schema until a scope value is entered.
 */
export const APPROVAL_FORM_DEFAULTS: ApprovalFormValues = {
  scope: "brand",
  scope_value: "",
  state: "not_started",
  approval_link: "",
  expires_on: "",
  remind_on: "",
  notes: "",
  checklist: [],
};

/**
 * Dates lose their time part, because the schema accepts only a plain date.
 */
export const approvalFormFromRecord = (record: ApprovalRecord): ApprovalFormValues => ({
  scope: record.scope,
  scope_value: record.scope_value,
  state: getApprovalState(record),
  approval_link: record.approval_link ?? "",
  expires_on: removeTime(record.expires_on),
  remind_on: removeTime(record.remind_on),
  notes: record.notes ?? "",
  checklist: normalizeChecklist(record.checklist),
});

/** Returns the request body for a change. The schema must have validated and trimmed the values already. */
export const approvalPatchBody = (values: ApprovalFormValues): ApprovalChanges => ({
  state: values.state,
  approval_link: values.approval_link || null,
  expires_on: values.expires_on || null,
  remind_on: values.remind_on || null,
  notes: blankToNull(values.notes),
  checklist: values.checklist,
});

/** Returns the request body for a new record. If the checklist is empty, the service adds the recommended steps. */
export const approvalBody = (values: ApprovalFormValues): ApprovalInput => ({
  scope: values.scope,
  scope_value: values.scope === "asin" ? values.scope_value.toUpperCase() : values.scope_value,
  ...approvalPatchBody(values),
  checklist: values.checklist.length > 0 ? values.checklist : null,
});
