/*
 * Shows a product's risk score out of 100 beside a three-step meter whose fill and colour follow
 * the risk level, not the score.
 */
import type { KeepaProductAnalysis } from "#core/api/records/keepa.ts";
import { capitalize } from "#shared/format.ts";
import { LevelMeter } from "#ui/display/level-meter.tsx";

/**
 * Needs an entry for each `level`, since the badge looks it up without a fallback.
 */
const METER_PROPS_BY_LEVEL = {
  low: { level: 1, tone: "pass" },
  medium: { level: 2, tone: "warn" },
  high: { level: 3, tone: "fail" },
} as const;

export const ProductRiskBadge = ({ score, level }: Pick<KeepaProductAnalysis["risk"], "score" | "level">) => (
  <span className="inline-flex items-center gap-2.5">
    <span className="font-semibold">{score}/100</span>
    <LevelMeter label="Product risk" text={capitalize(level)} {...METER_PROPS_BY_LEVEL[level]} />
  </span>
);
