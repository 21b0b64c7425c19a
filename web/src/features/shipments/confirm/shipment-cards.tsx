import { useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { capitalize, formatCurrency, formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { amazonWord, isPartnered } from "../amazon-shipping-terms.ts";
import { boxPlaces } from "../box.ts";
import { ObservedAt, ShipmentCheckIn } from "../parts/plan-parts.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { useShipmentDefaults } from "../preferences/use-shipment-settings.ts";
import { CarrierTracking } from "./carrier-tracking.tsx";
import { BoxContentLabels, DocumentsRow, type LabelChoices, LabelsRow } from "./shipment-labels.tsx";
import { useShipmentDocument } from "./use-shipment-document.ts";
import { boxesIn, isOpen, type TrackingNumbers } from "./use-tracking-numbers.ts";

interface ShipmentCardsProps {
  plan: ShipmentPlan;
  runner: AmazonStepRunner;
  isBusy: boolean;
  tracking: TrackingNumbers;
}

/** Shows a card for each of Amazon's shipments. The user's role decides which controls are enabled. */
export function ShipmentCards({ plan, runner, isBusy, tracking }: ShipmentCardsProps) {
  const { shipments, box_mapping_issues: mappingIssues } = plan;
  const { canDraft, canSend } = useShipmentRoles();
  const documents = useShipmentDocument(plan.id);
  const usualPaper = useShipmentDefaults().data?.box_label_page_type ?? THERMAL.own;
  const [chosen, setChosen] = useState<Partial<LabelChoices>>({});

  return (
    <Panel flush title={shipments.length === 1 ? "Your shipment" : `Your ${shipments.length} shipments`}>
      {shipments.map((shipment) => {
        const boxes = boxesIn(plan, shipment);
        const isEditable = isOpen(plan);
        return (
          <article key={shipment.id} className="grid gap-3.5 border-rule border-t p-panel text-copy">
            <CardHead plan={plan} shipment={shipment} />
            {isEditable && (
              <LabelsRow
                shipment={shipment}
                gate={{ runner, isClosed: isBusy || !canDraft }}
                choices={{ paper: paperFor(shipment, usualPaper), pallets: "1", ...chosen }}
                onChange={(change) => setChosen({ ...chosen, ...change })}
              />
            )}
            <DocumentsRow shipment={shipment} documents={documents} />
            {plan.box_content_source === "BARCODE_2D" && (
              <BoxContentLabels shipment={shipment} boxes={boxes} />
            )}
            {mappingIssues && mappingIssues.length > 0 && (
              <div className="text-label text-warning">
                {mappingIssues.map((issue) => (
                  <p key={issue}>{issue}</p>
                ))}
                {boxes.some(({ mapping }) => mapping === "interchangeable") && (
                  <p className="text-ink-3">
                    Boxes marked “alike” have the same contents, size and weight: any of their labels fits any
                    of them.
                  </p>
                )}
              </div>
            )}
            <fieldset disabled={!canSend} className="contents">
              <CarrierTracking
                plan={plan}
                shipment={shipment}
                numbers={tracking}
                gate={{ runner, isClosed: isBusy }}
              />
            </fieldset>
            {!isEditable && shipment.destination?.city && (
              <p className="text-ink-2">Destination: {shipment.destination.city}</p>
            )}
          </article>
        );
      })}
    </Panel>
  );
}

/** Amazon-partnered carriers need a different thermal label format. */
const THERMAL = { own: "PackageLabel_Thermal_NonPCP", partnered: "PackageLabel_Thermal" };

const paperFor = ({ shipping_solution }: InboundShipment, usual: string) =>
  Object.values(THERMAL).includes(usual)
    ? THERMAL[isPartnered(shipping_solution) ? "partnered" : "own"]
    : usual;

const ARRIVED = ["CHECKED_IN", "RECEIVING", "CLOSED", "DELIVERED"];

function CardHead({ plan, shipment }: { plan: ShipmentPlan; shipment: InboundShipment }) {
  const { status, destination_fc, carrier, delivery_window: window } = shipment;
  const quote = formatCurrency(shipment.quote_amount, shipment.quote_currency);
  const boxes = boxesIn(plan, shipment).map(({ number }) => number);
  const facts = [
    plan.shipments.length > 1 && boxes.length > 0 && capitalize(boxPlaces(boxes)),
    plan.ready_to_ship && `Ready ${formatDate(plan.ready_to_ship)}`,
    window?.startDate && `Delivery window ${formatDate(window.startDate)} – ${formatDate(window.endDate)}`,
  ].filter((fact) => typeof fact === "string");
  return (
    <div className="flex items-start justify-between gap-6">
      <div className="grid min-w-0 gap-0.5">
        <div className="flex flex-wrap items-baseline gap-x-2.5">
          <h3 className="wrap-anywhere font-semibold text-ink">
            {shipment.confirmation_id ?? shipment.amazon_shipment_id}
          </h3>
          <StatusText tone={status ? (ARRIVED.includes(status) ? "pass" : "neutral") : "unknown"}>
            {status ? amazonWord(status) : "unknown"}
          </StatusText>
        </div>
        <p className="text-ink-2">
          To {destination_fc ?? "a center Amazon hasn't assigned yet"} · {carrier ?? "carrier not chosen"}
          {quote && ` · ${quote}`}
        </p>
        <p className="flex flex-wrap gap-x-3 text-ink-2 empty:hidden">
          {facts.map((fact) => (
            <span key={fact}>{fact}</span>
          ))}
        </p>
        <ObservedAt at={shipment.observed_at} />
      </div>
      <ShipmentCheckIn shipment={shipment} className="mt-1.5 w-52 shrink-0 text-right" />
    </div>
  );
}
