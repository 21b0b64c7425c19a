/*
 * Asks for confirmation before printing a batch of FNSKU labels, and shows what will come out. The
 * label settings feed the stock name, the expiration warning and the preview, while printing goes
 * through a hook that reads the same settings. Confirming prints the batch and then closes the
 * dialog.
 */
import { formatCount } from "#shared/format.ts";
import { findLabelStock } from "../label-stocks.ts";
import { StepConfirmDialog } from "../parts/step-confirm-dialog.tsx";
import { useLabelSettings } from "../preferences/use-shipment-settings.ts";
import type { FnskuLabel } from "./label-documents.ts";
import { LabelPreview } from "./label-preview.tsx";
import { usePrintFnskuLabels } from "./use-print-fnsku-labels.ts";

interface PrintFnskuLabelsDialogProps {
  /** Null while the dialog is closed. */
  labels: readonly FnskuLabel[] | null;
  productCount: number;
  onClose(): void;
}

export function PrintFnskuLabelsDialog({ labels, productCount, onClose }: PrintFnskuLabelsDialogProps) {
  const settings = useLabelSettings().data;
  const print = usePrintFnskuLabels();
  // Both hooks run before this return, because React needs the same hooks in the same order
  // whether the dialog is open or closed.
  if (!labels) return null;
  const [firstLabel] = labels;
  return (
    <StepConfirmDialog
      title={`Print ${formatCount(labels.length, "FNSKU label")}?`}
      confirmLabel="Print"
      onClose={onClose}
      onConfirm={() => {
        // The result of printing is ignored, so the dialog closes even when nothing was sent.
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
        {formatCount(labels.length, "label")} for {formatCount(productCount, "product")}, on{" "}
        {findLabelStock(settings?.format).name}. The first one:
      </p>
      {firstLabel && (
        <LabelPreview title="Preview of the first label" label={firstLabel} settings={settings} />
      )}
    </StepConfirmDialog>
  );
}
