import { clampPercent } from "#shared/arithmetic.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { ProgressBar } from "#ui/status/progress-bar.tsx";

export function usagePercent(used: number, limit: number): number {
  if (!Number.isFinite(used) || !Number.isFinite(limit) || limit <= 0) return 0;
  return clampPercent((used * 100) / limit);
}

function getBarColorClass(percent: number): string | undefined {
  if (percent >= 90) return "*:bg-negative";
  return percent >= 70 ? "*:bg-warning" : undefined;
}

interface UsageBarProps {
  label: string;
  used: number;
  limit: number;
  /** Makes screen readers read the figures instead of a percentage. */
  isMeter?: boolean;
}

/** Shows how much of an allowance is used. The color changes when it's almost used up. */
export function UsageBar({ label, used, limit, isMeter }: UsageBarProps) {
  const percent = usagePercent(used, limit);
  return (
    <ProgressBar
      aria-label={label}
      value={percent}
      className={mergeClasses("aura:h-1.5", getBarColorClass(percent))}
      {...(isMeter && { role: "meter", "aria-valuemax": limit, "aria-valuenow": used })}
    />
  );
}
