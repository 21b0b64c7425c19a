/*
 * Renders one card per Amazon shipment, with its status, labels, documents and carrier tracking.
 * ShipmentCards holds what the cards share: the document handling, the label choices and the
 * tracking numbers from the caller. Each card works out its own boxes from the plan and the
 * shipment. Label controls depend on the drafting right and tracking controls on the sending
 * right, while a plan that is no longer active loses its label controls and shows the destination
 * city instead.
 */
import { useState } from "react";
import type { InboundShipment, ShipmentPlan } from "#core/api/records/shipments.ts";
import { capitalize, formatCurrency, formatDate } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { formatAmazonCode, isPartnered } from "../amazon-shipping-terms.ts";
import { formatBoxNumbers } from "../box.ts";
import { ObservedAt, ShipmentCheckIn } from "../parts/plan-parts.tsx";
import type { AmazonStepRunner } from "../parts/use-amazon-step.ts";
import { useShipmentRoles } from "../parts/use-shipment-roles.ts";
import { useShipmentDefaults } from "../preferences/use-shipment-settings.ts";
import { CarrierTrackingForm } from "./carrier-tracking.tsx";
import { BoxContentLabels, DocumentsRow, type LabelChoices, LabelsRow } from "./shipment-labels.tsx";
import { useShipmentDocument } from "./use-shipment-document.ts";
import { getShipmentBoxes, isActivePlan, type TrackingNumbers } from "./use-tracking-numbers.ts";

interface ShipmentCardsProps {
  plan: ShipmentPlan;
  runner: AmazonStepRunner;
  /**
   * Says only whether a step is under way. Roles are added further down, because labels and
   * tracking need different rights.
   */
  isBusy: boolean;
  tracking: TrackingNumbers;
}

/** Shows a card for each of Amazon's shipments. The user's role decides which controls are enabled. */
export function ShipmentCards({ plan, runner, isBusy, tracking }: ShipmentCardsProps) {
  const { shipments, box_mapping_issues: mappingIssues } = plan;
  const { canDraft, canSend } = useShipmentRoles();
  // Called once for the plan and passed to every card, so all document rows work with the same
  // state.
  const documents = useShipmentDocument(plan.id);
  // THERMAL_PAGE_TYPES is declared further down as a const. That works because this line runs on
  // rendering, after the module has loaded; reading it at module level up here would throw.
  const defaultPageType = useShipmentDefaults().data?.box_label_page_type ?? THERMAL_PAGE_TYPES.own;
  // Holds only what the user changed, for all cards together. Each card starts from its own page
  // type and a pallet count of "1", then these choices override them. Changing just the pallet
  // count therefore leaves each card's page type as it was.
  const [labelChoices, setLabelChoices] = useState<Partial<LabelChoices>>({});

  return (
    <Panel flush title={shipments.length === 1 ? "Your shipment" : `Your ${shipments.length} shipments`}>
      {shipments.map((shipment) => {
        const boxes = getShipmentBoxes(plan, shipment);
        // Depends on the plan and not on the shipment, so all cards are editable or none is.
        const isEditable = isActivePlan(plan);
        return (
          <article key={shipment.id} className="grid gap-3.5 border-rule border-t p-panel text-copy">
            <CardHeader plan={plan} shipment={shipment} />
            {isEditable && (
              <LabelsRow
                shipment={shipment}
                stepControls={{ runner, isDisabled: isBusy || !canDraft }}
                choices={{
                  pageType: getLabelPageType(shipment, defaultPageType),
                  palletCount: "1",
                  ...labelChoices,
                }}
                onChange={(change) => setLabelChoices({ ...labelChoices, ...change })}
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
              <CarrierTrackingForm
                plan={plan}
                shipment={shipment}
                trackingNumbers={tracking}
                stepControls={{ runner, isDisabled: isBusy }}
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
const THERMAL_PAGE_TYPES = { own: "PackageLabel_Thermal_NonPCP", partnered: "PackageLabel_Thermal" };

/**
 * Either thermal type as the default means "thermal" in general, and the shipment's carrier then
 * decides the variant. For example, a default of "PackageLabel_Thermal_NonPCP" becomes
 * "PackageLabel_Thermal" for a partnered shipment. Any other default is used unchanged.
 */
const getLabelPageType = ({ shipping_solution }: InboundShipment, defaultPageType: string) =>
  Object.values(THERMAL_PAGE_TYPES).includes(defaultPageType)
    ? THERMAL_PAGE_TYPES[isPartnered(shipping_solution) ? "partnered" : "own"]
    : defaultPageType;

const ARRIVED_STATUSES = ["CHECKED_IN", "RECEIVING", "CLOSED", "DELIVERED"];

/**
 * A missing status gets its own tone, matching the word "unknown" in the header. A status outside
 * ARRIVED_STATUSES is neutral, so a new code from Amazon isn't shown as arrived.
 */
function getStatusTone(status: InboundShipment["status"]) {
  if (!status) return "unknown";
  return ARRIVED_STATUSES.includes(status) ? "pass" : "neutral";
}

function CardHeader({ plan, shipment }: { plan: ShipmentPlan; shipment: InboundShipment }) {
  const { status, destination_fc, carrier, delivery_window: deliveryWindow } = shipment;
  const quote = formatCurrency(shipment.quote_amount, shipment.quote_currency);
  // The numbers appear only if the plan has several shipments; with a single one, there is nothing
  // to tell apart.
  const boxNumbers = getShipmentBoxes(plan, shipment).map(({ number }) => number);
  // Each entry is either a text or the falsy result of its condition. The filter drops false, null
  // and undefined, so a plan with one shipment, a ready date and no delivery window yields just
  // the "Ready" text.
  const details = [
    plan.shipments.length > 1 && boxNumbers.length > 0 && capitalize(formatBoxNumbers(boxNumbers)),
    plan.ready_to_ship && `Ready ${formatDate(plan.ready_to_ship)}`,
    deliveryWindow?.startDate &&
      `Delivery window ${formatDate(deliveryWindow.startDate)} – ${formatDate(deliveryWindow.endDate)}`,
  ].filter((detail) => typeof detail === "string");
  return (
    <div className="flex items-start justify-between gap-6">
      <div className="grid min-w-0 gap-0.5">
        <div className="flex flex-wrap items-baseline gap-x-2.5">
          <h3 className="wrap-anywhere font-semibold text-ink">
            {shipment.confirmation_id ?? shipment.amazon_shipment_id}
          </h3>
          <StatusText tone={getStatusTone(status)}>
            {status ? formatAmazonCode(status) : "unknown"}
          </StatusText>
        </div>
        <p className="text-ink-2">
          To {destination_fc ?? "a center Amazon hasn't assigned yet"} · {carrier ?? "carrier not chosen"}
          {quote && ` · ${quote}`}
        </p>
        <p className="flex flex-wrap gap-x-3 text-ink-2 empty:hidden">
          {details.map((detail) => (
            <span key={detail}>{detail}</span>
          ))}
        </p>
        <ObservedAt at={shipment.observed_at} />
      </div>
      <ShipmentCheckIn shipment={shipment} className="mt-1.5 w-52 shrink-0 text-right" />
    </div>
  );
}
