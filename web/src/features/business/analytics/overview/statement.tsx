/*
 * Renders the profit and loss panel: a table of statement lines, then the net profit headline,
 * then whatever the caller passes as children. The lines arrive with their amounts, changes and
 * shares already calculated, so this code only decides how they look. One flag for the whole table
 * controls whether the changes are shown, which keeps the heading, the caption and the rows
 * consistent.
 */
import type { ReactNode } from "react";
import type { ProfitDashboard } from "#core/api/records/business-analytics.ts";
import { clamp } from "#shared/arithmetic.ts";
import { formatCurrency } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { formatDayRange, metricDefinition } from "#ui/money/money.ts";
import { ExplainText, UnknownValue } from "#ui/overlay/explain.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { CHANGE_TONE_CLASS, changeTone, formatKpiDelta, isBelowZero } from "../profit-format.ts";
import { NetProfitHeadline } from "./net-profit-headline.tsx";
import { buildStatementLines, type StatementLine } from "./statement-lines.ts";

export function ProfitStatement({
  dashboard,
  children,
}: {
  dashboard: ProfitDashboard;
  children: ReactNode;
}) {
  const { period, comparison, totals, previous_totals, provenance } = dashboard;
  // Needs both the period and its totals. If one is missing, the rows show the amounts alone
  // instead of a column of "n/a".
  const isComparing = Boolean(comparison && previous_totals);
  const dateRange = formatDayRange(period.start, period.end);
  return (
    <Panel
      title="Profit and loss"
      titleId="pa-statement-title"
      data-testid="pa-statement"
      actions={<span className="text-ink-3 text-label">{dateRange}</span>}
      bodyClassName="grid content-start gap-4 *:not-first:border-rule *:not-first:border-t *:not-first:pt-4"
    >
      <table className="w-full text-copy">
        <caption className="sr-only">
          Profit and loss for {dateRange}
          {isComparing && ", with the change against the comparison period"}
        </caption>
        <thead className="text-ink-3 text-meta">
          <tr className="*:pb-1 *:font-medium">
            <th scope="col" className="text-left">
              Line
            </th>
            <th scope="col" className="whitespace-nowrap text-right">
              {isComparing ? "Amount · change" : "Amount"}
            </th>
          </tr>
        </thead>
        <tbody>
          {buildStatementLines(totals, previous_totals).map((line) => (
            <StatementRow
              key={line.id}
              line={line}
              currency={provenance.currency}
              isComparing={isComparing}
            />
          ))}
        </tbody>
      </table>
      <NetProfitHeadline dashboard={dashboard} />
      {children}
    </Panel>
  );
}

interface StatementRowProps {
  line: StatementLine;
  currency?: string;
  isComparing: boolean;
}

/**
 * The bar below the label shows the share of the revenue. It's clamped, so a share of 0.2 is drawn
 * at 1% and stays visible, and one of 130 stops at 100%. A share of zero or null has no bar, and
 * neither has a subtotal. The color of the bar follows the sign of the amount, not the kind of
 * line.
 */
function StatementRow({ line, currency, isComparing }: StatementRowProps) {
  // If the amount is unknown, the note serves as the reason in the amount cell.
  const { id, kind, value, change, share, note } = line;
  return (
    <tr
      data-line={id}
      className={mergeClasses(
        "align-top *:py-1",
        kind === "detail" && "text-ink-2 text-label *:first:pl-4",
        kind === "subtotal" && "border-line border-t *:py-2",
        (kind === "subtotal" || id === "revenue") && "font-semibold",
      )}
    >
      <th scope="row" className="w-full pr-5 text-left [font-weight:inherit]">
        <StatementLineLabel line={line} />
        {kind !== "subtotal" && share ? (
          <div
            className={`mt-1 h-0.75 rounded-pill ${isBelowZero(value) ? "bg-negative/70 aura:bg-chart-6" : "bg-info aura:bg-chart-1"}`}
            style={{ width: `${clamp(share, 1, 100)}%` }}
          />
        ) : null}
      </th>
      <td className="whitespace-nowrap text-right">
        {formatCurrency(value, currency) ?? <UnknownValue why={note ?? "Not reported"} />}
        {isComparing && (
          <div className="font-normal text-meta leading-tight">
            <span className="sr-only">Change: </span>
            <SignedChange change={change} currency={currency} />
          </div>
        )}
      </td>
    </tr>
  );
}

/**
 * Passes only the two fields that `formatKpiDelta` needs here, because a line isn't a full KPI.
 * The tone depends on the signed change alone, whatever kind of line it is. The "±" is removed,
 * and a change that can't be formatted reads "n/a".
 */
const SignedChange = ({ change, currency }: { change: string | null; currency?: string }) => (
  <span className={CHANGE_TONE_CLASS[changeTone(change)]}>
    {formatKpiDelta({ unit: "money", delta_abs: change }, currency)?.replace("±", "") ?? "n/a"}
  </span>
);

function StatementLineLabel({ line: { id, label, value, note, partial } }: { line: StatementLine }) {
  // The note is left out if the amount is unknown, since the amount cell already gives it as the
  // reason. The parts are joined by a line break, which is only visible because the tooltip has
  // `whitespace-pre-line`. If the line has neither a definition nor a note, the text is empty.
  const lines = [metricDefinition(id)?.definition, value !== null && note].filter(Boolean);
  return (
    <>
      <ExplainText why={lines.join("\n")} tooltipClassName="whitespace-pre-line">
        {label}
      </ExplainText>
      {partial && (
        <StatusText tone="warn" title={note} className="ml-2 text-meta">
          Partial
        </StatusText>
      )}
    </>
  );
}
