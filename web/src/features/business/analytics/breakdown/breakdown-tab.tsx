import { Columns3 } from "lucide-react";
import { useState } from "react";
import type { ProfitBreakdown } from "#core/api/records/business-analytics.ts";
import { formatInteger } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentSwitch } from "#ui/controls/segment-switch.tsx";
import { FilterSearch } from "#ui/filter/filter-search.tsx";
import { byLayout } from "#ui/layout/by-layout.tsx";
import { MoneyNoData } from "#ui/money/money-no-data.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { Answered } from "#ui/status/answered.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState } from "#ui/status/states.tsx";
import { ProfitAsOfLine } from "../as-of-line.tsx";
import type { ProfitChoice } from "../profit-tabs.ts";
import {
  BREAKDOWN_DIMENSIONS,
  type Dimension,
  dimensionInSentence,
  isOfProducts,
  MAX_COMPARE_ROWS,
} from "./breakdown-rows.ts";
import { BreakdownTable } from "./breakdown-table.tsx";
import { CompareSheet } from "./compare-sheet.tsx";
import { useBreakdown } from "./use-breakdown.ts";

interface TabManner {
  title(dimension: Dimension): string;
  description(dimension: Dimension, answer?: ProfitBreakdown): string;
  placeholder(dimension: Dimension): string;
  cut(counts: string): string;
  /** Why the Compare button is disabled. */
  tooFew?: string;
  skeletonRows: number;
  countsPicks: boolean;
  /** Whether to show the notes below the panel even if the table has no rows. */
  keepsFoot: boolean;
}

const MANNER = byLayout<TabManner>(
  {
    title: () => "Where the profit comes from",
    description: ({ label }, answer) =>
      `${answer?.period.label ?? "This period"} by ${dimensionInSentence(label)}. Pick two to four rows to compare them.`,
    placeholder: ({ noun }) => `Search ${noun}`,
    cut: (counts) => `Showing ${counts} by revenue; Export has every row.`,
    skeletonRows: 6,
    countsPicks: false,
    keepsFoot: true,
  },
  {
    title: ({ label }) => `Profit by ${dimensionInSentence(label)}`,
    description: ({ noun }, answer) =>
      answer
        ? `${answer.period.label} · ${formatInteger(answer.total_rows)} ${noun}`
        : "Revenue, units, profit, margin, ROI and refunds per row",
    placeholder: (dimension) => (isOfProducts(dimension) ? "SKU, ASIN or title" : `Search ${dimension.noun}`),
    cut: (counts) => `Showing the first ${counts}; Export has them all.`,
    tooFew: "Tick two to four rows to compare them",
    skeletonRows: 8,
    countsPicks: true,
    keepsFoot: false,
  },
);

export function BreakdownTab({ range }: ProfitChoice) {
  const breakdown = useBreakdown(range);
  const { query, rows, dimension, shownDimension, picked, settled } = breakdown;
  const { data: answer } = query;
  const [isComparing, setComparing] = useState(false);
  const canCompare = picked.length >= 2;
  return (
    <>
      <Panel
        flush
        title={MANNER.title(dimension)}
        titleId="pa-breakdown-title"
        bodyClassName="*:[[role=alert]]:m-panel *:[[role=alert]]:mt-0"
        description={MANNER.description(answer ? shownDimension : dimension, answer)}
        actions={
          <Button
            size="sm"
            variant={canCompare ? "primary" : "secondary"}
            disabled={!canCompare}
            title={canCompare ? undefined : MANNER.tooFew}
            onClick={() => setComparing(true)}
          >
            <Columns3 aria-hidden="true" /> Compare{picked.length > 0 && ` (${picked.length})`}
          </Button>
        }
      >
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2 px-panel pb-3">
          <SegmentSwitch
            label="Break down by"
            options={BREAKDOWN_DIMENSIONS}
            value={dimension.value}
            onChange={breakdown.chooseDimension}
          />
          {MANNER.countsPicks && picked.length > 0 && (
            <p
              role="status"
              className="flex items-center gap-1 text-ink-2 text-label @max-5xl:order-last @max-5xl:basis-full"
            >
              {picked.length} of {MAX_COMPARE_ROWS} picked for comparison
              {canCompare ? "." : ": pick at least one more."}
              <Button size="xs" variant="ghost" onClick={breakdown.clearPicks}>
                Clear
              </Button>
            </p>
          )}
          <div className="ml-auto max-w-72 flex-[1_1_10rem]">
            <FilterSearch
              label={`Search ${dimension.noun}`}
              placeholder={MANNER.placeholder(dimension)}
              clearLabel="Clear search"
              value={breakdown.typed}
              onChange={breakdown.setTyped}
            />
          </div>
        </div>
        <Answered query={query} thing="the breakdown" loading={<TableSkeleton rows={MANNER.skeletonRows} />}>
          {(answer) => {
            if (answer.rows.length > 0) return <BreakdownTable breakdown={breakdown} answer={answer} />;
            if (!settled) return <MoneyNoData />;
            return <EmptyState title="No match">{`No ${dimension.noun} match "${settled}".`}</EmptyState>;
          }}
        </Answered>
      </Panel>
      {answer && (MANNER.keepsFoot || rows.length > 0) && (
        <div className="grid gap-1.5 text-ink-3 text-label">
          {answer.total_rows > answer.rows.length && (
            <p>
              {MANNER.cut(
                `${formatInteger(answer.rows.length)} of ${formatInteger(answer.total_rows)} ${shownDimension.noun}`,
              )}
            </p>
          )}
          <ProfitAsOfLine answer={answer} />
        </div>
      )}
      <CompareSheet
        open={isComparing}
        onOpenChange={setComparing}
        range={range}
        dimension={dimension}
        keys={picked}
      />
    </>
  );
}
