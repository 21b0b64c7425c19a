/*
 * Renders the seller and brand components with sample data, grouped as a header, parts in a row,
 * opportunity scores and charts. The constants are built once when the module loads, and Demo
 * passes them on as props or context without holding state of its own. Known and missing values
 * stand near each other, so a change to either look shows up here. Demo is exported with a title
 * and an order number.
 */
import { formatDay } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { PRODUCT, QUARTER_HISTORY } from "#ui/gallery/histories.ts";
import { Specimen } from "#ui/gallery/specimen.tsx";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { ChartEmptyNote, EntityAreaChart, EntityBarChart } from "./entity-charts.tsx";
import { formatMoneyOrUnknown, formatRankOrUnknown } from "./entity-format.ts";
import {
  EntityHeader,
  EntityHeaderContext,
  EntityStat,
  EntityThumb,
  TwoLineCell,
  ValueOrUnknown,
} from "./entity-parts.tsx";
import { OpportunityScoreBadge, OpportunityScorePanel, OpportunityVerdict } from "./opportunity-score.tsx";
import { ProductRowActions } from "./product-row-actions.tsx";

/**
 * Kept outside Demo so that the context value is the same object on every render. React rerenders
 * the readers of a context when its value changes identity, which an object literal in the JSX
 * would cause each time.
 */
const HEADER_CONTEXT = { back: { href: "/brands", label: "Brands" }, actions: <Button>Star</Button> };
/**
 * Keeps the fields of each history entry and adds day, the text made from its time. Two area
 * charts share these rows: one plots price, the other rank, and both use day as the x key.
 */
const DAYS = QUARTER_HISTORY.map((market) => ({ ...market, day: formatDay(market.at) }));
/**
 * Turns each pair into a row: the first has the band "Under $10" and 4 products. Object.entries
 * keeps the written order for these keys, so the bands run from cheap to expensive. A key that is
 * a plain integer, such as "10", would move to the front. The counts add up to 42, the same as the
 * header's known ASINs.
 */
const BANDS = Object.entries({
  "Under $10": 4,
  "$10–25": 19,
  "$25–50": 12,
  "$50–100": 6,
  "Over $100": 1,
}).map(([band, products]) => ({ band, products }));
/**
 * One entry has a value, and the other has null with its own text in unknown, so a panel gets both
 * cases. The panel with a null score doesn't use this list and gets an unknownReason instead.
 */
const STATS = [
  { label: "Coverage", value: "80%" },
  { label: "Eligibility", value: null, unknown: "Not checked" },
];

const Demo = () => (
  <>
    <Specimen name="Header">
      <div className="w-full">
        <EntityHeaderContext value={HEADER_CONTEXT}>
          <EntityHeader
            name="Northgate"
            meta="Home & Kitchen · observed 3 hours ago"
            actions={<Button variant="primary">Export</Button>}
            stats={
              <>
                <EntityStat label="Known ASINs" value={42} note="38 with a price" />
                <EntityStat
                  label="Avg price"
                  value={formatMoneyOrUnknown(1234.5)}
                  hint="Of the latest offers"
                />
                <EntityStat label="Median rank" value={formatRankOrUnknown(null)} reason="No rank observed" />
                <EntityStat label="Amazon offers" value={0} />
              </>
            }
          />
        </EntityHeaderContext>
      </div>
    </Specimen>
    <Specimen name="In a row">
      <EntityThumb alt="Northgate" />
      <TwoLineCell main="Northgate" sub="Home & Kitchen" />
      <ValueOrUnknown v={formatMoneyOrUnknown("")} reason="No price observed" />
      <OpportunityScoreBadge score={6.46} />
      <OpportunityVerdict score={6.46} />
      <ProductRowActions asin={PRODUCT.asin} />
      <ProductRowActions asin={PRODUCT.asin} origin="amazon_research" />
    </Specimen>
    <Specimen name="Opportunity">
      <div className="grid w-full grid-cols-3 items-start gap-4">
        <OpportunityScorePanel
          caption="Research score"
          score={7.2}
          stats={STATS}
          footnote="From 42 products."
        />
        <OpportunityScorePanel caption="Keepa's view" score={null} unknownReason="No product has a price." />
        <OpportunityScorePanel caption="Research score" score={3.5} stats={STATS} flat />
      </div>
    </Specimen>
    <Specimen name="Charts">
      <div className="w-full">
        <PanelGrid cols={2}>
          <Panel title="Average price">
            <EntityAreaChart
              data={DAYS}
              xKey="day"
              yKey="price"
              name="Price"
              fmt={formatMoneyOrUnknown}
              ariaLabel="Price by day"
            />
          </Panel>
          <Panel title="Median rank">
            <EntityAreaChart
              data={DAYS}
              xKey="day"
              yKey="rank"
              name="Rank"
              fmt={formatRankOrUnknown}
              tone="azure"
              reversed
              ariaLabel="Rank by day"
            />
          </Panel>
          <Panel title="Price bands">
            <EntityBarChart
              data={BANDS}
              xKey="band"
              yKey="products"
              name="Products"
              ariaLabel="Products by price"
            />
          </Panel>
          <Panel title="Price bands, horizontal">
            <EntityBarChart
              data={BANDS}
              xKey="band"
              yKey="products"
              name="Products"
              tone="azure"
              horizontal
              labelWidth={80}
              ariaLabel="Products by price"
            />
          </Panel>
          <Panel title="Offers by week">
            <ChartEmptyNote height={96}>
              Offers appear here once they have been observed in two different weeks.
            </ChartEmptyNote>
          </Panel>
        </PanelGrid>
      </div>
    </Specimen>
  </>
);

export default { title: "Sellers and brands", order: 210, Demo };
