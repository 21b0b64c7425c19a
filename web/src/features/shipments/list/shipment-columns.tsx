/*
 * Defines the columns of the shipment table, from a plan summary to its cells and sort values. A
 * sortable column sorts on a raw value of the plan, not on the rendered cell. Cells also cover
 * plans that lack something, such as a unit count or shipment IDs.
 */
import type { ShipmentSummary } from "#core/api/records/shipments.ts";
import { formatInteger, parseServerTime } from "#shared/format.ts";
import { Link } from "#ui/controls/link.tsx";
import { Age } from "#ui/display/relative-time.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import type { DataTableColumn } from "#ui/table/model.ts";
import { UnknownCell } from "#ui/table/table.tsx";
import { formatAmazonCode } from "../amazon-shipping-terms.ts";
import { getPlanUrl } from "../parts/links.ts";
import { CheckInProgress, StageBadge } from "../parts/plan-parts.tsx";

function describeContents({ origin, sku_count, box_count, shipping_mode }: ShipmentSummary): string {
  // Plans that originate at Amazon get a fixed text in place of product and box counts.
  const contents =
    origin === "amazon"
      ? "From Seller Central"
      : `${formatInteger(sku_count)} products · ${formatInteger(box_count)} boxes`;
  // Only the exact value "LTL" reads as LTL. Every other value, including a missing one, reads as
  // SPD.
  return `${contents} · ${shipping_mode === "LTL" ? "LTL" : "SPD"}`;
}

export const shipmentListColumns: DataTableColumn<ShipmentSummary>[] = [
  {
    id: "name",
    header: "Shipment",
    minWidth: 240,
    sortable: true,
    sortValue: ({ name }) => name,
    cell: (plan) => (
      <div className="grid justify-items-start">
        <Link
          href={getPlanUrl(plan.id)}
          data-by-key=""
          title={plan.name}
          className="truncate font-medium text-ink hover:underline"
        >
          {plan.name}
        </Link>
        <span className="text-ink-3 text-label">{describeContents(plan)}</span>
      </div>
    ),
  },
  {
    id: "status",
    header: "Status",
    // The second line joins the formatted codes of all the plan's shipments. With no shipments it
    // is an empty string, and only the badge is visible.
    cell: ({ stage, shipment_statuses }) => (
      <div className="grid w-max">
        <StageBadge stage={stage} />
        <span className="text-ink-3 text-label">{shipment_statuses.map(formatAmazonCode).join(", ")}</span>
      </div>
    ),
  },
  {
    id: "units",
    header: "Units",
    numeric: true,
    sortable: true,
    sortValue: ({ unit_count }) => unit_count,
    // The fallback depends on formatInteger giving null or undefined for a missing count. A count
    // of 0 is a real value and appears as "0", as on a new draft.
    cell: ({ unit_count }) => formatInteger(unit_count) ?? <UnknownCell reason="No units counted yet" />,
  },
  {
    id: "ids",
    header: "Shipment IDs · FC",
    priority: "medium",
    minWidth: 180,
    className: "whitespace-normal",
    // Destinations appear only next to shipment IDs. A plan that has destinations but no IDs yet
    // still reads "None yet".
    cell: ({ shipment_ids, destinations }) =>
      shipment_ids.length === 0 ? (
        <span className="text-ink-3" title="Amazon assigns shipment IDs when the placement is confirmed">
          None yet
        </span>
      ) : (
        <>
          <span className="font-mono text-label">{shipment_ids.join(", ")}</span>
          {destinations.length > 0 && <MutedText> · {destinations.join(", ")}</MutedText>}
        </>
      ),
  },
  {
    id: "checkin",
    header: "Check-in",
    minWidth: 160,
    // A plan counts as closed only if it has shipments and all of them are CLOSED. The length
    // check matters because every() is true for an empty list. So ["CLOSED"] is closed, while
    // ["CLOSED", "RECEIVING"] and [] aren't.
    cell: ({ shipped_units, received_units, shipment_statuses }) => (
      <CheckInProgress
        shipped={shipped_units}
        received={received_units}
        closed={shipment_statuses.length > 0 && shipment_statuses.every((status) => status === "CLOSED")}
      />
    ),
  },
  {
    id: "updated",
    header: "Updated",
    align: "end",
    sortable: true,
    // Sorts on the parsed time, while the cell shows the age.
    sortValue: ({ updated_at }) => parseServerTime(updated_at),
    cell: ({ updated_at }) => (
      <span className="text-ink-2">
        <Age timestamp={updated_at} />
      </span>
    ),
  },
];
