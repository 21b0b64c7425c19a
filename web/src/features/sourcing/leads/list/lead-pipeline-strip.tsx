/*
 * Shows the average ROI and a row of stage buttons that work as one radio group, each with its
 * lead count and a small share bar. The selected stage belongs to the parent: clicks and keys
 * report a choice through onValueChange, and the new value comes back as a prop. Counts may be
 * null while they are unknown, in which case the buttons still work but show no figures or bars.
 * Keyboard movement relies on the buttons' order in the DOM matching STAGE_CHOICES.
 */
import type { KeyboardEvent, ReactNode } from "react";
import type { LeadStatus } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS, LEAD_STATUSES } from "#features/sourcing/lead-status.ts";
import { formatCount, formatInteger, formatPercent } from "#shared/format.ts";
import { Figure } from "#ui/display/figure.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Surface } from "#ui/page/surface.tsx";
import { countLeads, LEAD_PIPELINE_GROUPS, type StageCounts } from "../../lead-stages.ts";
import type { AverageRoi } from "./lead-pages.ts";

type StageChoice = LeadStatus | "all";

/**
 * The keyboard order. An index in this list is also used to find the button to focus, so the
 * stages in LEAD_PIPELINE_GROUPS, read from left to right, must follow the order of LEAD_STATUSES.
 */
const STAGE_CHOICES: StageChoice[] = ["all", ...LEAD_STATUSES];

/**
 * Typed as a full record, so a new lead status without a color fails to compile.
 */
const BAR_COLORS: Record<LeadStatus, string> = {
  discovered: "bg-ink-3",
  researching: "bg-ink-3",
  needs_approval: "bg-warning",
  approved: "bg-positive",
  purchased: "bg-positive",
  sent_to_fba: "bg-positive",
  selling: "bg-positive",
  rejected: "bg-negative",
};

interface LeadPipelineStripProps {
  counts: StageCounts | null;
  /**
   * Null checks none of the buttons, which differs from "all". The "All leads" button can still be
   * reached with Tab then.
   */
  value: StageChoice | null;
  onValueChange: (value: StageChoice) => void;
  roi: AverageRoi;
  label?: string;
}

export function LeadPipelineStrip({
  counts,
  value,
  onValueChange,
  roi,
  label = "Lead stage",
}: LeadPipelineStripProps) {
  // Null while the counts are unknown, and 0 if there are no leads. Both skip the stage bars
  // below, which also avoids dividing by 0.
  const total = counts && countLeads(counts);
  const getButtonProps = (stage: StageChoice) => ({ stage, value, onValueChange });
  // The bars have two scales. Under "All leads", the segments share the full width in proportion
  // to their counts. Under a single stage, the width is its percentage of the total: 30 of 120
  // leads fill 25%. The minimum of 3 pixels keeps a tiny share visible.
  return (
    <Surface aria-label={label} padding="none" className="@container">
      <div className="grid grid-cols-1 gap-x-3 gap-y-1 p-2 @5xl:grid-cols-[auto_minmax(0,1fr)]">
        <AverageRoiBlock {...roi} isLoaded={counts !== null} />
        <div
          role="radiogroup"
          aria-label={label}
          className="flex items-end gap-1 overflow-x-auto p-0.5 @3xl:gap-2"
        >
          <StageButton {...getButtonProps("all")} count={total}>
            {LEAD_STATUSES.map((stage) =>
              counts?.[stage] ? (
                <span
                  key={stage}
                  className={`basis-0 ${BAR_COLORS[stage]}`}
                  style={{ flexGrow: counts[stage] }}
                />
              ) : null,
            )}
          </StageButton>
          {LEAD_PIPELINE_GROUPS.map(({ key, label, stages, quiet }) => (
            <div
              key={key}
              style={{ flexGrow: stages.length }}
              className="min-w-fit border-rule border-l pl-1 @3xl:pl-2"
            >
              <p className={`flex gap-2 px-1.5 pt-1.5 @3xl:px-2 pb-0.5 ${LABEL_STYLE}`}>
                {label}{" "}
                {counts && !quiet && (
                  <span className="text-ink-2">{formatInteger(countLeads(counts, stages))}</span>
                )}
              </p>
              <div className="flex">
                {stages.map((stage) => (
                  <StageButton
                    key={stage}
                    {...getButtonProps(stage)}
                    count={counts?.[stage] ?? null}
                    quiet={quiet}
                  >
                    {total && counts[stage] ? (
                      <span
                        className={`min-w-[3px] ${BAR_COLORS[stage]}`}
                        style={{ width: `${(100 * counts[stage]) / total}%` }}
                      />
                    ) : null}
                  </StageButton>
                ))}
              </div>
            </div>
          ))}
        </div>
      </div>
    </Surface>
  );
}

/**
 * Compares avg with null because 0% is a valid average. Figure adds the percent sign as its own
 * suffix, so the sign is removed from the formatted value first.
 */
const AverageRoiBlock = ({ avg, count, isLoaded }: AverageRoi & { isLoaded: boolean }) => (
  <div className="flex flex-wrap items-baseline gap-x-3 border-rule px-2.5 pt-1 @5xl:w-44 @5xl:flex-col @5xl:justify-center @5xl:border-r @5xl:pt-0">
    <p className={LABEL_STYLE}>Average ROI</p>
    <Figure size="primary" value={formatPercent(avg)?.replace("%", "")} suffix="%" />
    {/* Invisible until the leads have loaded, but it still takes up its space. */}
    <p className={mergeClasses("text-ink-3 text-label", avg === null && !isLoaded && "invisible")}>
      {avg === null
        ? "Add a cost and price to a lead to see it"
        : `across ${formatCount(count, "lead")} with a cost and price`}
    </p>
  </div>
);

interface StageButtonProps extends Pick<LeadPipelineStripProps, "value" | "onValueChange"> {
  stage: StageChoice;
  count: number | null;
  /**
   * Dims the figure unless the stage is selected. The group's heading leaves out its sum as well.
   */
  quiet?: boolean;
  /** The bar that shows the stage's share of all leads. */
  children: ReactNode;
}

/**
 * One button of the group is in the tab order: the selected one, or "All leads" if nothing is
 * selected. The arrow keys, Home and End move from there, and moving also selects.
 */
function StageButton({ stage, value, onValueChange, count, quiet, children }: StageButtonProps) {
  const isChecked = stage === value;
  function moveSelection(event: KeyboardEvent<HTMLElement>) {
    const index = STAGE_CHOICES.indexOf(stage);
    // These can fall outside the list and are wrapped below. With nine choices, left from the
    // first gives -1, then (-1 + 9) % 9 = 8, the last one. Right from the last gives 9, which
    // wraps to 0. End uses -1 for the same reason.
    const targetIndex = {
      ArrowRight: index + 1,
      ArrowDown: index + 1,
      ArrowLeft: index - 1,
      ArrowUp: index - 1,
      Home: 0,
      End: -1,
    }[event.key];
    // Other keys, such as Tab, Enter and Space, keep their normal behavior. For the handled keys,
    // the default is prevented so that the page or the strip doesn't scroll.
    if (targetIndex === undefined) return;
    event.preventDefault();
    const newIndex = (targetIndex + STAGE_CHOICES.length) % STAGE_CHOICES.length;
    onValueChange(STAGE_CHOICES[newIndex]!);
    // Focus has to follow the selection, or the next key press would still start from the old
    // button. Any additional button element inside the radio group would shift these indexes.
    event.currentTarget.closest("[role=radiogroup]")?.querySelectorAll("button")[newIndex]?.focus();
  }
  return (
    <button
      type="button"
      role="radio"
      aria-checked={isChecked}
      tabIndex={stage === (value ?? "all") ? 0 : -1}
      onClick={() => onValueChange(stage)}
      onKeyDown={moveSelection}
      className="grid min-w-fit flex-auto rounded-card px-1.5 @3xl:px-2 pt-1 pb-2 text-left outline-focus transition-colors hover:bg-hover focus-visible:outline-2 aria-checked:bg-row-on"
    >
      <span
        className={mergeClasses(
          "whitespace-nowrap text-meta @3xl:text-label",
          isChecked ? "text-ink" : "text-ink-2",
        )}
      >
        {stage === "all" ? "All leads" : LEAD_STATUS_LABELS[stage]}
      </span>{" "}
      <span
        className={mergeClasses(
          FIGURE_STYLE,
          "h-7 content-center",
          count === null ? "font-normal text-label" : "text-section",
          !isChecked && (quiet || !count) && "text-ink-3",
        )}
      >
        {formatInteger(count) ?? "Unknown"}
      </span>
      <span aria-hidden="true" className="flex h-1 gap-px *:rounded-pill">
        {children}
      </span>
    </button>
  );
}
