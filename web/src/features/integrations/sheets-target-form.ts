/*
 * Describes the form for a new sheet and turns its values into the request's body. Single fields
 * are checked first, then the link against the mode, and the transform runs last, on valid values
 * only.
 */
import { z } from "zod";
import type { SheetsTargetInput } from "#core/api/records/integrations.ts";

/**
 * A link needs at least 20 ID characters after `/d/` and may continue freely; a bare ID must be 20
 * to 100 characters as a whole.
 */
const SHEET_LINK_PATTERN = /\/spreadsheets\/d\/[\w-]{20}|^[\w-]{20,100}$/;
const TAB_NAME_PATTERN = /^[^'![\]*?/\\:]{1,100}$/;

/** Validates the form and converts it to the request's body. */
export const sheetsTargetSchema = z
  .object({
    name: z.string().trim().min(1, "Give the sheet a name you'll recognise"),
    mode: z.enum(["create", "existing"]),
    /** A link or an ID. Ignored for a new spreadsheet. */
    spreadsheet: z.string().trim(),
    sheetName: z.string().regex(TAB_NAME_PATTERN, "Tab names can't contain ' ! [ ] * ? / \\ or :"),
    scope: z.enum(["workspace", "personal"]),
  })
  .refine(({ mode, spreadsheet }) => mode === "create" || SHEET_LINK_PATTERN.test(spreadsheet), {
    path: ["spreadsheet"],
    message: "Paste the sheet's link (docs.google.com/spreadsheets/d/…)",
  })
  .transform(
    ({ spreadsheet, sheetName, ...target }): SheetsTargetInput => ({
      ...target,
      spreadsheet: target.mode === "existing" ? spreadsheet : null,
      sheet_name: sheetName,
    }),
  );

/**
 * The values before the transform, so with `sheetName` rather than `sheet_name`.
 */
export type SheetsTargetForm = z.input<typeof sheetsTargetSchema>;

export const EMPTY_SHEETS_TARGET_FORM: SheetsTargetForm = {
  name: "",
  mode: "create",
  spreadsheet: "",
  sheetName: "Leads",
  scope: "workspace",
};
