import { isDeepStrictEqual } from "node:util";
import { z } from "zod";
import type { SettingsTemplates, SourcingScope, SourcingSettings } from "#core/api/records/sourcing.ts";
import { FORMULA_COLUMN, SETTINGS_TEMPLATE_IDS } from "#features/sourcing/criteria-schema.ts";
import { demand, hasAmazon, may } from "#service/kernel/access.ts";
import { del, get, put } from "#service/kernel/route.ts";
import { derivedOf, memberStateOf, stateOf } from "#service/kernel/state.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { TEMPLATE_FIELDS, TEMPLATES } from "./templates.ts";

const number = (most = Number.POSITIVE_INFINITY) =>
  z
    .union([z.string().trim().min(1), z.number()])
    .transform(String)
    .refine(
      (text) => Number(text) >= 0 && Number(text) <= most,
      most < 1e9 ? `Enter a number from 0 to ${most}` : "Enter a number of 0 or more",
    );
const amount = (usual = "0") => number().default(usual);
const percent = (usual = "0") => number(100).default(usual);
const target = (usual: string | null) => number().nullable().default(usual);
const most = z.number().int().min(0).nullable().default(null);
const brands = z.array(z.string()).default([]);
const choice = <const T extends readonly [string, ...string[]]>(...values: T) =>
  z.enum(values).default(values[0] as never);

const sourcingSettings = z.object({
  min_profit: target("3"),
  min_roi_pct: target("30"),
  min_margin_pct: target(null),
  default_fulfillment: choice("FBA", "FBM"),
  roi_basis: choice("acquisition", "landed_cost"),
  prep_cost: amount(),
  inbound_shipping_per_lb: amount(),
  inbound_shipping_per_unit: amount(),
  inbound_placement_fee_per_unit: amount(),
  acquisition_tax_pct: percent(),
  returns_allowance_pct: percent(),
  advertising_pct: percent(),
  storage_fee_per_unit: amount(),
  storage_months: amount("1"),
  overhead_per_unit: amount(),
  fbm_shipping_per_unit: amount(),
  max_bsr: most,
  max_offer_count: most,
  excluded_brands: brands,
  expected_sales_share_pct: percent("10"),
  home_marketplace: z.string().startsWith("amazon.").default("amazon.com"),
  inbound_placement: choice("amazon_optimized", "partial", "minimal"),
  use_peak_storage: z.boolean().default(false),
  enable_cep_storage: z.boolean().default(false),
  european_fulfillment: choice("EFN", "PAN_EU"),
  settings_template: z.enum(SETTINGS_TEMPLATE_IDS).nullable().default(null),
  sale_price_prime_exclusive: z.boolean().default(true),
  misc_fee_pct: percent(),
  min_bsr_pct: percent(),
  max_bsr_pct: number(100).nullable().default(null),
  ranks_prices_timeframe: choice("current", "avg30", "avg90", "avg180"),
  buybox_timeframe: z.enum(["avg30", "avg90", "avg180", "avg365"]).default("avg90"),
  seller_history_days: z.literal([30, 90, 180, 365]).default(90),
  custom_roi_pct: amount("35"),
  analysis_condition: choice("new", "used"),
  ip_risk_brands: brands,
  ip_risk: z
    .object({
      enabled: z.boolean().default(true),
      window_days: z.literal([30, 60, 90, 180, 365, 0]).default(90),
      sensitivity: z.enum(["conservative", "balanced", "aggressive"]).default("balanced"),
      lifecycle_enrichment: z.boolean().default(false),
      cache_hours: z.number().int().min(1).max(168).default(24),
      brand_level: z.boolean().default(false),
      filter: choice("off", "flag", "hide_high", "hide_elevated"),
    })
    .prefault({}),
  sheets_columns: z.array(z.string()).nullable().default(null),
  sheets_formulas: z.array(FORMULA_COLUMN).max(20).default([]),
});

const defaults = stateOf("sourcing.criteria", (workspace: Workspace): { settings: SourcingSettings } => {
  const [{ id, settings }] = TEMPLATES;
  const isSetUp = workspace.sample !== null && hasAmazon(workspace);
  return {
    settings: sourcingSettings.parse({
      ...settings,
      settings_template: isSetUp ? id : null,
      home_marketplace: workspace.marketplace.name.toLowerCase(),
    }),
  };
});

/**
 * Changing one of these doesn't create a personal copy of the criteria, so the workspace's targets and costs still
 * apply. Sheet formulas refer to columns by letter, so the columns and the formulas are saved together.
 */
const CHOICES = [["seller_history_days"], ["ip_risk"], ["sheets_columns", "sheets_formulas"]] as const;
type Choices = Partial<Pick<SourcingSettings, (typeof CHOICES)[number][number]>>;
interface OwnCriteria {
  settings: SourcingSettings | undefined;
  /** The member's own choices. If the member has no personal copy, these override the workspace's criteria. */
  choices?: Choices;
}
const personal = memberStateOf("sourcing.own-criteria", (): OwnCriteria => ({ settings: undefined }));

function ownCriteria(settings: SourcingSettings, defaults: SourcingSettings): OwnCriteria {
  const chosen = CHOICES.filter((names) =>
    names.some((name) => !isDeepStrictEqual(settings[name], defaults[name])),
  );
  const choices: Choices = Object.fromEntries(chosen.flat().map((name) => [name, settings[name]]));
  return isDeepStrictEqual({ ...defaults, ...choices }, settings)
    ? { settings: undefined, choices }
    : { settings, choices: undefined };
}

/** The criteria for scheduled work, and for members without a personal copy. */
export const workspaceSettingsOf = (workspace: Workspace) => defaults(workspace).settings;

const withChoices = derivedOf((settings: SourcingSettings) =>
  derivedOf((choices: Choices) => ({ ...settings, ...choices })),
);

/**
 * Returns a member's buying criteria: the personal copy, or else the workspace's. Until the criteria change, this is
 * always the same object, because caches use it as a key.
 */
export function settingsOf(member: Parameters<typeof personal>[0]): SourcingSettings {
  const { settings, choices } = personal(member);
  const shared = workspaceSettingsOf(member.workspace);
  return settings ?? (choices ? withChoices(shared)(choices) : shared);
}

function saveDefaults({ workspace, user }: Parameters<typeof personal>[0], settings: SourcingSettings): void {
  const old = workspaceSettingsOf(workspace);
  for (const id of workspace.members.keys()) {
    const own = personal({ workspace, user: workspace.users.get(id)! });
    if (own.settings) Object.assign(own, ownCriteria(own.settings, old));
  }
  // A solo member's earlier choices must not override the defaults that they just saved.
  if (workspace.members.size === 1) personal({ workspace, user }).choices = undefined;
  defaults(workspace).settings = settings;
}

const scope = z.object({ scope: z.enum(["personal", "workspace"]).default("personal") });

export const sourcingSettingsRoutes = [
  get("/settings/sourcing", "sourcing_settings.see", (member) =>
    member.query(scope).scope === "workspace" ? workspaceSettingsOf(member.workspace) : settingsOf(member),
  ),
  put(
    "/settings/sourcing",
    { right: "sourcing_settings.save_personal", audit: "sourcing_settings.update" },
    (member) => {
      const settings = member.body(sourcingSettings);
      const isOwn = member.query(scope).scope === "personal";
      if (isOwn) {
        const own = personal(member);
        const defaults = workspaceSettingsOf(member.workspace);
        Object.assign(own, own.settings ? { settings } : ownCriteria(settings, defaults));
      } else {
        demand(member, "sourcing_settings.save_defaults");
        saveDefaults(member, settings);
      }
      member.note({ target: isOwn ? "Personal settings" : "Workspace defaults" });
      return settings;
    },
  ),
  get(
    "/settings/sourcing/scope",
    "sourcing_settings.see",
    (member): SourcingScope => ({
      member_count: member.workspace.members.size,
      can_edit_workspace: may(member, "sourcing_settings.save_defaults"),
      personal: personal(member).settings !== undefined,
      european_marketplace: member.workspace.marketplace.currency === "EUR",
    }),
  ),
  del(
    "/settings/sourcing/personal",
    { right: "sourcing_settings.see", audit: "sourcing_settings.reset" },
    (member) => {
      Object.assign(personal(member), { settings: undefined, choices: undefined });
      member.note({ target: "Personal settings" });
      return settingsOf(member);
    },
  ),
  get(
    "/settings/sourcing/templates",
    "sourcing_settings.see",
    (): SettingsTemplates => ({ templates: [...TEMPLATES], fields: [...TEMPLATE_FIELDS] }),
  ),
];
