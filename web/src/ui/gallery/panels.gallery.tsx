/*
 * Shows the building blocks of a page: panels in a grid, sections on surfaces, section panels and
 * separators. Everything is static markup without state or handlers, so the buttons do nothing.
 * Blocks are repeated with different props, which lets variants such as a flush panel or a framed
 * section be compared side by side.
 */
import { Button } from "../controls/button.tsx";
import { Badge } from "../display/badge.tsx";
import { KeyValueList, KeyValueRow } from "../display/key-value.tsx";
import { StatCell, StatGrid } from "../display/stat-grid.tsx";
import { Panel, PanelBody, PanelGrid, PanelHeader, PanelSubhead } from "../page/panel.tsx";
import { LabeledSeparator, Section, SectionPanel, SubsectionHeader } from "../page/section.tsx";
import { Eyebrow, Fact, FactsList, Rule, Surface, Well } from "../page/surface.tsx";

/**
 * The amounts are plain text, not calculated, but they do add up: 24.99 - 7.84 - 9.10 = 8.05.
 * Whoever changes one of them has to adjust the profit by hand, and the price also appears in the
 * detail of the fees.
 */
const Costs = () => (
  <KeyValueList>
    <KeyValueRow label="Sale price">$24.99</KeyValueRow>
    <KeyValueRow
      label="Amazon fees"
      hint="The referral and fulfillment fees for one unit."
      detail="Quoted at $24.99"
    >
      $7.84
    </KeyValueRow>
    <KeyValueRow label="Your cost">$9.10</KeyValueRow>
    <KeyValueRow label="Profit per unit" valueClassName="font-semibold text-positive">
      $8.05
    </KeyValueRow>
  </KeyValueList>
);

/**
 * The first three panels pass `title` and let `Panel` build its header. "Restock advice" composes
 * `PanelHeader` and `PanelBody` itself, and since it passes no `title`, it names the panel with
 * `aria-label`. Its header sets `as="h3"` to choose the heading level. The seller list is `flush`
 * because it holds just a list of rows. Further down, the counts 12345 and 0 cover a number long
 * enough to need grouping and one that could be mistaken for a missing count, and the last
 * separator has no label. The `Section` elements inside the second surface are nested in a larger
 * one, so they also show how the sizes relate.
 */
const Demo = () => (
  <div className="grid gap-page">
    <PanelGrid cols={2} align="rows">
      <Panel
        title="Unit economics"
        description="Bamboo lunch box"
        actions={
          <Button size="sm" variant="ghost">
            Edit cost
          </Button>
        }
        footer="Fees updated 2 hours ago"
      >
        <Costs />
      </Panel>
      <Panel title="Stock" footer="Counted by Amazon this morning">
        <StatGrid cols={3}>
          <StatCell label="Available" detail="18 days left">
            142
          </StatCell>
          <StatCell label="Inbound" detail="Arrives Thursday">
            300
          </StatCell>
          <StatCell label="Reserved" hint="Sold, but not shipped yet.">
            9
          </StatCell>
        </StatGrid>
      </Panel>
      <Panel title="Sellers on this listing" flush>
        <KeyValueList>
          <KeyValueRow label="Northwind Goods">
            $24.99 <Badge variant="up">Featured</Badge>
          </KeyValueRow>
          <KeyValueRow label="You">$25.49</KeyValueRow>
        </KeyValueList>
      </Panel>
      <Panel aria-label="Restock advice">
        <PanelHeader title="Restock" as="h3" />
        <PanelBody>
          <StatGrid cols={2}>
            <StatCell label="Order now" size="lg" aside="by Friday">
              240
            </StatCell>
            <StatCell label="Covers" size="lg">
              45 days
            </StatCell>
          </StatGrid>
          <PanelSubhead actions={<Badge>2 suppliers</Badge>}>Suppliers</PanelSubhead>
          <FactsList ruled>
            <Fact label="Greenleaf Trading" detail="Minimum order 120">
              $9.10
            </Fact>
            <Fact label="Harbor Wholesale">$9.45</Fact>
          </FactsList>
        </PanelBody>
      </Panel>
    </PanelGrid>

    <Section
      size="lg"
      eyebrow="This week"
      title="Needs your attention"
      description="Sorted by the money at stake."
      actions={<Button size="sm">Show all</Button>}
    >
      <div className="grid gap-4 md:grid-cols-2">
        <Surface>
          <Eyebrow>Repricer</Eyebrow>
          <p className="mt-1">7 listings lost the Buy Box since yesterday.</p>
          <Rule className="my-4" />
          <Well padding="sm">The lowest competing price is $0.40 below your floor.</Well>
        </Surface>
        <Surface>
          <Section title="Shipments">
            <FactsList cols={2}>
              <Fact label="In transit">4</Fact>
              <Fact label="Checked in">2</Fact>
            </FactsList>
          </Section>
          <Section title="Returns" divider>
            <p className="text-ink-2">3 units came back as unsellable.</p>
          </Section>
        </Surface>
      </div>
    </Section>

    <SectionPanel title="Tracked sellers" count={12345} description="Storefronts you watch for new products.">
      <SubsectionHeader title="New this week" count={0} size="sm" />
    </SectionPanel>
    <SectionPanel title="Price history" heading="label" variant="frame">
      The lowest price in a year was $18.40.
    </SectionPanel>
    <SectionPanel title="Notes" card actions={<Button size="sm">Add note</Button>}>
      Ask for the new packaging before the next order.
    </SectionPanel>
    <LabeledSeparator label="Earlier" />
    <LabeledSeparator strong />
  </div>
);

/**
 * At 80, this follows "Page header" at 70 and precedes "Tables" at 100.
 */
export default { title: "Panels and sections", order: 80, Demo };
