/*
 * Renders the carrier choice for one shipment: a radio group of transport options and, if the
 * chosen option needs one, its delivery window below. The parent holds the choice: a click goes up
 * through `onChoose` as an option ID and comes back down as `selectedOption`. The delivery window
 * isn't kept here either: its buttons send steps through the shared `stepControls`, and what is
 * shown depends on the shipment that the parent passes in.
 */
import type { InboundShipment, TransportOption } from "#core/api/records/shipments.ts";
import { formatCurrency, formatDate, formatDateTime } from "#shared/format.ts";
import { StatusText } from "#ui/display/tone.tsx";
import { RADIO_CLASS } from "#ui/form/choice-fields.tsx";
import { formatAmazonCode, isPartnered, needsDeliveryWindow } from "../amazon-shipping-terms.ts";
import { ObservedAt } from "../parts/plan-parts.tsx";
import { StepButton, type StepControls } from "./step-button.tsx";

interface ShipmentCarrierChoiceProps {
  shipment: InboundShipment;
  options: readonly TransportOption[];
  /**
   * This must be the same object as in `options`, because the radio buttons compare by identity.
   * An equal copy would leave all of them unchecked. While it is undefined, the delivery window is
   * hidden too.
   */
  selectedOption: TransportOption | undefined;
  stepControls: StepControls;
  isLtl: boolean;
  onChoose(optionId: string): void;
}

export function ShipmentCarrierChoice({
  shipment,
  options,
  selectedOption,
  stepControls,
  isLtl,
  onChoose,
}: ShipmentCarrierChoiceProps) {
  // A shipment without a warehouse code reads “To Amazon”. The radio group's accessible name uses
  // the same text.
  const destination = shipment.destination_fc ?? "Amazon";
  return (
    <div className="grid gap-2.5 border-rule border-t pt-4">
      <div className="flex flex-wrap items-baseline justify-between gap-x-4">
        <h3 className="font-semibold text-ink">
          To {destination}
          <span className="font-normal text-ink-2"> · {shipment.name ?? shipment.amazon_shipment_id}</span>
        </h3>
        <ObservedAt at={shipment.observed_at} />
      </div>
      <div
        role="radiogroup"
        aria-label={`Carrier for the shipment to ${destination}`}
        className="grid gap-1.5"
      >
        {options.map((option) => (
          <label
            key={option.transportationOptionId}
            className="flex cursor-pointer items-center gap-3 rounded-card px-3.5 py-2.5 inset-ring inset-ring-line transition-colors hover:bg-hover has-checked:inset-ring-accent"
          >
            <input
              type="radio"
              name={`carrier-${shipment.id}`}
              className={`${RADIO_CLASS} shrink-0`}
              checked={option === selectedOption}
              onChange={() => onChoose(option.transportationOptionId)}
            />
            <CarrierDetails option={option} />
          </label>
        ))}
      </div>
      {selectedOption && needsDeliveryWindow(selectedOption) && (
        <div className="grid justify-items-start gap-1.5">
          <h4 className="font-medium text-ink-2 text-label">Delivery window</h4>
          <DeliveryWindow shipment={shipment} stepControls={stepControls} />
        </div>
      )}
      {isLtl && <p className="text-ink-3 text-label">LTL quotes include pallets as entered above.</p>}
    </div>
  );
}

/**
 * Carrier and quote can both be missing. The name falls back to the alpha code, then to “Carrier”,
 * and “No quote” appears if `formatCurrency` returns null or undefined.
 */
function CarrierDetails({ option }: { option: TransportOption }) {
  const { carrier, quote } = option;
  return (
    <>
      <span className="grid min-w-0 flex-1">
        <span className="text-ink-2">
          <span className="font-medium text-ink">{carrier?.name ?? carrier?.alphaCode ?? "Carrier"}</span> ·{" "}
          {isPartnered(option.shippingSolution) ? "Amazon-partnered" : "Your carrier"}
        </span>
        <span className="flex flex-wrap gap-x-3 text-ink-3 text-label">
          <span>{formatAmazonCode(option.shippingMode)}</span>
          {needsDeliveryWindow(option) && <span>Needs a confirmed delivery window</span>}
          {quote?.voidableUntil && <span>Can be voided until {formatDateTime(quote.voidableUntil)}</span>}
        </span>
      </span>
      <span className="font-medium text-ink tabular-nums">
        {formatCurrency(quote?.cost?.amount, quote?.cost?.code) ?? (
          <span className="font-normal text-ink-3">No quote</span>
        )}
      </span>
    </>
  );
}

/**
 * Shows one of three states, and the order of the checks matters: a confirmed window hides the
 * options, and the options replace the button that requests them.
 */
function DeliveryWindow({
  shipment,
  stepControls,
}: {
  shipment: InboundShipment;
  stepControls: StepControls;
}) {
  // The ID is renamed to the key that the request bodies use.
  const {
    id: shipment_id,
    delivery_window: confirmedWindow,
    delivery_window_options: windowOptions,
  } = shipment;
  // Only the start date decides whether a window counts as confirmed. An object without one falls
  // through to the options.
  if (confirmedWindow?.startDate) {
    return (
      <StatusText tone="pass">
        {formatDateTime(confirmedWindow.startDate)} – {formatDateTime(confirmedWindow.endDate)}
      </StatusText>
    );
  }
  // Null and an empty list are treated alike, so the user can also ask again after getting no
  // windows.
  if (!windowOptions?.length) {
    return (
      <StepButton stepControls={stepControls} step="delivery-windows" body={{ shipment_id }} size="sm">
        Get delivery windows
      </StepButton>
    );
  }
  // Blocked windows stay visible but can't be chosen. The other availability types are only shown
  // as text.
  return (
    <div className="flex flex-wrap gap-2">
      {windowOptions.map(({ deliveryWindowOptionId: option_id, startDate, endDate, availabilityType }) => (
        <StepButton
          key={option_id}
          stepControls={stepControls}
          step="delivery-window"
          body={{ shipment_id, option_id }}
          size="sm"
          variant="quiet"
          disabled={availabilityType === "BLOCKED"}
        >
          {formatDate(startDate)} – {formatDate(endDate)} · {availabilityType.toLowerCase()}
        </StepButton>
      ))}
    </div>
  );
}
