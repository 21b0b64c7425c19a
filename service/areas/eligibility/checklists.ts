/*
 * Provides the steps for getting an approval, and turns a list of steps into a checklist.
 */
import type { ChecklistStep } from "#core/api/records/eligibility.ts";

export const RECOMMENDED_STEPS = [
  "Read Amazon's requirements in Seller Central",
  "Get invoices or a letter of authorization",
  "Apply in Seller Central",
  "Note the case ID",
  "Record Amazon's answer",
];

/**
 * The `doneCount` of sample records about an ASIN refers to these six steps, and that of the
 * others to the five above.
 */
export const INVOICE_STEPS = [
  "Read what Amazon asks for on the request page",
  "Get an invoice from a manufacturer or authorized distributor",
  "Its date is within the period that Amazon asks for",
  "Your name and address match Seller Central",
  "It shows the supplier's details, the product and the quantity",
  "Apply in Seller Central and note the case ID",
];

/**
 * Steps are marked as done from the top: a `doneCount` of 2 marks the first two. A count above the
 * length marks them all.
 */
export const createChecklist = (labels: readonly string[], doneCount = 0): ChecklistStep[] =>
  labels.map((label, i) => ({ label, done: i < doneCount }));
