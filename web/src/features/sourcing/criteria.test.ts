/*
 * Checks which messages the validation gives, that form values survive the trip to a record and
 * back, and that invalid stored IP risk settings fall back to defaults. The form tests start from
 * the form of an empty record and overlay a few changes, so every expected issue comes from those
 * changes. The round trip parses before it converts, the order that the conversion relies on.
 */
import { expect, test } from "vitest";
import { IP_RISK_DEFAULTS, normalizeIpRiskSettings } from "#features/ip-risk/settings.ts";
import { SOURCING_SETTINGS_SCHEMA, type SourcingSettingsFormValues } from "./criteria-schema.ts";
import { sourcingSettingsFromForm, sourcingSettingsToForm } from "./criteria-values.ts";

type Changes = Partial<SourcingSettingsFormValues>;
/**
 * An empty record yields the defaults, which must pass validation themselves, or each row below
 * would report extra issues.
 */
const createFormValues = (changes: Changes) => ({ ...sourcingSettingsToForm({}), ...changes });
const createFormulas = (template: string, header = "Total") => ({ sheets_formulas: [{ header, template }] });
const NO_TARGET = "min_profit: Minimum profit must be a number, or blank for no target";
const NO_RANK = "max_bsr: Max BSR must be a whole number above 0, or blank";
const NO_FETCHING = "sheets_formulas.0.template: No sheet references or fetching functions";

// Each row holds the changes and the complete list of issues they cause; an empty list means that
// the values are valid. The first row tests upper limits that are still allowed, such as 168
// hours.
test.each<[Changes, string[]]>([
  [{ storage_months: "1.5", min_margin_pct: "100", min_bsr_pct: "100", ip_risk_cache_hours: "168" }, []],
  [{ min_profit: "-1", max_bsr: "0" }, [NO_TARGET, NO_RANK]],
  [{ min_profit: "1,000", max_bsr: "1.5" }, [NO_TARGET, NO_RANK]],
  [{ min_profit: "0x10" }, [NO_TARGET]],
  [
    { prep_cost: " ", advertising_pct: "" },
    ["prep_cost: Prep cost must be 0 or more", "advertising_pct: Advertising must be between 0 and 100"],
  ],
  [{ storage_months: "24.5" }, ["storage_months: Storage months must be between 0 and 24"]],
  [{ min_margin_pct: "100.01" }, ["min_margin_pct: Margin can't exceed 100%"]],
  [{ min_bsr_pct: "2", max_bsr_pct: "2" }, []],
  [
    { min_bsr_pct: "5", max_bsr_pct: "2", min_profit: "x" },
    [NO_TARGET, "min_bsr_pct: Minimum BSR % can't be above the Maximum BSR %"],
  ],
  [{ ip_risk_cache_hours: "24.5" }, ["ip_risk_cache_hours: Reuse a check for 1 to 168 hours"]],
  [createFormulas(" =MYIMAGE(A{row})"), []],
  [createFormulas("=importxml (A1)"), [NO_FETCHING]],
  [
    createFormulas("Other!A1", " "),
    [
      "sheets_formulas.0.header: Give the column a header",
      "sheets_formulas.0.template: A formula starts with =",
      NO_FETCHING,
    ],
  ],
])("validates %j", (changes, expected) => {
  const issues = SOURCING_SETTINGS_SCHEMA.safeParse(createFormValues(changes)).error?.issues ?? [];
  // The comparison includes the order: issues follow the order of the schema's fields, and the
  // check across the two BSR fields comes last.
  expect(issues.map(({ path, message }) => `${path.join(".")}: ${message}`)).toEqual(expected);
});

test("converts form values to a complete record and back", () => {
  const typed = createFormValues({
    min_profit: " 12.5 ",
    min_roi_pct: "0",
    max_bsr: "007",
    excluded_brands: "Acme, ,ACME\nBolt; Nut, ",
    ip_risk_window_days: "0",
    ip_risk_cache_hours: "48",
    home_marketplace: "amazon.de",
  });
  // Parsing trims " 12.5 " to "12.5" before the conversion sees it.
  const record = sourcingSettingsFromForm(SOURCING_SETTINGS_SCHEMA.parse(typed));
  expect(record).toMatchObject({
    min_profit: "12.5",
    min_roi_pct: "0",
    min_margin_pct: null,
    max_bsr: 7,
    max_offer_count: null,
    storage_months: "1",
    seller_history_days: 90,
    excluded_brands: ["Acme", "Bolt; Nut"],
    ip_risk: { ...IP_RISK_DEFAULTS, window_days: 0, cache_hours: 48 },
  });
  // toMatchObject ignores extra keys, so a flat field left in the record needs a check of its own.
  expect(record).not.toHaveProperty("ip_risk_enabled");
  // The trip normalizes some text: "007" returns as "7", and the brands return without duplicates,
  // joined by commas.
  expect(sourcingSettingsToForm(record)).toEqual({
    ...typed,
    min_profit: "12.5",
    max_bsr: "7",
    excluded_brands: "Acme, Bolt; Nut",
  });
});

// Each setting is judged separately. In the second row, 45 days, 1.5 hours, the text "false" and
// "Flag" are each replaced by a default, and the unknown key is dropped. In the third, "180" is
// accepted and becomes a number.
test.each([
  [null, {}],
  [{ window_days: 45, cache_hours: 1.5, enabled: "false", filter: "Flag", other: 1 }, {}],
  [
    { window_days: "180", enabled: false },
    { window_days: 180, enabled: false },
  ],
])("reads the stored IP risk settings %j, with defaults for invalid ones", (stored, taken) => {
  expect(normalizeIpRiskSettings(stored)).toEqual({ ...IP_RISK_DEFAULTS, ...taken });
});
