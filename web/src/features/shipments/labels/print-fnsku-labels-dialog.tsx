import { countOf } from "#shared/format.ts";
import { findLabelStock } from "../label-stocks.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { FnskuLabel } from "./label-documents.ts";
import { LabelPreview } from "./label-preview.tsx";
import { usePrintFnskuLabels } from "./use-print-fnsku-labels.ts";

interface PrintFnskuLabelsDialogProps {
  /** Null while the dialog is closed. */
  labels: readonly FnskuLabel[] | null;
  products: number;
  onClose(): void;
}

export function PrintFnskuLabelsDialog({ labels, products, onClose }: PrintFnskuLabelsDialogProps) {
  const settings = useLabelSettings().data;
  const print = usePrintFnskuLabels();
  if (!labels) return null;
  const [first] = labels;
  return (
    <StepConfirmDialog
      title={`Print ${countOf(labels.length, "FNSKU label")}?`}
      confirmLabel="Print"
      onClose={onClose}
      onConfirm={() => {
        print(labels);
        onClose();
      }}
    >
      {settings?.include_expiration === false && labels.some(({ expiration }) => expiration) && (
        <p>
          Expiration dates won't be printed: “Expiration date on the label” is off in the shipment settings.
        </p>
      )}
      <p>
        {countOf(labels.length, "label")} for {countOf(products, "product")}, on{" "}
        {findLabelStock(settings?.format).name}. The first one:
      </p>
      {first && <LabelPreview title="Preview of the first label" label={first} settings={settings} />}
    </StepConfirmDialog>
  );
}
