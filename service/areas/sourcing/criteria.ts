/*
 * Stores the buying criteria for sourcing and serves them over HTTP. Each workspace has one set of
 * defaults, and a member can have either a full personal copy or just a few choices laid over
 * those defaults. Saving decides which of the two forms a member gets, and reading resolves it to
 * a single settings object. That object is also a cache key, so code here replaces settings
 * instead of editing them in place.
 */
import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { SettingsTemplates, SourcingScope, SourcingSettings } from "#core/api/records/sourcing.ts";
import { FORMULA_COLUMN_SCHEMA, SETTINGS_TEMPLATE_IDS } from "#features/sourcing/criteria-schema.ts";
import { hasAmazon, hasPermission, requirePermission } from "#service/kernel/access.ts";
import { del, get, put } from "#service/kernel/route.ts";
import { defineCache, defineMemberState, defineState } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { TEMPLATE_FIELDS, TEMPLATES } from "./templates.ts";

/**
 * Accepts a number or numeric text and returns text, so 2.5 becomes "2.5" and " 3 " becomes "3".
 * Text that isn't a number turns into NaN, which fails both comparisons and is refused. Blank text
 * is refused before that, because Number("") would be 0.
 */
const createNumberTextSchema = (max = Number.POSITIVE_INFINITY) =>
  z
    .union([z.string().trim().min(1), z.number()])
    .transform(String)
    .refine(
      (text) => Number(text) >= 0 && Number(text) <= max,
      Number.isFinite(max) ? `Enter a number from 0 to ${max}` : "Enter a number of 0 or more",
    );
const createAmountSchema = (defaultValue = "0") => createNumberTextSchema().default(defaultValue);
const createPercentSchema = (defaultValue = "0") => createNumberTextSchema(100).default(defaultValue);
/**
 * Null is a valid value here and differs from leaving the field out, which gives the default.
 */
const createTargetSchema = (defaultValue: string | null) =>
  createNumberTextSchema().nullable().default(defaultValue);
const optionalLimitSchema = z.number().int().min(0).nullable().default(null);
const brandListSchema = z.array(z.string()).default([]);
/**
 * The first value is the default, so reordering the values changes what new workspaces get.
 */
const createChoiceSchema = <const T extends readonly [string, ...string[]]>(...values: T) =>
  z.enum(values).default(values[0] as never);

/**
 * Every field has a default, so even an empty object parses to complete settings. It also means
 * that a field missing from a saved body goes back to its default instead of keeping its stored
 * value. For ip_risk, prefault sends the empty object through the inner schema, which fills in the
 * nested defaults.
 */
const sourcingSettings = z.object({
  min_profit: createTargetSchema("3"),
  min_roi_pct: createTargetSchema("30"),
  min_margin_pct: createTargetSchema(null),
  default_fulfillment: createChoiceSchema("FBA", "FBM"),
  roi_basis: createChoiceSchema("acquisition", "landed_cost"),
  prep_cost: createAmountSchema(),
  inbound_shipping_per_lb: createAmountSchema(),
  inbound_shipping_per_unit: createAmountSchema(),
  inbound_placement_fee_per_unit: createAmountSchema(),
  acquisition_tax_pct: createPercentSchema(),
  returns_allowance_pct: createPercentSchema(),
  advertising_pct: createPercentSchema(),
  storage_fee_per_unit: createAmountSchema(),
  storage_months: createAmountSchema("1"),
  overhead_per_unit: createAmountSchema(),
  fbm_shipping_per_unit: createAmountSchema(),
  max_bsr: optionalLimitSchema,
  max_offer_count: optionalLimitSchema,
  excluded_brands: brandListSchema,
  expected_sales_share_pct: createPercentSchema("10"),
  home_marketplace: z.string().startsWith("amazon.").default("amazon.com"),
  inbound_placement: createChoiceSchema("amazon_optimized", "partial", "minimal"),
  use_peak_storage: z.boolean().default(false),
  enable_cep_storage: z.boolean().default(false),
  european_fulfillment: createChoiceSchema("EFN", "PAN_EU"),
  settings_template: z.enum(SETTINGS_TEMPLATE_IDS).nullable().default(null),
  sale_price_prime_exclusive: z.boolean().default(true),
  misc_fee_pct: createPercentSchema(),
  min_bsr_pct: createPercentSchema(),
  max_bsr_pct: createNumberTextSchema(100).nullable().default(null),
  ranks_prices_timeframe: createChoiceSchema("current", "avg30", "avg90", "avg180"),
  buybox_timeframe: z.enum(["avg30", "avg90", "avg180", "avg365"]).default("avg90"),
  seller_history_days: z.literal([30, 90, 180, 365]).default(90),
  custom_roi_pct: createAmountSchema("35"),
  analysis_condition: createChoiceSchema("new", "used"),
  ip_risk_brands: brandListSchema,
  ip_risk: z
    .object({
      enabled: z.boolean().default(true),
      window_days: z.literal([30, 60, 90, 180, 365, 0]).default(90),
      sensitivity: z.enum(["conservative", "balanced", "aggressive"]).default("balanced"),
      lifecycle_enrichment: z.boolean().default(false),
      cache_hours: z.number().int().min(1).max(168).default(24),
      brand_level: z.boolean().default(false),
      filter: createChoiceSchema("off", "flag", "hide_high", "hide_elevated"),
    })
    .prefault({}),
  sheets_columns: z.array(z.string()).nullable().default(null),
  sheets_formulas: z.array(FORMULA_COLUMN_SCHEMA).max(20).default([]),
});

/**
 * The settings sit in a wrapper object so that saving can swap them for a new object.
 */
const getDefaults = defineState(
  "sourcing.criteria",
  (workspace: Workspace): { settings: SourcingSettings } => {
    // The first template supplies the starting values, so the order of the templates matters.
    const [{ id, settings }] = TEMPLATES;
    // The template's values apply either way; this only decides whether the settings name it as
    // the chosen template.
    const isSetUp = workspace.sample !== null && hasAmazon(workspace);
    return {
      settings: sourcingSettings.parse({
        ...settings,
        settings_template: isSetUp ? id : null,
        home_marketplace: workspace.marketplace.name.toLowerCase(),
      }),
    };
  },
);

/**
 * Changing one of these doesn't create a personal copy of the criteria, so the workspace's targets and costs still
 * apply. Sheet formulas refer to columns by letter, so the columns and the formulas are saved together.
 */
const CHOICE_FIELD_GROUPS = [
  ["seller_history_days"],
  ["ip_risk"],
  ["sheets_columns", "sheets_formulas"],
] as const;
type Choices = Partial<Pick<SourcingSettings, (typeof CHOICE_FIELD_GROUPS)[number][number]>>;
/**
 * Has three states: neither field set (the workspace's criteria apply), only choices, or only a
 * full copy. Code that sets one field has to clear the other.
 */
interface OwnCriteria {
  settings: SourcingSettings | undefined;
  /** The member's own choices. If the member has no personal copy, these override the workspace's criteria. */
  choices?: Choices;
}
const getOwnCriteria = defineMemberState(
  "sourcing.own-criteria",
  (): OwnCriteria => ({ settings: undefined }),
);

/** Keeps a personal copy of the settings only if something besides the choices differs from the defaults. */
function toOwnCriteria(settings: SourcingSettings, defaults: SourcingSettings): OwnCriteria {
  // One changed field selects its whole group. If only the columns differ, the unchanged formulas
  // are saved with them, so a later change to the team's formulas can't break the column letters.
  const changedGroups = CHOICE_FIELD_GROUPS.filter((names) =>
    names.some((name) => !isDeepStrictEqual(settings[name], defaults[name])),
  );
  const choices: Choices = Object.fromEntries(changedGroups.flat().map((name) => [name, settings[name]]));
  // Lays the choices over the defaults and checks whether that gives the full settings. A changed
  // history period alone passes, so no copy is made; with a changed prep cost as well, the result
  // differs and a copy is needed. Settings equal to the defaults give empty choices and no copy.
  const differsOnlyInChoices = isDeepStrictEqual({ ...defaults, ...choices }, settings);
  // Both keys are present even when undefined, because callers use Object.assign, which would
  // otherwise leave the old value in place.
  return differsOnlyInChoices ? { settings: undefined, choices } : { settings, choices: undefined };
}

/** The criteria for scheduled work, and for members without a personal copy. */
export const getWorkspaceSettings = (workspace: Workspace) => getDefaults(workspace).settings;

/**
 * Cached first by the workspace's settings object, then by the choices object. Without this, the
 * spread would build a new object on each call. Replacing either object leads to a new result, but
 * editing one in place would leave an outdated one here.
 */
const getCombinedSettings = defineCache((settings: SourcingSettings) =>
  defineCache((choices: Choices) => ({ ...settings, ...choices })),
);

/**
 * Returns a member's buying criteria: the personal copy, or else the workspace's. Until the criteria change, this is
 * always the same object, because caches use it as a key.
 */
export function getMemberSettings(member: Parameters<typeof getOwnCriteria>[0]): SourcingSettings {
  // A full copy wins outright, so later changes to the workspace's criteria don't reach that
  // member.
  const { settings, choices } = getOwnCriteria(member);
  if (settings) return settings;
  const workspaceSettings = getWorkspaceSettings(member.workspace);
  if (!choices) return workspaceSettings;
  return getCombinedSettings(workspaceSettings)(choices);
}

function saveDefaults(
  { workspace, user }: Parameters<typeof getOwnCriteria>[0],
  settings: SourcingSettings,
): void {
  // Has to be read before the defaults are replaced below, since the copies are compared with the
  // old values.
  const previousDefaults = getWorkspaceSettings(workspace);
  // Goes through all members, including the one who is saving. A copy that differs from the old
  // defaults only in choices shrinks to those choices; a copy with, say, its own prep cost stays
  // whole.
  for (const id of workspace.members.keys()) {
    const criteria = getOwnCriteria({ workspace, user: workspace.users.get(id)! });
    // Drop personal copies that equal the previous defaults, so that these members get the new defaults.
    if (criteria.settings) Object.assign(criteria, toOwnCriteria(criteria.settings, previousDefaults));
  }
  // A solo member's earlier choices must not override the defaults that they just saved.
  if (workspace.members.size === 1) getOwnCriteria({ workspace, user }).choices = undefined;
  // Assigning a new object, not editing the old one, is what makes the combined settings get
  // rebuilt for members with choices.
  getDefaults(workspace).settings = settings;
}

/**
 * A request without a scope is treated as personal.
 */
const scopeQuery = z.object({ scope: z.enum(["personal", "workspace"]).default("personal") });

export const sourcingSettingsRoutes = [
  get("/settings/sourcing", "sourcing_settings.see", (member) =>
    member.parseQuery(scopeQuery).scope === "workspace"
      ? getWorkspaceSettings(member.workspace)
      : getMemberSettings(member),
  ),
  put(
    "/settings/sourcing",
    { permission: "sourcing_settings.save_personal", audit: "sourcing_settings.update" },
    (member) => {
      const settings = member.parseBody(sourcingSettings);
      const isPersonal = member.parseQuery(scopeQuery).scope === "personal";
      if (isPersonal) {
        const criteria = getOwnCriteria(member);
        // A member who already has a full copy keeps it, even if the new settings equal the
        // defaults. Otherwise, setting a cost back to the team's value would quietly tie the
        // member to the team's later changes.
        if (criteria.settings) criteria.settings = settings;
        else Object.assign(criteria, toOwnCriteria(settings, getWorkspaceSettings(member.workspace)));
      } else {
        // The route's own permission covers only personal settings, so the workspace scope needs
        // this second check before anything is saved.
        requirePermission(member, "sourcing_settings.save_defaults");
        saveDefaults(member, settings);
      }
      member.addAuditDetails({ target: isPersonal ? "Personal settings" : "Workspace defaults" });
      return settings;
    },
  ),
  get(
    "/settings/sourcing/scope",
    "sourcing_settings.see",
    (member): SourcingScope => ({
      member_count: member.workspace.members.size,
      can_edit_workspace: hasPermission(member, "sourcing_settings.save_defaults"),
      personal: getOwnCriteria(member).settings !== undefined,
      european_marketplace: member.workspace.marketplace.currency === "EUR",
    }),
  ),
  del(
    "/settings/sourcing/personal",
    { permission: "sourcing_settings.see", audit: "sourcing_settings.reset" },
    (member) => {
      // Clears the choices as well as the copy, and edits the stored record in place so that the
      // change persists.
      Object.assign(getOwnCriteria(member), { settings: undefined, choices: undefined });
      member.addAuditDetails({ target: "Personal settings" });
      // With nothing personal left, this returns the workspace's criteria, so the page can show
      // what applies now.
      return getMemberSettings(member);
    },
  ),
  get(
    "/settings/sourcing/templates",
    "sourcing_settings.see",
    (): SettingsTemplates => ({ templates: [...TEMPLATES], fields: [...TEMPLATE_FIELDS] }),
  ),
];
