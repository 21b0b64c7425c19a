import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";

interface StopTrackingDialogProps {
  /** A seller's name, or the number of sellers. */
  whom: string;
  pending: boolean;
  onConfirm: () => Promise<unknown>;
  onClose: () => void;
}

export const StopTrackingDialog = ({ whom, ...dialog }: StopTrackingDialogProps) => (
  <ConfirmDialog
    title={`Stop tracking ${whom}?`}
    description="Their tracking history, observed products and alerts are deleted. This can't be undone."
    confirmLabel="Stop tracking"
    {...dialog}
  />
);
