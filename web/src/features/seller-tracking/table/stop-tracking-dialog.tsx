/*
 * Asks for confirmation before tracking ends, for one seller or a whole selection, and hands the
 * pending state and both callbacks unchanged to the shared confirmation dialog.
 */
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

interface StopTrackingDialogProps {
  /** A seller's name, or the number of sellers. */
  sellerText: string;
  pending: boolean;
  onConfirm: () => Promise<unknown>;
  onClose: () => void;
}

export const StopTrackingDialog = ({ sellerText, ...dialogProps }: StopTrackingDialogProps) => (
  <ConfirmDialog
    title={`Stop tracking ${sellerText}?`}
    description="Their tracking history, observed products and alerts are deleted. This can't be undone."
    confirmLabel="Stop tracking"
    {...dialogProps}
  />
);
