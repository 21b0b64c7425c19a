/** How the check for intellectual-property risk works. */
export interface IpRiskSettings {
  enabled: boolean;
  /** 0 looks at all history. */
  window_days: 0 | 30 | 60 | 90 | 180 | 365;
  sensitivity: "conservative" | "balanced" | "aggressive";
  lifecycle_enrichment: boolean;
  cache_hours: number;
  brand_level: boolean;
  filter: "off" | "flag" | "hide_high" | "hide_elevated";
}
