/*
 * Shows a risk category as a level meter with its wording, in a normal size and in a compact one
 * for lists. Level, tone and text are all looked up by category in the shared vocabulary. The
 * summary variant always uses the compact size, and renders nothing without a summary.
 */
import type { IpRiskSummary } from "#core/api/records/ip-risk.ts";
import { LevelMeter } from "#ui/display/level-meter.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import {
  getIpRiskCategoryInfo,
  getIpRiskCategoryTone,
  IP_RISK_TEXTS,
  ipRiskCategoryLabel,
} from "./vocabulary.ts";

interface IpRiskCategoryChipProps {
  /**
   * Can be a category that the vocabulary doesn't know. The meter then gets a null level, and the
   * small chip shows the full text for want of a short label.
   */
  category: string;
  /** The service's own label for the category. */
  label?: string | null;
  size?: "md" | "sm";
  className?: string;
}

export function IpRiskCategoryChip({ category, label, size = "md", className }: IpRiskCategoryChipProps) {
  const categoryInfo = getIpRiskCategoryInfo(category);
  const text = ipRiskCategoryLabel(category, label);
  const tone = getIpRiskCategoryTone(category);
  // The small chip hides the meter's text and draws a shorter one beside it. The short one is
  // `aria-hidden`, because the meter still receives the full text.
  const isSmall = size === "sm";
  return (
    <span
      data-category={category}
      className={mergeClasses(
        "inline-flex items-center gap-1.5",
        isSmall && "h-5 whitespace-nowrap text-label",
        className,
      )}
    >
      <LevelMeter
        label={IP_RISK_TEXTS.title}
        level={categoryInfo?.level || null}
        max={4}
        tone={tone}
        text={text}
        hideText={isSmall}
        className="whitespace-normal"
      />
      {isSmall && (
        <StatusText tone={tone} aria-hidden="true">
          IP {categoryInfo?.shortLabel ?? text}
        </StatusText>
      )}
    </span>
  );
}

export const IpRiskSummaryChip = ({ summary }: { summary?: IpRiskSummary | null }) =>
  summary ? (
    <IpRiskCategoryChip category={summary.category} label={summary.category_label} size="sm" />
  ) : null;
