/*
 * Shows the components for money figures with fixed sample data, including losses, zeros, very
 * large amounts and values that are unknown. The constants at the top feed several specimens, and
 * the trend line is derived from the shared year of history. Period holds the state that PeriodBar
 * needs, while Workspace supplies the session and query data that MoneyNoData is shown under.
 * Apart from these two, Demo only passes literals and the results of formatting helpers to the
 * components.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { type ReactNode, useState } from "react";
import { qk } from "#core/api/endpoints.ts";
import type { MeRecord } from "#core/api/records/account.ts";
import { AuthContext, type AuthContextValue } from "#core/session/desktop-auth-context.tsx";
import { ChangeBadge, DeltaChip } from "../money/change.tsx";
import { type DataKind, DataKindBadge } from "../money/data-kind-badge.tsx";
import { KpiCallout } from "../money/kpi-callout.tsx";
import { MetricValue, signTone } from "../money/metric.tsx";
import { MetricCard } from "../money/metric-card.tsx";
import { MetricLine } from "../money/metric-line.tsx";
import {
  formatDayRange,
  marketplaceDaysLabel,
  metricDefinition,
  profitSourceInfo,
  verdictSentence,
} from "../money/money.ts";
import { CurrencyProvider, MoneyAmount } from "../money/money-currency.tsx";
import { MoneyNoData } from "../money/money-no-data.tsx";
import { PeriodBar } from "../money/period-bar.tsx";
import type { ChartStep, Comparison, ProfitPeriod } from "../money/profit-period.ts";
import { FactorScore, type FactorScoreRecord, ScoreMeter } from "../money/score.tsx";
import { StatCard, StatRow } from "../money/stat-card.tsx";
import { Panel, PanelGrid } from "../page/panel.tsx";
import { averageByWeek, YEAR_HISTORY } from "./histories.ts";
import { Specimen } from "./specimen.tsx";

/**
 * Owns the three values that PeriodBar displays and reports changes to, so each instance in the
 * Demo can be changed without affecting the others.
 */
function Period({ initial }: { initial: ProfitPeriod }) {
  // The prop is only the starting value. A later change to initial wouldn't reach a bar that is
  // already mounted.
  const [range, setRange] = useState(initial);
  const [compare, setCompare] = useState<Comparison>("previous");
  // The explicit type is needed here, as for the comparison above: without it the state would be
  // inferred as string and no longer fit the bar's props.
  const [step, setStep] = useState<ChartStep>("day");
  return (
    <PeriodBar
      range={range}
      onRange={setRange}
      compare={compare}
      onCompare={setCompare}
      granularity={step}
      onGranularity={setStep}
      className="w-full"
    />
  );
}

/**
 * The sparkline gets bare numbers, so the dates are dropped and a week without known sales is
 * drawn as 0. The list is computed once and shared, which is why the Refunds card reverses it with
 * toReversed, which copies, and not with reverse, which would flip the Revenue card's line too.
 */
const TREND = averageByWeek(YEAR_HISTORY, "monthlySales").map(({ value }) => value ?? 0);

/**
 * Returns undefined for a metric without a definition, so the hint is then simply absent.
 */
const getHint = (metric: string) => metricDefinition(metric)?.definition;

/**
 * The items vary on purpose: selectable, linked, plain, with a zero change, and with no value but
 * a reason why. The list has no type annotation, so the tone needs "as const" to keep from
 * widening to string.
 */
const METRICS = [
  {
    label: "Revenue",
    value: "$48,212.40",
    delta: 12.34,
    caption: "1,204 units",
    // Does nothing when called. It is there so that the item is rendered as one that can be
    // selected.
    onSelect() {},
    active: true,
  },
  { label: "Amazon fees", value: "$16,380.02", delta: 8.1, invertDelta: true, onSelect() {} },
  {
    label: "Net profit",
    value: "$6,104.77",
    tone: "positive" as const,
    delta: -3.2,
    href: "/profit-analytics",
  },
  { label: "Margin", value: "12.7%", delta: 0 },
  { label: "Cost of goods", unknownReason: "14 units sold have no buy cost yet." },
];

/**
 * The total score, the coverage and the weights are separate literals, and nothing here computes
 * one from another, so editing a factor doesn't update the total. "Season" has no score or value
 * and must stay third: the Demo uses slice(2) to get a list with just that factor for the panel
 * without data.
 */
const SCORE: FactorScoreRecord = {
  score: 7.2,
  coverage: 0.8,
  note: "Weighted by how well each factor predicted last year's best sellers.",
  factors: [
    {
      key: "demand",
      label: "Demand",
      score: 8.4,
      explanation: "Sales of the first 50 products, compared with the category.",
      value: "41,200 units a month",
      weight: 0.35,
    },
    {
      key: "sellers",
      label: "Room for sellers",
      score: 5.1,
      explanation: "How the Buy Box is shared.",
      value: "6 sellers in median",
      weight: 0.25,
    },
    { key: "season", label: "Season", score: null, explanation: "", weight: 0.2 },
  ],
};

/**
 * The type rejects a misspelled kind, but it doesn't notice when a newly added one is left out of
 * this list.
 */
const KINDS: DataKind[] = ["actual", "public", "estimate", "history", "licensed", "unavailable"];

/**
 * The role and the demo flag end up in the session record, and connected decides the status of the
 * Amazon integration in the query cache. With both flags omitted, the workspace is live and not
 * connected.
 */
interface WorkspaceProps {
  userRole: string;
  demo?: boolean;
  connected?: boolean;
  children: ReactNode;
}

/** Provides a sample session, because the gallery has none. */
function Workspace({ userRole, demo = false, connected = false, children }: WorkspaceProps) {
  // The initializer function runs only on the first render, so the client and its cache survive
  // later ones. Each Workspace creates its own client, which lets neighbors hold different data
  // under the same query key. Because of that, a change to connected after mounting has no effect.
  const [queryClient] = useState(() => {
    // Data that never goes stale isn't fetched again when a component mounts, so the seeded entry
    // stays in place without a server.
    const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } });
    // Seeded before the children render, so a query with this key has its data on the first render
    // and skips the loading state.
    client.setQueryData(qk.integrations, [
      { key: "amazon_spapi", status: connected ? "connected" : "available" },
    ]);
    return client;
  });
  // Only the role and the data mode are filled in, and the casts here and on the context value
  // hide the rest from the compiler. A child that reads another field gets undefined, so add that
  // field here if a sample starts to need it.
  const me = { role: userRole, data_mode: demo ? "demo" : "live" } as MeRecord;
  return (
    <QueryClientProvider client={queryClient}>
      <AuthContext value={{ me } as AuthContextValue}>{children}</AuthContext>
    </QueryClientProvider>
  );
}

/**
 * The custom periods include one that starts after it ends and one without a start. In "Values",
 * the dollar sign is removed before signTone sees the text, so "-$4.20" arrives as "-4.20", and
 * null arrives as undefined. The same amount is shown under two currencies to compare their
 * formatting. The last specimen covers an owner without a connection, an owner and a viewer with
 * one, and a demo workspace.
 */
const Demo = () => (
  <>
    <Specimen name="Period">
      <Period initial={{ preset: "30d" }} />
      <Period initial={{ preset: "custom", start: "2026-03-01", end: "2026-03-31" }} />
      <Period initial={{ preset: "custom", start: "2026-04-15", end: "2026-03-31" }} />
      <Period initial={{ preset: "custom", end: "2026-03-31" }} />
    </Specimen>
    <Specimen name="Metric line">
      <Panel
        title="The business"
        description={`${formatDayRange("2026-09-01", "2026-09-30")} · ${marketplaceDaysLabel("America/Los_Angeles")}`}
        className="w-full"
        footer={profitSourceInfo("mixed").explanation}
      >
        <MetricLine label="This period" items={METRICS} />
        <p className="mt-3 text-copy text-ink-2">{verdictSentence("up")}.</p>
      </Panel>
      <MetricLine
        label="Nothing"
        items={[{ label: "Revenue", value: "$0.00" }]}
        emptySentence="No sales in this period."
      />
    </Specimen>
    <Specimen name="Statistics">
      <div className="grid w-full gap-6">
        <StatRow label="Stock">
          <StatCard
            label="Stock at cost"
            value="$31,870"
            hint={getHint("inventory_value")}
            sub="2,310 units"
          />
          <StatCard label="Sell-through" value="4.1" delta={6.25} sub="90 days" />
          <StatCard label="Returns" value="2.3%" delta={0.4} invertDelta tone="negative" />
          <StatCard label="Inbound" value={0} delta={0} />
          <StatCard label="Aged over a year" unknownReason="Amazon's aging report is missing." />
        </StatRow>
        <div className="grid grid-cols-[repeat(auto-fit,minmax(15rem,1fr))] gap-4">
          <StatCard frame size="lg" label="Net profit" value="$6,104.77" tone="positive" delta={12.3} />
          <StatCard
            frame
            size="sm"
            label="Extreme"
            value="$98,765,432,109.87"
            delta={123_456.7}
            sub="one order"
          />
          <StatCard frame align="end" label="At the end" value="-$412.09" tone="negative" sub="3 orders" />
        </div>
      </div>
    </Specimen>
    <Specimen name="Metric cards">
      <div className="grid w-full grid-cols-[repeat(auto-fit,minmax(15rem,1fr))] gap-4">
        <MetricCard
          label="Revenue"
          hint={getHint("revenue")}
          value="$48,212"
          change={12.34}
          spark={TREND}
          size="lg"
          glow
          footer="Updated an hour ago"
        />
        <MetricCard label="Refunds" value="$1,930" change={4.2} invertChange spark={TREND.toReversed()} />
        <MetricCard label="Units sold" value="1,204" change={-2.5} />
        <MetricCard label="Advertising" unavailable="Amazon Ads isn't connected." change={3} />
        <MetricCard label="Cash flow" change={0} />
        <MetricCard plain label="Without a card" value="$12.40" size="sm" change={1} />
      </div>
    </Specimen>
    <Specimen name="Changes">
      <DeltaChip delta={12.34} />
      <DeltaChip delta={-4} />
      <DeltaChip delta={-4} invert />
      <DeltaChip delta={0} />
      <ChangeBadge change={2.5} />
      <ChangeBadge change={-2.5} />
    </Specimen>
    <Specimen name="Values">
      {["-$4.20", "$18.00", null].map((value) => (
        <MetricValue
          key={value}
          value={value}
          tone={signTone(value?.replace("$", ""))}
          unknownReason="No buy cost"
        />
      ))}
      {["JPY", "GBP"].map((currency) => (
        <CurrencyProvider key={currency} currency={currency}>
          <span>
            <MoneyAmount v="128400" />
          </span>
        </CurrencyProvider>
      ))}
    </Specimen>
    <Specimen name="Scores">
      <div className="w-full">
        <PanelGrid cols={2} align="start">
          <Panel title="Opportunity">
            <FactorScore score={SCORE} />
          </Panel>
          <Panel title="Risk, without data">
            <FactorScore score={{ score: null, coverage: 0, factors: SCORE.factors.slice(2) }} invert />
          </Panel>
        </PanelGrid>
      </div>
      {[2, 5, 9].map((score) => (
        <div key={score} className="w-40">
          <ScoreMeter score={score} label="Risk" invert />
        </div>
      ))}
    </Specimen>
    <Specimen name="Data sources">
      {KINDS.map((kind) => (
        <DataKindBadge key={kind} kind={kind} />
      ))}
    </Specimen>
    <Specimen name="Notes">
      <KpiCallout title="Costs are missing">Profit counts 1,190 of 1,204 units.</KpiCallout>
      <KpiCallout title="Prices moved" tone="caution">
        The sale price is 14% below the one you saved.
      </KpiCallout>
    </Specimen>
    <Specimen name="No money">
      <Workspace userRole="owner">
        <MoneyNoData />
      </Workspace>
      <Workspace userRole="owner" connected>
        <MoneyNoData />
      </Workspace>
      <Workspace userRole="viewer" connected>
        <MoneyNoData title="No payouts yet" />
      </Workspace>
      <Workspace userRole="owner" demo>
        <MoneyNoData />
      </Workspace>
    </Specimen>
  </>
);

export default { title: "Money", order: 120, Demo };
