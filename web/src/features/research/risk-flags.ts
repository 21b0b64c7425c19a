import { isRecord } from "#core/api/api-error.ts";
import type { ProductAnalysis, RiskFlag } from "#core/api/records/research.ts";

/** Converts the codes in older analyses to flags. Drops anything else that isn't a flag. */
export const normalizeRiskFlags = (flags: ProductAnalysis["risk_flags"]): RiskFlag[] =>
  (flags ?? []).flatMap((flag): RiskFlag | [] => {
    if (typeof flag === "string") return { code: flag, severity: "info", message: flag.replaceAll("_", " ") };
    if (!isRecord(flag)) return [];
    const code = String(flag.code ?? "");
    const severity = flag.severity === "critical" || flag.severity === "warning" ? flag.severity : "info";
    return { code, severity, message: String(flag.message || code) };
  });
