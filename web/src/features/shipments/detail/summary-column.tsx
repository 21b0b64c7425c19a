/*
 * Summarizes a plan beside or below the current step: where it ships from, how far Amazon has
 * checked it in, and what has happened to it. The lists take their rows straight from the plan, so
 * they change when the plan is loaded again.
 */
import type { InboundShipment, PlanEvent, ShipmentPlan } from "#core/api/records/shipments.ts";
import { actorLabel } from "#features/listings/amazon-names.ts";
import { Age, RelativeTime } from "#ui/display/relative-time.tsx";
import { Section } from "#ui/page/section.tsx";
import { Surface } from "#ui/page/surface.tsx";
import { useFirstRows } from "#ui/table/first-rows.tsx";
import { ShipmentCheckIn } from "../parts/plan-parts.tsx";
import { ShipFromPanel } from "./ship-from-panel.tsx";

/**
 * The layout follows this column's own width, not the window's: in the 20rem column beside a step
 * the sections stack, and with the full width below it they form three columns.
 */
export const ShipmentSummaryColumn = ({ plan }: { plan: ShipmentPlan }) => (
  <Surface aria-label="Shipment summary" className="@container p-panel text-copy" padding="none">
    <div className="grid items-start gap-x-6 gap-y-7 @2xl:grid-cols-3 @3xl:gap-x-10">
      <ShipFromPanel plan={plan} />
      <Section eyebrow="Check-in" headingAs="h2">
        <CheckInList shipments={plan.shipments} />
      </Section>
      <Section eyebrow="History" headingAs="h2">
        <PlanHistory events={plan.events} />
      </Section>
    </div>
  </Surface>
);

/**
 * A shipment without a confirmation id yet is listed under its Amazon shipment id.
 */
function CheckInList({ shipments }: { shipments: readonly InboundShipment[] }) {
  if (shipments.length === 0)
    return <p className="text-ink-3">Check-in starts after Amazon receives your shipment.</p>;
  return (
    <ul className="grid gap-4">
      {shipments.map((shipment) => (
        <li key={shipment.id} className="grid gap-1">
          <p className="wrap-anywhere font-medium text-ink">
            {shipment.confirmation_id ?? shipment.amazon_shipment_id}
            {shipment.destination_fc && (
              <span className="font-normal text-ink-3"> · {shipment.destination_fc}</span>
            )}
          </p>
          <ShipmentCheckIn shipment={shipment} />
          {shipment.items_observed_at && (
            <p className="text-ink-3 text-label">
              Quantities from Amazon · <Age timestamp={shipment.items_observed_at} />
            </p>
          )}
        </li>
      ))}
    </ul>
  );
}

const INITIAL_EVENT_COUNT = 12;

/**
 * Partial makes the lookup possibly undefined, so a kind that isn't listed gets the neutral dot in
 * HistoryLine.
 */
const DOT_COLORS: Partial<Record<string, string>> = {
  status: "bg-positive",
  operation: "bg-notable",
  action: "bg-accent",
  note: "bg-warning",
};

function PlanHistory({ events }: { events: readonly PlanEvent[] }) {
  // Has to stay above the early return, because React needs the same hooks on every render.
  const { visibleRows, toggleButton } = useFirstRows(events, INITIAL_EVENT_COUNT, "mt-3");
  if (events.length === 0) return <p className="text-ink-3">Nothing has happened yet.</p>;
  return (
    <>
      <ol>
        {visibleRows.map((event) => (
          <HistoryLine key={event.id} event={event} />
        ))}
      </ol>
      {toggleButton}
    </>
  );
}

/**
 * The text is the message if there is one, then the new status, then the kind. A status event also
 * shows its change in plain words: from "IN_TRANSIT" to "CLOSED" reads "in transit → closed".
 * Without both statuses that part is left out.
 */
function HistoryLine({
  event: { kind, message, from_status, to_status, observed_at, source },
}: {
  event: PlanEvent;
}) {
  // A failure turns the dot and the text red whatever the kind, so it takes precedence over
  // DOT_COLORS.
  const hasFailed = to_status === "FAILED";
  return (
    <li className="relative pb-3 pl-5 before:absolute before:top-3 before:-bottom-2 before:left-[3.5px] before:w-px before:bg-line last:pb-0 last:before:hidden">
      <span
        className={`absolute top-1.5 left-0 z-1 size-2 rounded-pill ${hasFailed ? "bg-negative" : (DOT_COLORS[kind] ?? "bg-ink-3")}`}
      />
      <p className={`wrap-anywhere ${hasFailed ? "text-negative" : "text-ink"}`}>
        {message ?? to_status ?? kind}
      </p>
      <p className="text-ink-3 text-label">
        <RelativeTime timestamp={observed_at} /> · {actorLabel(source)}
        {kind === "status" &&
          from_status &&
          to_status &&
          ` · ${from_status} → ${to_status}`.toLowerCase().replaceAll("_", " ")}
      </p>
    </li>
  );
}
