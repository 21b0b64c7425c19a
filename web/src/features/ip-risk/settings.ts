/*
 * Defines the allowed IP risk settings and their defaults, and translates them into the parameter
 * names of different requests. Stored or received values go through `normalizeIpRiskSettings`
 * first, so the functions that build parameters can copy fields without checking them. The last
 * two functions look at results instead: one tests whether an unknown value has the shape of an
 * assessment, the other whether an assessment was made with the current settings.
 */
import { z } from "zod";
import { isRecord } from "#core/api/api-error.ts";
import type {
  IpRiskAssessment,
  IpRiskFilterParams,
  IpRiskQuery,
  IpRiskSettings,
} from "#core/api/records/ip-risk.ts";

/**
 * 0 stands for a window without a number of days, see `ipRiskMatchesSettings`.
 */
export const IP_RISK_WINDOW_DAYS = [30, 60, 90, 180, 365, 0] as const;
export const IP_RISK_SENSITIVITIES = ["conservative", "balanced", "aggressive"] as const;
export const IP_RISK_FILTERS = ["off", "flag", "hide_high", "hide_elevated"] as const;

export const IP_RISK_DEFAULTS: IpRiskSettings = {
  enabled: true,
  window_days: 90,
  sensitivity: "balanced",
  lifecycle_enrichment: false,
  cache_hours: 24,
  brand_level: false,
  filter: "off",
};

/**
 * Each field has its own `catch`, so one bad value doesn't reset the others. The outer `catch`
 * handles input that isn't an object. Numbers may arrive as text: "180" becomes 180. A number
 * outside the range isn't clamped: 200 cache hours become 24, not 168.
 */
const settingsSchema = z
  .object({
    enabled: z.boolean().catch(IP_RISK_DEFAULTS.enabled),
    window_days: z.coerce.number().pipe(z.literal(IP_RISK_WINDOW_DAYS)).catch(IP_RISK_DEFAULTS.window_days),
    sensitivity: z.enum(IP_RISK_SENSITIVITIES).catch(IP_RISK_DEFAULTS.sensitivity),
    lifecycle_enrichment: z.boolean().catch(IP_RISK_DEFAULTS.lifecycle_enrichment),
    cache_hours: z.coerce.number().int().min(1).max(168).catch(IP_RISK_DEFAULTS.cache_hours),
    brand_level: z.boolean().catch(IP_RISK_DEFAULTS.brand_level),
    filter: z.enum(IP_RISK_FILTERS).catch(IP_RISK_DEFAULTS.filter),
  })
  .catch(IP_RISK_DEFAULTS);

/** Accepts anything. Missing or invalid settings get their default values. */
export const normalizeIpRiskSettings = (value: unknown): IpRiskSettings => settingsSchema.parse(value);

/**
 * Leaves out `enabled` and `filter`, so a caller that depends on them has to read them from the
 * settings.
 */
export const toIpRiskQuery = (settings: IpRiskSettings): IpRiskQuery => ({
  window_days: settings.window_days,
  sensitivity: settings.sensitivity,
  enrich: settings.lifecycle_enrichment,
  brand_level: settings.brand_level,
  cache_hours: settings.cache_hours,
});

/** Parameters that add the IP risk to a Keepa analysis. */
export const ipRiskSettingsParams = (settings: IpRiskSettings) => ({
  ip_risk: settings.enabled,
  ip_window_days: settings.window_days,
  ip_sensitivity: settings.sensitivity,
  ip_cache_hours: settings.cache_hours,
});

/** Parameters that make a Keepa list mark or hide risky products. */
export const ipRiskFilterParams = (settings: IpRiskSettings): IpRiskFilterParams => ({
  ip_filter: settings.filter,
  ip_window_days: settings.window_days,
  ip_sensitivity: settings.sensitivity,
});

/**
 * A shallow check: the items of `indicators` and `events` aren't inspected. `isRecord` has to come
 * first, because the other conditions read properties.
 */
export const isIpRiskAssessment = (value: unknown): value is IpRiskAssessment =>
  isRecord(value) &&
  [value.asin, value.category, value.category_label].every((field) => typeof field === "string") &&
  [value.indicators, value.events].every(Array.isArray) &&
  Boolean(value.window && value.confidence);

/**
 * Compares just the window and the sensitivity, so a change to another setting, such as the cache
 * hours, doesn't make an assessment count as outdated.
 */
export const ipRiskMatchesSettings = (
  { window, sensitivity }: IpRiskAssessment,
  settings: Pick<IpRiskSettings, "window_days" | "sensitivity">,
) => (window.days ?? 0) === settings.window_days && sensitivity === settings.sensitivity;
