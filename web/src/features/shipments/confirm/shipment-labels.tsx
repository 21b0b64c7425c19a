/*
 * Covers the labels and documents of a single shipment in three parts. LabelsRow sends requests
 * through StepButton, which passes a step name and a body to the shared runner. Once the shipment
 * reports labels_available or bol_available, DocumentsRow offers that PDF to open or download.
 * BoxContentLabels works separately: it builds 2D labels from each box's own content and prints
 * them without a runner step. None of the three keeps state: choices, busy flags and shipment data
 * come in as props.
 */
import { FileText, Printer } from "lucide-react";
import { useId } from "react";
import type { InboundShipment, PlanBox, ShipmentDocumentKind } from "#core/api/records/shipments.ts";
import { toNumberOrNull } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { findOptionLabel } from "#ui/controls/select-options.ts";
import { Age } from "#ui/display/relative-time.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { isFreight } from "../amazon-shipping-terms.ts";
import { findLabelStock } from "../label-stocks.ts";
import { type BoxContentLabel, boxContentLabelsDocument } from "../labels/label-documents.ts";
import { findPdf417Problem } from "../labels/pdf417.ts";
import { printLabels } from "../labels/print.ts";
import { ChoiceSelect } from "../parts/choice-select.tsx";
import { BOX_LABEL_PAGE_TYPES, getShortChoices } from "../shipment-choices.ts";
import { StepButton, type StepControls } from "./step-button.tsx";
import type { ShipmentDocuments } from "./use-shipment-document.ts";

/** The label settings that all shipment cards share. */
export interface LabelChoices {
  /**
   * Goes out as page_type with box label requests only. Pallet labels use a fixed page type.
   */
  pageType: string;
  /**
   * Kept as typed text, so the field can be empty or half-typed. LabelsRow turns it into a number
   * on each render.
   */
  palletCount: string;
}

interface LabelsRowProps {
  shipment: InboundShipment;
  stepControls: StepControls;
  choices: LabelChoices;
  /**
   * Receives only the field that changed, such as { palletCount: "3" }, so the owner must merge it
   * into the current choices instead of replacing them.
   */
  onChange(change: Partial<LabelChoices>): void;
}

/** Requests labels and the bill of lading from Amazon. */
export function LabelsRow({
  shipment,
  stepControls,
  choices: { pageType, palletCount },
  onChange,
}: LabelsRowProps) {
  // Several shipment cards can be on the page at once, so the field IDs need a prefix of their own
  // for each label to point at its own input.
  const id = useId();
  const shipment_id = shipment.id;
  // Null and 0 both disable the pallet button below, so a request carries a real count: "3" is
  // sent as 3.
  const number_of_pallets = toNumberOrNull(palletCount);
  // Box labels need a confirmation ID, while the pallet and bill of lading buttons appear for
  // freight only. Box and pallet requests share the step "labels", so both buttons show as pending
  // while either one runs. The pallet button is the form's submit button, so Enter in the count
  // field clicks it. Such a click has a detail of 0 and passes StepButton's double-click check.
  return (
    <div className="flex flex-wrap items-end gap-2 *:data-[slot=button]:h-field">
      <FormField label="Box label paper" htmlFor={`${id}-paper`} className="w-64">
        <ChoiceSelect
          id={`${id}-paper`}
          options={getShortChoices(BOX_LABEL_PAGE_TYPES)}
          fallbackLabel={findOptionLabel(BOX_LABEL_PAGE_TYPES, pageType)}
          value={pageType}
          onChange={(value) => onChange({ pageType: value })}
        />
      </FormField>
      <StepButton
        stepControls={stepControls}
        step="labels"
        body={{ shipment_id, kind: "box", page_type: pageType }}
        disabled={!shipment.confirmation_id}
      >
        <Printer aria-hidden="true" />
        {shipment.labels_available ? "Get box labels again" : "Get box labels"}
      </StepButton>
      {isFreight(shipment) && (
        <PlainForm className="flex items-end gap-2 *:data-[slot=button]:h-field">
          <FormField label="Pallets" htmlFor={`${id}-pallets`} className="w-16">
            <Input
              id={`${id}-pallets`}
              inputMode="numeric"
              autoComplete="off"
              value={palletCount}
              onChange={({ target }) => onChange({ palletCount: target.value })}
            />
          </FormField>
          <StepButton
            type="submit"
            stepControls={stepControls}
            step="labels"
            body={{ shipment_id, kind: "pallet", page_type: "PackageLabel_Letter_4", number_of_pallets }}
            variant="quiet"
            disabled={!number_of_pallets}
          >
            Pallet labels
          </StepButton>
          <StepButton
            stepControls={stepControls}
            step="bill-of-lading"
            body={{ shipment_id }}
            variant="quiet"
          >
            <FileText aria-hidden="true" />
            Bill of lading
          </StepButton>
        </PlainForm>
      )}
    </div>
  );
}

export function DocumentsRow({
  shipment,
  documents,
}: {
  shipment: InboundShipment;
  documents: ShipmentDocuments;
}) {
  // Both buttons call the same open function and differ only in the mode. They share isBusy, so a
  // running fetch disables them for both documents, not just for the one being fetched. The age is
  // left out while fetchedAt is null.
  const renderDocument = (
    kind: ShipmentDocumentKind,
    name: string,
    fetchedAt: string | null,
    viewLabel: string,
  ) => (
    <div className="flex items-center gap-2">
      <span className="mr-1 text-ink-2">
        {name}
        {fetchedAt && (
          <>
            {" "}
            · <Age timestamp={fetchedAt} />
          </>
        )}
      </span>
      <Button size="sm" disabled={documents.isBusy} onClick={() => documents.open(shipment.id, kind, "view")}>
        {viewLabel}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={documents.isBusy}
        onClick={() => documents.open(shipment.id, kind, "download")}
      >
        Download
      </Button>
    </div>
  );
  // An unavailable document renders nothing. If both are unavailable, the div has no children and
  // empty:hidden removes it, so it takes up no gap in the parent's layout.
  return (
    <div className="flex flex-wrap gap-x-6 gap-y-2 empty:hidden">
      {shipment.labels_available &&
        renderDocument("labels", "Labels from Amazon", shipment.labels_fetched_at, "Open to print")}
      {shipment.bol_available &&
        renderDocument("bill-of-lading", "Bill of lading", shipment.bol_fetched_at, "Open")}
    </div>
  );
}

export function BoxContentLabels({
  shipment,
  boxes,
}: {
  shipment: InboundShipment;
  boxes: readonly PlanBox[];
}) {
  const shipmentId = shipment.confirmation_id ?? "";
  // Each box ends up in at most one of these two lists. A box with neither content nor a problem
  // is in neither, so it gets no label and no warning.
  const labels: BoxContentLabel[] = [];
  const rejectedBoxes: { number: number; problem: string }[] = [];
  for (const { number, content_2d: content, content_2d_problem } of boxes) {
    // A problem already stored on the box wins, and its content isn't checked again. Otherwise the
    // content must pass the PDF417 check before it can be printed.
    const problem = content_2d_problem ?? (content && findPdf417Problem(content));
    // The box count includes rejected boxes, so the numbering still matches the shipment: if box 2
    // of 3 is rejected, the other labels say box 1 of 3 and box 3 of 3.
    if (problem) rejectedBoxes.push({ number, problem });
    else if (content) labels.push({ content, boxNumber: number, boxCount: boxes.length, shipmentId });
  }
  // Both blocks can show together, because one bad box doesn't stop the others from printing. The
  // label document is built inside the callback, so nothing is laid out until the user clicks.
  return (
    <>
      {labels.length > 0 && (
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
          <Button
            size="sm"
            onClick={() => printLabels(() => boxContentLabelsDocument(labels, findLabelStock("rollo_4x6")))}
          >
            <Printer aria-hidden="true" />
            Print 2D box content labels ({labels.length})
          </Button>
          <span className="text-ink-3 text-label">
            PDF417, one 4″ × 6″ label per box, next to Amazon's box label.
          </span>
        </div>
      )}
      {rejectedBoxes.length > 0 && (
        <ul aria-label="Boxes without a 2D barcode" className="text-label text-warning">
          {rejectedBoxes.map(({ number, problem }) => (
            <li key={number}>
              Box {number}: {problem}
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
