/*
 * Shows `PageHeader` in three setups, for a list, a report and a single product, followed by a
 * `SubNav`. The only state is the selected stage: it goes down into the tabs as their value and
 * comes back through `setStage`. All other content is fixed, chosen to include long texts, a
 * missing value and counts of zero.
 */
import { Package, Plus } from "lucide-react";
import { useState } from "react";
import { Button } from "../controls/button.tsx";
import { Tabs, TabsList, TabsTrigger } from "../controls/tabs.tsx";
import { Badge } from "../display/badge.tsx";
import { HeroMetric, Metric, SummaryBand } from "../display/figure.tsx";
import { PageHeader } from "../page/page-header.tsx";
import { SubNav } from "../page/sub-nav.tsx";

/**
 * Each entry holds a value, a label and a count. The value is both the React key and the value of
 * the tab, so it must be unique. The counts needn't add up: 41 + 17 + 0 is 58, not 284. "Rejected"
 * has 0 to show a tab with nothing in it.
 */
const STAGES: [string, string, number][] = [
  ["all", "All", 284],
  ["approved", "Approved", 41],
  ["purchased", "Purchased", 17],
  ["rejected", "Rejected", 0],
];

function Demo() {
  // This must match the value of an entry in `STAGES`, or no tab is selected at first.
  const [stage, setStage] = useState("all");
  // The long description and the long product title test how the header copes with text that
  // doesn't fit on one line. "Ad cost" passes `null`, which is a figure that isn't known, as
  // opposed to zero. In the `SubNav`, "Aging" has a count of 0 while "Bundles" has none at all, so
  // that the two cases can be compared.
  return (
    <div className="grid gap-4">
      <PageHeader
        title="Leads"
        description="Products you might buy, from first idea to first sale. Every lead keeps the cost, the expected profit and the restrictions that were in force when you found it, so that you can compare them later without running the research again."
        status={<Badge variant="up">Synced</Badge>}
        secondaryActions={<Button variant="ghost">Import</Button>}
        primaryAction={
          <Button variant="primary">
            <Plus aria-hidden="true" />
            Add lead
          </Button>
        }
        tabs={
          <Tabs value={stage} onValueChange={setStage}>
            <TabsList aria-label="Stage">
              {STAGES.map(([value, label, count]) => (
                <TabsTrigger key={value} value={value} count={count}>
                  {label}
                </TabsTrigger>
              ))}
            </TabsList>
          </Tabs>
        }
      />
      <PageHeader
        title="Profit and loss"
        plane="amazon"
        about="Sales, fees and costs by the day they happened."
        actions={<Button>Last 30 days</Button>}
        metrics={
          <SummaryBand label="This month">
            <HeroMetric label="Net profit" value="8,412" prefix="$" detail="Up 12.4% on last month" />
            <Metric label="Sales" value="41,260" prefix="$" />
            <Metric label="Margin" value="20.4" suffix="%" tone="positive" />
            <Metric label="Returns" value="3.1" suffix="%" tone="caution" hint="Share of units sold." />
            <Metric label="Ad cost" value={null} />
          </SummaryBand>
        }
      />
      <PageHeader
        variant="entity"
        back={{ href: "/inventory", label: "Inventory" }}
        media={<Package aria-hidden="true" className="size-6 text-ink-3" />}
        title="Bamboo lunch box with cutlery, 1.2 l, leak-proof, dishwasher-safe"
        description={
          <>
            <span>B0C4T9LQ2M</span>
            <Badge variant="up">In stock</Badge>
          </>
        }
        facts={
          <>
            <span>Kitchen &amp; Dining</span>
            <span>Rank 1,204</span>
            <span>4 sellers</span>
          </>
        }
        actions={<Button>Open on Amazon</Button>}
        primaryAction={<Button variant="primary">Restock</Button>}
      />
      <SubNav
        label="Example views"
        items={[
          { href: "/", label: "Inventory", count: 284 },
          { href: "/inventory/restock", label: "Restock", count: 12 },
          { href: "/inventory/bundles", label: "Bundles" },
          { href: "/inventory/aging", label: "Aging", count: 0 },
        ]}
      />
    </div>
  );
}

/**
 * At 70, this comes between "States" at 60 and "Panels and sections" at 80.
 */
export default { title: "Page header", order: 70, Demo };
