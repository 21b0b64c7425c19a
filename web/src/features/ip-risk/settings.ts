import { z } from "zod";
import type { IpRiskSettings } from "#core/api/records/ip-risk.ts";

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

const stored = z
  .object({
    enabled: z.boolean().catch(IP_RISK_DEFAULTS.enabled),
    window_days: z.coerce
      .number()
      .pipe(z.literal([30, 60, 90, 180, 365, 0]))
      .catch(IP_RISK_DEFAULTS.window_days),
    sensitivity: z.enum(IP_RISK_SENSITIVITIES).catch(IP_RISK_DEFAULTS.sensitivity),
    lifecycle_enrichment: z.boolean().catch(IP_RISK_DEFAULTS.lifecycle_enrichment),
    cache_hours: z.coerce.number().int().min(1).max(168).catch(IP_RISK_DEFAULTS.cache_hours),
    brand_level: z.boolean().catch(IP_RISK_DEFAULTS.brand_level),
    filter: z.enum(IP_RISK_FILTERS).catch(IP_RISK_DEFAULTS.filter),
  })
  .catch(IP_RISK_DEFAULTS);

/** Takes anything; what is missing or not allowed reads as its default. */
export const normalizeIpRiskSettings = (value: unknown): IpRiskSettings => stored.parse(value);
