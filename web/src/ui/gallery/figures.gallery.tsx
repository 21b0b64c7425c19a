/*
 * Shows large figures, a figure that counts up, verdict blocks, marks for a missing maximum cost,
 * and lists of findings. Constants at the top supply the findings, the provenance and the stats,
 * and Demo reuses them in several specimens, whole or sliced. SalesCounter is the only part with
 * state; the rest is fixed markup. Many examples leave values out on purpose, to show how the
 * components present nothing, none and unknown.
 */
import { useState } from "react";
import { formatCurrency } from "#shared/format.ts";
import { Button } from "../controls/button.tsx";
import { Figure } from "../display/figure.tsx";
import { useCountUp } from "../hooks/use-motion.ts";
import { Panel } from "../page/panel.tsx";
import type { Finding } from "../product/finding-model.ts";
import { FindingsList } from "../product/findings.tsx";
import { NoMaxCostMark } from "../product/max-cost.tsx";
import type { Provenance } from "../product/provenance.tsx";
import { VerdictFigure } from "../product/verdict-figure.tsx";
import { Specimen } from "./specimen.tsx";

/**
 * Supplies the list fields, so each finding states only what it has. It has to be spread first,
 * because later keys replace earlier ones. The spread is shallow: findings that don't override a
 * list share the same array, so these arrays must not be changed in place.
 */
const EMPTY_FINDING = { metrics: [], chips: [], links: [], why: [], evidence: [], limitations: [] };

/**
 * Goes from a finding with every list filled, through one with a single reason, to one with only a
 * title, so the list can be compared at each level of detail.
 */
const FINDINGS: Finding[] = [
  {
    ...EMPTY_FINDING,
    id: "ip",
    severity: "critical",
    eyebrow: "IP risk",
    label: "Strong anomaly",
    title: "Five sellers left this listing within two days.",
    metrics: [
      { key: "drops", label: "Seller-count drops", value: "3", emphasis: true },
      { key: "window", label: "Window", value: "90 days" },
    ],
    chips: [
      { key: "exit", label: "Sellers left together", severity: "critical", detail: "On March 4 and 5" },
      { key: "gap", label: "Gap in history", severity: "unknown" },
    ],
    source: "Past 90 days · Keepa",
    why: ["Sellers who leave together often received the same complaint."],
    evidence: ["12 sellers on March 3, 7 on March 5.", "None of them came back."],
    limitations: ["Keepa covers 82% of the period."],
    links: [{ href: "https://example.com/approval", label: "Request approval on Amazon" }],
  },
  {
    ...EMPTY_FINDING,
    id: "share",
    severity: "warning",
    title: "Amazon held the Buy Box for 64% of the last month.",
    why: ["Your price has to match Amazon's to sell."],
  },
  { ...EMPTY_FINDING, id: "season", severity: "info", title: "Sales double in November." },
];

/**
 * Leaves the time and note null, which covers a provenance that has little to tell.
 */
const ESTIMATE: Provenance = {
  status: "estimated",
  source: "keepa",
  as_of: null,
  confidence: "high",
  note: null,
};

/**
 * The order matters, because Demo slices this list: slice(0, 2) gives Profit and ROI, and slice(2)
 * gives Fees and Storage. Storage has a reason under "unknown" in place of a value. The "as const"
 * keeps "up" from widening to string, since the list has no type annotation. The numbers fit the
 * $12.40 in the first verdict: 4.18 / 12.40 is 33.7%.
 */
const STATS = [
  { label: "Profit", value: "$4.18", tone: "up" as const },
  { label: "ROI", value: "33.7%", tone: "up" as const },
  { label: "Fees", value: "$7.84" },
  { label: "Storage", unknown: "Needs a size" },
];

/**
 * State holds the target amount, and useCountUp turns it into the number to show, which is
 * formatted on each render. One click moves the target from 1840.50 to 2252.75. The hook call sits
 * inside the markup but runs on every render, as React's rules for hooks require.
 */
function SalesCounter() {
  const [sales, setSales] = useState(1840.5);
  return (
    <>
      <Figure size="primary" value={formatCurrency(useCountUp(sales))} />
      <Button size="sm" onClick={() => setSales(sales + 412.25)}>
        Another sale
      </Button>
    </>
  );
}

/**
 * The verdicts cover three outcomes: a value, no possible value (noneReason) and a value that
 * can't be worked out yet (unknownReason). NoMaxCostMark makes the same distinction through
 * "kind", with value null in both cases. One Figure gets an empty string to show its blank form.
 */
const Demo = () => (
  <>
    <Specimen name="Figures">
      <Figure size="hero" prefix="$" value="8,412" />
      <Figure size="primary" value="20.4" suffix="%" tone="positive" />
      <Figure value="142" suffix="units" />
      <Figure size="secondary" value="3.1" suffix="%" />
      <Figure value="12" suffix="days" tone="caution" />
      <Figure value="-$4.20" tone="negative" />
      <Figure value="" />
    </Specimen>
    <Specimen name="Count up">
      <SalesCounter />
    </Specimen>
    <Specimen name="Verdict">
      <div className="grid w-full gap-4 lg:grid-cols-2">
        <VerdictFigure
          boxed
          glow
          caption="Max cost"
          value="$12.40"
          tone="up"
          size="lg"
          stats={STATS}
          verdict="up"
          verdictText="Buy below $12.40 and you meet all your minimums."
          provenance={ESTIMATE}
          footnote="At a sale price of $24.99"
        />
        <VerdictFigure
          boxed
          caption="Max cost"
          noneReason="Amazon's fees take more than the sale price leaves."
          stats={STATS.slice(2)}
          verdict="down"
          verdictText="Skip this product."
        />
        <VerdictFigure boxed size="sm" caption="Break-even" value="$16.94" stats={STATS.slice(0, 2)} />
        <VerdictFigure caption="Max cost" unknownReason="Needs a sale price to work out Max cost" />
      </div>
    </Specimen>
    <Specimen name="No Max cost">
      <NoMaxCostMark d={{ kind: "none", value: null, reason: "No cost meets your minimum ROI." }} />
      <NoMaxCostMark short d={{ kind: "none", value: null, reason: "No cost meets your minimum ROI." }} />
      <NoMaxCostMark line d={{ kind: "none", value: null, reason: "No cost meets your minimum ROI." }} />
      <NoMaxCostMark d={{ kind: "unknown", value: null, reason: "Needs Amazon's fees." }} />
    </Specimen>
    <Specimen name="Findings">
      <Panel title="Findings" headingAs="h3" className="w-full">
        <FindingsList label="Findings" findings={FINDINGS} />
      </Panel>
    </Specimen>
    <Specimen name="Nothing found">
      <FindingsList findings={[]} empty="Nothing stands out about this product." />
    </Specimen>
  </>
);

export default { title: "Figures and findings", order: 90, Demo };
